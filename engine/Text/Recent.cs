namespace Pelmora.Engine.Text;

/// Remembers what was asked for lately. When the newer half is full the older one is forgotten.
sealed class Recent<TKey, TValue>(int half) where TKey : notnull
{
    Dictionary<TKey, TValue> newer = [], older = [];

    public bool TryGet(TKey key, out TValue value)
    {
        if (newer.TryGetValue(key, out value!)) return true;
        if (!older.TryGetValue(key, out value!)) return false;
        Add(key, value);
        return true;
    }

    public void Add(TKey key, TValue value)
    {
        if (newer.Count >= half)
        {
            (newer, older) = (older, newer);
            newer.Clear();
        }
        newer[key] = value;
    }
}
