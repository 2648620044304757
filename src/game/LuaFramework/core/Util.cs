using System.Net.NetworkInformation;

namespace LuaFramework;

/// <summary>Who runs the scripts, registered as "LuaManager".</summary>
public interface IScripts
{
    /// <summary>"Module.function". Null when there is no such function or it gives nothing.</summary>
    object?[]? CallFunction(string name, params object?[] arguments);
    void LuaGC();
}

/// <summary>Small things that everybody needs.</summary>
public static partial class Util
{
    static IScripts? Scripts => AppFacade.Instance.GetManager<IScripts>("LuaManager");

    /// <summary>Null as long as no scripts run.</summary>
    public static object?[]? CallMethod(string module, string func, params object?[] args) =>
        Scripts?.CallFunction($"{module}.{func}", args);

    /// <summary>Where the scripts that run come from.</summary>
    public static List<string> luaPaths => AppFacade.Instance.GetManager<LuaManager>("LuaManager")?.Paths ?? [];

    /// <summary>Whether all is installed that the scripts run on.</summary>
    public static bool CheckEnvironment() => Lua.Missing() == "";

    /// <summary>The files that came with the program: 0 when they are there, -1 without their list, -2 without scripts.</summary>
    public static int CheckRuntimeFile() => !File.Exists(Path.Combine(AppContentPath, PackageList.Name)) ? -1
        : Directory.Exists(Path.Combine(AppContentPath, "lua")) ? 0 : -2;

    /// <summary>For moments when nobody minds a short halt: behind a loading panel.</summary>
    public static void ClearMemory()
    {
        GC.Collect();
        Scripts?.LuaGC();
    }

    /// <summary>Only tests say otherwise.</summary>
    internal static Func<bool> HasNetwork { get; set; } = NetworkInterface.GetIsNetworkAvailable;
    public static bool NetAvailable => HasNetwork();
    /// <summary>Nobody pays for what he loads on a desktop: every line is as good as that.</summary>
    public static bool IsWifi => NetAvailable;
}
