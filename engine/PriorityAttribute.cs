namespace Pelmora.Engine;

/// Lower numbers get their fixed step, update and late update first; without the attribute 0.
[AttributeUsage(AttributeTargets.Class)]
public sealed class PriorityAttribute(int value) : Attribute
{
    public int Value => value;
}
