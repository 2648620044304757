using System.Collections;
using System.Reflection;

namespace Simulation.Tests;

/// <summary>Fills [Scratch] fields with random values. Neither snapshots nor checksums include them, so no step may read what an
/// earlier one has left there.</summary>
static class ScratchFields
{
    const BindingFlags own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    /// <summary>Changes the numbers and vectors in all objects that can be reached from `root`. Returns how many there
    /// were.</summary>
    public static int Fill(object root, Random random)
    {
        var visited = new HashSet<object>(ReferenceEqualityComparer.Instance) { root };
        var next = new Queue<object>(visited);
        int count = 0;
        while (next.TryDequeue(out object? owner))
        {
            if (owner is IEnumerable items)
            {
                foreach (object? item in items) Follow(item);
                continue;
            }
            for (Type? type = owner.GetType(); type != null; type = type.BaseType)
            {
                foreach (FieldInfo field in type.GetFields(own))
                {
                    if (!field.FieldType.IsValueType) Follow(field.GetValue(owner));
                    if (field.IsInitOnly || !StatePlan.IsMarked(field, typeof(ScratchAttribute))) continue;
                    if (CreateRandomValue(field.FieldType, random) is not { } value) continue;
                    field.SetValue(owner, value);
                    count++;
                }
            }
        }
        return count;

        void Follow(object? target)
        {
            if (target is null or string || target.GetType().IsValueType || StatePlan.IsShared(target.GetType())) return;
            if ((target is IEnumerable || target.GetType().Assembly == typeof(MatchSimulation).Assembly) && visited.Add(target))
                next.Enqueue(target);
        }
    }

    static object? CreateRandomValue(Type type, Random random) =>
        type == typeof(long) ? random.NextInt64(-100000, 100000)
        : type == typeof(SFix) ? SFix.FromRaw(random.NextInt64(-100000, 100000))
        : type == typeof(FixVector3) ? new FixVector3(random.Next(100000), random.Next(100000), random.Next(20000))
        : null;
}
