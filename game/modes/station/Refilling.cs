using Pelmora.Engine.Ui;

namespace Pelmora.Modes.Station;

static class Refilling
{
    /// Fills a sheet anew. Whoever types into one of its fields goes on typing there.
    public static void Refill(this Element list, Action fill)
    {
        var typing = list.Tree?.Focused is TextField field && list.Contains(field) ? field : null;
        var (label, caret) = (typing?.Label, typing?.Caret ?? 0);
        list.Clear();
        fill();
        if (typing is not null && Find(list) is { } same)
        {
            same.Focus();
            same.Select(caret, caret);
        }

        TextField? Find(Element element) => element is TextField found && found.Label == label ? found : element.Children.Select(Find).FirstOrDefault(each => each is not null);
    }
}
