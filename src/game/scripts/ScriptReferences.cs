using System.Collections.Concurrent;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>The tables and functions of scripts to which the game refers. Lua keeps them in memory until the game's garbage
/// collector has found their `ScriptValue`.</summary>
sealed class ScriptReferences(ScriptEngine engine)
{
    /// <summary>Lua table with the reference of each value.</summary>
    readonly int references = engine.CreateWeakTable("k");
    readonly Dictionary<int, WeakReference<ScriptValue>> values = [];
    readonly ConcurrentQueue<int> finalized = [];

    internal int Count => values.Count;

    internal ScriptTable GetTable(nint state, int index) =>
        Find(state, index) as ScriptTable ?? Add(state, index, new ScriptTable(engine, AddReference(state, index)));

    internal ScriptFunction GetFunction(nint state, int index) =>
        Find(state, index) as ScriptFunction ?? Add(state, index, new ScriptFunction(engine, AddReference(state, index)));

    ScriptValue? Find(nint state, int index) =>
        FindNumber(references, state, index) is var reference and not 0 && values.TryGetValue(reference, out var weak)
        && weak.TryGetTarget(out ScriptValue? value) ? value : null;

    T Add<T>(nint state, int index, T value) where T : ScriptValue
    {
        PushValue(state, index);
        RawGet(state, Registry, references);
        Insert(state, -2);
        Push(state, (double)value.Reference);
        RawSet(state, -3);
        Pop(state);
        values[value.Reference] = new(value);
        return value;
    }

    /// <summary>Lets the next `Sweep` release a reference. Called by finalizers, on their own thread.</summary>
    internal void QueueRelease(int reference) => finalized.Enqueue(reference);

    /// <summary>Releases what the game no longer uses.</summary>
    internal void Sweep()
    {
        while (finalized.TryDequeue(out int reference)) Release(engine.MainState, reference);
    }

    void Release(nint main, int reference)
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

    internal void Clear() => values.Clear();
}
