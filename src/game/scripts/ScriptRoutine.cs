using System.Collections;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>A coroutine: a script function that can wait, run as a routine of the game.</summary>
sealed class ScriptRoutine(ScriptEngine engine, ScriptFunction function) : IEnumerator<Wait>
{
    /// <summary>The coroutine's Lua state, and the reference that keeps it in memory. 0: not started, or ended.</summary>
    nint thread;
    int reference;
    /// <summary>The task that the coroutine waits for. Its result is passed to the script.</summary>
    Task? task;

    public Wait Current { get; private set; }
    object IEnumerator.Current => Current;

    /// <summary>Runs the script until it waits again. Returns false when it has ended.</summary>
    public bool MoveNext()
    {
        if (engine.IsClosed) return false;
        int arguments = thread == 0 ? Start() : PushWaitResult();
        try
        {
            if (engine.Resume(thread, arguments))
            {
                Current = ReadWait();
                SetTop(thread, 0);
                return true;
            }
        }
        catch
        {
            Dispose();
            throw;
        }
        Dispose();
        return false;
    }

    /// <summary>Creates the Lua state and pushes the function. Returns the number of arguments, which is 0.</summary>
    int Start()
    {
        nint state = engine.State;
        CheckStack(state, 10);
        thread = NewThread(state);
        RawGet(state, Registry, engine.Routines);
        PushValue(state, -2);
        PushBoolean(state, 1);
        RawSet(state, -3);
        Pop(state);
        reference = Ref(state, Registry);
        engine.RoutineCount++;
        RawGet(thread, Registry, function.Reference);
        return 0;
    }

    /// <summary>Pushes two results of the wait: whether it succeeded, and its value or error.</summary>
    int PushWaitResult()
    {
        PushBoolean(thread, task?.IsFaulted == true || task?.IsCanceled == true ? 0 : 1);
        engine.Converter.Push(thread, task == null ? null : GetResult(task));
        task = null;
        return 2;
    }

    static object? GetResult(Task task)
    {
        if (task.Exception?.InnerException is { } fault) return ScriptEngine.GetMessage(fault);
        if (task.IsCanceled) return "The task was cancelled.";
        object? result = task.GetType().GetProperty("Result")?.GetValue(task);
        return result?.GetType().Name == "VoidTaskResult" ? null : result;
    }

    Wait ReadWait()
    {
        switch (Top(thread) == 0 ? Kind.Nil : Type(thread, 1))
        {
            case Kind.Nil: return Wait.NextTick;
            case Kind.Number: return ToNumber(thread, 1);
            case Kind.Function:
                ScriptFunction test = engine.References.GetFunction(thread, 1);
                return Wait.Until(() => test.IsTrue());
            case Kind.Userdata:
                switch (engine.Objects.Get(thread, 1))
                {
                    case Tween tween: return tween;
                    case Routine routine: return routine;
                    case Task awaited:
                        task = awaited;
                        return awaited;
                }
                break;
        }
        throw new ScriptException(
            $"Wait takes seconds, a tween, a routine, a task or a function, not {engine.Converter.Describe(thread, 1)}.");
    }

    public void Dispose()
    {
        if (reference == 0 || engine.IsDisposed) return;
        Unref(engine.MainState, Registry, reference);
        reference = 0;
        engine.RoutineCount--;
    }

    public void Reset() => throw new NotSupportedException();
}
