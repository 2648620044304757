using System.Net.NetworkInformation;

namespace LuaFramework;

/// <summary>Runs the scripts. Registered as "LuaManager".</summary>
public interface IScripts
{
    /// <summary>Calls "Module.function". Null if there is no such function or it returns nothing.</summary>
    object?[]? CallFunction(string name, params object?[] arguments);
    void LuaGC();
}

/// <summary>Helper functions for the whole game and its scripts.</summary>
public static partial class Util
{
    static IScripts? Scripts => AppFacade.Instance.GetManager<IScripts>("LuaManager");

    /// <summary>Calls a script function. Null while no scripts are running.</summary>
    public static object?[]? CallMethod(string module, string func, params object?[] args) =>
        Scripts?.CallFunction($"{module}.{func}", args);

    /// <summary>Folders and packages that the running scripts come from.</summary>
    public static List<string> luaPaths => AppFacade.Instance.GetManager<LuaManager>("LuaManager")?.Paths ?? [];

    /// <summary>Whether everything that the scripts need is installed.</summary>
    public static bool CheckEnvironment() => Lua.GetMissingSoftware() == "";

    /// <summary>Checks the files shipped with the program: 0 if they exist, -1 without their list, -2 without scripts.</summary>
    public static int CheckRuntimeFile() => !File.Exists(Path.Combine(AppContentPath, PackageList.Name)) ? -1
        : Directory.Exists(Path.Combine(AppContentPath, "lua")) ? 0 : -2;

    /// <summary>Collects garbage. Causes a short pause, so call it only behind a loading panel.</summary>
    public static void ClearMemory()
    {
        GC.Collect();
        Scripts?.LuaGC();
    }

    /// <summary>Replaced by tests.</summary>
    internal static Func<bool> HasNetwork { get; set; } = NetworkInterface.GetIsNetworkAvailable;
    public static bool NetAvailable => HasNetwork();
    /// <summary>On a desktop every connection counts as Wi-Fi, since downloads cost nothing extra.</summary>
    public static bool IsWifi => NetAvailable;
}
