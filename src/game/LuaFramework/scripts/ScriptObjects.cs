using System.Runtime.CompilerServices;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Scripts refer to the game's objects by an index in a small block of Lua memory (userdata). The game keeps an object
/// as long as Lua has its block: each tick, some of the indices are checked, and those that Lua has collected are released.
/// Structs, such as vectors, are copied into their block.</summary>
public sealed partial class ScriptEngine
{
    /// <summary>Identifies blocks created here, as opposed to those of other libraries.</summary>
    static readonly long signature = Random.Shared.NextInt64();
    const int headerSize = 16, isStruct = -1;

    /// <summary>Replaces an object that has been destroyed.</summary>
    sealed record Destroyed(string Name)
    {
        public override string ToString() => $"{Name} (destroyed)";
    }

    readonly int handles;
    readonly List<object?> objects = [];
    readonly Stack<int> free = new();
    readonly Dictionary<object, int> indices = new(ReferenceEqualityComparer.Instance);
    int sweepIndex;

    /// <summary>Number of game objects that scripts refer to, and of their tables and functions that the game refers
    /// to.</summary>
    public int ObjectCount => indices.Count;
    public int ReferenceCount => values.Count + coroutineCount;

    static ref byte At(nint address) => ref Unsafe.AddByteOffset(ref Unsafe.NullRef<byte>(), address);
    static T Get<T>(nint address) where T : struct => Unsafe.ReadUnaligned<T>(ref At(address));
    static void Set<T>(nint address, T value) where T : struct => Unsafe.WriteUnaligned(ref At(address), value);

    void PushObject(nint state, object value)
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
        RawGet(state, Registry, ClassFor(value.GetType()).Meta);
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

    /// <summary>Returns false for structs that contain references. They are passed as objects.</summary>
    bool PushStruct(nint state, object value, Type type)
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
        RawGet(state, Registry, ClassFor(type).Meta);
        SetMetatable(state, -2);
        return true;
    }

    /// <summary>The object or struct in a block, or null if another library created it.</summary>
    object? GetObject(nint state, int index)
    {
        if (Length(state, index) < headerSize) return null;
        nint block = ToUserdata(state, index);
        if (Get<long>(block) != signature) return null;
        int number = Get<int>(block + 8);
        return number == isStruct ? copiers[Get<int>(block + 12)].Read(block + headerSize) : objects[number];
    }

    object? GetLiveObject(nint state, int index)
    {
        object? value = GetObject(state, index);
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

    int IsAlive(nint state, int count)
    {
        Kind kind = count == 0 ? Kind.Nil : Type(state, 1);
        bool exists = kind != Kind.Nil;
        if (kind == Kind.Userdata) exists = GetObject(state, 1) is { } value && value is not Destroyed && Exists(value);
        PushBoolean(state, exists ? 1 : 0);
        return 1;
    }

    int Describe(nint state, int count)
    {
        object? value = GetObject(state, 1);
        Lua.Push(state, value is Destroyed || Exists(value) ? value?.ToString() ?? "" : $"{GetName(value)} (destroyed)");
        return 1;
    }

    int Print(nint state, int count)
    {
        Log.Info(Text(state, 1));
        return 0;
    }

    /// <summary>Releases what scripts no longer use. Destroyed objects are released even if scripts still refer to them, which
    /// breaks reference cycles between panels and script functions.</summary>
    void Sweep(int maxCount)
    {
        while (finalized.TryDequeue(out int reference)) ReleaseReference(reference);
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
}
