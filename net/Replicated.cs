namespace Pelmora.Net;

/// A value that the server writes and everybody who has the object reads.
/// The last one of a frame wins and leaves at its end.
public sealed class Replicated<T> : Replicated
{
    readonly ValueFormat<T> format;
    T value;
    T previous;
    bool news;

    internal Replicated(NetComponent component, string name, ValueFormat<T> format) : base(component, name)
    {
        this.format = format;
        value = previous = format.Initial;
    }

    /// Previous and new value. On the server at the moment of writing, on clients when it arrives; the first values of an object raise nothing.
    public event Action<T, T>? Changed;

    public T Value
    {
        get => value;
        set
        {
            if (Component.IsSpawned && !Component.IsServer) throw new InvalidOperationException($"Only the server writes \"{Name}\".");
            if (format.Fit is { } fit) value = fit(value);
            if (EqualityComparer<T>.Default.Equals(value, this.value)) return;
            var before = this.value;
            this.value = value;
            if (!Unsent) Component.Object.NoteUnsent();
            Unsent = true;
            Changed?.Invoke(before, value);
        }
    }

    internal override void Write(NetWriter writer) => format.Write(writer, value);

    internal override bool Read(ref NetReader reader)
    {
        if (!format.Read(ref reader, out var read)) return false;
        if (EqualityComparer<T>.Default.Equals(read, value)) return true;
        if (!news) previous = value;
        news = true;
        value = read;
        return true;
    }

    internal override void Tell(bool silently)
    {
        if (!news) return;
        news = false;
        if (!silently) Changed?.Invoke(previous, value);
    }
}

public abstract class Replicated
{
    private protected Replicated(NetComponent component, string name)
    {
        Component = component;
        Name = name;
    }

    public string Name { get; }

    internal NetComponent Component { get; }

    /// Written since the last values left.
    internal bool Unsent { get; set; }

    internal abstract void Write(NetWriter writer);

    /// Takes a value in; who cares hears of it with `Tell`, when its neighbours are there, too.
    internal abstract bool Read(ref NetReader reader);
    internal abstract void Tell(bool silently);
}
