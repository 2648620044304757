namespace LuaFramework;

/// <summary>Owns the scripts of the menus: finds their files, starts the main script and lets the game call script
/// functions.</summary>
public sealed class LuaManager : Manager, IScripts
{
    /// <summary>The packages with scripts, in the order in which they are searched.</summary>
    static readonly string[] bundles =
    [
        "lua", "lua_math", "lua_system", "lua_system_reflection", "lua_engine", "lua_common", "lua_logic", "lua_module",
        "lua_config", "lua_view", "lua_popwindow", "lua_controller", "lua_misc", "lua_protobuf", "lua_3rd_cjson",
        "lua_3rd_luabitop", "lua_3rd_pbc", "lua_3rd_pblua", "lua_3rd_sproto",
    ];

    ScriptEngine? engine;
    LuaLoader? loader;
    LuaLooper? loop;

    /// <summary>The folders and packages that are searched, in order of precedence.</summary>
    internal List<string> Paths => [.. loader?.SearchPaths ?? []];

    protected override void OnCreate()
    {
        loader = new();
        engine = new(loader.ReadFile);
    }

    protected override void OnDestroy() => Close();

    /// <summary>Starts the scripts. Call when all files are available. Scripts in the source folder take precedence over packaged
    /// ones.</summary>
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
        // This developer's private scripts.
        if (AppConst.DebugMode) loader.AddFolder(Path.Combine(AppConst.FrameworkRoot, AppConst.LuaTempDir));
        if (LuaLoader.Sources is not { } sources) return;
        loader.AddFolder(sources);
        loader.AddFolder(Path.Combine(GameContent.FindFolder(), "scripts"));
    }

    /// <summary>Scripts from an update are in the user's data folder and replace those shipped with the game.</summary>
    static void InitLuaBundle(LuaLoader loader)
    {
        if (AppConst.LuaBundleMode && LuaLoader.Sources == null) AddBundles(loader, Util.DataPath);
    }

    /// <summary>Adds the packages in `folder`, and for missing ones those shipped with the game.</summary>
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

    void StartLooper() => loop = Node.Add<LuaLooper>(looper => (looper.Scripts, looper.Files) = (engine, loader));

    public void DoFile(string name) => engine?.DoFile(name);

    /// <summary>Calls a function, such as "Network.Login". `null` if it does not exist or returns nothing. Throws the errors of
    /// the script.</summary>
    public object?[]? CallFunction(string name, params object?[] arguments) =>
        engine is { IsClosed: false } ? engine.CallFunction(name, arguments) : null;

    public void LuaGC() => engine?.Collect();

    public void Close()
    {
        loop?.Destroy();
        TweenUtils.Clear();
        engine?.Dispose();
        (loop, engine, loader) = (null, null, null);
    }
}
