namespace LuaFramework;

/// <summary>A table or function of a script to which the game refers. Lua keeps it in memory as long as this object
/// exists.</summary>
public abstract class ScriptValue
{
    internal readonly ScriptEngine Engine;
    internal readonly int Reference;

    private protected ScriptValue(ScriptEngine engine, int reference) => (Engine, Reference) = (engine, reference);

    ~ScriptValue() => Engine.QueueRelease(Reference);
}

/// <summary>A table of a script. The same table always gives the same object.</summary>
public sealed class ScriptTable : ScriptValue
{
    internal ScriptTable(ScriptEngine engine, int reference) : base(engine, reference) { }

    /// <summary>Length of the list in it, like Lua's # operator.</summary>
    public int Count => Engine.CountOf(this);

    /// <summary>The key is a string or a number. Lists begin at 1.</summary>
    public object? this[object key]
    {
        get => Engine.GetField(this, key, typeof(object));
        set => Engine.SetField(this, key, value);
    }

    /// <summary>Returns the default value if the entry is missing or has another type.</summary>
    public T? Get<T>(object key) => Engine.GetField(this, key, typeof(T)) is T value ? value : default;

    public IReadOnlyList<object> Keys => Engine.KeysOf(this);

    /// <summary>Calls a function of the table, with the table itself as the first argument. Does nothing if it does not exist.
    /// Throws the errors of the script.</summary>
    public object?[]? Call(string name, params object?[] arguments) =>
        Get<ScriptFunction>(name)?.Invoke([this, .. arguments]);
}

/// <summary>A function of a script. The same function always gives the same delegate, so that setting a timer again restarts
/// it.</summary>
public sealed class ScriptFunction : ScriptValue
{
    readonly Dictionary<Type, Delegate> delegates = [];

    internal ScriptFunction(ScriptEngine engine, int reference) : base(engine, reference) { }

    /// <summary>Returns all results. Throws the errors of the script, whereas delegates log them.</summary>
    public object?[] Invoke(params object?[] arguments) => Engine.Invoke(this, arguments);

    internal Delegate ToDelegate(Type type)
    {
        if (delegates.TryGetValue(type, out Delegate? known)) return known;
        System.Reflection.MethodInfo call = type.GetMethod("Invoke")!;
        Type[] kinds = [.. call.GetParameters().Select(parameter => parameter.ParameterType)];
        bool returnsValue = call.ReturnType != typeof(void);
        if (kinds.Length > 4 || kinds.Any(parameter => parameter.IsByRef))
            throw new ScriptException($"A script function cannot be converted to {type.Name}.");
        if (returnsValue) kinds = [.. kinds, call.ReturnType];
        System.Reflection.MethodInfo method =
            typeof(ScriptFunction).GetMethods(System.Reflection.BindingFlags.Instance | System.Reflection.BindingFlags.NonPublic)
            .First(candidate => candidate.Name == (returnsValue ? nameof(Evaluate) : nameof(Run))
                && candidate.GetGenericArguments().Length == kinds.Length);
        if (kinds.Length > 0) method = method.MakeGenericMethod(kinds);
        return delegates[type] = Delegate.CreateDelegate(type, this, method);
    }

    void Run() => Engine.CallAction(this);
    void Run<A>(A a) => Engine.CallAction(this, a);
    void Run<A, B>(A a, B b) => Engine.CallAction(this, a, b);
    void Run<A, B, C>(A a, B b, C c) => Engine.CallAction(this, a, b, c);
    void Run<A, B, C, D>(A a, B b, C c, D d) => Engine.CallAction(this, a, b, c, d);
    R? Evaluate<R>() => Engine.CallFunc<R>(this);
    R? Evaluate<A, R>(A a) => Engine.CallFunc<R>(this, a);
    R? Evaluate<A, B, R>(A a, B b) => Engine.CallFunc<R>(this, a, b);
    R? Evaluate<A, B, C, R>(A a, B b, C c) => Engine.CallFunc<R>(this, a, b, c);
    R? Evaluate<A, B, C, D, R>(A a, B b, C c, D d) => Engine.CallFunc<R>(this, a, b, c, d);
}

/// <summary>A coroutine: a script function that can wait, run as a routine of the game.</summary>
sealed class ScriptRoutine(ScriptEngine engine, ScriptFunction function) : IEnumerator<Wait>
{
    internal readonly ScriptFunction Function = function;
    internal nint Thread;
    internal int Reference;
    internal Task? Task;

    public Wait Current { get; internal set; }
    object System.Collections.IEnumerator.Current => Current;
    public bool MoveNext() => engine.Resume(this);
    public void Dispose() => engine.CloseCoroutine(this);
    public void Reset() => throw new NotSupportedException();
}
