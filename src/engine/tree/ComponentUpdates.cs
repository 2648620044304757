/*
 * Runs `OnStart`, `OnUpdate` and `OnLateUpdate` for the components that `Component.Create` adds
 * and `Destroy` removes. `UpdateRunning` queues a component for its start, and `Update` empties
 * that queue before it updates anything. Both passes check `Running` before each call, so a
 * component that an earlier callback disabled or destroyed is skipped in the same tick.
 */
namespace Engine;

/// <summary>Calls the components' callbacks in each tick, in their order.</summary>
static class ComponentUpdates
{
    static readonly Dictionary<Type, (bool Update, bool Late)> overrides = [];
    static readonly Phase updates = new(), lateUpdates = new();
    static List<Component> notStarted = [], starting = [];

    internal static void Add(Component component)
    {
        // Reflection runs once per type. A type that overrides neither callback enters neither
        // list and costs nothing per tick.
        if (!overrides.TryGetValue(component.GetType(), out var overridden))
            overrides[component.GetType()] = overridden =
                (Overrides(component, "OnUpdate"), Overrides(component, "OnLateUpdate"));
        if (overridden.Update) updates.Add(component);
        if (overridden.Late) lateUpdates.Add(component);
    }

    internal static void Remove(Component component)
    {
        updates.Remove(component);
        lateUpdates.Remove(component);
    }

    internal static void QueueStart(Component component) => notStarted.Add(component);

    internal static void Update()
    {
        // Components added by an `OnStart` start in the same tick.
        while (notStarted.Count > 0)
        {
            (notStarted, starting) = (starting, notStarted);
            // The swap lets an `OnStart` queue more components without changing the list that is
            // being iterated.
            starting.Sort(Phase.ByOrder);
            foreach (Component component in starting)
            {
                // Disabling and enabling a component before its start queues it twice; `Started`
                // skips the second entry. One that is not running is dropped here, and
                // `UpdateRunning` queues it again when it next runs.
                if (component.Started || !component.Running) continue;
                component.Started = true;
                component.Start();
            }
            starting.Clear();
        }
        foreach (Component component in updates.Snapshot())
            if (component.Running && component.Started) component.Update();
    }

    internal static void LateUpdate()
    {
        foreach (Component component in lateUpdates.Snapshot())
            if (component.Running && component.Started) component.LateUpdate();
    }

    static bool Overrides(Component component, string name) => component.GetType()
        .GetMethod(name, System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)!.DeclaringType
        != typeof(Component);

    sealed class Phase
    {
        /// <summary>
        /// `List.Sort` is not stable, so the unique `CreationIndex` must settle equal orders.
        /// </summary>
        internal static readonly Comparison<Component> ByOrder =
            (a, b) => a.Order != b.Order ? a.Order.CompareTo(b.Order) : a.CreationIndex.CompareTo(b.CreationIndex);

        readonly List<Component> components = [];
        Component[] snapshot = [];
        bool changed;

        internal void Add(Component component)
        {
            components.Add(component);
            changed = true;
        }

        internal void Remove(Component component) => changed |= components.Remove(component);

        /// <summary>Returns a snapshot to iterate over: components added meanwhile are called from the next tick on.</summary>
        internal Component[] Snapshot()
        {
            // A change leads to a new array and leaves the old one as it was, so a loop already
            // under way stays valid.
            if (!changed) return snapshot;
            changed = false;
            components.Sort(ByOrder);
            return snapshot = [.. components];
        }
    }
}
