using System.Net.NetworkInformation;

namespace LuaFramework;

/// <summary>Functions that the whole game and its scripts use.</summary>
public static partial class Util
{
    static IScripts? Scripts => AppFacade.Instance.GetManager<IScripts>("LuaManager");

    /// <summary>Calls a function of a script. Returns `null` if no scripts are running.</summary>
    public static object?[]? CallMethod(string module, string func, params object?[] args) =>
        Scripts?.CallFunction($"{module}.{func}", args);

    /// <summary>Folders and packages from which scripts are loaded.</summary>
    public static List<string> luaPaths => AppFacade.Instance.GetManager<LuaManager>("LuaManager")?.Paths ?? [];

    /// <summary>Returns whether the software that scripts need is installed.</summary>
    public static bool CheckEnvironment() => Lua.GetMissingSoftware() == "";

    /// <summary>Checks the files that came with the program. Returns 0 if they are complete, -1 if their list is missing, or -2
    /// if the scripts are.</summary>
    public static int CheckRuntimeFile() => !File.Exists(Path.Combine(AppContentPath, PackageList.Name)) ? -1
        : Directory.Exists(Path.Combine(AppContentPath, "lua")) ? 0 : -2;

    /// <summary>Collects garbage. That takes noticeable time, so only call it while something is being loaded.</summary>
    public static void ClearMemory()
    {
        GC.Collect();
        Scripts?.LuaGC();
    }

    /// <summary>Returns whether this computer is connected to a network. Tests replace it.</summary>
    internal static Func<bool> HasNetwork { get; set; } = NetworkInterface.GetIsNetworkAvailable;
    public static bool NetAvailable => HasNetwork();
    /// <summary>Whether large downloads cost nothing extra. On a computer, that is always assumed.</summary>
    public static bool IsWifi => NetAvailable;
}
