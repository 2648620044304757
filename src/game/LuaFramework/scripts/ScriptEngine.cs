using System.Diagnostics;
using System.Runtime.InteropServices;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>A Lua state with all its scripts, bound to the main thread. This file: the state, calls into it and their limits.
/// Calls: script functions, tables and coroutines. Values: conversion between Lua and C#. Objects: references to the game's
/// objects. Classes: members and overload resolution. Files: loading of scripts.</summary>
public sealed partial class ScriptEngine : IDisposable
{
    /// <summary>Maximum depth of nested calls between scripts and the game.</summary>
    const int maxDepth = 150;
    const double watchInterval = 0.1;

    static readonly nint raiseError = Address("luaL_error");

    readonly Function enter;
    readonly nint entry, main;
    readonly List<Func<nint, int, int>> functions = [];
    readonly int tracebackFunction, errorMark, classMaker, reload, routines;
    readonly int thread = Environment.CurrentManagedThreadId;
    readonly object watchLock = new();
    readonly Timer watch;

    nint currentState;
    int depth;
    bool closing, closed, isWatched, isStopped;
    volatile bool inScript;
    double usedTime;

    /// <summary>Limits for a single call from the game: time in seconds and memory in megabytes.</summary>
    public double TimeLimit { get; set; } = 2;
    public int MemoryLimit { get; set; } = 512;

    public bool IsClosed => closed || closing;

    public ScriptEngine(Func<string, (string Text, string Name)?> readFile)
    {
        this.readFile = readFile;
        enter = Enter;
        entry = Marshal.GetFunctionPointerForDelegate(enter);
        currentState = main = NewState();
        OpenLibs(main);
        // Switch off the JIT compiler, after the libraries have switched it on: compiled loops cannot be interrupted.
        const int wholeEngine = 0, off = 0;
        SetMode(main, wholeEngine, off);

        PushName("debug");
        RawGet(main, Globals);
        PushName("traceback");
        RawGet(main, -2);
        tracebackFunction = Ref(main, Registry);
        Pop(main);
        NewTable(main, 0, 0);
        errorMark = Ref(main, Registry);
        handles = WeakTable("v");
        references = WeakTable("k");
        classTables = WeakTable("k");

        using Stream stream = typeof(ScriptEngine).Assembly.GetManifestResourceStream("Bridge.lua")!;
        if (Load(main, new StreamReader(stream).ReadToEnd(), "=Bridge") != 0) throw new ScriptException(Text(main, -1));
        RawGet(main, Registry, errorMark);
        PushCall(main, FindMember);
        PushCall(main, FindGlobal);
        PushCall(main, IsAlive);
        PushCall(main, Describe);
        PushCall(main, Print);
        PushCall(main, CallDelegate);
        CallProtected(main, 7, 3);
        routines = Ref(main, Registry);
        reload = Ref(main, Registry);
        classMaker = Ref(main, Registry);
        watch = new(_ => CheckLimits(), null, TimeSpan.FromSeconds(watchInterval), TimeSpan.FromSeconds(watchInterval));

        void PushName(string name) => Push(main, name);
    }

    int WeakTable(string mode)
    {
        NewTable(main, 0, 0);
        NewTable(main, 0, 1);
        Push(main, "__mode");
        Push(main, mode);
        RawSet(main, -3);
        SetMetatable(main, -2);
        return Ref(main, Registry);
    }

    /// <summary>Pushes a C# function as a Lua function. All of them share one entry point and differ by their index.</summary>
    void PushCall(nint state, Func<nint, int, int> function)
    {
        functions.Add(function);
        Push(state, (double)(functions.Count - 1));
        PushClosure(state, entry, 1);
    }

    /// <summary>Entry point for calls from scripts. Exceptions must not reach native code: they are returned as `errorMark` and a
    /// message.</summary>
    int Enter(nint state)
    {
        nint before = currentState;
        currentState = state;
        depth++;
        inScript = false;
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
            inScript = true;
            depth--;
            currentState = before;
        }
    }

    /// <summary>The error message of an exception in the game, with the source lines of the game.</summary>
    static string GetMessage(Exception fault)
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

    /// <summary>Calls the function that is below its arguments on the stack. The results take their place.</summary>
    void CallProtected(nint state, int arguments, int results)
    {
        int at = Top(state) - arguments;
        RawGet(state, Registry, tracebackFunction);
        Insert(state, at);
        bool isOutermost = BeginCall();
        int status = Call(state, arguments, results, at);
        bool wasStopped = EndCall(isOutermost);
        Remove(state, at);
        if (status == 0) return;
        string text = GetErrorText(state);
        Pop(state);
        throw new ScriptException(CleanTrace(wasStopped ? stoppedText + text : text));
    }

    /// <summary>Keeps only the lines of a stack trace that belong to scripts or to the game.</summary>
    static string CleanTrace(string text)
    {
        const string trace = "stack traceback:";
        List<string> lines = [];
        foreach (string line in text.Split('\n'))
            if (!line.StartsWith("\t[C]") && !line.StartsWith("\tBridge:") && line != trace) lines.Add(line);
        return string.Join('\n', lines);
    }

    const string stoppedText = "The script was stopped because it took too long or too much memory.\n";

    string GetErrorText(nint state) =>
        Type(state, -1) is Kind.String or Kind.Number ? Text(state, -1) : $"error: {Read(state, -1) ?? "nil"}";

    bool BeginCall()
    {
        if (closed) throw new ScriptException("The scripts are closed.");
        if (Environment.CurrentManagedThreadId != thread)
            throw new InvalidOperationException("Scripts run on the main thread only.");
        if (depth++ > maxDepth)
        {
            depth--;
            throw new ScriptException("Too many nested calls between scripts and the game.");
        }
        bool isOutermost = !isWatched;
        if (isOutermost)
            lock (watchLock)
            {
                usedTime = 0;
                isStopped = false;
                isWatched = true;
            }
        inScript = true;
        return isOutermost;
    }

    /// <summary>Returns true if the call had to be stopped.</summary>
    bool EndCall(bool isOutermost)
    {
        depth--;
        inScript = false;
        if (!isOutermost) return isStopped;
        lock (watchLock)
        {
            isWatched = false;
            if (isStopped) SetHook(main, 0, 0, 0);
            return isStopped;
        }
    }

    /// <summary>The watchdog, which runs on a thread of its own. When a call exceeds its limits, the next instruction of any
    /// script in it raises an error.</summary>
    void CheckLimits()
    {
        lock (watchLock)
        {
            if (!isWatched || isStopped || closed) return;
            // Time spent in the game's own code, for example to load a panel, hardly counts.
            usedTime += inScript ? watchInterval : watchInterval / 10;
            const int gcCount = 3, countHook = 8;
            if (usedTime <= TimeLimit && Gc(main, gcCount, 0) < MemoryLimit * 1024) return;
            isStopped = true;
            SetHook(main, raiseError, countHook, 1);
        }
    }

    /// <summary>Runs a full garbage collection and releases the objects that scripts no longer use.</summary>
    public void Collect()
    {
        if (closed) return;
        const int gcCollect = 2;
        Gc(main, gcCollect, 0);
        Sweep(int.MaxValue);
    }

    /// <summary>Call once per tick.</summary>
    public void Tick()
    {
        if (closing && depth == 0) Dispose();
        if (closed) return;
        Sweep(500);
    }

    /// <summary>If a script is running, the state is closed in the next tick.</summary>
    public void Dispose()
    {
        if (closed) return;
        closing = true;
        if (depth > 0)
        {
            Engine.App.Post(Dispose);
            return;
        }
        lock (watchLock) closed = true;
        watch.Dispose();
        Close(main);
        objects.Clear();
        indices.Clear();
        values.Clear();
        GC.KeepAlive(enter);
    }
}
