namespace Pelmora.Shell;

/// The interface that lies over every scene of a client. While there is none, nothing takes the keyboard away from the game.
public static class PelmoraUI
{
    public static bool InputCaptured => false;
    public static bool ReducedMotion => false;
}
