namespace LuaFramework;

/// <summary>Switches, names of files and settings, addresses and the measures of the screen.</summary>
public static class AppConst
{
    public const bool ExampleMode = false;
    /// <summary>Seconds.</summary>
    public const int TimerInterval = 1;
    public const int GameFrameRate = 30;
    public const string AppName = "Scripts/LuaFramework";
    public const string LuaTempDir = "Lua/";
    /// <summary>Begins the key of every setting that is kept.</summary>
    public const string AppPrefix = "Scripts/LuaFrameworkVORN_";
    public const string ExtName = ".zip";
    public const string AssetDir = "StreamingAssets";
    public const bool UpdateMode = true;
    /// <summary>Compiled scripts could do what no script may: they are not taken.</summary>
    public const bool LuaByteMode = false;
    public const bool LuaBundleMode = true;
    public const bool IsFlightTest = false;
    public const string APKNameFormat = Releases.Program;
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

    /// <summary>Scripts and pictures come from the folders that people work in, not from packages.</summary>
    public static bool DebugMode { get; set; } = true;
    /// <summary>The academy always has a session left: for who works on its drills.</summary>
    public static bool PracticeOn { get; set; }
    public static bool IsEditModel { get; set; } = true;
    public static bool Is_QUICK_SDK_Module { get; set; }
    public static string UserId { get; set; } = "";
    /// <summary>Fingers press what stands at the bottom of the screen: it has to be higher than for a mouse.</summary>
    public static bool IsScreenTouchBottom { get; set; }
    public static string TestIP { get; set; } = OwnServer;
    /// <summary>The two servers that he had named before LoginServerIP: he can choose them, too. Where there is none, his own
    /// machine stands.</summary>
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

    /// <summary>The player's own machine, until he names another.</summary>
    public static string LoginServerIP => Settings.Get(serverKey, OwnServer);
    /// <summary>From now on, at every start.</summary>
    public static void UseServer(string host)
    {
        string[] others = [.. new[] { LoginServerIP, ShangHaiIP, BeiJingIP }.Except([host, OwnServer]), OwnServer, OwnServer];
        Settings.Set(serverKey, host);
        (ShangHaiIP, BeiJingIP) = (others[0], others[1]);
        GameSettings.Instance.SetDefaultServerID(host == OwnServer ? "1" : "2");
    }

    /// <summary>The scripts number them from 1 on.</summary>
    public static string ServerOf(int id) => id switch { 1 => TestIP, 3 => ShangHaiIP, 4 => BeiJingIP, _ => LoginServerIP };

    /// <summary>Where he plays, or would if he went on now: who once played on a friend's computer may be back on his
    /// own.</summary>
    static string ChosenServer => ServerOf(MainManager.Instance.Alive()?.ServerID is > 0 and var id ? id
        : int.TryParse(GameSettings.Instance.GetDefaultServerID(), out int last) ? last : 0);

    /// <summary>Files come by the same door. Tests have one of their own.</summary>
    public static int LoginServerPort { get; internal set; } = Server.ServerOptions.DefaultPort;
    public static string WebUrl => WebUrls[0];
    /// <summary>Where newer files are looked for: on the chosen server, and if that is silent on the one that this game runs
    /// itself.</summary>
    public static string[] WebUrls =>
        [.. new[] { WebHost(ChosenServer), WebHost(OwnServer) }.Distinct()
        .Select(host => $"{host}/{Releases.Folder}")];
    public static string NoticeUrl => WebHost(ChosenServer) + "/notice/noticeTarvoQD.txt";
    /// <summary>First the agreement, then what is said about the player's data.</summary>
    public static string[] UserAgreementUrl =>
    [
        WebHost(ChosenServer) + "/UserAgreement/UserAgreementTarvo.txt",
        WebHost(ChosenServer) + "/UserAgreement/PrivacyTarvo.txt",
    ];

    /// <summary>Nobody on the way reads or changes what another machine sends.</summary>
    static string WebHost(string server) =>
        $"{(server == OwnServer ? "http" : "https")}://{(server.Contains(':') ? $"[{server}]" : server)}:{LoginServerPort}";

    public static string FrameworkRoot => Path.Combine(Path.GetDirectoryName(GameSettings.File)!, AppName);
    public static bool NeedLoadServerList => true;
    /// <summary>That of the files the game plays with.</summary>
    public static string GetVersion() => AppFacade.Instance.GetManager<VersionManager>("VersionManager")?.Version ?? "";

    public static bool IsNotchInScreen { get; private set; }
    /// <summary>The canvas in design pixels, without the margins of the screen.</summary>
    public static int screenWidth { get; private set; } = DesignResolutionX;
    public static int screenHeight { get; private set; } = DesignResolutionY;
    /// <summary>How much wider it is than 16:9.</summary>
    public static float screenScale { get; private set; } = 1;
    public static float NotchScreenScaleX { get; private set; } = 1;
    public static float FullScreenScale { get; private set; } = 1;
    /// <summary>The canvas with the margins.</summary>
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

    /// <summary>Whoever starts the game works on it: `./play start --develop`.</summary>
    internal static bool IsDeveloped { get; set; }

    /// <summary>Once, before anything is loaded.</summary>
    public static void InitConfig() => DebugMode = IsEditModel = IsDeveloped;
}
