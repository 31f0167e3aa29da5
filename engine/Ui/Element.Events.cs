namespace Pelmora.Engine.Ui;

public partial class Element
{
    List<(Type Event, EventPhase Phase, Delegate Call)>? handlers;
    bool focusable;

    /// Whether it can have the focus, by click, by key or from code.
    public bool Focusable
    {
        get => focusable;
        set { focusable = value; if (!value) Tree?.DropFocus(this); }
    }

    /// Below 0 the Tab key passes it over.
    public int TabIndex { get; set; }

    public bool HasFocus => Tree is not null && Tree.Focused == this;

    /// Gives it the focus; nothing happens when it cannot have it.
    public void Focus() => Tree?.Focus(this);

    /// Calls `handler` for each such event here or further down. In the `Down` phase it sees the event before the target does.
    public void On<TEvent>(Action<TEvent> handler, EventPhase phase = EventPhase.Up) where TEvent : UiEvent =>
        (handlers ??= []).Add((typeof(TEvent), phase, handler));

    public void Off<TEvent>(Action<TEvent> handler) where TEvent : UiEvent =>
        handlers?.RemoveAll(each => each.Event == typeof(TEvent) && each.Call.Equals(handler));

    internal void Call<TEvent>(ElementTree tree, TEvent message, EventPhase phase) where TEvent : UiEvent
    {
        if (handlers is null || message.NeedsEnabled && !EnabledInTree) return;
        for (var i = 0; i < handlers.Count && !message.Stopped; i++)
        {
            if (handlers[i].Event != typeof(TEvent) || handlers[i].Phase != phase) continue;
            try { ((Action<TEvent>)handlers[i].Call)(message); }
            catch (Exception error) when (tree.Told(error)) { }
        }
    }

    /// What the element does by itself once all handlers have seen the event. Set `message.Used` when nothing above shall react as well.
    protected internal virtual void React(UiEvent message) { }
}
