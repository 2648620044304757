namespace LuaFramework;

/// <summary>Application-wide constants: switches, setting keys, server addresses and screen dimensions.</summary>
public static class AppConst
{
    public const bool ExampleMode = false;
    /// <summary>Seconds.</summary>
    public const int TimerInterval = 1;
    public const int GameFrameRate = 30;
    public const string AppName = "Scripts/LuaFramework";
    public const string LuaTempDir = "Lua/";
    /// <summary>Prefix of every key in the settings file.</summary>
    public const string AppPrefix = "Scripts/LuaFrameworkVORN_";
    public const string ExtName = ".zip";
    public const string AssetDir = "StreamingAssets";
    public const bool UpdateMode = true;
    /// <summary>Precompiled Lua is refused, because bytecode can escape the script sandbox.</summary>
    public const bool LuaByteMode = false;
    public const bool LuaBundleMode = true;
    public const bool IsFlightTest = false;
    public const string APKNameFormat = UpdatePaths.ProgramFormat;
    public const int DesignResolutionX = 1280;
    public const int DesignResolutionY = 720;

    public const string Holdbox_AITeamID = AppPrefix + "AI_TeamID";
    public const string Holdbox_Graphics = AppPrefix + "Graphics";
    public const string Holdbox_FrameRate = AppPrefix + "FrameRate";
    public const string Holdbox_DeviceID = AppPrefix + "Holdbox_Soccer_DeviceID";
    public const string Holdbox_Logined = AppPrefix + "Holdbox_Soccer_Logined";
    public const string Holdbox_UserName = AppPrefix + "Holdbox_Soccer_UserName";
    public const string Holdbox_UserPassWord = AppPrefix + "Holdbox_Soccer_UserPassWord";

    const string serverKey = AppPrefix + "Server";
    internal const string OwnServer = "127.0.0.1";

    /// <summary>Whether scripts and images are loaded from the working folders instead of from packages.</summary>
    public static bool DebugMode { get; set; } = true;
    /// <summary>The academy always has a training session left, for developers who work on its drills.</summary>
    public static bool PracticeOn { get; set; }
    public static bool IsEditModel { get; set; } = true;
    public static bool Is_QUICK_SDK_Module { get; set; }
    public static string UserId { get; set; } = "";
    /// <summary>Whether the game is played on a touch screen: controls at the bottom of the screen are then taller.</summary>
    public static bool IsScreenTouchBottom { get; set; }
    public static string TestIP { get; set; } = OwnServer;
    /// <summary>The two servers used before `LoginServerIP`, which can still be chosen. This computer, if there were
    /// none.</summary>
    public static string ShangHaiIP
    {
        get => Settings.Get(serverKey + "Before", OwnServer);
        set => Settings.Set(serverKey + "Before", value);
    }
    public static string BeiJingIP
    {
        get => Settings.Get(serverKey + "Earlier", OwnServer);
        set => Settings.Set(serverKey + "Earlier", value);
    }

    /// <summary>This computer, until the user chooses another server.</summary>
    public static string LoginServerIP => Settings.Get(serverKey, OwnServer);
    /// <summary>Switches to a server, for future starts as well.</summary>
    public static void UseServer(string host)
    {
        string[] previous = [.. new[] { LoginServerIP, ShangHaiIP, BeiJingIP }.Except([host, OwnServer]), OwnServer, OwnServer];
        Settings.Set(serverKey, host);
        (ShangHaiIP, BeiJingIP) = (previous[0], previous[1]);
        GameSettings.Instance.SetDefaultServerID(host == OwnServer ? "1" : "2");
    }

    /// <summary>Server address by the number that scripts use for it.</summary>
    public static string ServerOf(int id) => id switch { 1 => TestIP, 3 => ShangHaiIP, 4 => BeiJingIP, _ => LoginServerIP };

    /// <summary>The server that the user plays on, or played on last: after a match on a friend's computer, users may be back on
    /// their own.</summary>
    static string ChosenServer => ServerOf(MainManager.Instance.Alive()?.ServerID is > 0 and var id ? id
        : int.TryParse(GameSettings.Instance.GetDefaultServerID(), out int last) ? last : 0);

    /// <summary>Used by the game protocol and for downloads. Tests set a port of their own.</summary>
    public static int LoginServerPort { get; internal set; } = Server.ServerOptions.DefaultPort;
    public static string WebUrl => WebUrls[0];
    /// <summary>Where updates are looked for: on the chosen server or, if it does not answer, on the one that this game runs
    /// itself.</summary>
    public static string[] WebUrls =>
        [.. new[] { WebHost(ChosenServer), WebHost(OwnServer) }.Distinct()
        .Select(host => $"{host}/{UpdatePaths.FolderPrefix}")];
    public static string NoticeUrl => WebHost(ChosenServer) + "/notice/noticeTarvoQD.txt";
    /// <summary>The user agreement, then the privacy notice.</summary>
    public static string[] UserAgreementUrl =>
    [
        WebHost(ChosenServer) + "/UserAgreement/UserAgreementTarvo.txt",
        WebHost(ChosenServer) + "/UserAgreement/PrivacyTarvo.txt",
    ];

    /// <summary>Connections to other computers are encrypted.</summary>
    static string WebHost(string server) =>
        $"{(server == OwnServer ? "http" : "https")}://{(server.Contains(':') ? $"[{server}]" : server)}:{LoginServerPort}";

    public static string FrameworkRoot => Path.Combine(Path.GetDirectoryName(GameSettings.File)!, AppName);
    public static bool NeedLoadServerList => true;
    /// <summary>Version of the game's files, which can be newer than the program.</summary>
    public static string GetVersion() => AppFacade.Instance.GetManager<VersionManager>("VersionManager")?.Version ?? "";

    public static bool IsNotchInScreen { get; private set; }
    /// <summary>Canvas size in design pixels, without the margins that some screens hide.</summary>
    public static int screenWidth { get; private set; } = DesignResolutionX;
    public static int screenHeight { get; private set; } = DesignResolutionY;
    /// <summary>Aspect ratio relative to 16:9.</summary>
    public static float screenScale { get; private set; } = 1;
    public static float NotchScreenScaleX { get; private set; } = 1;
    public static float FullScreenScale { get; private set; } = 1;
    /// <summary>Canvas size in design pixels, including the margins.</summary>
    public static int screenFullWidth { get; private set; } = DesignResolutionX;
    public static int screenFullHeight { get; private set; } = DesignResolutionY;
    public static float ScreenToDesignScale { get; private set; } = 1;

    public static void SetScreenParam(bool isNotchInScreen, int width, int height, float scale, float notchScaleX,
        float fullScale)
    {
        (IsNotchInScreen, screenWidth, screenHeight) = (isNotchInScreen, width, height);
        (screenScale, NotchScreenScaleX, FullScreenScale) = (scale, notchScaleX, fullScale);
    }

    public static void SetFullScreenParam(int width, int height, float scale) =>
        (screenFullWidth, screenFullHeight, ScreenToDesignScale) = (width, height, scale);

    /// <summary>Developer mode: `./play start --develop`.</summary>
    internal static bool IsDeveloperMode { get; set; }

    /// <summary>Turns on debugging for developers. Call once, before anything is loaded.</summary>
    public static void InitConfig() => DebugMode = IsEditModel = IsDeveloperMode;
}
