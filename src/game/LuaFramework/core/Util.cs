using System.Net.NetworkInformation;

namespace LuaFramework;

/// Who runs the scripts, registered as "LuaManager".
public interface IScripts
{
    /// "Module.function". Null when there is no such function or it gives nothing.
    object?[]? CallFunction(string name, params object?[] arguments);
    void LuaGC();
}

/// Small things that everybody needs.
public static partial class Util
{
    static IScripts? Scripts => AppFacade.Instance.GetManager<IScripts>("LuaManager");

    /// Null as long as no scripts run.
    public static object?[]? CallMethod(string module, string func, params object?[] args) =>
        Scripts?.CallFunction($"{module}.{func}", args);

    /// For moments when nobody minds a short halt: behind a loading panel.
    public static void ClearMemory()
    {
        GC.Collect();
        Scripts?.LuaGC();
    }

    public static bool NetAvailable => NetworkInterface.GetIsNetworkAvailable();
    /// Nobody pays for what he loads on a desktop: every line is as good as that.
    public static bool IsWifi => NetAvailable;
}
