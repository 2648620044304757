namespace LuaFramework;

/// <summary>Starts the application, and exists until it ends. `MainManager.Boot.cs` leads from the first frame to the login
/// panel, `MainManager.Scripts.cs` has what scripts can call afterwards.</summary>
public sealed partial class MainManager : Manager
{
    public static MainManager Instance { get; private set; } = null!;

    public string IP { get; set; } = AppConst.LoginServerIP;
    public int port { get; set; } = AppConst.LoginServerPort;
    public int ServerID { get; set; }
    public string ServerName { get; set; } = "";

    // For developers: the login panel offers the first three, and scripts can set all of them.
    /// <summary>Skips matches: they end at once, with a plausible result.</summary>
    public bool IsSKIP_BATTLE { get; set; }
    /// <summary>Whether to skip the story episode after the start, and the guide to the menus.</summary>
    public bool dialogSkip { get; set; }
    public bool skipGuide { get; set; }
    /// <summary>Runs the simulation on the main thread, where a debugger shows its steps together with what is drawn.</summary>
    public bool tutorialDebug { get; set; }
    /// <summary>While `tutorialDebug` is set: the row of "MatchDefine" used for every match, if above 0, and the team that the
    /// user controls.</summary>
    public int recorderDefine { get; set; }
    public int debugSideID { get; set; }
    /// <summary>Strength of the opponents in practice, in percent, if above 0.</summary>
    public int practiceDifficulty { get; set; }

    /// <summary>Whether the login panel is ready for the user.</summary>
    public bool LoadEnd { get; private set; }
    public Node DontDestoryRoot { get; private set; } = null!;
    public bool IsApplicationQuit { get; private set; }
    public bool SDKInited { get; private set; }

    public MainManager() => cloudLog = new(this);

    protected override void OnCreate()
    {
        Instance = this;
        Node.Add<QuickSDKListenManager>();
        App.Quits += Quit;
        App.FocusChanged += Pause;
        NetworkManager.ConnectionLost += LocalServer.TakeOver;
    }

    protected override void OnDestroy()
    {
        App.Quits -= Quit;
        App.FocusChanged -= Pause;
        NetworkManager.ConnectionLost -= LocalServer.TakeOver;
        LTLocalization.Clear();
    }

    void Quit()
    {
        IsApplicationQuit = true;
        // Soon after this, the scripts are closed.
        if (LoadEnd) Util.CallMethod("Game", "OnDestroy");
        LocalServer.Stop();
        FGUIPool.OnDestory();
    }

    static void Pause(bool away)
    {
        Log.Info(away ? "Application is paused" : "Application is not paused");
        if (!away)
        {
            if (Instance.LoadEnd) Util.CallMethod("ClubStorage", "LookForNewer");
            return;
        }
        // Other programs may need the memory.
        NGraphicsPool.Clear();
        GImagePool.Clear();
    }
}
