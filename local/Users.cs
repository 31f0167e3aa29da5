using System.Collections.Concurrent;
using System.ComponentModel;
using System.Diagnostics;

namespace Pelmora.Local;

/// The running programs that have asked for this very service.
sealed class Users
{
    readonly ConcurrentDictionary<int, Process> programs = new();

    /// There were some, and all of them have ended.
    public bool HaveGone => !programs.IsEmpty && programs.Values.All(program => program.HasExited);

    public void Add(int id)
    {
        // Linux may have given the number of an ended one to another.
        if (programs.TryGetValue(id, out var known) && !known.HasExited) return;
        try
        {
            var program = Process.GetProcessById(id);
            // Windows soon gives the number to another program, unless somebody holds on to this one.
            if (OperatingSystem.IsWindows()) _ = program.SafeHandle;
            programs[id] = program;
        }
        // It has just ended, or is none of ours.
        catch (Exception error) when (error is ArgumentException or InvalidOperationException or Win32Exception) { }
    }
}
