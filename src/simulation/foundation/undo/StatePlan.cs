/*
 * Turns simulation objects into a flat run of numbers and texts in a `StateImage`, and describes
 * that run with named slots. `For` picks and caches one plan per type: `ObjectPlan` for a plain
 * object or boxed value, a `CollectionPlan` subclass for arrays and the known collections.
 * Building a plan walks the fields by reflection and compiles the calls that `AddSlots` gathers;
 * writing then only runs the compiled delegate. Slots and calls are added in pairs, so their order
 * agrees. References to other objects are not followed here but handed to
 * `StateImage.AddReference`.
 */
using System.Collections.Concurrent;
using System.Linq.Expressions;
using System.Reflection;
using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>
/// Number, Text and the two reference kinds follow the call that writes the slot. Owned and
/// Referred are both written by `AddReference`; they differ in whether the holder is taken to own
/// the target, as with a readonly field, an array, a generic collection or an element of a
/// collection.
/// </summary>
enum SlotKind { Number, Text, Owned, Referred }

/// <summary>Describes one number in a `StateImage`. `Name` is the path of the field relative to the object.</summary>
readonly record struct StateSlot(string Name, Type Type, SlotKind Kind);

/// <summary>Writes objects of one class as numbers. Compiled once per class, so it is as fast as hand-written code.</summary>
abstract class StatePlan
{
    /// <summary>
    /// Two threads that ask for a new type at once may both build a plan, but `GetOrAdd` keeps one
    /// and returns it to both. A plan holds nothing about a single object, so it can be reused
    /// freely.
    /// </summary>
    static readonly ConcurrentDictionary<Type, StatePlan> plans = new();
    /// <summary>
    /// Keyed by identity, so content that overrides `Equals` is not merged with an equal twin. A
    /// name is read once and kept, so later changes to the content's name do not show.
    /// </summary>
    static readonly ConcurrentDictionary<object, string> sharedNames = new(ReferenceEqualityComparer.Instance);

    /// <summary>The numbers written for the object or, in a collection, for each element.</summary>
    public StateSlot[] Slots { get; protected init; } = [];
    /// <summary>
    /// Tells a reader whether `Slots` covers the whole object or repeats: with three slots, a list
    /// of five elements writes fifteen entries.
    /// </summary>
    public virtual bool IsCollection => false;
    /// <summary>
    /// The target must be of the type the plan was made for, since the plans cast it. Collection
    /// plans write the elements only, without a count.
    /// </summary>
    public abstract void Write(StateImage image, object target);

    /// <summary>
    /// Pass the runtime type of the object, not the declared type of a field, or the fields of a
    /// derived class are left out.
    /// </summary>
    public static StatePlan For(Type type) => plans.GetOrAdd(type, static type => Make(type));

    static StatePlan Make(Type type)
    {
        // Only arrays of rank one can be cast to `T[]` and read as a span. Those of higher rank
        // are caught further down.
        if (type.IsArray && type.GetArrayRank() == 1)
            return Create(typeof(ArrayPlan<>), type.GetElementType()!);
        if (type.IsGenericType)
        {
            // Definitions are compared exactly, so a class derived from `List<>` does not match
            // and is written field by field.
            var kind = type.GetGenericTypeDefinition();
            var arguments = type.GetGenericArguments();
            if (kind == typeof(List<>)) return Create(typeof(ListPlan<>), arguments);
            if (kind == typeof(CircularBuffer<>)) return Create(typeof(RingPlan<>), arguments);
            if (kind == typeof(Dictionary<,>) || kind == typeof(SortedDictionary<,>))
                return Create(typeof(MapPlan<,>), arguments);
            if (kind == typeof(HashSet<>)) return Create(typeof(SetPlan<>), arguments);
            // The enumeration order is part of the state here: a queue gives its oldest item
            // first, a stack its newest.
            if (kind == typeof(Queue<>) || kind == typeof(Stack<>)) return Create(typeof(SequencePlan<>), arguments);
        }
        if (type.IsArray) return Create(typeof(SequencePlan<>), type.GetElementType()!);
        return new ObjectPlan(type);

        static StatePlan Create(Type plan, params Type[] arguments) =>
            (StatePlan)Activator.CreateInstance(plan.MakeGenericType(arguments))!;
    }

    /// <summary>Whether the type is content shared by all matches. It is written by name, without its fields.</summary>
    internal static bool IsShared(Type type) =>
        type == typeof(Type) || type.Namespace == nameof(Config) || type.IsDefined(typeof(SharedAttribute), false);

    /// <summary>
    /// Tries each name as a field, then as a property, and takes the first value that is not null.
    /// A class `Kit` whose `name` is null and whose `ID` is 7 gives "Kit 7"; with none of the three
    /// it gives "Kit".
    /// </summary>
    static string NameOfShared(object content) => sharedNames.GetOrAdd(content, static content =>
    {
        const BindingFlags All = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        foreach (string name in (string[])["name", "Name", "ID"])
        {
            object? value = content.GetType().GetField(name, All)?.GetValue(content)
                ?? content.GetType().GetProperty(name, All)?.GetValue(content);
            if (value != null) return $"{content.GetType().Name} {value}";
        }
        return content.GetType().Name;
    });

    static void WriteShared(StateImage image, object? content) =>
        image.AddText(content == null ? null : NameOfShared(content));

    /// <summary>
    /// Handlers are listed in the order they are called, as "Type.Method". One without a target
    /// gives just ".Method". Two targets of the same class look alike, because no reference to the
    /// target is written.
    /// </summary>
    static void WriteHandlers(StateImage image, Delegate? handlers)
    {
        if (handlers == null)
            image.AddText(null);
        else
            image.AddText(string.Join(", ", handlers.GetInvocationList().Select(
                static handler => $"{handler.Target?.GetType().Name}.{handler.Method.Name}")));
    }

    /// <summary>
    /// A mark on the field always excludes it, but a mark on its type does not if that type is
    /// shared. Snapshot rings are left out because they hold past states, not the present one.
    /// </summary>
    internal static bool IsExcluded(FieldInfo field)
    {
        var type = field.FieldType;
        if (IsMarked(field, typeof(ScratchAttribute)) || type.IsDefined(typeof(ScratchAttribute)) && !IsShared(type)) return true;
        return type.IsGenericType && type.GetGenericTypeDefinition() == typeof(SnapshotRing<>);
    }

    /// <summary>Whether the field, or the auto-property it backs, has the attribute.</summary>
    internal static bool IsMarked(FieldInfo field, Type attribute)
    {
        if (field.IsDefined(attribute)) return true;
        // The field behind an auto-property `Count` is named `<Count>k__BackingField`, and the
        // slice yields `Count`. If no property of that name exists, the lookup gives null and the
        // result is false.
        if (!field.Name.StartsWith('<')) return false;
        string property = field.Name[1..field.Name.IndexOf('>')];
        return field.DeclaringType!.GetProperty(property,
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
            ?.IsDefined(attribute) == true;
    }

    /// <summary>
    /// Yields the fields of the base class first. Each level is asked for its own fields, since
    /// reflection on a derived type omits the private fields of its bases. Sorting by metadata
    /// token fixes the order, which `GetFields` does not guarantee.
    /// </summary>
    static IEnumerable<FieldInfo> FieldsOf(Type type)
    {
        var bases = new Stack<Type>();
        // For C derived from B derived from A, this pushes C, B, A, and the stack then enumerates
        // A, B, C.
        for (var t = type; t != null && t != typeof(object) && t != typeof(ValueType); t = t.BaseType) bases.Push(t);
        return bases.SelectMany(static t => t
            .GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
            .OrderBy(static field => field.MetadataToken))
            .Where(static field => !IsExcluded(field));
    }

    /// <summary>
    /// The leading dot lets nested names be joined: field `spin` of a struct in field `body`
    /// becomes ".body.spin".
    /// </summary>
    static string NameOf(FieldInfo field) =>
        "." + (field.Name.StartsWith('<') ? field.Name[1..field.Name.IndexOf('>')] : field.Name);

    /// <summary>Adds the slots for a value of this type, and the method calls that write the value.</summary>
    static void AddSlots(Type type, Expression value, string name, bool owned, ParameterExpression image,
        List<StateSlot> slots, List<Expression> calls)
    {
        // Adds one slot and its one call together; adding either alone would shift every later
        // slot against the numbers.
        void Call(string method, Expression argument, SlotKind kind)
        {
            slots.Add(new(name, type, kind));
            // Looks among the non-public instance methods of `StateImage` first, then among the
            // private statics here, which take the image as first argument. Each name must stay
            // unique in its class, as an overload makes `GetMethod` throw.
            var target = typeof(StateImage).GetMethod(method, BindingFlags.Instance | BindingFlags.NonPublic);
            var general = target ?? typeof(StatePlan).GetMethod(method, BindingFlags.Static | BindingFlags.NonPublic)!;
            calls.Add(target != null ? Expression.Call(image, target, argument) : Expression.Call(general, image, argument));
        }

        // The order of the tests matters. A bool has no conversion to long, and a float converted
        // like an integer would lose its fraction, so both come before the primitive case; 1.5f is
        // written as its bits, 1069547520. A ulong above the range of long wraps to a negative
        // number. The last branch inlines structs and `PartOfOwner` classes, whose reference must
        // therefore not be null. Fields of a struct inherit `owned`, while those of a class go by
        // their own readonly mark.
        if (type == typeof(SFix))
            Call(nameof(StateImage.Add), Expression.Field(value, nameof(SFix.rawValue)), SlotKind.Number);
        else if (type == typeof(bool))
            Call(nameof(StateImage.Add), Expression.Condition(value, Expression.Constant(1L), Expression.Constant(0L)),
                SlotKind.Number);
        else if (type == typeof(float))
            Call(nameof(StateImage.Add), Expression.Convert(Expression.Call(
                typeof(BitConverter).GetMethod(nameof(BitConverter.SingleToInt32Bits))!, value), typeof(long)), SlotKind.Number);
        else if (type == typeof(double))
            Call(nameof(StateImage.Add), Expression.Call(
                typeof(BitConverter).GetMethod(nameof(BitConverter.DoubleToInt64Bits))!, value), SlotKind.Number);
        else if (type.IsPrimitive || type.IsEnum)
            Call(nameof(StateImage.Add), Expression.Convert(value, typeof(long)), SlotKind.Number);
        else if (type == typeof(string))
            Call(nameof(StateImage.AddText), value, SlotKind.Text);
        else if (typeof(Delegate).IsAssignableFrom(type))
            Call(nameof(WriteHandlers), value, SlotKind.Text);
        else if (IsShared(type))
            Call(nameof(WriteShared), value, SlotKind.Text);
        else if (!type.IsValueType && !type.IsDefined(typeof(PartOfOwnerAttribute)))
            Call(nameof(StateImage.AddReference), value,
                owned || type.IsArray || IsCollectionType(type) ? SlotKind.Owned : SlotKind.Referred);
        else
            foreach (var field in FieldsOf(type))
                AddSlots(field.FieldType, Expression.Field(value, field), name + NameOf(field),
                    type.IsValueType ? owned : field.IsInitOnly, image, slots, calls);
    }

    /// <summary>
    /// Wider than the list in `Make`: a generic type that can be enumerated counts, even if it is
    /// then written by an `ObjectPlan`.
    /// </summary>
    static bool IsCollectionType(Type type) =>
        type.IsGenericType && typeof(System.Collections.IEnumerable).IsAssignableFrom(type);

    /// <summary>
    /// Compiles the writer for one element. Names start from the empty string, so a list of int has
    /// a single slot with an empty name, and class elements count as owned.
    /// </summary>
    static Action<StateImage, T> Writer<T>(out StateSlot[] slots)
    {
        var image = Expression.Parameter(typeof(StateImage));
        var value = Expression.Parameter(typeof(T));
        var list = new List<StateSlot>();
        var calls = new List<Expression>();
        AddSlots(typeof(T), value, "", owned: true, image, list, calls);
        slots = list.ToArray();
        return Expression.Lambda<Action<StateImage, T>>(Block(calls), image, value).Compile();
    }

    /// <summary>
    /// `Expression.Block` rejects an empty list, which arises when a type has no fields left to
    /// write.
    /// </summary>
    static Expression Block(List<Expression> calls) =>
        calls.Count == 0 ? Expression.Empty() : Expression.Block(typeof(void), calls);

    sealed class ObjectPlan : StatePlan
    {
        readonly Action<StateImage, object> write;

        public ObjectPlan(Type type)
        {
            var image = Expression.Parameter(typeof(StateImage));
            var target = Expression.Parameter(typeof(object));
            var value = Expression.Variable(type);
            var slots = new List<StateSlot>();
            // Casts once into a typed local that the later calls all read; for a boxed struct this
            // unboxes it.
            var calls = new List<Expression> { Expression.Assign(value, Expression.Convert(target, type)) };
            // Values, shared content and strings are written whole, as a single value would be in
            // a field. A class marked as scratch falls through both branches and gets no slots.
            if (type.IsValueType || IsShared(type) || type == typeof(string))
                AddSlots(type, value, "", owned: true, image, slots, calls);
            else if (!type.IsDefined(typeof(ScratchAttribute)))
                foreach (var field in FieldsOf(type))
                    AddSlots(field.FieldType, Expression.Field(value, field), NameOf(field), field.IsInitOnly, image,
                        slots, calls);
            Slots = slots.ToArray();
            var body = Expression.Block([value], Block(calls));
            write = Expression.Lambda<Action<StateImage, object>>(body, image, target).Compile();
        }

        public override void Write(StateImage image, object target) => write(image, target);
    }

    abstract class CollectionPlan<T> : StatePlan
    {
        protected readonly Action<StateImage, T> write;

        protected CollectionPlan()
        {
            write = Writer<T>(out var slots);
            Slots = slots;
        }

        public override bool IsCollection => true;

        protected void WriteAll(StateImage image, ReadOnlySpan<T> items)
        {
            foreach (var item in items) write(image, item);
        }
    }

    sealed class ArrayPlan<T> : CollectionPlan<T>
    {
        public override void Write(StateImage image, object target) => WriteAll(image, (T[])target);
    }

    sealed class ListPlan<T> : CollectionPlan<T>
    {
        /// <summary>
        /// The span looks straight into the list's storage, so the list must not grow or shrink
        /// during the write.
        /// </summary>
        public override void Write(StateImage image, object target) =>
            WriteAll(image, CollectionsMarshal.AsSpan((List<T>)target));
    }

    sealed class RingPlan<T> : CollectionPlan<T>
    {
        public override void Write(StateImage image, object target)
        {
            var ring = (CircularBuffer<T>)target;
            // Goes by index from 0, so where the items lie in the buffer's storage does not
            // matter.
            for (int i = 0; i < ring.Count(); i++) write(image, ring.GetValue(i));
        }
    }

    sealed class SequencePlan<T> : CollectionPlan<T>
    {
        public override void Write(StateImage image, object target)
        {
            // The non-generic interface is the one that queues, stacks and arrays of higher rank
            // have in common.
            foreach (T item in (System.Collections.IEnumerable)target) write(image, item);
        }
    }

    /// <summary>Writes a set in sorted order, because its enumeration order is not part of the state.</summary>
    sealed class SetPlan<T> : CollectionPlan<T>
    {
        public override void Write(StateImage image, object target) => WriteAll(image, Sorted((HashSet<T>)target));
    }

    sealed class MapPlan<TKey, TValue> : CollectionPlan<KeyValuePair<TKey, TValue>>
    {
        public override void Write(StateImage image, object target)
        {
            var map = (IDictionary<TKey, TValue>)target;
            // Each pair is a struct, so `AddSlots` inlines it and the slots of key and value
            // alternate from entry to entry.
            foreach (var key in Sorted(map.Keys)) write(image, new(key, map[key]));
        }
    }

    /// <summary>
    /// Sorts a copy and leaves the collection alone. Strings compare by ordinal, since the default
    /// depends on the culture: "B" comes before "a" on each machine. Elements need the non-generic
    /// `IComparable` to be sorted; others keep their enumeration order.
    /// </summary>
    static T[] Sorted<T>(ICollection<T> items)
    {
        var sorted = items.ToArray();
        if (typeof(T) == typeof(string)) Array.Sort((string[])(object)sorted, StringComparer.Ordinal);
        else if (typeof(IComparable).IsAssignableFrom(typeof(T))) Array.Sort(sorted);
        return sorted;
    }
}
