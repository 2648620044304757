using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace LuaFramework;

/// <summary>Bindings for LuaJIT. No other file refers to its library.</summary>
static class Lua
{
    const string luajit = "luajit";

    internal const int Registry = -10000, Globals = -10002, Upvalue = -10003;
    internal const int Yielded = 1, AllResults = -1;

    internal enum Kind { None = -1, Nil, Boolean, LightUserdata, Number, String, Table, Function, Userdata, Thread }

    [UnmanagedFunctionPointer(CallingConvention.Cdecl)]
    internal delegate int Function(nint state);

    // Tries again after a failure, so that users can install LuaJIT while the game is waiting.
    static readonly Lazy<nint> library = new(Open, LazyThreadSafetyMode.PublicationOnly);

    /// <summary>Runs before any code that uses the bindings is compiled, since some are resolved at that point.</summary>
    [ModuleInitializer]
    internal static void RegisterResolver() =>
        NativeLibrary.SetDllImportResolver(Assembly.GetExecutingAssembly(), (name, _, _) => name == luajit ? library.Value : 0);

    /// <summary>Loads LuaJIT with global symbols, because native Lua modules expect to find its functions there.</summary>
    [DllImport("libc", EntryPoint = "dlopen")]
    static extern nint OpenGlobally(string file, int flags);

    static nint Open()
    {
        const int bindNow = 2, linuxGlobal = 0x100, macGlobal = 8;
        foreach (string name in Names)
        {
            if (!OperatingSystem.IsWindows()) OpenGlobally(name, bindNow | (OperatingSystem.IsMacOS() ? macGlobal : linuxGlobal));
            if (NativeLibrary.TryLoad(name, out nint found)) return found;
        }
        throw new DllNotFoundException($"The menus need LuaJIT: please install {Names[0]}.");
    }

    /// <summary>File names under which LuaJIT may be installed.</summary>
    internal static string[] Names { get; set; } = OperatingSystem.IsWindows() ? ["lua51.dll", "luajit.dll"]
        : OperatingSystem.IsMacOS()
            ? ["libluajit-5.1.2.dylib", "/opt/homebrew/lib/libluajit-5.1.2.dylib", "/usr/local/lib/libluajit-5.1.2.dylib"]
        : ["libluajit-5.1.so.2"];

    /// <summary>The JSON library. Without it no club can be saved.</summary>
    internal static string Json { get; set; } = "cjson";

    /// <summary>What the user has to install before scripts can run: a command or the names of files, depending on the system.
    /// Empty if nothing is missing.</summary>
    internal static string GetMissingSoftware()
    {
        bool language = Names.Any(name => NativeLibrary.TryLoad(name, out _)), json = language && HasJson();
        if (language && json) return "";
        if (OperatingSystem.IsWindows()) return $"{(language ? "" : Names[0] + ", ")}{Json}.dll";
        if (OperatingSystem.IsMacOS()) return $"{(language ? "" : "brew install luajit, ")}luarocks install lua-cjson";
        if (!File.Exists("/usr/bin/apt")) return $"{(language ? "" : "LuaJIT, ")}lua-cjson (Lua 5.1)";
        return $"sudo apt install{(language ? "" : " libluajit-5.1-2")} lua-cjson";
    }

    static bool HasJson()
    {
        _ = library.Value;
        return FindModule("cjson", Json) != 0;
    }

    /// <summary>Address of a function of LuaJIT, for use as a native callback.</summary>
    internal static nint GetAddress(string name) => NativeLibrary.GetExport(library.Value, name);

    /// <summary>Address of the function that opens a native module, or 0 if it is not installed.</summary>
    internal static nint FindModule(string name, string file)
    {
        // Debian has file names of its own. Other systems keep modules in Lua's folders.
        string[] folders = ["/usr/lib64", "/usr/lib", "/usr/local/lib", "/opt/homebrew/lib"];
        string[] files = OperatingSystem.IsWindows() ? [$"{file}.dll"]
            : [$"liblua5.1-{file}.so.0", $"liblua5.1-{file}.so.2", $"{file}.so",
                .. folders.Select(folder => $"{folder}/lua/5.1/{file}.so")];
        foreach (string candidate in files)
            if (NativeLibrary.TryLoad(candidate, out nint module)
                && NativeLibrary.TryGetExport(module, "luaopen_" + name, out nint opener))
                return opener;
        return 0;
    }

    [DllImport(luajit, EntryPoint = "luaL_newstate")] internal static extern nint NewState();
    [DllImport(luajit, EntryPoint = "luaL_openlibs")] internal static extern void OpenLibs(nint state);
    [DllImport(luajit, EntryPoint = "lua_close")] internal static extern void Close(nint state);
    [DllImport(luajit, EntryPoint = "luaJIT_setmode")] internal static extern int SetMode(nint state, int index, int mode);
    [DllImport(luajit, EntryPoint = "lua_sethook")]
    internal static extern int SetHook(nint state, nint hook, int mask, int count);
    [DllImport(luajit, EntryPoint = "lua_gc")] internal static extern int Gc(nint state, int what, int data);
    [DllImport(luajit, EntryPoint = "lua_checkstack")] internal static extern int CheckStack(nint state, int more);
    [DllImport(luajit, EntryPoint = "lua_pcall")]
    internal static extern int Call(nint state, int arguments, int results, int handler);
    [DllImport(luajit, EntryPoint = "lua_resume")] internal static extern int Resume(nint state, int arguments);
    [DllImport(luajit, EntryPoint = "lua_newthread")] internal static extern nint NewThread(nint state);
    [DllImport(luajit, EntryPoint = "lua_xmove")] internal static extern void Move(nint from, nint to, int count);
    [DllImport(luajit, EntryPoint = "luaL_loadbufferx")]
    static extern int Load(nint state, ref byte text, nint length, string name, string mode);
    [DllImport(luajit, EntryPoint = "luaL_traceback")]
    internal static extern void Traceback(nint state, nint of, string? message, int level);
    [DllImport(luajit, EntryPoint = "lua_pushlstring")] static extern void PushBytes(nint state, ref byte text, nint length);
    [DllImport(luajit, EntryPoint = "lua_pushcclosure")]
    internal static extern void PushClosure(nint state, nint function, int values);
    [DllImport(luajit, EntryPoint = "lua_createtable")] internal static extern void NewTable(nint state, int list, int fields);
    [DllImport(luajit, EntryPoint = "lua_newuserdata")] internal static extern nint NewUserdata(nint state, nint size);
    [DllImport(luajit, EntryPoint = "lua_setmetatable")] internal static extern int SetMetatable(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_rawset")] internal static extern void RawSet(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_rawseti")] internal static extern void RawSet(nint state, int index, int key);
    [DllImport(luajit, EntryPoint = "luaL_ref")] internal static extern int Ref(nint state, int table);
    [DllImport(luajit, EntryPoint = "luaL_unref")] internal static extern void Unref(nint state, int table, int key);
    [DllImport(luajit, EntryPoint = "lua_tolstring")] static extern nint ToText(nint state, int index, out nint length);
    [DllImport(luajit, EntryPoint = "lua_next")] internal static extern int Next(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_insert")] internal static extern void Insert(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_remove")] internal static extern void Remove(nint state, int index);

    // These return quickly and never call back, so the garbage collector need not be prepared for them.
    [DllImport(luajit, EntryPoint = "lua_gettop"), SuppressGCTransition] internal static extern int Top(nint state);
    [DllImport(luajit, EntryPoint = "lua_settop"), SuppressGCTransition] internal static extern void SetTop(nint state, int top);
    [DllImport(luajit, EntryPoint = "lua_type"), SuppressGCTransition] internal static extern Kind Type(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_tonumber"), SuppressGCTransition]
    internal static extern double ToNumber(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_tointeger"), SuppressGCTransition]
    internal static extern nint ToInteger(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_toboolean"), SuppressGCTransition]
    internal static extern int ToBoolean(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_touserdata"), SuppressGCTransition]
    internal static extern nint ToUserdata(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_objlen"), SuppressGCTransition]
    internal static extern nint Length(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_rawget"), SuppressGCTransition]
    internal static extern void RawGet(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_rawgeti"), SuppressGCTransition]
    internal static extern void RawGet(nint state, int index, int key);
    [DllImport(luajit, EntryPoint = "lua_pushvalue"), SuppressGCTransition]
    internal static extern void PushValue(nint state, int index);
    [DllImport(luajit, EntryPoint = "lua_pushnil"), SuppressGCTransition] internal static extern void PushNil(nint state);
    [DllImport(luajit, EntryPoint = "lua_pushnumber"), SuppressGCTransition]
    internal static extern void Push(nint state, double number);
    [DllImport(luajit, EntryPoint = "lua_pushboolean"), SuppressGCTransition]
    internal static extern void PushBoolean(nint state, int value);

    internal static void Pop(nint state, int count = 1) => SetTop(state, -count - 1);

    /// <summary>Keeps a value in the registry, and returns its reference.</summary>
    internal static int AddReference(nint state, int index)
    {
        PushValue(state, index);
        return Ref(state, Registry);
    }

    /// <summary>Looks a value up in one of the tables in the registry. Returns its number, or 0 if it is not there.</summary>
    internal static int FindNumber(int list, nint state, int index)
    {
        CheckStack(state, 10);
        PushValue(state, index);
        RawGet(state, Registry, list);
        Insert(state, -2);
        RawGet(state, -2);
        int number = (int)ToNumber(state, -1);
        Pop(state, 2);
        return number;
    }

    internal static void Push(nint state, ReadOnlySpan<byte> bytes)
    {
        byte none = 0;
        if (bytes.IsEmpty) PushBytes(state, ref none, 0);
        else PushBytes(state, ref MemoryMarshal.GetReference(bytes), bytes.Length);
    }

    internal static void Push(nint state, string text)
    {
        Span<byte> small = stackalloc byte[256];
        if (text.Length <= 85) Push(state, small[..System.Text.Encoding.UTF8.GetBytes(text, small)]);
        else Push(state, System.Text.Encoding.UTF8.GetBytes(text));
    }

    /// <summary>Returns the bytes of a string. Not for numbers, which Lua would convert to strings in place.</summary>
    internal static byte[] GetBytes(nint state, int index)
    {
        nint at = ToText(state, index, out nint length);
        byte[] bytes = new byte[length];
        if (length > 0) Marshal.Copy(at, bytes, 0, bytes.Length);
        return bytes;
    }

    internal static string GetText(nint state, int index)
    {
        nint at = ToText(state, index, out nint length);
        return at == 0 ? "" : Marshal.PtrToStringUTF8(at, (int)length);
    }

    /// <summary>Compiles a script. Accepts source text only, because bytecode can escape the sandbox.</summary>
    internal static int Load(nint state, string text, string name)
    {
        byte[] bytes = System.Text.Encoding.UTF8.GetBytes(text + "\n");
        return Load(state, ref bytes[0], bytes.Length, name, AppConst.LuaByteMode ? "bt" : "t");
    }
}
