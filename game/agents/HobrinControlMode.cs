namespace Pelmora.Game;

/// Who drives the own character: the person at this keyboard, or an agent runtime on this machine.
public enum HobrinControlMode { Human = 0, Runtime = 1 }
