namespace Pelmora.Engine;

/// The running components that have one kind of callback, by priority, then by creation.
/// Who joins during a run has its turn in the next one; who leaves is skipped at once.
sealed class Schedule(Callbacks callback, Action<Component> call, Log log)
{
    readonly List<Component> members = [];
    readonly List<Component> joining = [];
    bool someLeft;

    bool OnlyStarted => callback is Callbacks.FixedStep or Callbacks.Update or Callbacks.LateUpdate or Callbacks.Gui;

    public void Join(Component component)
    {
        if ((component.ComponentKind.Callbacks & callback) == 0 || (component.Listed & callback) != 0) return;
        component.Listed |= callback;
        joining.Add(component);
    }

    public void Leave(Component component) => someLeft |= (component.Listed & callback) != 0;

    /// Also between runs: some callbacks come once an evening, and whoever has gone would be kept for them until then.
    public void Settle()
    {
        if (someLeft) DropLeft();
        if (joining.Count > 0) TakeIn();
    }

    public void Run()
    {
        Settle();
        var onlyStarted = OnlyStarted;
        for (var i = 0; i < members.Count; i++)
        {
            var component = members[i];
            if (!component.Running || onlyStarted && !component.Started) continue;
            try { call(component); }
            catch (Exception error) { log.Exception(error); }
        }
    }

    void DropLeft()
    {
        var kept = 0;
        for (var i = 0; i < members.Count; i++)
            if (members[i].Running) members[kept++] = members[i];
            else members[i].Listed &= ~callback;
        members.RemoveRange(kept, members.Count - kept);
        someLeft = false;
    }

    void TakeIn()
    {
        foreach (var component in joining)
        {
            if (!component.Running) { component.Listed &= ~callback; continue; }
            var at = members.Count;
            while (at > 0 && Before(component, members[at - 1])) at--;
            members.Insert(at, component);
        }
        joining.Clear();
    }

    static bool Before(Component one, Component other) =>
        one.ComponentKind.Priority != other.ComponentKind.Priority ? one.ComponentKind.Priority < other.ComponentKind.Priority : one.Number < other.Number;
}
