namespace Pelmora.Village;

/// The numbers travel on the wire.
public enum WorkMessage : byte { Begin, Controls, Close, Help }

/// A guest at a bench, as the server knows it.
public sealed class Worker
{
    public readonly WorkProgress progress = new();
    public CraftHeld held;
}
