using Simulation;

namespace Game;

/// <summary>The user's settings, which are saved. Scripts also use this class for matches: the file "NextMatch" has what they
/// choose for the next match, and "CurrentMatch" the state and the result of the current one; neither is saved.</summary>
public sealed partial class GameSettings
{
    const string prefix = AppConst.AppPrefix;
    // The trailing spaces are part of the saved keys.
    const string damageNumKey = "DamageNumShowMode ", tacticLineKey = "TacticLineShowMode ";
    const int normalGraphics = 1;

    public static GameSettings Instance { get; } = new();

    /// <summary>Path of the settings file.</summary>
    public static string File => Path.Combine(
        Environment.GetFolderPath(Environment.SpecialFolder.ApplicationData, Environment.SpecialFolderOption.DoNotVerify), "Vela",
        "settings.txt");

    /// <summary>Camera view in matches, as `ECameraMove`.</summary>
    public int CameraMoveType { get; internal set; }
    /// <summary>Whether the computer takes over while the user presses nothing.</summary>
    public bool AutoMode { get; private set; }
    /// <summary>Touch joystick. 0: appears where the thumb is and follows it, 1: stays in one place.</summary>
    public int JoystickType { get; private set; }
    /// <summary>Size of the touch joystick, from 0 to 2: index of the next two arrays.</summary>
    public int JoystickRadiusType { get; private set; }
    /// <summary>Radius within which the touch joystick can be pushed, as a fraction of its width; and how far beyond that the
    /// thumb can move before a movable joystick follows it, as a multiple of that radius.</summary>
    public static float[] JoyStickInputRadius { get; set; } = [0.5f, 0.3f, 0.16f];
    public static float[] JoyStickDragRadius { get; set; } = [1.8f, 2.8f, 4];
    /// <summary>Whether touch input was ever used on this machine.</summary>
    public bool HasTouched { get; private set; }
    /// <summary>Whether a ring marks the user's player, and an arrow his passes.</summary>
    public bool CursorMode { get; private set; }
    /// <summary>Whether the current camera view has room for the ring and the arrow.</summary>
    public bool CursorModeEx { get; private set; }
    public bool IsCursorMode => CursorMode && CursorModeEx;
    public bool RadarMode { get; private set; }
    /// <summary>Graphics quality. 0: best, 3: fastest.</summary>
    public int QualitySettings { get; private set; }
    /// <summary>Whether music is on.</summary>
    public bool BgMusicMode { get; private set; }
    /// <summary>Whether all sounds but the music are on.</summary>
    public bool MusicMode { get; private set; }
    /// <summary>Difficulty, from 0: index of `Levels`.</summary>
    public int MatchDifficulty { get; private set; }
    /// <summary>Strength of the computer by `MatchDifficulty`, in percent; at 100, it plays as in matches between two computer
    /// teams. Users who have just learnt the keys win three of five matches at the first level, two at the second and one at the
    /// third. Up to 150, opponents see and react no faster than humans.</summary>
    internal static readonly int[] Levels = [60, 80, 100, 140, 180];
    public int AILevel => Levels[Math.Min(MatchDifficulty, Levels.Length - 1)];
    /// <summary>Whether changes of stamina are shown as numbers above the players.</summary>
    public bool DamageNumShowMode { get; private set; }
    /// <summary>Whether lines on the grass show who runs where in a rehearsed move.</summary>
    public bool TacticLineShowMode { get; private set; }
    /// <summary>Larger text over the pitch, readable from a sofa.</summary>
    public bool LargeWriting { get; private set; }
    /// <summary>Shadows. 0: none, 1: hard, 2: soft.</summary>
    public int ShadowMode { get; private set; }
    /// <summary>Whether matches are drawn with multisampling, which is slow without a GPU.</summary>
    public bool SmoothEdges { get; private set; }
    /// <summary>Supersampling. 0: window resolution, 1: 1.5 times, 2: twice.</summary>
    public int Sharpness { get; private set; }

    /// <summary>Overscan margin: percent of the window left black on each side, for televisions that crop their edges.</summary>
    public int ScreenEdge { get; private set; }

    /// <summary>Whether the game has lowered the graphics quality by itself. The settings screen explains it until the user
    /// chooses a quality.</summary>
    public bool GuidePlayerSetting { get; private set; }
    public void SetGuidPlayerSetting(bool on) => GuidePlayerSetting = on;

    /// <summary>Heights above a footballer of his name, his icon and his stamina bar, for both teams. Only Y is used.</summary>
    public Vector3 NamePos { get; set; } = new(0, PlayerHeadBar.NameHeight, 0);
    public Vector3 OppoNamePos { get; set; } = new(0, PlayerHeadBar.OtherNameHeight, 0);
    public Vector3 TagPos { get; set; } = new(0, PlayerHeadBar.TagHeight, 0);
    public Vector3 BarPos { get; set; } = new(0, PlayerHeadBar.BarHeight, 0);
    public Vector3 OppoBarPos { get; set; } = new(0, PlayerHeadBar.OtherBarHeight, 0);

    /// <summary>Applies the saved settings, or the defaults at the first start. Call once, when the game's files are
    /// loaded.</summary>
    public void Init()
    {
        SetMatchDefine(0);
        MatchTag = GameFlowState.Normal;
        CursorModeEx = true;
        // Full screen can also be toggled with F11 and Alt+Enter.
        App.FullScreenChanged -= SaveFullScreen;
        App.FullScreenChanged += SaveFullScreen;
        KeyChoice.Restore();
        SetScreenEdge(Get("ScreenEdge"));
        if (!Has("matchSetInited01")) InitGameSetting();
        else Restore();
    }

    /// <summary>Applies and saves the defaults.</summary>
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
        App.IsFullScreen = Get("FillsScreen") == 1;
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

    /// <summary>Sets whether the computer takes over while the user presses nothing. Also applies to the current match; if that
    /// is online, to both machines.</summary>
    public void SetAutoMode(bool on)
    {
        Set("AutoMode", AutoMode = on);
        if (Launch.Instance.Alive() is { Match: { } match }) MainManager.Instance.Alive()?.SetAutoMode(match.GetUserSide(), on);
    }

    public void SetHasTouched()
    {
        if (!HasTouched) Set("HasTouched", HasTouched = AppConst.IsScreenTouchBottom = true);
    }

    public void SetJoystickType(int type) => Set("JoystickType", JoystickType = type);
    public void SetJoystickRadiusType(int type) => Set("JoystickRadiusType", JoystickRadiusType = Math.Clamp(type, 0, 2));
    public void SetCursorMode(bool on) => Set("CursorMode", CursorMode = on);
    public void SetCursorModeEx(bool on) => CursorModeEx = on;
    public void SetRadarMode(bool on) => Set("RadarMode", RadarMode = on);
    public void SetDamageNumShow(bool on) => Set(damageNumKey, DamageNumShowMode = on);
    public void SetTacticLineShow(bool on) => Set(tacticLineKey, TacticLineShowMode = on);
    public void SetLargeWriting(bool on) => Set("LargeWriting", LargeWriting = on);
    public void SetScreenEdge(int percent)
    {
        ScreenEdge = Math.Clamp(percent, 0, 10);
        if (Get("ScreenEdge") != ScreenEdge) Set("ScreenEdge", ScreenEdge);
        App.Overscan = ScreenEdge / 100f;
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

    public void SetMusic(bool on)
    {
        Set("SoundEffect", MusicMode = on);
        ApplyVolumes();
    }

    const int maxVolume = 10;
    /// <summary>Mixer groups by volume setting. The group "" contains the sounds of the menus.</summary>
    static readonly Dictionary<string, string[]> volumes = new()
    {
        ["Music"] = [], ["Crowd"] = ["crowd", "calm", "excited", "songs"], ["Match"] = ["effects", ""],
    };

    /// <summary>Returns the volume of "Music", "Crowd" or "Match", from 0 to 10.</summary>
    public int GetVolume(string channel) =>
        Has(channel + "Volume") ? Math.Clamp(Get(channel + "Volume"), 0, maxVolume) : maxVolume;

    public void SetVolume(string channel, int level)
    {
        if (!volumes.ContainsKey(channel)) throw new ArgumentException($"There is no volume setting \"{channel}\".");
        Set(channel + "Volume", Math.Clamp(level, 0, maxVolume));
        ApplyVolumes();
    }

    /// <summary>Converts the volume of "Music", "Crowd" or "Match" to a gain from 0 to 1, so that half the slider sounds half as
    /// loud.</summary>
    internal float GetGain(string channel) => MathF.Pow(GetVolume(channel) / (float)maxVolume, 1.7f);

    void ApplyVolumes()
    {
        foreach (var (channel, groups) in volumes)
            foreach (string group in groups) Mixer.SetVolume(group, group == "" && !MusicMode ? 0 : GetGain(channel));
        MainManager.Instance.Alive()?.SetAudio(BgMusicMode);
    }

    static void SaveFullScreen(bool isFullScreen)
    {
        Set("FillsScreen", isFullScreen);
        Util.CallMethod("Game", "EventBrocast", "FullScreenChanged", isFullScreen);
    }

    public bool FillsScreen => App.IsFullScreen;
    public void SetFillsScreen(bool on) => App.IsFullScreen = on;

    public void SetQualitySettings(int index)
    {
        Set("QualitySettings", QualitySettings = Math.Clamp(index, 0, 3));
        Quality.Level = Math.Max(0, 2 - QualitySettings);
        if (MatchTag == GameFlowState.Normal) SetAntiAliasing(2 - QualitySettings);
    }

    public int FrameRate => App.Rate;

    /// <summary>Sets the frame rate. Ignored during a match.</summary>
    public void SetFrameRate(int rate)
    {
        if (MatchTag != GameFlowState.Normal) return;
        Settings.Set(AppConst.Holdbox_FrameRate, App.Rate = rate);
    }

    /// <summary>Lowers the frame rate to 30 or, if that was done before, the graphics quality by one level, for a machine that is
    /// too slow. Saves this as if the user had chosen it. Returns whether the quality was lowered.</summary>
    internal bool ReduceQuality()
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

    /// <summary>Raises the graphics quality from normal to best, for a machine with a fast GPU. Does so only once, so that the
    /// user can change it back.</summary>
    internal void RaiseQuality()
    {
        if (Has(qualityRaisedKey)) return;
        Set(qualityRaisedKey, 1);
        if (QualitySettings != normalGraphics) return;
        SetQualitySettings(normalGraphics - 1);
        SetSmoothEdges(true);
    }

    const string qualityRaisedKey = "TriedMore";

    public void SetAntiAliasing(int mode) => Quality.Multisampling = 2 * (mode switch
    {
        1 => QualitySettings <= 1 ? 1 : 0,
        2 => Math.Max(0, 2 - QualitySettings),
        _ => 0,
    });

    /// <summary>Turns shadows off (0), or makes them hard (1) or soft (2), without saving that.</summary>
    public void SetShadows(int level) =>
        Quality.Shadows = level switch { 0 => Shadows.None, 1 => Shadows.Hard, _ => Shadows.Soft };

    /// <summary>Sets the detail of shadows. 0: all detailed, 1: simpler ones for distant players.</summary>
    public void SetShadowProjection(int projection) => Quality.DetailedShadows = projection == 0;

    /// <summary>Returns true only at the first call after each daily reset of the server.</summary>
    public bool ChampionShipDayFinishShowed()
    {
        // A day is stored as the number of hours from 1970 until it began.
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

    /// <summary>Sets normal graphics quality. A script can then change it for this model of computer.</summary>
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
