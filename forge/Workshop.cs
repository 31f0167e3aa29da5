using System.Collections.Concurrent;
using System.Security.Cryptography;
using System.Text;

namespace Pelmora.Forge;

/// Makes what has changed, side by side, and clears away what nothing makes any more.
sealed class Workshop(string folder, IReadOnlyList<(Type Kind, Product Product)> products)
{
    readonly Ledger ledger = new(Path.Combine(folder, "made.txt"));
    readonly ConcurrentDictionary<string, Ledger.Entry> entries = new(StringComparer.Ordinal);
    Dictionary<string, Ledger.Entry> before = [];
    int made, failed;

    /// Every product and every member of a series in this program, with the type that others name in `After`.
    public static IReadOnlyList<(Type, Product)> Find()
    {
        var found = new List<(Type, Product)>();
        foreach (var type in typeof(Workshop).Assembly.GetTypes().OrderBy(type => type.FullName, StringComparer.Ordinal))
        {
            if (type.IsAbstract || type.GetConstructor([]) is null) continue;
            if (typeof(Product).IsAssignableFrom(type)) found.Add((type, (Product)Activator.CreateInstance(type)!));
            else if (typeof(ISeries).IsAssignableFrom(type)) found.AddRange(((ISeries)Activator.CreateInstance(type)!).Products.Select(one => (type, one)));
        }
        return found;
    }

    /// Says how many were made and how many failed.
    public (int Made, int Failed) Run()
    {
        Directory.CreateDirectory(folder);
        before = ledger.Read();
        var waiting = products.ToList();
        var ready = new HashSet<Type>();
        while (waiting.Count > 0)
        {
            var open = waiting.Select(each => each.Kind).ToHashSet();
            var next = waiting.FindAll(each => !each.Product.After.Any(open.Contains));
            if (next.Count == 0) throw new InvalidOperationException($"These wait for each other: {string.Join(", ", open.Select(kind => kind.Name))}");
            Parallel.ForEach(next, each => Finish(each.Product));
            waiting.RemoveAll(next.Contains);
        }
        CheckOwners();
        ClearAway();
        ledger.Write(entries);
        return (made, failed);
    }

    void Finish(Product product)
    {
        try
        {
            var digest = DigestOf(product);
            if (before.TryGetValue(product.Name, out var old) && old.Digest == digest && old.Files.All(file => File.Exists(Path.Combine(folder, file))))
            {
                Enter(product.Name, old);
                return;
            }
            var output = new Output(folder);
            product.Make(output);
            Enter(product.Name, new(digest, output.Names));
            Interlocked.Increment(ref made);
        }
        catch (Exception error)
        {
            Interlocked.Increment(ref failed);
            // The form in which the build shows a line as its own error.
            Console.Error.WriteLine($"forge : error MAKE : {product.Name}: {error.GetBaseException().Message.ReplaceLineEndings(" ")}");
            Console.Error.WriteLine(error);
        }
    }

    void Enter(string name, Ledger.Entry entry)
    {
        if (!entries.TryAdd(name, entry)) throw new InvalidOperationException("Two products have this name.");
    }

    string DigestOf(Product product)
    {
        var text = new StringBuilder(product.Name).Append('\n');
        var code = product.GetType().Namespace!.Split('.');
        var own = code.Length > 2 ? $"forge/{string.Join('/', code[2..])}/**/*.cs" : $"forge/{product.GetType().Name}.cs";
        foreach (var pattern in product.Inputs.Prepend(own).Prepend("forge/*.cs"))
        {
            var files = Source.Files(pattern);
            if (files.Count == 0) throw new FileNotFoundException($"There is no {pattern}.");
            foreach (var file in files) text.Append(file).Append(' ').Append(Source.Digest(file)).Append('\n');
        }
        foreach (var (kind, earlier) in products)
            if (product.After.Contains(kind))
                text.Append(entries.TryGetValue(earlier.Name, out var entry) ? entry.Digest : throw new InvalidOperationException($"{earlier.Name} is missing.")).Append('\n');
        return Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(text.ToString())));
    }

    void CheckOwners()
    {
        foreach (var twice in entries.SelectMany(entry => entry.Value.Files.Select(file => (file, entry.Key))).GroupBy(each => each.file).Where(group => group.Count() > 1))
        {
            failed++;
            Console.Error.WriteLine($"forge : error MAKE : {twice.Key} is made by {string.Join(" and by ", twice.Select(each => each.Key))}");
        }
    }

    void ClearAway()
    {
        var kept = entries.Values.SelectMany(entry => entry.Files).ToHashSet(StringComparer.Ordinal);
        foreach (var file in before.Values.SelectMany(entry => entry.Files))
            if (!kept.Contains(file)) File.Delete(Path.Combine(folder, file));
    }
}
