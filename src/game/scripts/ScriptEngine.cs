using System.Diagnostics;
using System.Runtime.InteropServices;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>A Lua state with all its scripts, bound to the main thread: loads script files and calls their functions. A file is
/// loaded when a script first uses its name, which is unique across all folders.</summary>
public sealed class ScriptEngine : IDisposable
{
    /// <summary>Maximum depth of nested calls between scripts and the game.</summary>
    const int maxDepth = 150;
    /// <summary>Number of objects that are checked per tick, to release those that scripts no longer use.</summary>
    const int sweepCount = 500;

    readonly Func<string, (string Text, string Name)?> readFile;
    readonly Function enter;
    readonly nint entry;
    readonly List<Func<nint, int, int>> functions = [];
    readonly int tracebackFunction, errorMark, reload;
    readonly int threadId = Environment.CurrentManagedThreadId;
    readonly ScriptWatchdog watchdog;
    readonly List<string> loading = [];
    readonly Dictionary<string, double> loggedErrors = [];
    int depth;
    bool isClosing;

    /// <summary>The Lua state, and the coroutine in it that is running.</summary>
    internal nint MainState { get; }
    internal nint State { get; private set; }
    internal ScriptConverter Converter { get; }
    internal ScriptObjects Objects { get; }
    internal ScriptReferences References { get; }
    internal ScriptMembers Members { get; }
    /// <summary>Lua table of the coroutines that can wait, and their number.</summary>
    internal int Routines { get; }
    internal int RoutineCount { get; set; }

    /// <summary>Limits for a single call from the game: time in seconds and memory in megabytes.</summary>
    public double TimeLimit { set => watchdog.TimeLimit = value; }
    public int MemoryLimit { set => watchdog.MemoryLimit = value; }

    /// <summary>Number of game objects that scripts refer to, and of their tables and functions that the game refers
    /// to.</summary>
    public int ObjectCount => Objects.Count;
    public int ReferenceCount => References.Count + RoutineCount;

    internal bool IsDisposed { get; private set; }
    public bool IsClosed => IsDisposed || isClosing;
    internal bool IsOnItsThread => Environment.CurrentManagedThreadId == threadId;

    public ScriptEngine(Func<string, (string Text, string Name)?> readFile)
    {
        this.readFile = readFile;
        enter = Enter;
        entry = Marshal.GetFunctionPointerForDelegate(enter);
        nint main = State = MainState = NewState();
        OpenLibs(main);
        // Switch off the JIT compiler, after the libraries have switched it on: compiled loops cannot be interrupted.
        const int wholeEngine = 0, off = 0;
        SetMode(main, wholeEngine, off);

        Push(main, "debug");
        RawGet(main, Globals);
        Push(main, "traceback");
        RawGet(main, -2);
        tracebackFunction = Ref(main, Registry);
        Pop(main);
        NewTable(main, 0, 0);
        errorMark = Ref(main, Registry);
        watchdog = new(main);
        (Converter, Objects, References, Members) = (new(this), new(this), new(this), new(this));

        using Stream stream = typeof(ScriptEngine).Assembly.GetManifestResourceStream("Bridge.lua")!;
        if (Load(main, new StreamReader(stream).ReadToEnd(), "=Bridge") != 0) throw new ScriptException(GetText(main, -1));
        RawGet(main, Registry, errorMark);
        Func<nint, int, int>[] bridgeFunctions =
            [Members.FindMember, FindGlobal, Objects.IsAlive, Objects.Describe, Print, Members.CallDelegate];
        foreach (Func<nint, int, int> function in bridgeFunctions) PushFunction(main, function);
        Call(main, bridgeFunctions.Length + 1, 3);
        Routines = Ref(main, Registry);
        reload = Ref(main, Registry);
        Members.ClassMaker = Ref(main, Registry);
    }

    /// <summary>Creates a table whose keys ("k") or values ("v") do not keep objects in memory.</summary>
    internal int CreateWeakTable(string mode)
    {
        NewTable(MainState, 0, 0);
        NewTable(MainState, 0, 1);
        Push(MainState, "__mode");
        Push(MainState, mode);
        RawSet(MainState, -3);
        SetMetatable(MainState, -2);
        return Ref(MainState, Registry);
    }

    // Calls from scripts

    /// <summary>Pushes a C# function as a Lua function. All of them share one entry point and differ by their index.</summary>
    internal void PushFunction(nint state, Func<nint, int, int> function)
    {
        functions.Add(function);
        Push(state, (double)(functions.Count - 1));
        PushClosure(state, entry, 1);
    }

    /// <summary>Entry point for calls from scripts. Exceptions must not reach native code: they are returned as `errorMark` and a
    /// message.</summary>
    int Enter(nint state)
    {
        nint before = State;
        State = state;
        depth++;
        watchdog.IsInScript = false;
        try
        {
            if (depth > maxDepth) throw new ScriptException("Too many nested calls between scripts and the game.");
            return functions[(int)ToInteger(state, Upvalue)](state, Top(state));
        }
        catch (Exception fault)
        {
            SetTop(state, 0);
            RawGet(state, Registry, errorMark);
            Push(state, GetMessage(fault));
            return 2;
        }
        finally
        {
            watchdog.IsInScript = true;
            depth--;
            State = before;
        }
    }

    /// <summary>Returns the error message of an exception in the game, with the source lines of the game.</summary>
    internal static string GetMessage(Exception fault)
    {
        while (fault is System.Reflection.TargetInvocationException { InnerException: { } inner }) fault = inner;
        if (fault is ScriptException) return fault.Message;
        StackTrace stack = new(fault, true);
        IEnumerable<string> lines = stack.GetFrames()
            .Where(frame => frame.GetFileName() != null
                && frame.GetMethod()?.DeclaringType?.Namespace?.StartsWith("System") != true
                && frame.GetMethod()?.DeclaringType != typeof(ScriptEngine))
            .Take(8).Select(frame =>
                $"\n\t{Path.GetFileName(frame.GetFileName())}:{frame.GetFileLineNumber()}: in {frame.GetMethod()!.Name}");
        return $"{fault.GetType().Name}: {fault.Message}{string.Concat(lines)}";
    }

    static int Print(nint state, int count)
    {
        Log.Info(GetText(state, 1));
        return 0;
    }

    // Calls to scripts

    /// <summary>Calls the function that is below its arguments on the stack. The results take their place.</summary>
    internal void Call(nint state, int arguments, int results)
    {
        int at = Top(state) - arguments;
        RawGet(state, Registry, tracebackFunction);
        Insert(state, at);
        bool isOutermost = BeginCall();
        int status = Lua.Call(state, arguments, results, at);
        bool wasStopped = EndCall(isOutermost);
        Remove(state, at);
        if (status == 0) return;
        string text = GetErrorText(state);
        Pop(state);
        throw CreateException(text, wasStopped);
    }

    /// <summary>Runs a coroutine until it waits. Returns false when it has ended.</summary>
    internal bool Resume(nint coroutine, int arguments)
    {
        bool isOutermost = BeginCall(), wasStopped;
        int status;
        try { status = Lua.Resume(coroutine, arguments); }
        finally { wasStopped = EndCall(isOutermost); }
        if (status is 0 or Yielded) return status == Yielded;
        Traceback(State, coroutine, GetErrorText(coroutine), 0);
        string text = GetText(State, -1);
        Pop(State);
        throw CreateException(text, wasStopped);
    }

    bool BeginCall()
    {
        CheckUsable(IsDisposed);
        if (depth++ > maxDepth)
        {
            depth--;
            throw new ScriptException("Too many nested calls between scripts and the game.");
        }
        return watchdog.BeginCall();
    }

    bool EndCall(bool isOutermost)
    {
        depth--;
        return watchdog.EndCall(isOutermost);
    }

    internal void CheckUsable() => CheckUsable(IsClosed);

    void CheckUsable(bool isClosed)
    {
        if (isClosed) throw new ScriptException("The scripts are closed.");
        if (!IsOnItsThread) throw new InvalidOperationException("Scripts run on the main thread only.");
    }

    string GetErrorText(nint state) =>
        Type(state, -1) is Kind.String or Kind.Number ? GetText(state, -1) : $"error: {Converter.Read(state, -1) ?? "nil"}";

    static ScriptException CreateException(string text, bool wasStopped) => new(CleanTrace(
        wasStopped ? "The script was stopped because it took too long or too much memory.\n" + text : text));

    /// <summary>Keeps only the lines of a stack trace that belong to scripts or to the game.</summary>
    static string CleanTrace(string text)
    {
        const string trace = "stack traceback:";
        List<string> lines = [];
        foreach (string line in text.Split('\n'))
            if (!line.StartsWith("\t[C]") && !line.StartsWith("\tBridge:") && line != trace) lines.Add(line);
        return string.Join('\n', lines);
    }

    /// <summary>Logs an error, but the same one at most once per second.</summary>
    internal void LogError(string text)
    {
        double at = Environment.TickCount64 / 1000.0;
        if (loggedErrors.TryGetValue(text, out double last) && at - last < 1) return;
        if (loggedErrors.Count > 100) loggedErrors.Clear();
        loggedErrors[text] = at;
        Log.Error(text);
    }

    // Files

    /// <summary>Function for Lua: returns the class, the library or the script with this name.</summary>
    int FindGlobal(nint state, int count)
    {
        string name = Type(state, 1) == Kind.String ? GetText(state, 1) : "";
        if (ScriptClasses.Find(name) is { } type) Members.PushClass(state, type);
        else if (!PushLibrary(state, name) && !PushFile(state, name))
            throw new ScriptException($"\"{name}\" is not a local variable, a class or a script.");
        return 1;
    }

    bool PushLibrary(nint state, string name)
    {
        switch (name)
        {
            case "cjson": OpenCJson(state); break;
            case "lpeg": Open(state, name, "lpeg", "lpeg"); break;
            case "socket": Open(state, name, "socket_core", "socket"); break;
            default: return false;
        }
        return true;
    }

    /// <summary>Adds cjson.safe, whose functions return nil and a message where those of cjson raise an error.</summary>
    void OpenCJson(nint state)
    {
        Open(state, "cjson", "cjson", "cjson");
        Open(state, "cjson", "cjson_safe", "cjson");
        Push(state, "safe");
        Insert(state, -2);
        RawSet(state, -3);
    }

    void Open(nint state, string name, string function, string file)
    {
        nint open = FindModule(function, file);
        if (open == 0) throw new ScriptException($"The library \"{name}\" is not installed.");
        // Some libraries store their table in a global variable, which is forbidden in scripts unless it exists already.
        PushValue(state, Globals);
        Push(state, name);
        NewTable(state, 0, 0);
        RawSet(state, -3);
        Pop(state);
        PushClosure(state, open, 0);
        Call(state, 0, 1);
    }

    bool PushFile(nint state, string name)
    {
        if (readFile(name) is not { } file) return false;
        if (loading.Contains(name))
            throw new ScriptException(
                $"{string.Join(", ", loading.SkipWhile(file => file != name))} depend on each other while they load. Use them "
                + "inside functions only.");
        loading.Add(name);
        try
        {
            CheckStack(state, 20);
            if (Load(state, file.Text, "@" + file.Name) != 0)
            {
                string fault = GetText(state, -1);
                Pop(state);
                throw new ScriptException(fault);
            }
            Call(state, 0, 1);
            if (Type(state, -1) != Kind.Nil) return true;
            Pop(state);
            PushBoolean(state, 1);
            return true;
        }
        finally { loading.RemoveAt(loading.Count - 1); }
    }

    /// <summary>Runs a script file. If it has been run before, its new functions replace the old ones.</summary>
    public void DoFile(string name)
    {
        CheckUsable();
        name = Path.GetFileNameWithoutExtension(name);
        nint state = State;
        int top = Top(state);
        try
        {
            if (!PushFile(state, name)) throw new ScriptException($"There is no script \"{name}\".");
            bool hasOld = PushLoaded(state, name);
            if (!hasOld || Type(state, -1) != Kind.Table || Type(state, -2) != Kind.Table)
            {
                if (hasOld) Pop(state);
                PushValue(state, Globals);
                Push(state, name);
                PushValue(state, -3);
                RawSet(state, -3);
                return;
            }
            RawGet(state, Registry, reload);
            Insert(state, -3);
            Call(state, 2, 0);
        }
        finally { SetTop(state, top); }
    }

    /// <summary>Loads a changed file again: its new functions go into the existing table, to which others refer. If the file has
    /// an error, the old functions stay.</summary>
    public void Reload(string name)
    {
        CheckUsable();
        bool isLoaded = PushLoaded(State, name);
        if (!isLoaded) return;
        Pop(State);
        try { DoFile(name); }
        catch (ScriptException fault) { LogError(fault.Message); }
    }

    static bool PushLoaded(nint state, string name)
    {
        Push(state, name);
        RawGet(state, Globals);
        if (Type(state, -1) != Kind.Nil) return true;
        Pop(state);
        return false;
    }

    /// <summary>Calls a function, such as "Network.Login". `null` if it returns nothing or does not exist, which is logged.
    /// Throws the errors of the script.</summary>
    public object?[]? CallFunction(string name, params object?[] arguments)
    {
        CheckUsable();
        nint state = State;
        int top = Top(state);
        CheckStack(state, 20);
        try
        {
            string[] parts = name.Split('.');
            if (!PushLoaded(state, parts[0]))
            {
                if (ScriptClasses.Find(parts[0]) != null || readFile(parts[0]) == null) return Missing();
                DoFile(parts[0]);
                PushLoaded(state, parts[0]);
            }
            foreach (string part in parts.Skip(1))
            {
                if (Type(state, -1) != Kind.Table) return Missing();
                Push(state, part);
                RawGet(state, -2);
            }
            if (Type(state, -1) != Kind.Function) return Missing();
            object?[] results = References.GetFunction(state, -1).Invoke(arguments);
            return results.Length == 0 ? null : results;
        }
        finally { SetTop(state, top); }

        object?[]? Missing()
        {
            LogError($"There is no script function {name}.");
            return null;
        }
    }

    // Lifetime

    /// <summary>Runs a full garbage collection and releases the objects that scripts no longer use.</summary>
    public void Collect()
    {
        if (IsDisposed) return;
        const int gcCollect = 2;
        Gc(MainState, gcCollect, 0);
        Sweep(int.MaxValue);
    }

    /// <summary>Releases some of the objects that scripts no longer use. Call once per tick.</summary>
    public void Tick()
    {
        if (isClosing && depth == 0) Dispose();
        if (!IsDisposed) Sweep(sweepCount);
    }

    void Sweep(int maxCount)
    {
        References.Sweep();
        Objects.Sweep(maxCount);
    }

    /// <summary>Closes the Lua state. If a script is running, this happens in the next tick.</summary>
    public void Dispose()
    {
        if (IsDisposed) return;
        isClosing = true;
        if (depth > 0)
        {
            Engine.App.Post(Dispose);
            return;
        }
        IsDisposed = true;
        watchdog.Dispose();
        Close(MainState);
        Objects.Clear();
        References.Clear();
        GC.KeepAlive(enter);
    }
}
