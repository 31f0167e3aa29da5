/*
 * Finds out by reflection which loop callbacks a component class overrides and which priority its
 * attribute gives, and keeps the answer per type, so that later components of that type only look
 * it up.
 */
using System.Collections.Concurrent;
using System.Reflection;

namespace Pelmora.Engine;

/// <summary>
/// Each name except None must be that of a method of Component without its "On", because Read looks
/// methods up by it: FixedStep finds OnFixedStep. Each value is a bit of its own, so that they
/// combine.
/// </summary>
[Flags]
enum Callbacks { None = 0, FixedStep = 1, Update = 2, LateUpdate = 4, Gui = 8, Focus = 16, Quit = 32 }

/// What the loop must know of a component type: only the callbacks that it really has are ever called.
sealed record ComponentKind(int Priority, Callbacks Callbacks)
{
    static readonly ConcurrentDictionary<Type, ComponentKind> known = new();

    public static ComponentKind Of(Type type) => known.GetOrAdd(type, Read);

    static ComponentKind Read(Type type)
    {
        var callbacks = Callbacks.None;
        foreach (var callback in Enum.GetValues<Callbacks>())
            if (callback != Callbacks.None && Overrides(type, "On" + callback)) callbacks |= callback;
        return new(type.GetCustomAttribute<PriorityAttribute>()?.Value ?? 0, callbacks);
    }

    /// <summary>
    /// The declaring type is the most derived class that overrides the method, so an override
    /// inherited from a class in between counts too; only the empty one of Component does not.
    /// </summary>
    static bool Overrides(Type type, string method) =>
        type.GetMethod(method, BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic) is { } found
        && found.DeclaringType != typeof(Component);
}
