using System.Runtime.CompilerServices;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Scripts refer to the game's objects by an index in a small block of Lua memory (userdata). The game keeps an object
/// as long as Lua has its block: each tick, some of the indices are checked, and those that Lua has collected are released.
/// Structs, such as vectors, are copied into their block.</summary>
sealed class ScriptObjects(ScriptEngine engine)
{
    /// <summary>Identifies blocks created here, as opposed to those of other libraries.</summary>
    static readonly long signature = Random.Shared.NextInt64();
    const int headerSize = 16, isStruct = -1;

    /// <summary>Takes the place of a destroyed object in `objects`, so that error messages can name it.</summary>
    sealed record Destroyed(string Name)
    {
        public override string ToString() => $"{Name} (destroyed)";
    }

    /// <summary>Lua table with the block of each object.</summary>
    readonly int handles = engine.CreateWeakTable("v");
    readonly List<object?> objects = [];
    readonly Stack<int> free = new();
    readonly Dictionary<object, int> indices = new(ReferenceEqualityComparer.Instance);
    int sweepIndex;

    internal int Count => indices.Count;

    static ref byte At(nint address) => ref Unsafe.AddByteOffset(ref Unsafe.NullRef<byte>(), address);
    static T Get<T>(nint address) where T : struct => Unsafe.ReadUnaligned<T>(ref At(address));
    static void Set<T>(nint address, T value) where T : struct => Unsafe.WriteUnaligned(ref At(address), value);

    internal void Push(nint state, object value)
    {
        RawGet(state, Registry, handles);
        if (indices.TryGetValue(value, out int number))
        {
            RawGet(state, -1, number + 1);
            if (Type(state, -1) != Kind.Nil)
            {
                Remove(state, -2);
                return;
            }
            Pop(state);
        }
        else
        {
            if (!free.TryPop(out number))
            {
                number = objects.Count;
                objects.Add(null);
            }
            objects[number] = value;
            indices[value] = number;
        }
        nint block = NewUserdata(state, headerSize);
        Set(block, signature);
        Set(block + 8, number);
        Set(block + 12, 0);
        RawGet(state, Registry, engine.Members.GetClass(value.GetType()).Meta);
        SetMetatable(state, -2);
        PushValue(state, -1);
        RawSet(state, -3, number + 1);
        Remove(state, -2);
    }

    /// <summary>Copies a struct to and from a block.</summary>
    abstract class Copier
    {
        internal abstract int Size { get; }
        internal abstract void Write(nint to, object value);
        internal abstract object Read(nint from);
    }

    sealed class Copier<T> : Copier where T : struct
    {
        internal override int Size => Unsafe.SizeOf<T>();
        internal override void Write(nint to, object value) => Set(to, (T)value);
        internal override object Read(nint from) => Get<T>(from);
    }

    static readonly Dictionary<Type, int> copierIndices = [];
    static readonly List<Copier> copiers = [];

    /// <summary>Pushes a copy of a struct. Returns false for structs that contain references, which are passed as
    /// objects.</summary>
    internal bool PushStruct(nint state, object value, Type type)
    {
        if (!copierIndices.TryGetValue(type, out int number))
        {
            bool isBlittable =
                !(bool)typeof(RuntimeHelpers)
                    .GetMethod(nameof(RuntimeHelpers.IsReferenceOrContainsReferences))!.MakeGenericMethod(type)
                    .Invoke(null, null)!;
            if (isBlittable) copiers.Add((Copier)Activator.CreateInstance(typeof(Copier<>).MakeGenericType(type))!);
            copierIndices[type] = number = isBlittable ? copiers.Count - 1 : -1;
        }
        if (number < 0) return false;
        Copier copier = copiers[number];
        nint block = NewUserdata(state, headerSize + copier.Size);
        Set(block, signature);
        Set(block + 8, isStruct);
        Set(block + 12, number);
        copier.Write(block + headerSize, value);
        RawGet(state, Registry, engine.Members.GetClass(type).Meta);
        SetMetatable(state, -2);
        return true;
    }

    /// <summary>Returns the object or struct in a block. `null` if it has been released, or if another library created the
    /// block.</summary>
    internal object? Get(nint state, int index) => GetRaw(state, index) is var value and not Destroyed ? value : null;

    object? GetRaw(nint state, int index)
    {
        if (Length(state, index) < headerSize) return null;
        nint block = ToUserdata(state, index);
        if (Get<long>(block) != signature) return null;
        int number = Get<int>(block + 8);
        return number == isStruct ? copiers[Get<int>(block + 12)].Read(block + headerSize) : objects[number];
    }

    internal object? GetLive(nint state, int index)
    {
        object? value = GetRaw(state, index);
        if (value is Destroyed || !Exists(value)) throw new ScriptException($"{GetName(value)} is destroyed.");
        return value;
    }

    static bool Exists(object? value) => value switch
    {
        Node node => node.IsAlive,
        Component component => component.IsAlive,
        _ => true,
    };

    static string GetName(object? value) => value is Destroyed gone ? gone.Name : value?.ToString() ?? "It";

    /// <summary>Function for Lua: whether an object still exists. Other values exist unless they are nil.</summary>
    internal int IsAlive(nint state, int count)
    {
        Kind kind = count == 0 ? Kind.Nil : Type(state, 1);
        bool exists = kind != Kind.Nil;
        if (kind == Kind.Userdata) exists = Get(state, 1) is { } value && Exists(value);
        PushBoolean(state, exists ? 1 : 0);
        return 1;
    }

    /// <summary>Function for Lua: returns the text of an object.</summary>
    internal int Describe(nint state, int count)
    {
        object? value = GetRaw(state, 1);
        Lua.Push(state, value is Destroyed || Exists(value) ? value?.ToString() ?? "" : $"{GetName(value)} (destroyed)");
        return 1;
    }

    /// <summary>Releases what scripts no longer use. Destroyed objects are released even if scripts still refer to them, which
    /// breaks reference cycles between panels and script functions.</summary>
    internal void Sweep(int maxCount)
    {
        nint main = engine.MainState;
        if (objects.Count == 0) return;
        RawGet(main, Registry, handles);
        for (int left = Math.Min(maxCount, objects.Count); left > 0; left--)
        {
            sweepIndex = sweepIndex + 1 < objects.Count ? sweepIndex + 1 : 0;
            if (objects[sweepIndex] is not { } value) continue;
            RawGet(main, -1, sweepIndex + 1);
            bool used = Type(main, -1) != Kind.Nil;
            Pop(main);
            if (!Exists(value))
            {
                indices.Remove(value);
                objects[sweepIndex] = new Destroyed(GetName(value));
            }
            if (used) continue;
            indices.Remove(value);
            objects[sweepIndex] = null;
            free.Push(sweepIndex);
        }
        Pop(main);
    }

    internal void Clear()
    {
        objects.Clear();
        indices.Clear();
    }
}
