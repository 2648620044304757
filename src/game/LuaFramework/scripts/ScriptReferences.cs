/*
 * Keeps Lua functions, tables and coroutines alive while the game uses them, and calls or resumes
 * them. A wrapper holds a number in the Lua registry; when it is garbage collected, its finalizer
 * queues the number, and Sweep passes it to ReleaseReference on the main thread. Calls go through
 * CallOnStack, which leaves the results on the stack of the current Lua state for the caller to
 * read and pop. Resume runs a coroutine up to its next wait, ReadWait translates what it yielded,
 * and PushWaitResult hands the outcome back at the next Resume.
 */
using System.Collections.Concurrent;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>References to functions and tables of scripts, calls of script functions, and coroutines that wait.</summary>
public sealed partial class ScriptEngine
{
    /// <summary>
    /// Registry reference of a Lua table that maps a script's table or function to its current
    /// reference number, so that the same value finds its wrapper again.
    /// </summary>
    readonly int references;
    /// <summary>
    /// Weak, so that this list does not keep wrappers from being finalized and their Lua values
    /// from being released.
    /// </summary>
    readonly Dictionary<int, WeakReference<ScriptValue>> values = [];
    /// <summary>
    /// Filled by the finalizer thread and emptied by Sweep, because the Lua state must not be
    /// touched from other threads.
    /// </summary>
    readonly ConcurrentQueue<int> finalized = [];
    readonly Dictionary<string, double> loggedErrors = [];
    int coroutineCount;

    /// <summary>
    /// The same table gives the same wrapper while that is alive. Afterwards it gets a new wrapper
    /// and number, even if the release of the old number is still waiting in the queue.
    /// </summary>
    ScriptTable WrapTable(nint state, int index) =>
        FindWrapper(state, index) as ScriptTable ?? StoreWrapper(state, index, new ScriptTable(this, AddReference(state, index)));

    ScriptFunction WrapFunction(nint state, int index) =>
        FindWrapper(state, index) as ScriptFunction
        ?? StoreWrapper(state, index, new ScriptFunction(this, AddReference(state, index)));

    ScriptValue? FindWrapper(nint state, int index) =>
        FindNumber(references, state, index) is var reference and not 0 && values.TryGetValue(reference, out var weak)
        && weak.TryGetTarget(out ScriptValue? value) ? value : null;

    /// <summary>Looks a value up in one of the tables in the registry. 0: not found.</summary>
    static int FindNumber(int list, nint state, int index)
    {
        // The value is copied before anything else is pushed, so a negative index still means the
        // right slot. Insert puts the list below the value, and RawGet replaces the value with the
        // entry. Nil reads as 0, and the stack ends as it began.
        CheckStack(state, 10);
        PushValue(state, index);
        RawGet(state, Registry, list);
        Insert(state, -2);
        RawGet(state, -2);
        int number = (int)ToNumber(state, -1);
        Pop(state, 2);
        return number;
    }

    static int AddReference(nint state, int index)
    {
        PushValue(state, index);
        // Ref pops the copy, so the stack is unchanged.
        return Ref(state, Registry);
    }

    T StoreWrapper<T>(nint state, int index, T value) where T : ScriptValue
    {
        PushValue(state, index);
        RawGet(state, Registry, references);
        Insert(state, -2);
        Lua.Push(state, (double)value.Reference);
        RawSet(state, -3);
        Pop(state);
        values[value.Reference] = new(value);
        return value;
    }

    /// <summary>Called by finalizers, on their own thread.</summary>
    internal void QueueRelease(int reference)
    {
        if (!closed) finalized.Enqueue(reference);
    }

    /// <summary>
    /// Suppose a table had number 7 and was wrapped again as 9 before this runs: its entry then
    /// says 9 and must stay, while 7 is still freed.
    /// </summary>
    void ReleaseReference(int reference)
    {
        values.Remove(reference);
        RawGet(main, Registry, references);
        RawGet(main, Registry, reference);
        PushValue(main, -1);
        RawGet(main, -3);
        // The same table may be referenced again by now, with another index.
        bool current = (int)ToNumber(main, -1) == reference;
        Pop(main);
        if (current)
        {
            PushNil(main);
            RawSet(main, -3);
        }
        else Pop(main);
        Pop(main);
        Unref(main, Registry, reference);
    }

    /// <summary>Leaves the results on the stack and returns their number.</summary>
    int CallOnStack(ScriptFunction function, ReadOnlySpan<object?> arguments)
    {
        nint state = currentState;
        CheckStack(state, arguments.Length + 20);
        // Remembered to count the results, and to remove a half-pushed call if an argument or the
        // function fails.
        int top = Top(state);
        RawGet(state, Registry, function.Reference);
        try
        {
            foreach (object? argument in arguments) Push(state, argument);
            CallProtected(state, arguments.Length, AllResults);
        }
        catch
        {
            SetTop(state, top);
            throw;
        }
        return Top(state) - top;
    }

    /// <summary>
    /// Unlike CallFunc, lets errors of the script reach the caller.
    /// </summary>
    internal object?[] Invoke(ScriptFunction function, params ReadOnlySpan<object?> arguments)
    {
        CheckUsable();
        nint state = currentState;
        int count = CallOnStack(function, arguments);
        object?[] results = new object?[count];
        // Negative indices count from the top: three results are at -3, -2 and -1, in the order in
        // which the function returned them.
        for (int i = 0; i < count; i++) results[i] = ReadResult(state, i - count, Lua.Type(state, i - count));
        Pop(state, count);
        return results;
    }

    /// <summary>Returns a result even if it has been destroyed.</summary>
    object? ReadResult(nint state, int index, Kind kind) =>
        kind == Kind.Userdata ? GetObject(state, index) is var value and not Destroyed ? value : null : Read(state, index);

    void CheckUsable()
    {
        if (IsClosed) throw new ScriptException("The scripts are closed.");
        if (Environment.CurrentManagedThreadId != thread)
            throw new InvalidOperationException("Scripts run on the main thread only.");
    }

    /// <summary>Calls a function for a delegate: errors are logged. From other threads, it is called in the next tick.</summary>
    internal void CallAction(ScriptFunction function, params ReadOnlySpan<object?> arguments)
    {
        if (Environment.CurrentManagedThreadId == thread) CallFunc<object>(function, arguments);
        else
        {
            // A span is valid only during this call and cannot be captured by the lambda.
            object?[] copy = arguments.ToArray();
            App.Post(() => CallFunc<object>(function, copy));
        }
    }

    /// <summary>
    /// Returns the default value of R if the scripts are closed, the function returns nothing or an
    /// error was logged. Of several results, the first is used, which is at -count.
    /// </summary>
    internal R? CallFunc<R>(ScriptFunction function, params ReadOnlySpan<object?> arguments)
    {
        if (IsClosed) return default;
        try
        {
            CheckUsable();
            nint state = currentState;
            int count = CallOnStack(function, arguments);
            if (count == 0) return default;
            string why = "";
            try
            {
                if (typeof(R) == typeof(object)) return (R?)ReadResult(state, -count, Lua.Type(state, -count));
                // As in Lua, everything but nil and false counts as true.
                if (typeof(R) == typeof(bool)) return (R)(object)(ToBoolean(state, -count) != 0);
                if (TryRead(state, -count, typeof(R), false, out object? result, ref why)) return (R?)result;
            }
            finally { Pop(state, count); }
            // Caught just below, so a wrong type is logged like any other error. The results have
            // been popped by then.
            throw new ScriptException($"A script function returned the wrong type: {why}.");
        }
        catch (Exception fault)
        {
            LogError(fault.ToString());
            return default;
        }
    }

    /// <summary>Logs an error, but the same one at most once per second.</summary>
    internal void LogError(string text)
    {
        double at = Environment.TickCount64 / 1000.0;
        // A skipped error keeps its old time, so one that occurs in each tick is still logged
        // about once per second.
        if (loggedErrors.TryGetValue(text, out double last) && at - last < 1) return;
        // Limits the memory for messages that keep changing. Recent errors may then be logged
        // again early.
        if (loggedErrors.Count > 100) loggedErrors.Clear();
        loggedErrors[text] = at;
        Log.Error(text);
    }

    /// <summary>
    /// Reads without metamethods. A nil field gives null, and the reason why a value does not fit
    /// `type` is dropped.
    /// </summary>
    internal object? GetField(ScriptTable table, object key, Type type)
    {
        CheckUsable();
        nint state = currentState;
        CheckStack(state, 10);
        RawGet(state, Registry, table.Reference);
        Push(state, key);
        RawGet(state, -2);
        string why = "";
        object? value = null;
        try { if (Lua.Type(state, -1) != Kind.Nil) TryRead(state, -1, type, false, out value, ref why); }
        finally { Pop(state, 2); }
        return value;
    }

    /// <summary>
    /// Writes without metamethods, so a script's `__newindex` is not called.
    /// </summary>
    internal void SetField(ScriptTable table, object key, object? value)
    {
        CheckUsable();
        nint state = currentState;
        CheckStack(state, 10);
        RawGet(state, Registry, table.Reference);
        Push(state, key);
        Push(state, value);
        RawSet(state, -3);
        Pop(state);
    }

    internal int CountOf(ScriptTable table)
    {
        CheckUsable();
        RawGet(currentState, Registry, table.Reference);
        // Counts the array part as `#` does: {10, 20, x = 1} gives 2.
        int count = (int)Length(currentState, -1);
        Pop(currentState);
        return count;
    }

    internal List<object> KeysOf(ScriptTable table)
    {
        CheckUsable();
        nint state = currentState;
        CheckStack(state, 10);
        List<object> keys = [];
        RawGet(state, Registry, table.Reference);
        PushNil(state);
        while (Next(state, -2) != 0)
        {
            // Removes the value but leaves the key, from which Next continues. At the end Next
            // removes the last key itself, so only the table is left to pop.
            Pop(state);
            if (Read(state, -1) is { } key) keys.Add(key);
        }
        Pop(state);
        return keys;
    }

    /// <summary>Runs a coroutine until it waits again. Returns false when it has ended.</summary>
    internal bool Resume(ScriptRoutine coroutine)
    {
        if (IsClosed) return false;
        nint caller = currentState;
        // The first run has no wait behind it and starts the function; later runs push the two
        // results of the last wait.
        int arguments = coroutine.Thread == 0 ? CreateThread(coroutine) : PushWaitResult(coroutine);
        bool outer = BeginCall(), late;
        int status;
        try { status = Lua.Resume(coroutine.Thread, arguments); }
        finally { late = EndCall(outer); }
        if (status == Yielded)
        {
            try
            {
                coroutine.Current = ReadWait(coroutine);
                // Clears the yielded values after they have been read, so that the next Resume
                // passes just the results of the wait.
                SetTop(coroutine.Thread, 0);
                return true;
            }
            catch
            {
                // A coroutine that yields something unsuitable cannot go on, so its thread is
                // released before the error is passed on.
                CloseCoroutine(coroutine);
                throw;
            }
        }
        string? fault = null;
        if (status != 0)
        {
            // The trace is read from the coroutine's thread and so must come before CloseCoroutine
            // gives the thread up. The text is put on the caller's stack.
            Traceback(caller, coroutine.Thread, GetErrorText(coroutine.Thread), 0);
            fault = CleanTrace((late ? stoppedText : "") + Text(caller, -1));
            Pop(caller);
        }
        CloseCoroutine(coroutine);
        return fault == null ? false : throw new ScriptException(fault);
    }

    /// <summary>Creates the coroutine's thread and pushes its function. Returns the number of arguments, which is 0.</summary>
    int CreateThread(ScriptRoutine coroutine)
    {
        nint state = currentState;
        CheckStack(state, 10);
        coroutine.Thread = NewThread(state);
        RawGet(state, Registry, routines);
        PushValue(state, -2);
        PushBoolean(state, 1);
        RawSet(state, -3);
        Pop(state);
        // Pops the thread and anchors it in the registry; otherwise Lua could collect it while it
        // waits.
        coroutine.Reference = Ref(state, Registry);
        coroutineCount++;
        // Pushed on the stack of the new thread, where Lua.Resume expects the function to start.
        RawGet(coroutine.Thread, Registry, coroutine.Function.Reference);
        return 0;
    }

    /// <summary>Pushes two results of the wait: whether it succeeded, and its value or error.</summary>
    int PushWaitResult(ScriptRoutine coroutine)
    {
        PushBoolean(coroutine.Thread, coroutine.Task?.IsFaulted == true || coroutine.Task?.IsCanceled == true ? 0 : 1);
        Push(coroutine.Thread, coroutine.Task == null ? null : GetResult(coroutine.Task));
        // Otherwise a later wait for seconds would return the result of this task again.
        coroutine.Task = null;
        return 2;
    }

    static object? GetResult(Task task)
    {
        // Failure and cancellation are checked first, since reading Result of such a task throws.
        if (task.Exception?.InnerException is { } fault) return GetMessage(fault);
        if (task.IsCanceled) return "The task was cancelled.";
        object? result = task.GetType().GetProperty("Result")?.GetValue(task);
        // An async method without a return value yields a task whose Result is of this internal
        // type; scripts get nil for it.
        return result?.GetType().Name == "VoidTaskResult" ? null : result;
    }

    Wait ReadWait(ScriptRoutine coroutine)
    {
        nint state = coroutine.Thread;
        switch (Top(state) == 0 ? Kind.Nil : Lua.Type(state, 1))
        {
            case Kind.Nil: return Wait.NextTick;
            case Kind.Number: return ToNumber(state, 1);
            case Kind.Function:
                // The wrapper keeps the function alive after Resume has cleared the coroutine's
                // stack.
                ScriptFunction test = WrapFunction(state, 1);
                return Wait.Until(() => IsTrue(test));
            case Kind.Userdata:
                switch (GetObject(state, 1))
                {
                    case Tween tween: return tween;
                    case Routine routine: return routine;
                    case Task task:
                        // Kept so that PushWaitResult can give the script the task's value or
                        // error.
                        coroutine.Task = task;
                        return task;
                }
                break;
        }
        throw new ScriptException(
            $"Wait takes seconds, a tween, a routine, a task or a function, not {DescribeValue(state, 1, Lua.Type(state, 1))}.");
    }

    /// <summary>
    /// A test function that returns nothing counts as false. Its errors are thrown, not logged
    /// here.
    /// </summary>
    bool IsTrue(ScriptFunction test)
    {
        CheckUsable();
        nint state = currentState;
        int count = CallOnStack(test, []);
        bool yes = count > 0 && ToBoolean(state, -count) != 0;
        Pop(state, count);
        return yes;
    }

    internal void CloseCoroutine(ScriptRoutine coroutine)
    {
        // The reference is 0 before the first run and after closing, so repeated calls do not
        // count the coroutine down twice.
        if (coroutine.Reference == 0 || closed) return;
        Unref(main, Registry, coroutine.Reference);
        coroutine.Reference = 0;
        coroutineCount--;
    }
}
