namespace LuaFramework;

/// <summary>Constants and state of the whole application: switches, keys of settings, server addresses, and the size of the
/// screen.</summary>
public static class AppConst
{
    public const bool ExampleMode = false;
    /// <summary>Default interval of the `TimerManager` in seconds.</summary>
    public const int TimerInterval = 1;
    public const int GameFrameRate = 30;
    public const string AppName = "Scripts/LuaFramework";
    public const string LuaTempDir = "Lua/";
    /// <summary>Prefix of every key in the settings file. Stored on users' computers, so this and the following keys can't
    /// change.</summary>
    public const string AppPrefix = "Scripts/LuaFrameworkVORN_";
    public const string ExtName = ".zip";
    public const string AssetDir = "StreamingAssets";
    public const bool UpdateMode = true;
    /// <summary>Always false: compiled scripts are rejected, because they could escape the sandbox.</summary>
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
    internal const string LocalServerIP = "127.0.0.1";

    /// <summary>Whether scripts and images come from the folders in which developers edit them, not from packages.</summary>
    public static bool DebugMode { get; set; } = true;
    /// <summary>For developers: whether the academy can be used without limit.</summary>
    public static bool PracticeOn { get; set; }
    public static bool IsEditModel { get; set; } = true;
    public static bool Is_QUICK_SDK_Module { get; set; }
    public static string UserId { get; set; } = "";
    /// <summary>Whether the user plays on a touch screen. Buttons at the bottom of the screen are then taller.</summary>
    public static bool IsScreenTouchBottom { get; set; }
    public static string TestIP { get; set; } = LocalServerIP;
    /// <summary>The servers used before the current one: the last, and the one before that. Scripts offer them again. This
    /// computer if there was none. Both names are historical.</summary>
    public static string ShangHaiIP
    {
        get => Settings.Get(serverKey + "Before", LocalServerIP);
        set => Settings.Set(serverKey + "Before", value);
    }
    public static string BeiJingIP
    {
        get => Settings.Get(serverKey + "Earlier", LocalServerIP);
        set => Settings.Set(serverKey + "Earlier", value);
    }

    /// <summary>Address of the server that the user has chosen. At first, this computer.</summary>
    public static string LoginServerIP => Settings.Get(serverKey, LocalServerIP);
    /// <summary>Chooses a server, also for later starts, and remembers the previous two.</summary>
    public static void UseServer(string host)
    {
        string[] previous =
            [.. new[] { LoginServerIP, ShangHaiIP, BeiJingIP }.Except([host, LocalServerIP]), LocalServerIP, LocalServerIP];
        Settings.Set(serverKey, host);
        (ShangHaiIP, BeiJingIP) = (previous[0], previous[1]);
        GameSettings.Instance.SetDefaultServerID(host == LocalServerIP ? "1" : "2");
    }

    /// <summary>Returns a server's address by the number that scripts use for it.</summary>
    public static string ServerOf(int id) => id switch { 1 => TestIP, 3 => ShangHaiIP, 4 => BeiJingIP, _ => LoginServerIP };

    /// <summary>Address of the current or last server, which can be a friend's computer.</summary>
    static string ChosenServer => ServerOf(MainManager.Instance.Alive()?.ServerID is > 0 and var id ? id
        : int.TryParse(GameSettings.Instance.GetDefaultServerID(), out int last) ? last : 0);

    /// <summary>Port of the game server, also for downloads. Tests use another one.</summary>
    public static int LoginServerPort { get; internal set; } = Server.ServerOptions.DefaultPort;
    public static string WebUrl => WebUrls[0];
    /// <summary>Addresses at which to look for updates: the chosen server, then the one that runs on this computer.</summary>
    public static string[] WebUrls =>
        [.. new[] { GetWebAddress(ChosenServer), GetWebAddress(LocalServerIP) }.Distinct()
        .Select(host => $"{host}/{UpdatePaths.FolderPrefix}")];
    public static string NoticeUrl => GetWebAddress(ChosenServer) + "/notice/noticeTarvoQD.txt";
    /// <summary>Addresses of the user agreement and of the privacy notice.</summary>
    public static string[] UserAgreementUrl =>
    [
        GetWebAddress(ChosenServer) + "/UserAgreement/UserAgreementTarvo.txt",
        GetWebAddress(ChosenServer) + "/UserAgreement/PrivacyTarvo.txt",
    ];

    /// <summary>Returns the web address of a server. Connections to other computers are encrypted.</summary>
    static string GetWebAddress(string server) =>
        $"{(server == LocalServerIP ? "http" : "https")}://{(server.Contains(':') ? $"[{server}]" : server)}:{LoginServerPort}";

    public static string FrameworkRoot => Path.Combine(Path.GetDirectoryName(GameSettings.File)!, AppName);
    public static bool NeedLoadServerList => true;
    /// <summary>Returns the version of the game's files, which can be newer than that of the program.</summary>
    public static string GetVersion() => AppFacade.Instance.GetManager<VersionManager>("VersionManager")?.Version ?? "";

    public static bool IsNotchInScreen { get; private set; }
    /// <summary>Size of the canvas in design pixels, excluding the margins that some screens hide.</summary>
    public static int screenWidth { get; private set; } = DesignResolutionX;
    public static int screenHeight { get; private set; } = DesignResolutionY;
    /// <summary>Aspect ratio of the screen, divided by 16:9.</summary>
    public static float screenScale { get; private set; } = 1;
    public static float NotchScreenScaleX { get; private set; } = 1;
    public static float FullScreenScale { get; private set; } = 1;
    /// <summary>Size of the canvas in design pixels, including the margins that some screens hide.</summary>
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

    /// <summary>Whether the game was started with `./play start --develop`.</summary>
    internal static bool IsDeveloperMode { get; set; }

    /// <summary>Sets the switches for developers. Call once, before anything is loaded.</summary>
    public static void InitConfig() => DebugMode = IsEditModel = IsDeveloperMode;
}
