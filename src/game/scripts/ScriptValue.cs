using System.Reflection;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>A table or function of a script to which the game refers. Lua keeps it in memory as long as this object
/// exists.</summary>
public abstract class ScriptValue
{
    internal readonly ScriptEngine Engine;
    internal readonly int Reference;

    private protected ScriptValue(ScriptEngine engine, int reference) => (Engine, Reference) = (engine, reference);

    ~ScriptValue() => Engine.References.QueueRelease(Reference);

    /// <summary>Pushes the value, and returns the Lua state that is running.</summary>
    private protected nint PushSelf()
    {
        Engine.CheckUsable();
        nint state = Engine.State;
        CheckStack(state, 10);
        RawGet(state, Registry, Reference);
        return state;
    }
}

/// <summary>A table of a script. The same table always gives the same object.</summary>
public sealed class ScriptTable : ScriptValue
{
    internal ScriptTable(ScriptEngine engine, int reference) : base(engine, reference) { }

    /// <summary>Length of the list that the table contains, like Lua's # operator.</summary>
    public int Count
    {
        get
        {
            nint state = PushSelf();
            int count = (int)Length(state, -1);
            Pop(state);
            return count;
        }
    }

    /// <summary>An entry of the table. The key is a string or a number. Lists begin at 1.</summary>
    public object? this[object key]
    {
        get => Get(key, typeof(object));
        set
        {
            nint state = PushSelf();
            Engine.Converter.Push(state, key);
            Engine.Converter.Push(state, value);
            RawSet(state, -3);
            Pop(state);
        }
    }

    /// <summary>Returns an entry, or the default value if it is missing or has another type.</summary>
    public T? Get<T>(object key) => Get(key, typeof(T)) is T value ? value : default;

    object? Get(object key, Type type)
    {
        nint state = PushSelf();
        Engine.Converter.Push(state, key);
        RawGet(state, -2);
        string why = "";
        object? value = null;
        try { if (Lua.Type(state, -1) != Kind.Nil) Engine.Converter.TryRead(state, -1, type, false, out value, ref why); }
        finally { Pop(state, 2); }
        return value;
    }

    public IReadOnlyList<object> Keys
    {
        get
        {
            List<object> keys = [];
            nint state = PushSelf();
            PushNil(state);
            while (Next(state, -2) != 0)
            {
                Pop(state);
                if (Engine.Converter.Read(state, -1) is { } key) keys.Add(key);
            }
            Pop(state);
            return keys;
        }
    }
}

/// <summary>A function of a script. The same function always gives the same delegate, so that a script that sets a timer again
/// restarts it, and does not start a second one.</summary>
public sealed class ScriptFunction : ScriptValue
{
    readonly Dictionary<Type, Delegate> delegates = [];

    internal ScriptFunction(ScriptEngine engine, int reference) : base(engine, reference) { }

    /// <summary>Calls the function, leaves its results on the stack, and returns their number.</summary>
    int Call(ReadOnlySpan<object?> arguments, out nint state)
    {
        Engine.CheckUsable();
        state = Engine.State;
        CheckStack(state, arguments.Length + 20);
        int top = Top(state);
        RawGet(state, Registry, Reference);
        try
        {
            foreach (object? argument in arguments) Engine.Converter.Push(state, argument);
            Engine.Call(state, arguments.Length, AllResults);
        }
        catch
        {
            SetTop(state, top);
            throw;
        }
        return Top(state) - top;
    }

    /// <summary>Calls the function and returns all its results. Throws the errors of the script, whereas delegates log
    /// them.</summary>
    public object?[] Invoke(params object?[] arguments)
    {
        int count = Call(arguments, out nint state);
        object?[] results = new object?[count];
        for (int i = 0; i < count; i++) results[i] = ReadResult(state, i - count);
        Pop(state, count);
        return results;
    }

    /// <summary>Reads a result from the stack. Unlike `ScriptConverter.Read`, throws no exception if it is a destroyed
    /// object.</summary>
    object? ReadResult(nint state, int index) =>
        Lua.Type(state, index) == Kind.Userdata ? Engine.Objects.Get(state, index)
        : Engine.Converter.Read(state, index);

    /// <summary>Calls the function as a condition. As in Lua, every result but nil and false counts as true.</summary>
    internal bool IsTrue()
    {
        int count = Call([], out nint state);
        bool isTrue = count > 0 && ToBoolean(state, -count) != 0;
        Pop(state, count);
        return isTrue;
    }

    internal Delegate ToDelegate(Type type)
    {
        if (delegates.TryGetValue(type, out Delegate? known)) return known;
        MethodInfo call = type.GetMethod("Invoke")!;
        Type[] kinds = [.. call.GetParameters().Select(parameter => parameter.ParameterType)];
        bool returnsValue = call.ReturnType != typeof(void);
        if (kinds.Length > 4 || kinds.Any(parameter => parameter.IsByRef))
            throw new ScriptException($"A script function cannot be converted to {type.Name}.");
        if (returnsValue) kinds = [.. kinds, call.ReturnType];
        MethodInfo method = typeof(ScriptFunction).GetMethods(BindingFlags.Instance | BindingFlags.NonPublic)
            .First(candidate => candidate.Name == (returnsValue ? nameof(Evaluate) : nameof(Run))
                && candidate.GetGenericArguments().Length == kinds.Length);
        if (kinds.Length > 0) method = method.MakeGenericMethod(kinds);
        return delegates[type] = Delegate.CreateDelegate(type, this, method);
    }

    void Run() => RunNow();
    void Run<A>(A a) => RunNow(a);
    void Run<A, B>(A a, B b) => RunNow(a, b);
    void Run<A, B, C>(A a, B b, C c) => RunNow(a, b, c);
    void Run<A, B, C, D>(A a, B b, C c, D d) => RunNow(a, b, c, d);
    R? Evaluate<R>() => EvaluateNow<R>();
    R? Evaluate<A, R>(A a) => EvaluateNow<R>(a);
    R? Evaluate<A, B, R>(A a, B b) => EvaluateNow<R>(a, b);
    R? Evaluate<A, B, C, R>(A a, B b, C c) => EvaluateNow<R>(a, b, c);
    R? Evaluate<A, B, C, D, R>(A a, B b, C c, D d) => EvaluateNow<R>(a, b, c, d);

    /// <summary>Calls the function for a delegate: errors are logged. From other threads, it is called in the next
    /// tick.</summary>
    void RunNow(params ReadOnlySpan<object?> arguments)
    {
        if (Engine.IsOnItsThread) EvaluateNow<object>(arguments);
        else
        {
            object?[] copy = arguments.ToArray();
            App.Post(() => EvaluateNow<object>(copy));
        }
    }

    R? EvaluateNow<R>(params ReadOnlySpan<object?> arguments)
    {
        if (Engine.IsClosed) return default;
        try
        {
            int count = Call(arguments, out nint state);
            if (count == 0) return default;
            string why = "";
            try
            {
                if (typeof(R) == typeof(object)) return (R?)ReadResult(state, -count);
                // As in Lua, everything but nil and false counts as true.
                if (typeof(R) == typeof(bool)) return (R)(object)(ToBoolean(state, -count) != 0);
                if (Engine.Converter.TryRead(state, -count, typeof(R), false, out object? result, ref why)) return (R?)result;
            }
            finally { Pop(state, count); }
            throw new ScriptException($"A script function returned the wrong type: {why}.");
        }
        catch (Exception fault)
        {
            Engine.LogError(fault.ToString());
            return default;
        }
    }
}
