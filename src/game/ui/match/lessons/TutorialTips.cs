using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>The kinds of help that are on screen. Some exclude others.</summary>
[Flags]
public enum TutorialLayers { None = 0, Page = 1, Directioin = 2, Tips = 4, Additive = 8 }

/// <summary>A skill to show on a button. `Recharge`: how far it has recharged, up to 1.</summary>
readonly record struct SkillState(string Name, string Icon, float Recharge, bool IsReady);

enum TutorialPage { FirstTouch, Shooting, Skill, Fatigue, CoachMode, Routine }

/// <summary>Help for users in their first matches: a key with its label above their player when they need it, and pages that
/// pause the match.</summary>
public sealed class TutorialTips : MatchPart
{
    /// <summary>Minimum ms between two tips and between two pages. `minPageSeconds`: seconds before a key can close a
    /// page.</summary>
    const ulong tipGap = 3000, pageGap = 6000;
    const float minPageSeconds = 2, fadeSeconds = 0.25f, darkness = 0.68f, directionSeconds = 3;
    /// <summary>Distances in units of the simulation: 10000 are a metre.</summary>
    const long nearGoal = 220000, farFromGoal = 240000, nearMiddle = 200000, offMiddle = 220000, ownThirds = 350000,
        upField = 300000;
    const int nearOpponent = 80000;
    /// <summary>Rows of the table `TutorialGuide`, in the order of `TutorialPage`.</summary>
    static readonly int[] tutorialID = [2, 3, 4, 5, 6, 7];

    /// <summary>How often each page and each tip is still to be shown.</summary>
    internal readonly short[] pageCount = new short[6], tipCount = new short[9];
    internal TutorialLayers activeLayers;
    Widget? guidePage;
    Func<bool>? tutorialNextStep;
    TutorialTip curTutorialAction;
    MatchPlayer? curTutorialPlayer;
    bool curTutorialIsHumanControlMode, playerSkillActive;
    ulong lastTipTime, lastShowPageSec;
    float pageSeconds, directionTimeLeft;

    protected override void OnCreate() => InitTutorialCounts();
    internal override void Put(bool live) => UpdateTutorial(live);

    internal override void End()
    {
        base.End();
        SaveTutorialCounts();
    }

    internal TutorialLayers ActiveLayers => activeLayers;

    enum TutorialTip { None, Defense, Shoot, Sprint, CoachModeEnable, CoachModePass, CoachModeShoot, Skill, Crossing }

    /// <summary>The first matches of a new club. Not online, where the opponent would have to wait for each page, and not during
    /// the lesson that comes before.</summary>
    bool IsTutorial => match.Options.TutorialEnable && !IsLesson && match.GetUserSide() >= 0 && !match.Options.IsOnline;

    internal void InitTutorialCounts() => GameSettings.Instance.GetTutorialCounts(pageCount, tipCount);

    internal void SaveTutorialCounts()
    {
        if (match != null && IsTutorial) GameSettings.Instance.SetTutorialCounts([.. pageCount, .. tipCount]);
    }

    /// <summary>The tip above the controlled player's head: a lesson's request, a hint, or a skill that the user has not tried
    /// yet.</summary>
    internal GuideTip? GetTip()
    {
        if (hud.Lesson.guideKey is { } asked) return asked;
        // Lessons teach one thing at a time.
        if (IsLesson) return null;
        if (TipKey(curTutorialAction) is { } tip) return tip;
        return ReadySkill() is { } skill && IsLearningSkills ? Key(skill) : null;
    }

    GuideTip? TipKey(TutorialTip tip) => tip switch
    {
        TutorialTip.Defense => Key(e_ButtonFunction_Pressure, "Defense"),
        TutorialTip.Shoot => Key(e_ButtonFunction_Shot, "Shoot"),
        TutorialTip.Sprint => Key(e_ButtonFunction_Sprint, "Speed"),
        TutorialTip.Crossing => Key(e_ButtonFunction_HighPass, "CrossTip"),
        TutorialTip.CoachModePass => Key(e_ButtonFunction_ShortPass, "AskBall"),
        TutorialTip.CoachModeShoot => Key(e_ButtonFunction_Shot, "AskShot"),
        TutorialTip.CoachModeEnable => new(KeyGuide.AutoKey,
            LTLocalization.GetText(match.GetLocalInputController().IsManualControl() ? "LetThemPlay" : "TakeOver")),
        TutorialTip.Skill when ReadySkill() is { } skill => Key(skill),
        _ => null,
    };

    GuideTip Key(ButtonFunction button, string text) =>
        new(keyGuide.TipFor(button), LTLocalization.GetText(text), GuideTip.ColourOf(button));

    GuideTip Key(SkillButtonTrigger skill) =>
        new(keyGuide.TipFor(e_ButtonFunction_Skill), LTLocalization.GetText(skill.displayName), GuideTip.ColourOf(skill));

    internal bool IsLearningSkills => match.GetUserSide() >= 0 && GameSettings.Instance.GetHints(HintKind.Skill) > 0;

    internal SkillButtonTrigger? ReadySkill()
    {
        if (match.GetUserSide() < 0 || !match.IsClockRunning() || match.GetPeriod() == MatchPeriod.Penalties
            || !match.GetLocalInputController().IsManualControl()) return null;
        return OwnSkill is { } skill && skill.IsReady() && IsProperSkillTypeAndArea(skill)
            && skill.ShowsUseTips() ? skill : null;
    }

    /// <summary>The skill that the user's player can use in this situation, and how far it has recharged.</summary>
    internal SkillState? GetCurrentSkill()
    {
        if (match.GetUserSide() < 0 || !match.IsClockRunning() || !match.GetLocalInputController().IsManualControl()
            || OwnSkill is not { } skill
            || !SkillKey.SuitsMoment(skill, match.GetLocalTeam())) return null;
        return new(LTLocalization.GetText(skill.displayName),
            MatchPanelView.GetSkillIcon(match.Tables, skill.skillId, skill is SkillKeyTrigger),
            skill.IsActive() ? 1 : 1 - skill.GetCooldownProgress(), ReadySkill() != null);
    }

    /// <summary>The skill of the player whom the user controls.</summary>
    SkillButtonTrigger? OwnSkill => match.GetUserPlayer().GetKeySkill();

    void CountSkills()
    {
        bool isActive = match.GetUserSide() >= 0 && OwnSkill?.IsActive() == true;
        if (isActive && !playerSkillActive) GameSettings.Instance.UseHint(HintKind.Skill);
        playerSkillActive = isActive;
    }

    long DistanceToGoalLine() =>
        Math.Abs(match.GetBall().PredictL(0).x - match.Options.PitchWidth / 2 * match.GetLocalTeam().GetAttackDirection());

    long DistanceToMiddle() => Math.Abs(match.GetBall().PredictL(0).y);

    int PossessionMs(MatchTeam team) => match.GetStatistics().GetRoundPossessionTime_ms(team.GetIndex());

    bool IsInShootingRange => DistanceToGoalLine() < nearGoal && DistanceToMiddle() < nearMiddle;

    bool IsProperSkillTypeAndArea(SkillButtonTrigger skill) =>
        SkillKey.SuitsMoment(skill, match.GetLocalTeam()) && (skill.actionType != PlayerActionType.Shot || IsInShootingRange);

    internal void UpdateTutorial(bool live)
    {
        if (guidePage != null) UpdatePage();
        if (live) CountSkills();
        if (!IsTutorial) return;
        if (!live)
        {
            DeactivateTip();
            return;
        }
        if (directionTimeLeft > 0 && (directionTimeLeft -= App.Delta) <= 0) EndDirection();
        // During a penalty shoot-out there is nothing else to learn.
        if (match.GetPeriod() == MatchPeriod.Penalties)
        {
            DeactivateTip();
            return;
        }
        ulong seconds = match.GetPeriodStartTime() * (ulong)match.MatchTimeSpeed / 1000;
        // Nothing in the first minute of a half.
        if (seconds < 60 || match.GetPeriod() == MatchPeriod.SecondHalf && seconds <= 2759) return;
        _ = FirstTouchPage((int)(seconds / 60)) || ShootPage() || SkillPage() || DirectionTip() || DefenseTip() || ShootTip()
            || SprintTip() || CrossingTip() || SkillTip() || CoachModeEnableTip((int)seconds) || CoachModePassTip()
            || CoachModeShootTip();
    }

    bool DefenseTip() => Tip(TutorialTip.Defense);
    bool ShootTip() => Tip(TutorialTip.Shoot);
    bool SprintTip() => Tip(TutorialTip.Sprint);
    bool CrossingTip() => Tip(TutorialTip.Crossing);
    bool SkillTip() => Tip(TutorialTip.Skill);
    bool CoachModeEnableTip(int seconds) => Tip(TutorialTip.CoachModeEnable, seconds);
    bool CoachModePassTip() => Tip(TutorialTip.CoachModePass);
    bool CoachModeShootTip() => Tip(TutorialTip.CoachModeShoot);

    bool Tip(TutorialTip tip, int seconds = 0)
    {
        if (curTutorialAction == tip)
        {
            if (!IsOver(tip)) return true;
            DeactivateTip();
            // Users who have just taken over know what their keys do. The others need an explanation.
            if (tip == TutorialTip.CoachModeEnable && !match.GetLocalInputController().IsManualControl()) CoachPage();
            return false;
        }
        TutorialLayers blocking = tip switch
        {
            TutorialTip.Shoot or TutorialTip.CoachModeShoot => TutorialLayers.Page | TutorialLayers.Directioin,
            TutorialTip.CoachModeEnable => TutorialLayers.Page | TutorialLayers.Additive,
            _ => TutorialLayers.Page | TutorialLayers.Directioin | TutorialLayers.Tips,
        };
        if (tipCount[(int)tip] < 1 || (activeLayers & blocking) != 0 || !CanStart(tip, seconds)) return false;
        ActivateTutorial(tip);
        return true;
    }

    bool CanStart(TutorialTip tip, int seconds)
    {
        MatchTeam team = match.GetLocalTeam(), other = team.GetOpponent();
        bool manual = match.GetLocalInputController().IsManualControl(), gap = match.GetMatchClock() - lastTipTime >= tipGap;
        bool runs = launch.ProcessNum != 0;
        MatchPlayer player = match.GetUserPlayer();
        return tip switch
        {
            TutorialTip.Defense => gap && manual && other.CanPlayBall() && PossessionMs(other) > 3000,
            TutorialTip.Shoot => gap && runs && manual && team.CanPlayBallAlone() && IsInShootingRange,
            TutorialTip.Sprint => gap && runs && manual && team.CanPlayBallAlone() && PossessionMs(team) > 1000
                && DistanceToGoalLine() > ownThirds && IsFreeAhead(player),
            TutorialTip.Crossing => gap && runs && manual && team.CanPlayBallAlone()
                && match.Areas.GetPlayerAreaValue(player, (int)PitchAreaGroup.CrossPass),
            TutorialTip.Skill => gap && runs && manual && team.CanPlayBall() && PossessionMs(team) > 1000 && ReadySkill() != null,
            TutorialTip.CoachModeEnable => match.Options.IsFirstMatch && runs && team.CanPlayBallAlone() && seconds >= 3600,
            TutorialTip.CoachModePass => gap && runs && !manual && team.CanPlayBall() && PossessionMs(team) > 2000
                && DistanceToGoalLine() > upField,
            TutorialTip.CoachModeShoot => runs && !manual && team.CanPlayBallAlone() && IsInShootingRange,
            _ => false,
        };
    }

    /// <summary>Whether no opponent is close in the direction in which he runs.</summary>
    bool IsFreeAhead(MatchPlayer player)
    {
        const float cone = 0.866f;
        Vector3 direction = player.GetVelocity().ToSceneVector(), at = player.GetPosition().ToSceneVector();
        if (direction.LengthSquared() < 0.01f) return false;
        foreach (MatchPlayer opponent in match.GetOpponentTeam().GetPlayers())
        {
            Vector3 to = opponent.GetPosition().ToSceneVector() - at;
            float distance = to.Length();
            bool isAhead = Vector3.Dot(to, direction) > cone * distance * direction.Length();
            if (isAhead && distance < nearOpponent / 10000f && opponent.IsOnPitch()) return false;
        }
        return true;
    }

    bool IsOver(TutorialTip tip)
    {
        MatchTeam team = match.GetLocalTeam();
        InputController input = match.GetLocalInputController();
        bool manual = input.IsManualControl(), lost = !team.IsAttacking(),
            hasSwitched = match.GetUserPlayer() != curTutorialPlayer;
        return tip switch
        {
            TutorialTip.Defense => team.IsAttacking() || !manual || input.GetButton(e_ButtonFunction_Pressure),
            TutorialTip.Shoot => !manual || PossessionMs(team.GetOpponent()) > 1500 || input.GetButton(e_ButtonFunction_Shot)
                || DistanceToGoalLine() > farFromGoal && DistanceToMiddle() > offMiddle,
            TutorialTip.Sprint => lost || !manual || hasSwitched || input.GetButton(e_ButtonFunction_Sprint),
            TutorialTip.Crossing => lost || !manual || hasSwitched || input.GetButton(e_ButtonFunction_HighPass)
                || !match.Areas.GetPlayerAreaValue(curTutorialPlayer, (int)PitchAreaGroup.CrossPass),
            TutorialTip.Skill => lost || !manual || hasSwitched || ReadySkill() == null,
            TutorialTip.CoachModeEnable => manual != curTutorialIsHumanControlMode,
            TutorialTip.CoachModePass => lost || manual || input.GetButton(e_ButtonFunction_ShortPass),
            TutorialTip.CoachModeShoot => lost || manual || hasSwitched || DistanceToGoalLine() > nearGoal
                || DistanceToMiddle() > nearMiddle,
            _ => true,
        };
    }

    void ActivateTutorial(TutorialTip tip)
    {
        if (curTutorialAction != TutorialTip.None) DeactivateTip();
        tipCount[(int)tip]--;
        curTutorialAction = tip;
        activeLayers |= LayerOf(tip);
        curTutorialPlayer = match.GetUserPlayer();
        curTutorialIsHumanControlMode = match.GetLocalInputController().IsManualControl();
        SetTutorialActive(true, tip, curTutorialPlayer);
    }

    /// <summary>Lights up the area where the key of a tip is useful.</summary>
    void SetTutorialActive(bool active, TutorialTip tip, MatchPlayer? player)
    {
        if (tip == TutorialTip.Crossing && active) ShowCrossingArea(player!);
        else if (tip == TutorialTip.Crossing) DrawArea.Instance?.Hide();
        // Shots from here have a chance.
        if (tip == TutorialTip.Shoot && active) hud.Grass.SkillAreas?.ShowStaticArea([30, -20, 52, 20], player, true);
        else if (tip == TutorialTip.Shoot) hud.Grass.SkillAreas?.Hide();
    }

    /// <summary>Shows the area from which a high ball is a cross.</summary>
    void ShowCrossingArea(MatchPlayer player)
    {
        long[] bounds = new long[4];
        Config.PlayfieldAreaDefineDefine areas = match.Tables.GetPlayfieldAreaDefineByID((int)PitchAreaGroup.CrossPass)!;
        match.Areas.GetMergedAreaBounds([.. areas.Area], bounds);
        DrawArea.Instance?.AddLine(bounds, player);
    }

    void DeactivateTip()
    {
        if (curTutorialAction == TutorialTip.None) return;
        SetTutorialActive(false, curTutorialAction, curTutorialPlayer);
        activeLayers &= ~LayerOf(curTutorialAction);
        lastTipTime = match.GetMatchClock();
        curTutorialAction = TutorialTip.None;
    }

    static TutorialLayers LayerOf(TutorialTip tip) =>
        tip == TutorialTip.CoachModeEnable ? TutorialLayers.Additive : TutorialLayers.Tips;

    /// <summary>Shows the direction of attack when his team keeps the ball in its own half.</summary>
    bool DirectionTip()
    {
        MatchTeam team = match.GetLocalTeam();
        if (tipCount[0] < 1 || (activeLayers & (TutorialLayers.Page | TutorialLayers.Directioin)) != 0
            || match.GetMatchClock() - lastTipTime < tipGap
            || !team.CanPlayBall() || PossessionMs(team) <= 2000 || match.GetBall().PredictL(0).x * team.GetDefendedSide() <= 0)
            return false;
        tipCount[0]--;
        activeLayers |= TutorialLayers.Directioin;
        directionTimeLeft = directionSeconds;
        hud.Grass.ShowAttackDirection();
        return true;
    }

    void EndDirection()
    {
        activeLayers &= ~TutorialLayers.Directioin;
        lastTipTime = match.GetMatchClock();
    }

    bool FirstTouchPage(int minutes) => match.GetPeriod() == MatchPeriod.SecondHalf && PossessionMs(match.GetLocalTeam()) > 999
        && (match.Options.RecorderProcess == "" || minutes >= 46) && ShowTutorialPage(TutorialPage.FirstTouch);

    bool ShootPage() =>
        match.GetLocalTeam().CanPlayBallAlone() && IsInShootingRange && ShowTutorialPage(TutorialPage.Shooting);

    bool SkillPage() =>
        OwnSkill?.IsActive() == true && PossessionMs(match.GetLocalTeam()) > 999 && ShowTutorialPage(TutorialPage.Skill);

    public bool FatiguePage() => ShowTutorialPage(TutorialPage.Fatigue);

    /// <summary>Called when the user has just seen the controlled player lose stamina.</summary>
    internal void OnFatigueTipTimer()
    {
        if (match.IsHoldFlagSet() && !match.IsPlayback() && match.GetLocalInputController().IsManualControl()) FatiguePage();
    }

    public bool CoachPage() => ShowTutorialPage(TutorialPage.CoachMode);

    internal bool RoutinePage(TacticRoutineInfo routine) =>
        ShowTutorialPage(TutorialPage.Routine, LTLocalization.GetText(routine.name),
            RoutineBar.GetFinishingButton(routine.routineType)?.Button);

    bool ShowTutorialPage(TutorialPage page, string title = "", ButtonFunction? button = null)
    {
        if (!IsTutorial || (activeLayers & TutorialLayers.Page) != 0 || pageCount[(int)page] == 0 || IsCloseUp)
            return false;
        // Users who only watch would have to click every page away.
        if (page != TutorialPage.CoachMode && !match.GetLocalInputController().IsManualControl()) return false;
        ulong now = match.GetPeriodStartTime();
        bool urgent = page is TutorialPage.Shooting or TutorialPage.Routine;
        if (!urgent && lastShowPageSec != 0 && now < lastShowPageSec + pageGap) return false;
        if (!SetGuidePage(page, title, button)) return false;
        lastShowPageSec = now;
        pageCount[(int)page]--;
        activeLayers |= TutorialLayers.Page;
        // Pauses the match.
        launch.ProcessNum = 0;
        CameraFollow.Instance?.SetStop(true);
        pageSeconds = 0;
        return true;
    }

    /// <summary>`button`: takes precedence over the one in the table.</summary>
    bool SetGuidePage(TutorialPage page, string title, ButtonFunction? button, int step = 0)
    {
        ButtonFunction? asked = button;
        int id = tutorialID[(int)page];
        if (match.Tables.GetTutorialGuideByID(id) is not { } row)
        {
            Log.Error("TutorialGuide 表不包含id = " + id); // no row with this id
            pageCount[(int)page] = 0;
            return false;
        }
        if (page == TutorialPage.Skill)
            title = LTLocalization.GetText(OwnSkill!.displayName);
        else if (title == "") title = LTLocalization.GetText(GetStep(row.TextTitle, step));
        string image = GetStep(row.Image, step);
        // The page about the dots shows no key. The next page shows the one that completes this routine.
        if (image == "dots") button = null;
        else button ??= Enum.TryParse("e_ButtonFunction_" + image, out ButtonFunction found) ? found : null;
        string[] text = LTLocalization.GetText(GetStep(row.TextDetail, step)).Split('\n');
        tutorialNextStep = step + 1 < row.TextDetail.Split('|').Length
            ? () => SetGuidePage(page, title, asked, step + 1) : null;
        Vector3 aim = page == TutorialPage.Shooting
            ? match.GetLocalTeam().AttackedGoal.ToSceneVector() with { Y = 1 } : launch.Scene!.Ball.WorldPosition;
        OpenPage(button is { } key ? keyGuide.TipFor(key) : image == "dots" ? "• • •" : KeyGuide.AutoKey, title, text[0],
            text.Length > 1 ? text[1] : "", aim);
        return true;
    }

    /// <summary>Darkens the screen except around the user's player and the subject of the page.</summary>
    void OpenPage(string key, string title, string head, string text, Vector3 about)
    {
        guidePage?.Node.Destroy();
        guidePage = MakeFullScreen("ui://Match/Page", main.Node);
        // The score stays bright.
        guidePage.Node.Index = main.Node.Require<Node>("MatchItem").Index;
        SHumanoidInfo? rig = launch.Scene!.Find(match.GetUserPlayer())?.GetHumanoidInfo();
        Vector2 playerPosition = ToPanelPosition(rig?.Bones[SHumanoidInfo.Spine].WorldPosition ?? about);
        guidePage.Node.Require<Image>("dark").Texture =
            Darkness([(playerPosition, new(125, 125)), (ToPanelPosition(about), new(150, 120))]);
        Node words = guidePage.Node.Require<Node>("words");
        // On the side where the player is not.
        Vector2 size = main.Size;
        bool left = playerPosition.X > size.X / 2 && playerPosition.Y > size.Y - 340;
        const float edge = 24, width = 480;
        words.Require<Widget>().At = new(left ? 64 : size.X - width - edge, size.Y - 220);
        words.Require<Image>("bar").Color = style.Colour;
        words.Require<Text>("head").Value = head;
        words.Require<Text>("text").Value = text;
        Text letter = words.Require<Text>("letter"), name = words.Require<Text>("title");
        letter.Value = key;
        float cap = key == "" ? 0 : Math.Max(64, KeyGuide.Measure(letter) + 28);
        letter.Size = words.Require<Image>("cap").Size = new(cap, 64);
        name.Value = title;
        name.At = name.At with { X = cap == 0 ? 0 : cap + 22 };
        // Long titles shrink before they leave the window.
        name.Size = name.Size with { X = width - name.At.X };
        guidePage.Visible = true;

        static Vector2 ToPanelPosition(Vector3 position)
        {
            Vector3 screen = Camera.Main?.ToScreen(position) ?? default;
            return new Vector2(screen.X, screen.Y) / Canvas.PixelScale;
        }
    }

    /// <summary>A small texture, which becomes soft when stretched over the window. `lights`: ellipses that stay bright, in
    /// design pixels.</summary>
    static Texture Darkness(ReadOnlySpan<(Vector2 At, Vector2 Radius)> lights)
    {
        const int scale = 10;
        Vector2 size = new Vector2(App.Width, App.Height) / Canvas.PixelScale;
        int width = (int)size.X / scale, height = (int)size.Y / scale;
        Texture made = new(width, height) { HasMipmaps = false, Repeats = false };
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                float light = 0;
                foreach (var (at, radius) in lights)
                {
                    float distance = ((new Vector2(x + 0.5f, y + 0.5f) * scale - at) / radius).Length();
                    float shade = Math.Clamp((distance - 0.35f) / 0.9f, 0, 1);
                    light = Math.Max(light, 1 - shade * shade * (3 - 2 * shade));
                }
                float alpha = darkness * (1 - light);
                int pixel = (y * width + x) * 4;
                (made.Pixels[pixel], made.Pixels[pixel + 1], made.Pixels[pixel + 2], made.Pixels[pixel + 3]) =
                    ((byte)(11 * alpha), (byte)(17 * alpha), (byte)(28 * alpha), (byte)(255 * alpha));
            }
        made.MarkChanged();
        return made;
    }

    void UpdatePage()
    {
        bool open = (activeLayers & TutorialLayers.Page) != 0;
        guidePage!.Alpha = MoveTowards(guidePage.Alpha, open ? 1 : 0, 1 / fadeSeconds);
        if (!open)
        {
            if (guidePage.Alpha > 0) return;
            guidePage.Node.Destroy();
            guidePage = null;
            return;
        }
        pageSeconds += App.Delta;
        // Keys pressed while the user reads are ignored. The one that closes the page counts in the match.
        if (pageSeconds < minPageSeconds || hud.Menu.HasKeys) launch.Controls.ClearPresses();
        else if (launch.Controls.IsAnythingPressed || IsConfirmed || Input.Pressed("mouse:Left")) NextStep();
    }

    /// <summary>The text of one step. Pages with several steps separate them with "|".</summary>
    static string GetStep(string text, int step) => text.Split('|') is var parts && step < parts.Length ? parts[step] : parts[^1];

    /// <summary>Continues with the next step of the page. After the last one, the match goes on.</summary>
    void NextStep()
    {
        if (tutorialNextStep?.Invoke() == true)
        {
            // Later steps are shorter, and the user knows how to continue.
            (pageSeconds, guidePage!.Alpha) = (minPageSeconds / 2, 1);
            launch.Controls.ClearPresses();
            return;
        }
        activeLayers &= ~TutorialLayers.Page;
        launch.ProcessNum = 3;
        CameraFollow.Instance?.SetStop(false);
    }

    /// <summary>Called when the user has finished the lesson. Skips the pages that would only repeat it.</summary>
    internal void RememberLesson()
    {
        foreach (TutorialPage page in (TutorialPage[])[TutorialPage.FirstTouch, TutorialPage.Shooting, TutorialPage.CoachMode])
            pageCount[(int)page] = 0;
    }
}
