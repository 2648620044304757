using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Loading of script files. Each is loaded when a script first uses its name, which is unique across all
/// folders.</summary>
public sealed partial class ScriptEngine
{
    readonly Func<string, (string Text, string Name)?> readFile;
    readonly List<string> loading = [];

    /// <summary>Lua function with the argument name. Returns a class, a library, or what the file of that name returns.</summary>
    int FindGlobal(nint state, int count)
    {
        string name = Type(state, 1) == Kind.String ? Text(state, 1) : "";
        if (ScriptClasses.Find(name) is { } type) PushClass(state, type);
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
        Lua.Push(state, "safe");
        Insert(state, -2);
        RawSet(state, -3);
    }

    void Open(nint state, string name, string function, string file)
    {
        nint open = Module(function, file);
        if (open == 0) throw new ScriptException($"The library \"{name}\" is not installed.");
        // Some libraries store their table in a global variable, which is forbidden in scripts unless it exists already.
        PushValue(state, Globals);
        Lua.Push(state, name);
        NewTable(state, 0, 0);
        RawSet(state, -3);
        Pop(state);
        PushClosure(state, open, 0);
        CallProtected(state, 0, 1);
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
                string fault = Text(state, -1);
                Pop(state);
                throw new ScriptException(fault);
            }
            CallProtected(state, 0, 1);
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
        nint state = currentState;
        int top = Top(state);
        try
        {
            if (!PushFile(state, name)) throw new ScriptException($"There is no script \"{name}\".");
            bool hasOld = PushLoaded(state, name);
            if (!hasOld || Type(state, -1) != Kind.Table || Type(state, -2) != Kind.Table)
            {
                if (hasOld) Pop(state);
                PushValue(state, Globals);
                Lua.Push(state, name);
                PushValue(state, -3);
                RawSet(state, -3);
                return;
            }
            RawGet(state, Registry, reload);
            Insert(state, -3);
            CallProtected(state, 2, 0);
        }
        finally { SetTop(state, top); }
    }

    /// <summary>Loads a changed file again: its new functions go into the existing table, to which others refer. If the file has
    /// an error, the old functions stay.</summary>
    public void Reload(string name)
    {
        CheckUsable();
        bool isLoaded = PushLoaded(currentState, name);
        if (!isLoaded) return;
        Pop(currentState);
        try { DoFile(name); }
        catch (ScriptException fault) { LogError(fault.Message); }
    }

    static bool PushLoaded(nint state, string name)
    {
        Lua.Push(state, name);
        RawGet(state, Globals);
        if (Type(state, -1) != Kind.Nil) return true;
        Pop(state);
        return false;
    }

    /// <summary>Calls a function, such as "Network.Login". Null if it returns nothing or does not exist, which is logged. Throws
    /// the errors of the script.</summary>
    public object?[]? CallFunction(string name, params object?[] arguments)
    {
        CheckUsable();
        nint state = currentState;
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
                Lua.Push(state, part);
                RawGet(state, -2);
            }
            if (Type(state, -1) != Kind.Function) return Missing();
            object?[] results = Invoke(WrapFunction(state, -1), arguments);
            return results.Length == 0 ? null : results;
        }
        finally { SetTop(state, top); }

        object?[]? Missing()
        {
            LogError($"There is no script function {name}.");
            return null;
        }
    }
}
