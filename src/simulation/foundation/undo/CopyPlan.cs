/*
 * Builds field-copying code for a class by reflection and compiles it once, so that the copies
 * themselves need no reflection. `For` finds a plan by type in `plans`; `CopyAll` reaches the same
 * plan through `Of<T>`. `AddFields` assigns writable fields as they are, so both objects then
 * share what these refer to, but copies the contents of readonly arrays, lists, dictionaries and
 * nested objects into those the target already has. The target must therefore own these before
 * `Copy` runs, from its constructor or from `MakeEmpty`.
 */
using System.Collections.Concurrent;
using System.Linq.Expressions;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>Copies the fields of objects of one class. Compiled once per class, so it is as fast as hand-written code.</summary>
sealed class CopyPlan
{
    /// <summary>
    /// `FieldsOf` walks up the base classes itself; without `DeclaredOnly` it would return
    /// inherited public and protected fields twice.
    /// </summary>
    const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
    static readonly ConcurrentDictionary<Type, CopyPlan> plans = new();

    /// <summary>Copies the fields of the first object to the second.</summary>
    public readonly Action<object, object> Copy;
    /// <summary>Getters of the readonly fields that take their own snapshots.</summary>
    public readonly Func<object, ISnapshots?>[] Parts;

    /// <summary>Copies all fields from one object to another, except those excluded from snapshots.</summary>
    public static void CopyAll<T>(T from, T to) where T : class => Of<T>.Plan.Copy(from, to);

    /// <summary>
    /// Saves the dictionary lookup after the first use of T. The plan follows T, not the object's
    /// runtime class: fields that a subclass adds are not copied.
    /// </summary>
    static class Of<T>
    {
        internal static readonly CopyPlan Plan = For(typeof(T));
    }

    /// <summary>
    /// Threads racing for a new type may each compile a plan, but they all get the one that was
    /// stored.
    /// </summary>
    public static CopyPlan For(Type type) => plans.GetOrAdd(type, static type => new CopyPlan(type));

    CopyPlan(Type type)
    {
        var from = Expression.Parameter(typeof(object));
        var to = Expression.Parameter(typeof(object));
        var source = Expression.Variable(type);
        var target = Expression.Variable(type);
        var lines = new List<Expression>
        {
            Expression.Assign(source, Expression.Convert(from, type)),
            Expression.Assign(target, Expression.Convert(to, type)),
        };
        AddFields(type, source, target, lines);
        Copy = Expression.Lambda<Action<object, object>>(
            Expression.Block(typeof(void), [source, target], lines), from, to).Compile();
        // `AddFields` emits no line for these fields, so `Copy` leaves them alone.
        Parts = [.. FieldsOf(type).Where(static field => field.IsInitOnly && IsPart(field.FieldType)).Select(field =>
        {
            var part = Expression.Convert(Expression.Field(Expression.Convert(from, type), field), typeof(ISnapshots));
            return Expression.Lambda<Func<object, ISnapshots?>>(part, from).Compile();
        })];
    }

    /// <summary>
    /// A readonly `int` or `string` fits no case and keeps the target's value; a readonly
    /// `HashSet&lt;int&gt;` throws while the plan is built. Nested plain objects are unrolled into
    /// the same `lines` by declared type, so a class must not lead back to itself through such
    /// fields, or the recursion would not end.
    /// </summary>
    static void AddFields(Type type, Expression source, Expression target, List<Expression> lines)
    {
        foreach (var field in FieldsOf(type))
        {
            Expression from = Expression.Field(source, field), to = Expression.Field(target, field);
            if (!field.IsInitOnly) lines.Add(Expression.Assign(to, from));
            else if (CopierOf(field.FieldType) is { } copier) lines.Add(Expression.Call(copier, from, to));
            else if (IsPlainObject(field.FieldType)) AddFields(field.FieldType, from, to, lines);
            else if (field.FieldType.IsGenericType && !IsPart(field.FieldType))
                throw new NotSupportedException($"{field.DeclaringType!.Name}.{field.Name} can't be copied: use an array "
                    + "or a list, or exclude it from snapshots by an attribute.");
        }
    }

    static IEnumerable<FieldInfo> FieldsOf(Type type)
    {
        for (Type? t = type; t != null && t != typeof(object); t = t.BaseType)
            foreach (var field in t.GetFields(Own))
                if (!StatePlan.IsExcluded(field) && !StatePlan.IsMarked(field, typeof(NoSnapshotAttribute)))
                    yield return field;
    }

    /// <summary>Whether an object of this type belongs to its owner alone and is never replaced or null, so that its fields can
    /// be copied in place.</summary>
    static bool IsPlainObject(Type type) =>
        type.IsClass && type.Assembly == typeof(CopyPlan).Assembly && !IsPart(type) && !StatePlan.IsShared(type);

    static bool IsPart(Type type) => typeof(ISnapshots).IsAssignableFrom(type);

    static MethodInfo? CopierOf(Type type)
    {
        if (type.IsArray) return Make(nameof(CopyArray), type.GetElementType()!);
        if (!type.IsGenericType) return null;
        if (type.GetGenericTypeDefinition() == typeof(Dictionary<,>)) return Make(nameof(CopyMap), type.GetGenericArguments());
        return type.GetGenericTypeDefinition() == typeof(List<>) ? Make(nameof(CopyList), type.GetGenericArguments()) : null;

        // Looks the copier up by name alone, so the copiers must stay non-public, static and
        // without overloads.
        static MethodInfo Make(string name, params Type[] arguments) =>
            typeof(CopyPlan).GetMethod(name, BindingFlags.Static | BindingFlags.NonPublic)!.MakeGenericMethod(arguments);
    }

    /// <summary>
    /// Throws if `to` is shorter. If it is longer, the rest keeps its old values: copying 3
    /// elements into 5 leaves the last 2.
    /// </summary>
    static void CopyArray<T>(T[] from, T[] to) => from.AsSpan().CopyTo(to);

    static void CopyList<T>(List<T> from, List<T> to)
    {
        // Must come before `AsSpan(to)`, since growing may replace the list's inner array.
        CollectionsMarshal.SetCount(to, from.Count);
        CollectionsMarshal.AsSpan(from).CopyTo(CollectionsMarshal.AsSpan(to));
    }

    static void CopyMap<TKey, TValue>(Dictionary<TKey, TValue> from, Dictionary<TKey, TValue> to) where TKey : notnull
    {
        // Without this, `Add` would throw on a key left from the last copy. The capacity stays for
        // reuse.
        to.Clear();
        foreach (var (key, value) in from) to.Add(key, value);
    }

    /// <summary>Creates an object of the same class whose arrays, collections and nested objects have room for the contents of
    /// `like`.</summary>
    public static object MakeEmpty(object like)
    {
        // Runs no constructor or field initialiser, so writable fields stay null or zero until
        // `Copy` fills them.
        object copy = RuntimeHelpers.GetUninitializedObject(like.GetType());
        foreach (var field in FieldsOf(like.GetType()))
        {
            if (!field.IsInitOnly || field.GetValue(like) is not { } value) continue;
            // Arrays need their full length now, because `CopyArray` can't grow them; lists and
            // dictionaries start empty and grow when copied into.
            if (value is Array array) field.SetValue(copy, Array.CreateInstance(array.GetType().GetElementType()!, array.Length));
            else if (CopierOf(field.FieldType) != null) field.SetValue(copy, Activator.CreateInstance(field.FieldType));
            else if (IsPlainObject(field.FieldType)) field.SetValue(copy, MakeEmpty(value));
        }
        return copy;
    }
}
