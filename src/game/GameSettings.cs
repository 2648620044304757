using Simulation;

namespace Game;

/// <summary>Where the player is: in the menus, in a match, or behind it.</summary>
public enum GameFlowState { None, Normal, PreGameing, Gameing, Stats, Result, QuiteBattle }

/// <summary>What the player has chosen, kept from one start to the next.</summary>
public sealed partial class GameSettings
{
    const string prefix = AppConst.AppPrefix;
    // Both end with a blank: that is how they have always been stored.
    const string damageNumKey = "DamageNumShowMode ", tacticLineKey = "TacticLineShowMode ";
    const int normalGraphics = 1;

    static readonly string[] tutorialKeys =
    [
        "TouchPage", "ShootPage", "Reserved", "FatiguePage", "CoachPage", "RoutinePage", "DirTip", "DefTip", "ShootTip",
        "SprintTip", "CoachModeEnableTip", "CoachModePassTip", "CoachModeShootTip", "CoachModeDisableTip", "Crossing",
    ];

    public static GameSettings Instance { get; } = new();

    /// <summary>Where they are kept on this machine.</summary>
    public static string File => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.ApplicationData, Environment.SpecialFolderOption.DoNotVerify), "Vela",
        "settings.txt");

    public GameFlowState MatchTag { get; private set; }
    public void SetMatchTag(int state) => MatchTag = (GameFlowState)state;

    public int CameraMoveType { get; internal set; }
    /// <summary>The computer plays for a person who touches nothing.</summary>
    public bool AutoMode { get; private set; }
    public int JoystickType { get; private set; }
    public int JoystickRadiusType { get; private set; }
    /// <summary>A finger has played on this machine.</summary>
    public bool HasTouched { get; private set; }
    public bool CursorMode { get; private set; }
    public bool CursorModeEx { get; private set; }
    public bool RadarMode { get; private set; }
    /// <summary>0 is the best, 3 the quickest.</summary>
    public int QualitySettings { get; private set; }
    public bool BgMusicMode { get; private set; }
    public bool MusicMode { get; private set; }
    public int MatchDifficulty { get; private set; }
    /// <summary>By MatchDifficulty, in percent of how two computers play each other. Who has just learnt the keys wins three of
    /// five matches at the first one, two at the next and one at the third; up to 150 opponents see and press no quicker than
    /// people, above it they do.</summary>
    internal static readonly int[] Levels = [60, 80, 100, 140, 180];
    public int AILevel => Levels[Math.Min(MatchDifficulty, Levels.Length - 1)];
    public bool DamageNumShowMode { get; private set; }
    public bool TacticLineShowMode { get; private set; }
    /// <summary>Writing over the pitch that can be read from the sofa.</summary>
    public bool LargeWriting { get; private set; }
    /// <summary>0 none, 1 hard ones, 2 soft ones.</summary>
    public int ShadowMode { get; private set; }
    /// <summary>In matches, too: costs a good graphics card nothing and a machine without one a lot.</summary>
    public bool SmoothEdges { get; private set; }
    /// <summary>0 as the window is; 1 and 2: the scene is drawn half as large again, and twice as large.</summary>
    public int Sharpness { get; private set; }

    /// <summary>So many percent of the window stay dark at each side, for televisions that cut off their edge.</summary>
    public int ScreenEdge { get; private set; }

    /// <summary>By JoystickRadiusType.</summary>
    public static float[] JoyStickInputRadius { get; set; } = [0.5f, 0.3f, 0.16f];
    public static float[] JoyStickDragRadius { get; set; } = [1.8f, 2.8f, 4];

    public bool IsCursorMode => CursorMode && CursorModeEx;

    /// <summary>Once, when the game has been loaded.</summary>
    public void Init()
    {
        SetMatchDefine(0);
        MatchTag = GameFlowState.Normal;
        CursorModeEx = true;
        // F11 and Alt+Enter need no panel.
        App.ScreenFilled -= KeepScreen;
        App.ScreenFilled += KeepScreen;
        KeyChoice.Restore();
        SetScreenEdge(Get("ScreenEdge"));
        if (!Has("matchSetInited01")) InitGameSetting();
        else Restore();
    }

    void InitGameSetting()
    {
        SetCameraMoveType((int)ECameraMove.TV);
        SetAutoMode(GameDefines.DefaultControls == 2);
        SetJoystickType(0);
        SetJoystickRadiusType(1);
        SetCursorMode(true);
        SetRadarMode(true);
        SetBgMusic(true);
        SetMusic(true);
        SetMatchDifficulty((int)SFix.Round(GameDefines.kDefaultDifficulty * (Levels.Length - 1)));
        SetDamageNumShow(false);
        SetTacticLineShow(true);
        SetShadowMode(2);
        SetTutorialCounts([1, 1, 1, 1, 1, 1, 3, 3, 3, 3, 1, 3, 3, 1, 3]);
        RequestDefaultGraphics();
        Set("matchSetInited01", 1);
        Settings.Save();
    }

    void Restore()
    {
        CameraMoveType = Math.Clamp(Get("CameraMoveType"), 0, (int)ECameraMove.follow);
        JoystickType = Get("JoystickType");
        HasTouched = AppConst.IsScreenTouchBottom = Get("HasTouched") == 1;
        JoystickRadiusType = Math.Clamp(Get("JoystickRadiusType"), 0, 2);
        AutoMode = Get("AutoMode") != 0;
        CursorMode = Get("CursorMode") != 0;
        RadarMode = Get("RadarMode") != 0;
        BgMusicMode = Get("BackSound") != 0;
        MatchDifficulty = Math.Max(0, Get("MatchDifficulty"));
        bool chosen = Settings.Has(AppConst.Holdbox_Graphics);
        if (!chosen && !Has("QualitySettings")) RequestDefaultGraphics();
        SetQualitySettings(chosen ? Settings.Get(AppConst.Holdbox_Graphics, 0) : Get("QualitySettings"));
        SetFrameRate(Settings.Get(AppConst.Holdbox_FrameRate, 0) == AppConst.GameFrameRate ? AppConst.GameFrameRate : 60);
        MusicMode = Get("SoundEffect") != 0;
        ApplyVolumes();
        App.FillsScreen = Get("FillsScreen") == 1;
        DamageNumShowMode = Get(damageNumKey) == 1;
        TacticLineShowMode = Get(tacticLineKey) == 1;
        LargeWriting = Get("LargeWriting") == 1;
        SetShadowMode(Has("ShadowMode") ? Get("ShadowMode") : 2);
        SetSmoothEdges(Get("SmoothEdges") == 1);
        if (Has("Sharpness")) SetSharpness(Get("Sharpness"));
    }

    public void SetCameraMoveType(int type)
    {
        Set("CameraMoveType", CameraMoveType = type);
        CameraFollow.Instance.Alive()?.ChangeViewType((ECameraMove)type, true);
    }

    /// <summary>Also in the match that he has paused, and in one against a friend, whose machine hears of it.</summary>
    public void SetAutoMode(bool on)
    {
        Set("AutoMode", AutoMode = on);
        if (Launch.Instance.Alive() is { Match: { } match }) MainManager.Instance.Alive()?.SetAutoMode(match.GetUserSide(), on);
    }

    public void RememberTouch()
    {
        if (!HasTouched) Set("HasTouched", HasTouched = AppConst.IsScreenTouchBottom = true);
    }

    public void SetJoystickType(int type) => Set("JoystickType", JoystickType = type);
    public void SetJoystickRadiusType(int type) => Set("JoystickRadiusType", JoystickRadiusType = Math.Clamp(type, 0, 2));
    public void SetCursorMode(bool on) => Set("CursorMode", CursorMode = on);
    /// <summary>The camera's view allows it.</summary>
    public void SetCursorModeEx(bool on) => CursorModeEx = on;
    public void SetRadarMode(bool on) => Set("RadarMode", RadarMode = on);
    public void SetDamageNumShow(bool on) => Set(damageNumKey, DamageNumShowMode = on);
    public void SetTacticLineShow(bool on) => Set(tacticLineKey, TacticLineShowMode = on);
    public void SetLargeWriting(bool on) => Set("LargeWriting", LargeWriting = on);
    public void SetScreenEdge(int percent)
    {
        ScreenEdge = Math.Clamp(percent, 0, 10);
        if (Get("ScreenEdge") != ScreenEdge) Set("ScreenEdge", ScreenEdge);
        App.Edge = ScreenEdge / 100f;
    }

    public void SetSmoothEdges(bool on)
    {
        Set("SmoothEdges", SmoothEdges = on);
        SetShadowProjection(on ? 0 : 1);
    }

    public void SetSharpness(int level)
    {
        Set("Sharpness", Sharpness = Math.Clamp(level, 0, 2));
        Quality.Scale = 1 + Sharpness * 0.5f;
    }

    public void SetShadowMode(int level)
    {
        Set("ShadowMode", ShadowMode = Math.Clamp(level, 0, 2));
        SetShadows(ShadowMode);
    }

    public void SetMatchDifficulty(int level) => Set("MatchDifficulty", MatchDifficulty = Math.Max(0, level));

    public void SetBgMusic(bool on)
    {
        Set("BackSound", BgMusicMode = on);
        ApplyVolumes();
    }

    /// <summary>The sounds of panels and of the match.</summary>
    public void SetMusic(bool on)
    {
        Set("SoundEffect", MusicMode = on);
        ApplyVolumes();
    }

    const int loudest = 10;
    /// <summary>What has a volume of its own, and the mixer's groups in it. Panels are as loud as the ball.</summary>
    static readonly Dictionary<string, string[]> volumes = new()
    {
        ["Music"] = [], ["Crowd"] = ["crowd", "calm", "excited", "songs"], ["Match"] = ["effects", ""],
    };

    /// <summary>Of "Music", "Crowd" or "Match", from 0 to 10.</summary>
    public int GetVolume(string of) => Has(of + "Volume") ? Math.Clamp(Get(of + "Volume"), 0, loudest) : loudest;

    public void SetVolume(string of, int level)
    {
        if (!volumes.ContainsKey(of)) throw new ArgumentException($"Nothing called \"{of}\" has a volume.");
        Set(of + "Volume", Math.Clamp(level, 0, loudest));
        ApplyVolumes();
    }

    /// <summary>Half way up the slider sounds half as loud.</summary>
    internal float Gain(string of) => MathF.Pow(GetVolume(of) / (float)loudest, 1.7f);

    void ApplyVolumes()
    {
        foreach (var (of, groups) in volumes)
            foreach (string group in groups) Mixer.SetVolume(group, group == "" && !MusicMode ? 0 : Gain(of));
        MainManager.Instance.Alive()?.SetAudio(BgMusicMode);
    }

    static void KeepScreen(bool fills) => Set("FillsScreen", fills);
    public bool FillsScreen => App.FillsScreen;
    public void SetFillsScreen(bool on) => App.FillsScreen = on;

    public void SetQualitySettings(int index)
    {
        Set("QualitySettings", QualitySettings = Math.Clamp(index, 0, 3));
        Quality.Level = Math.Max(0, 2 - QualitySettings);
        if (MatchTag == GameFlowState.Normal) SetAntiAliasing(2 - QualitySettings);
    }

    public int FrameRate => App.Rate;

    /// <summary>Not during a match.</summary>
    public void SetFrameRate(int rate)
    {
        if (MatchTag != GameFlowState.Normal) return;
        Settings.Set(AppConst.Holdbox_FrameRate, App.Rate = rate);
    }

    /// <summary>This machine cannot keep up: fewer pictures a second, then simpler ones, also next time. In the settings he sees
    /// it and may choose again. True when the picture looks simpler now.</summary>
    internal bool AskForLess()
    {
        if (App.Rate == 60)
        {
            Settings.Set(AppConst.Holdbox_FrameRate, App.Rate = AppConst.GameFrameRate);
            return false;
        }
        if (QualitySettings > normalGraphics) return false;
        SetShadowMode(Math.Min(ShadowMode, 1));
        SetQualitySettings(QualitySettings + 1);
        SetGuidPlayerSetting(true);
        return true;
    }

    /// <summary>This machine has time to spare, so it has a graphics card: it shows the best from now on. Asked once; in the
    /// settings everybody may choose again.</summary>
    internal void AskForMore()
    {
        if (Has(triedMore)) return;
        Set(triedMore, 1);
        if (QualitySettings != normalGraphics) return;
        SetQualitySettings(normalGraphics - 1);
        SetSmoothEdges(true);
    }

    const string triedMore = "TriedMore";

    public void SetAntiAliasing(int mode) => Quality.Smoothing = 2 * (mode switch
    {
        1 => QualitySettings <= 1 ? 1 : 0,
        2 => Math.Max(0, 2 - QualitySettings),
        _ => 0,
    });

    /// <summary>0 none, 1 hard ones.</summary>
    public void SetShadows(int level) =>
        Quality.Shadows = level switch { 0 => Shadows.None, 1 => Shadows.Hard, _ => Shadows.Soft };

    /// <summary>0: fine ones, 1: simpler ones of men who are far away.</summary>
    public void SetShadowProjection(int projection) => Quality.FineShadows = projection == 0;

    /// <summary>Six pages and nine tips: how often each is still to be shown.</summary>
    public void SetTutorialCounts(short[] counts)
    {
        for (int i = 0; i < tutorialKeys.Length; i++) Set(tutorialKeys[i], (int)counts[i]);
    }

    /// <summary>True once in each day of the server.</summary>
    public bool ChampionShipDayFinishShowed()
    {
        // A day is known by the hour, since 1970, in which it began.
        int today = (int)((ServerClock.Now - ServerClock.SecondsSinceReset) / 3600);
        if (Get("ChampionShipDayFinish") == today) return false;
        Set("ChampionShipDayFinish", today);
        return true;
    }

    public void SetDefaultServerID(string id) => Set("DefaultServerID", id);
    public string GetDefaultServerID() => Settings.Get(prefix + "DefaultServerID", "0");
    public void SetLoginUID(string uid) => Set("LoginUID", uid);
    public string GetLoginUID() => Settings.Get(prefix + "LoginUID", "");
    public void SetAgreenmentState(bool accepted) => Set("AgreementState", accepted);
    public bool GetAgreenmentState() => Get("AgreementState") != 0;

    /// <summary>Good for any machine, unless the scripts know better for this one; the player may choose again.</summary>
    public void RequestDefaultGraphics()
    {
        SetQualitySettings(normalGraphics);
        string model = LuaHelper.GetGameSDKManager()?.deviceModel ?? "";
        try { Util.CallMethod("Game", "SetAndroidDefaultGraphics", model); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }

    static bool Has(string name) => Settings.Has(prefix + name);
    static int Get(string name) => Settings.Get(prefix + name, 0);
    static void Set(string name, int value) => Settings.Set(prefix + name, value);
    static void Set(string name, bool value) => Set(name, value ? 1 : 0);
    static void Set(string name, string value) => Settings.Set(prefix + name, value);
}
