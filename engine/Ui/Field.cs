namespace Pelmora.Engine.Ui;

/// A control that holds a value which the user can change, with a label of its own.
public abstract class Field<T> : Element
{
    readonly Label caption = new(classes: "field-label") { Picking = false };
    T value;

    protected Field(string label, T value)
    {
        this.value = value;
        AddPart(caption);
        Label = label;
    }

    public string Label
    {
        get => caption.Text;
        set
        {
            caption.Text = value;
            caption.Style.Display = caption.Text.Length > 0 ? Display.Flex : Display.None;
        }
    }

    public T Value
    {
        get => value;
        set
        {
            if (!Take(value)) return;
            Changed?.Invoke(this.value);
            Tree?.Send(this, new ChangeEvent());
        }
    }

    /// Raised after each change, also while the user is still typing or dragging.
    public event Action<T>? Changed;

    /// Shows another value without telling anybody. One that is there already changes nothing at all.
    public void SetSilently(T value) => Take(value);

    bool Take(T next)
    {
        next = Limit(next);
        if (EqualityComparer<T>.Default.Equals(value, next)) return false;
        value = next;
        Show(next);
        return true;
    }

    protected virtual T Limit(T value) => value;

    /// Brings the control in line with its new value.
    protected abstract void Show(T value);
}
