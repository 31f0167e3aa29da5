using System.Reflection;

namespace Pelmora.Engine;

/// What reports say about this program and its machine.
public sealed class Facts
{
    internal Facts() { }

#if DEBUG
    public bool DevelopmentBuild => true;
#else
    public bool DevelopmentBuild => false;
#endif

    public string Version { get; } = VersionOf(Assembly.GetEntryAssembly() ?? typeof(Facts).Assembly);
    public string EngineVersion { get; } = VersionOf(typeof(Facts).Assembly);

    public long HeapBytes => GC.GetTotalMemory(false);

    static string VersionOf(Assembly assembly)
    {
        var text = assembly.GetCustomAttribute<AssemblyInformationalVersionAttribute>()?.InformationalVersion.Split('+')[0];
        return string.IsNullOrWhiteSpace(text) ? "0.0.0" : text;
    }
}
