namespace LuaFramework;

/// <summary>A table or function of a script that the game keeps. It stays in Lua as long as somebody here holds it.</summary>
public abstract class ScriptValue
{
    internal readonly ScriptEngine Engine;
    internal readonly int Place;

    private protected ScriptValue(ScriptEngine engine, int place) => (Engine, Place) = (engine, place);

    ~ScriptValue() => Engine.Lose(Place);
}

/// <summary>A record of a script. The same table gives the same object.</summary>
public sealed class ScriptTable : ScriptValue
{
    internal ScriptTable(ScriptEngine engine, int place) : base(engine, place) { }

    /// <summary>Entries of the list in it, as # counts them.</summary>
    public int Count => Engine.CountOf(this);

    /// <summary>A key is a text or a number; lists begin at 1.</summary>
    public object? this[object key]
    {
        get => Engine.GetField(this, key, typeof(object));
        set => Engine.SetField(this, key, value);
    }

    /// <summary>The default when it is missing or of another kind.</summary>
    public T? Get<T>(object key) => Engine.GetField(this, key, typeof(T)) is T value ? value : default;

    public IReadOnlyList<object> Keys => Engine.KeysOf(this);

    /// <summary>Its function of that name, with the table itself in front. Nothing happens when it is missing; a fault is
    /// thrown.</summary>
    public object?[]? Call(string name, params object?[] arguments) =>
        Get<ScriptFunction>(name)?.Invoke([this, .. arguments]);
}

/// <summary>A function of a script. The same function gives the same delegate, so a timer that is set again starts
/// again.</summary>
public sealed class ScriptFunction : ScriptValue
{
    readonly Dictionary<Type, Delegate> delegates = [];

    internal ScriptFunction(ScriptEngine engine, int place) : base(engine, place) { }

    /// <summary>All its results. A fault in it is thrown; the delegates log it instead.</summary>
    public object?[] Invoke(params object?[] arguments) => Engine.Invoke(this, arguments);

    internal Delegate As(Type type)
    {
        if (delegates.TryGetValue(type, out Delegate? known)) return known;
        System.Reflection.MethodInfo call = type.GetMethod("Invoke")!;
        Type[] kinds = [.. call.GetParameters().Select(one => one.ParameterType)];
        bool asks = call.ReturnType != typeof(void);
        if (kinds.Length > 4 || kinds.Any(one => one.IsByRef)) throw new ScriptException($"A script cannot be a {type.Name}.");
        if (asks) kinds = [.. kinds, call.ReturnType];
        System.Reflection.MethodInfo mine =
            typeof(ScriptFunction).GetMethods(System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)
            .First(one => one.Name == (asks ? nameof(Ask) : nameof(Do)) && one.GetGenericArguments().Length == kinds.Length);
        if (kinds.Length > 0) mine = mine.MakeGenericMethod(kinds);
        return delegates[type] = Delegate.CreateDelegate(type, this, mine);
    }

    void Do() => Engine.Tell(this);
    void Do<A>(A a) => Engine.Tell(this, a);
    void Do<A, B>(A a, B b) => Engine.Tell(this, a, b);
    void Do<A, B, C>(A a, B b, C c) => Engine.Tell(this, a, b, c);
    void Do<A, B, C, D>(A a, B b, C c, D d) => Engine.Tell(this, a, b, c, d);
    R? Ask<R>() => Engine.Ask<R>(this);
    R? Ask<A, R>(A a) => Engine.Ask<R>(this, a);
    R? Ask<A, B, R>(A a, B b) => Engine.Ask<R>(this, a, b);
    R? Ask<A, B, C, R>(A a, B b, C c) => Engine.Ask<R>(this, a, b, c);
    R? Ask<A, B, C, D, R>(A a, B b, C c, D d) => Engine.Ask<R>(this, a, b, c, d);
}

/// <summary>A script's function that waits, as a routine of the game runs it.</summary>
sealed class ScriptRoutine(ScriptEngine engine, ScriptFunction function) : IEnumerator<Wait>
{
    internal readonly ScriptFunction Function = function;
    internal nint Thread;
    internal int Place;
    internal Task? Task;

    public Wait Current { get; internal set; }
    object System.Collections.IEnumerator.Current => Current;
    public bool MoveNext() => engine.Resume(this);
    public void Dispose() => engine.Drop(this);
    public void Reset() => throw new NotSupportedException();
}
