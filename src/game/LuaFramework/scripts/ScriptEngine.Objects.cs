using System.Runtime.CompilerServices;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Scripts refer to the game's objects by an index in a small block of Lua memory (userdata). The game keeps an object
/// as long as Lua has its block: each tick, some of the indices are checked, and those that Lua has collected are released.
/// Structs, such as vectors, are copied into their block.</summary>
public sealed partial class ScriptEngine
{
    /// <summary>Identifies blocks created here, as opposed to those of other libraries.</summary>
    static readonly long stamp = Random.Shared.NextInt64();
    const int head = 16, byValue = -1;

    /// <summary>Replaces an object that has been destroyed.</summary>
    sealed record Gone(string Name)
    {
        public override string ToString() => $"{Name} (destroyed)";
    }

    readonly int handles;
    readonly List<object?> held = [];
    readonly Stack<int> free = new();
    readonly Dictionary<object, int> numbers = new(ReferenceEqualityComparer.Instance);
    int swept;

    /// <summary>Number of game objects that scripts refer to, and of their tables and functions that the game refers
    /// to.</summary>
    public int Handles => numbers.Count;
    public int Functions => values.Count + waiting;

    static ref byte At(nint address) => ref Unsafe.AddByteOffset(ref Unsafe.NullRef<byte>(), address);
    static T Get<T>(nint address) where T : struct => Unsafe.ReadUnaligned<T>(ref At(address));
    static void Set<T>(nint address, T value) where T : struct => Unsafe.WriteUnaligned(ref At(address), value);

    void PushObject(nint state, object value)
    {
        RawGet(state, Registry, handles);
        if (numbers.TryGetValue(value, out int number))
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
                number = held.Count;
                held.Add(null);
            }
            held[number] = value;
            numbers[value] = number;
        }
        nint block = NewUserdata(state, head);
        Set(block, stamp);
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

    static readonly Dictionary<Type, int> copierOf = [];
    static readonly List<Copier> copiers = [];

    /// <summary>Returns false for structs that contain references. They are passed as objects.</summary>
    bool PushStruct(nint state, object value, Type type)
    {
        if (!copierOf.TryGetValue(type, out int number))
        {
            bool bare =
                !(bool)typeof(RuntimeHelpers)
                    .GetMethod(nameof(RuntimeHelpers.IsReferenceOrContainsReferences))!.MakeGenericMethod(type)
                    .Invoke(null, null)!;
            if (bare) copiers.Add((Copier)Activator.CreateInstance(typeof(Copier<>).MakeGenericType(type))!);
            copierOf[type] = number = bare ? copiers.Count - 1 : -1;
        }
        if (number < 0) return false;
        Copier copier = copiers[number];
        nint block = NewUserdata(state, head + copier.Size);
        Set(block, stamp);
        Set(block + 8, byValue);
        Set(block + 12, number);
        copier.Write(block + head, value);
        RawGet(state, Registry, ClassFor(type).Meta);
        SetMetatable(state, -2);
        return true;
    }

    /// <summary>The object or struct in a block, or null if another library created it.</summary>
    object? Block(nint state, int index)
    {
        if (Length(state, index) < head) return null;
        nint block = ToUserdata(state, index);
        if (Get<long>(block) != stamp) return null;
        int number = Get<int>(block + 8);
        return number == byValue ? copiers[Get<int>(block + 12)].Read(block + head) : held[number];
    }

    object? Held(nint state, int index)
    {
        object? value = Block(state, index);
        if (value is Gone || !Lives(value)) throw new ScriptException($"{Called(value)} is destroyed.");
        return value;
    }

    static bool Lives(object? value) => value switch
    {
        Node node => node.IsAlive,
        Component component => component.IsAlive,
        _ => true,
    };

    static string Called(object? value) => value is Gone gone ? gone.Name : value?.ToString() ?? "It";

    int IsAlive(nint state, int count)
    {
        Kind kind = count == 0 ? Kind.Nil : Type(state, 1);
        bool lives = kind != Kind.Nil;
        if (kind == Kind.Userdata) lives = Block(state, 1) is { } value && value is not Gone && Lives(value);
        PushBoolean(state, lives ? 1 : 0);
        return 1;
    }

    int Describe(nint state, int count)
    {
        object? value = Block(state, 1);
        Lua.Push(state, value is Gone || Lives(value) ? value?.ToString() ?? "" : $"{Called(value)} (destroyed)");
        return 1;
    }

    int Print(nint state, int count)
    {
        Log.Info(Text(state, 1));
        return 0;
    }

    /// <summary>Releases what scripts no longer use. Destroyed objects are released even if scripts still refer to them, which
    /// breaks reference cycles between panels and script functions.</summary>
    void Sweep(int most)
    {
        while (lost.TryDequeue(out int place)) Forget(place);
        if (held.Count == 0) return;
        RawGet(main, Registry, handles);
        for (int left = Math.Min(most, held.Count); left > 0; left--)
        {
            swept = swept + 1 < held.Count ? swept + 1 : 0;
            if (held[swept] is not { } value) continue;
            RawGet(main, -1, swept + 1);
            bool used = Type(main, -1) != Kind.Nil;
            Pop(main);
            if (!Lives(value))
            {
                numbers.Remove(value);
                held[swept] = new Gone(Called(value));
            }
            if (used) continue;
            numbers.Remove(value);
            held[swept] = null;
            free.Push(swept);
        }
        Pop(main);
    }
}
