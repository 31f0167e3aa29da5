namespace Pelmora.Engine.Platform;

/// The real window behind a `Window`, on a display or only in memory, with a drawing context of its own.
interface IWindowSurface : IDisposable
{
    /// Nobody can see it.
    bool Minimized { get; }

    void Resize(int width, int height);
    void SetTitle(string title);
    void SetFullScreen(bool full);

    /// Hands what happened since the last call to the App: its input, its focus, its window's size, its end.
    void Pump();

    nint FindFunction(string name);
    void Show(bool verticalSync);
}
