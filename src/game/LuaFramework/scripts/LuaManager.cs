namespace LuaFramework;

/// <summary>Owns the scripts of the menus: finds their files, starts the first of them and lets the rest of the game call
/// them.</summary>
public sealed class LuaManager : Manager, IScripts
{
    /// <summary>What scripts are packed in, in the order in which they are looked through.</summary>
    static readonly string[] bundles =
    [
        "lua", "lua_math", "lua_system", "lua_system_reflection", "lua_engine", "lua_common", "lua_logic", "lua_module",
        "lua_config", "lua_view", "lua_popwindow", "lua_controller", "lua_misc", "lua_protobuf", "lua_3rd_cjson",
        "lua_3rd_luabitop", "lua_3rd_pbc", "lua_3rd_pblua", "lua_3rd_sproto",
    ];

    ScriptEngine? lua;
    LuaLoader? loader;
    LuaLooper? loop;

    /// <summary>Null once it is closed.</summary>
    internal ScriptEngine? Engine => lua;
    /// <summary>Folders and packages, those that count first in front.</summary>
    internal List<string> Paths => [.. loader?.Places ?? []];

    protected override void OnCreate()
    {
        loader = new();
        lua = new(loader.ReadFile);
    }

    protected override void OnDestroy() => Close();

    /// <summary>Once all files are there. Scripts of the folder that people work in come before packed ones.</summary>
    public void InitStart()
    {
        AddScripts(loader!);
        StartMain();
        StartLooper();
    }

    internal static void AddScripts(LuaLoader loader)
    {
        InitLuaPath(loader);
        InitLuaBundle(loader);
    }

    static void InitLuaPath(LuaLoader loader)
    {
        // Scripts that only this developer has.
        if (AppConst.DebugMode) loader.AddFolder(Path.Combine(AppConst.FrameworkRoot, AppConst.LuaTempDir));
        if (LuaLoader.Sources is not { } sources) return;
        loader.AddFolder(sources);
        loader.AddFolder(Path.Combine(GameContent.FindFolder(), "scripts"));
    }

    /// <summary>An update puts its scripts into the player's own folder; they stand for those that came with the game.</summary>
    static void InitLuaBundle(LuaLoader loader)
    {
        if (AppConst.LuaBundleMode && LuaLoader.Sources == null) AddBundles(loader, Util.DataPath);
    }

    /// <summary>Those in `folder`; what is missing there came with the game.</summary>
    internal static void AddBundles(LuaLoader loader, string folder)
    {
        string root = Environment.Is64BitProcess ? "lua64" : "lua32";
        foreach (string bundle in bundles)
        {
            string file = Path.Combine("lua", root, bundle + AppConst.ExtName), updated = Path.Combine(folder, file);
            loader.AddBundle(File.Exists(updated) ? updated : Path.Combine(GameContent.FindFolder(), file));
        }
    }

    void StartMain()
    {
        try
        {
            DoFile("Main.lua");
            CallFunction("Main.Main");
        }
        catch (ScriptException fault) { Log.Error($"{fault.Message}\nThe scripts are in {string.Join(", ", Util.luaPaths)}."); }
    }

    void StartLooper() => loop = Node.Add<LuaLooper>(one => (one.Scripts, one.Files) = (lua, loader));

    public void DoFile(string name) => lua?.DoFile(name);

    /// <summary>"Network.Login". Null when there is no such function or it gives nothing. A fault in the script is
    /// thrown.</summary>
    public object?[]? CallFunction(string name, params object?[] arguments) =>
        lua is { IsClosed: false } ? lua.CallFunction(name, arguments) : null;

    public void LuaGC() => lua?.Collect();

    public void Close()
    {
        loop?.Destroy();
        TweenUtils.Clear();
        lua?.Dispose();
        (loop, lua, loader) = (null, null, null);
    }
}
