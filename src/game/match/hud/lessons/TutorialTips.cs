using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>The kinds of help that are on screen. Some exclude others.</summary>
[Flags]
public enum TutorialLayers { None = 0, Page = 1, Directioin = 2, Tips = 4, Additive = 8 }

/// <summary>Help for users in their first matches: decides when a key with its label appears above their player, and when one of
/// the `TutorialPages` opens.</summary>
public sealed class TutorialTips : MatchPart
{
    /// <summary>Minimum ms between two tips and between two pages.</summary>
    const ulong tipGap = 3000, pageGap = 6000;
    const float directionSeconds = 3;
    /// <summary>Distances of the ball in units of 0.1 mm. The tip to shoot ends beyond `farFromGoal` and `farFromMiddle`. The
    /// tips to sprint and to pass need a minimum distance to the opponents' goal line.</summary>
    const long farFromGoal = 240000, farFromMiddle = 220000, sprintTipDistance = 350000, passTipDistance = 300000;
    /// <summary>Distance in metres up to which an opponent is in the way.</summary>
    const float nearOpponent = 8;

    /// <summary>How often each page and each tip is still to be shown.</summary>
    readonly short[] pageCount = new short[6], tipCount = new short[9];
    TutorialLayers activeLayers;
    TutorialTip currentTip;
    MatchPlayer? tipPlayer;
    bool wasManual, wasSkillActive;
    ulong lastTipTime, lastPageTime;
    float directionTimeLeft;

    protected override void OnCreate() => InitTutorialCounts();

    internal override void End()
    {
        base.End();
        SaveTutorialCounts();
    }

    void InitTutorialCounts() => GameSettings.Instance.GetTutorialCounts(pageCount, tipCount);

    void SaveTutorialCounts()
    {
        if (match != null && IsTutorial) GameSettings.Instance.SetTutorialCounts([.. pageCount, .. tipCount]);
    }

    internal TutorialLayers ActiveLayers => activeLayers | (hud.TutorialPages.IsOpen ? TutorialLayers.Page : 0);

    enum TutorialTip
    {
        None, DefenseTip, ShootTip, SprintTip, CoachModeEnableTip, CoachModePassTip, CoachModeShootTip, SkillTip, CrossingTip,
    }

    /// <summary>All tips, the most important first.</summary>
    static readonly TutorialTip[] tips =
    [
        TutorialTip.DefenseTip, TutorialTip.ShootTip, TutorialTip.SprintTip, TutorialTip.CrossingTip, TutorialTip.SkillTip,
        TutorialTip.CoachModeEnableTip, TutorialTip.CoachModePassTip, TutorialTip.CoachModeShootTip,
    ];

    /// <summary>Whether tips and pages are shown: in the first matches of a new club. Not online, where the opponent would have
    /// to wait for each page, and not during the lesson that comes before.</summary>
    bool IsTutorial => match.Options.TutorialEnable && !hud.IsLesson && match.GetUserSide() >= 0 && !match.Options.IsOnline;

    /// <summary>Returns the tip above the controlled player's head: a lesson's request, a hint, or a skill that the user has not
    /// tried yet.</summary>
    internal GuideTip? GetTip()
    {
        if (hud.Lesson.RequestedKey is { } asked) return asked;
        // No tips during a lesson: it teaches one thing at a time.
        if (hud.IsLesson) return null;
        if (GetGuideTip(currentTip) is { } tip) return tip;
        return IsLearningSkills && match.GetReadySkill() is { } skill ? MakeTip(skill) : null;
    }

    GuideTip? GetGuideTip(TutorialTip tip) => tip switch
    {
        TutorialTip.DefenseTip => MakeTip(e_ButtonFunction_Pressure, "Defense"),
        TutorialTip.ShootTip => MakeTip(e_ButtonFunction_Shot, "Shoot"),
        TutorialTip.SprintTip => MakeTip(e_ButtonFunction_Sprint, "Speed"),
        TutorialTip.CrossingTip => MakeTip(e_ButtonFunction_HighPass, "CrossTip"),
        TutorialTip.CoachModePassTip => MakeTip(e_ButtonFunction_ShortPass, "AskBall"),
        TutorialTip.CoachModeShootTip => MakeTip(e_ButtonFunction_Shot, "AskShot"),
        TutorialTip.CoachModeEnableTip => new(KeyGuide.AutoKey,
            LTLocalization.GetText(match.GetLocalInputController().IsManualControl() ? "LetThemPlay" : "TakeOver")),
        TutorialTip.SkillTip when match.GetReadySkill() is { } skill => MakeTip(skill),
        _ => null,
    };

    GuideTip MakeTip(ButtonFunction button, string text) =>
        new(keyGuide.TipFor(button), LTLocalization.GetText(text), GuideTip.ColourOf(button));

    GuideTip MakeTip(SkillButtonTrigger skill) =>
        new(keyGuide.TipFor(e_ButtonFunction_Skill), LTLocalization.GetText(skill.displayName), GuideTip.ColourOf(skill));

    internal bool IsLearningSkills => match.GetUserSide() >= 0 && GameSettings.Instance.GetRemainingHints(HintKind.Skill) > 0;

    /// <summary>The skill of the player whom the user controls.</summary>
    SkillButtonTrigger? OwnSkill => match.GetUserPlayer().GetKeySkill();

    void CountSkills()
    {
        bool isActive = match.GetUserSide() >= 0 && OwnSkill?.IsActive() == true;
        if (isActive && !wasSkillActive) GameSettings.Instance.UseHint(HintKind.Skill);
        wasSkillActive = isActive;
    }

    int PossessionMs(MatchTeam team) => match.GetStatistics().GetRoundPossessionTime_ms(team.GetIndex());

    internal override void UpdateWidgets(bool live)
    {
        if (live) CountSkills();
        if (!IsTutorial) return;
        if (live && directionTimeLeft > 0 && (directionTimeLeft -= App.Delta) <= 0) EndDirection();
        // During a penalty shoot-out there is nothing else to learn.
        if (live && match.GetPeriod() != MatchPeriod.Penalties) UpdateTutorial();
        else DeactivateTip();
    }

    /// <summary>Shows the first page or tip that suits the situation.</summary>
    void UpdateTutorial()
    {
        const int minute = 60, halfTime = 45 * minute;
        int seconds = (int)(match.GetPeriodStartTime() * (ulong)match.Defines.kMatchTimeSpeed / 1000);
        // No help in the first minute of a half.
        if (seconds < minute || match.GetPeriod() == MatchPeriod.SecondHalf && seconds < halfTime + minute) return;
        if (FirstTouchPage(seconds / minute) || ShootPage() || SkillPage() || DirectionTip()) return;
        foreach (TutorialTip tip in tips)
            if (TryShowTip(tip, seconds)) return;
    }

    /// <summary>Starts or continues a tip. Returns whether it is shown.</summary>
    bool TryShowTip(TutorialTip tip, int seconds)
    {
        if (currentTip == tip)
        {
            if (!IsOver(tip)) return true;
            DeactivateTip();
            // If the user has just handed control to the computer, explain that the keys now tell the team what to do.
            if (tip == TutorialTip.CoachModeEnableTip && !match.GetLocalInputController().IsManualControl())
                ShowTutorialPage(TutorialPage.CoachMode);
            return false;
        }
        TutorialLayers blocking = tip switch
        {
            TutorialTip.ShootTip or TutorialTip.CoachModeShootTip => TutorialLayers.Page | TutorialLayers.Directioin,
            TutorialTip.CoachModeEnableTip => TutorialLayers.Page | TutorialLayers.Additive,
            _ => TutorialLayers.Page | TutorialLayers.Directioin | TutorialLayers.Tips,
        };
        if (tipCount[(int)tip] < 1 || (ActiveLayers & blocking) != 0 || !CanStart(tip, seconds)) return false;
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
            TutorialTip.DefenseTip => gap && manual && other.CanPlayBall() && PossessionMs(other) > 3000,
            TutorialTip.ShootTip => gap && runs && manual && team.CanPlayBallAlone() && match.IsInShootingRange(),
            TutorialTip.SprintTip => gap && runs && manual && team.CanPlayBallAlone() && PossessionMs(team) > 1000
                && match.GetDistanceToGoalLine() > sprintTipDistance && IsFreeAhead(player),
            TutorialTip.CrossingTip => gap && runs && manual && team.CanPlayBallAlone()
                && match.Areas.GetPlayerAreaValue(player, (int)PitchAreaGroup.CrossPass),
            TutorialTip.SkillTip => gap && runs && manual && team.CanPlayBall() && PossessionMs(team) > 1000
                && match.GetReadySkill() != null,
            TutorialTip.CoachModeEnableTip => match.Options.IsFirstMatch && runs && team.CanPlayBallAlone() && seconds >= 3600,
            TutorialTip.CoachModePassTip => gap && runs && !manual && team.CanPlayBall() && PossessionMs(team) > 2000
                && match.GetDistanceToGoalLine() > passTipDistance,
            TutorialTip.CoachModeShootTip => runs && !manual && team.CanPlayBallAlone() && match.IsInShootingRange(),
            _ => false,
        };
    }

    /// <summary>Whether no opponent is close in the direction in which the player runs.</summary>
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
            if (isAhead && distance < nearOpponent && opponent.IsOnPitch()) return false;
        }
        return true;
    }

    bool IsOver(TutorialTip tip)
    {
        MatchTeam team = match.GetLocalTeam();
        InputController input = match.GetLocalInputController();
        bool manual = input.IsManualControl(), lost = !team.IsAttacking(),
            hasSwitched = match.GetUserPlayer() != tipPlayer;
        return tip switch
        {
            TutorialTip.DefenseTip => team.IsAttacking() || !manual || input.GetButton(e_ButtonFunction_Pressure),
            TutorialTip.ShootTip => !manual || PossessionMs(team.GetOpponent()) > 1500 || input.GetButton(e_ButtonFunction_Shot)
                || match.GetDistanceToGoalLine() > farFromGoal && match.GetDistanceToMiddle() > farFromMiddle,
            TutorialTip.SprintTip => lost || !manual || hasSwitched || input.GetButton(e_ButtonFunction_Sprint),
            TutorialTip.CrossingTip => lost || !manual || hasSwitched || input.GetButton(e_ButtonFunction_HighPass)
                || !match.Areas.GetPlayerAreaValue(tipPlayer, (int)PitchAreaGroup.CrossPass),
            TutorialTip.SkillTip => lost || !manual || hasSwitched || match.GetReadySkill() == null,
            TutorialTip.CoachModeEnableTip => manual != wasManual,
            TutorialTip.CoachModePassTip => lost || manual || input.GetButton(e_ButtonFunction_ShortPass),
            TutorialTip.CoachModeShootTip => lost || manual || hasSwitched || !match.IsInShootingRange(),
            _ => true,
        };
    }

    void ActivateTutorial(TutorialTip tip)
    {
        if (currentTip != TutorialTip.None) DeactivateTip();
        tipCount[(int)tip]--;
        currentTip = tip;
        tipPlayer = match.GetUserPlayer();
        wasManual = match.GetLocalInputController().IsManualControl();
        SetTutorialActive(true, tip);
    }

    /// <summary>Starts or ends a tip, and shows or hides the area where its key is useful.</summary>
    void SetTutorialActive(bool active, TutorialTip tip)
    {
        if (active)
        {
            activeLayers |= LayerOf(tip);
            ShowArea(tip, tipPlayer!);
        }
        else
        {
            activeLayers &= ~LayerOf(tip);
            HideArea(tip);
        }
    }

    void ShowArea(TutorialTip tip, MatchPlayer player)
    {
        if (tip == TutorialTip.CrossingTip) ShowCrossingArea(player);
        if (tip == TutorialTip.ShootTip) hud.Grass.SkillAreas?.ShowStaticArea(SkillAreaTips.ShootingRange, player, true);
    }

    void HideArea(TutorialTip tip)
    {
        if (tip == TutorialTip.CrossingTip) DrawArea.Instance?.Hide();
        if (tip == TutorialTip.ShootTip) hud.Grass.SkillAreas?.Hide();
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
        if (currentTip == TutorialTip.None) return;
        SetTutorialActive(false, currentTip);
        lastTipTime = match.GetMatchClock();
        currentTip = TutorialTip.None;
    }

    static TutorialLayers LayerOf(TutorialTip tip) =>
        tip == TutorialTip.CoachModeEnableTip ? TutorialLayers.Additive : TutorialLayers.Tips;

    /// <summary>Shows the direction of attack if the user's team keeps the ball in its own half. Otherwise returns
    /// false.</summary>
    bool DirectionTip()
    {
        MatchTeam team = match.GetLocalTeam();
        if (tipCount[0] < 1 || (ActiveLayers & (TutorialLayers.Page | TutorialLayers.Directioin)) != 0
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
        match.GetLocalTeam().CanPlayBallAlone() && match.IsInShootingRange() && ShowTutorialPage(TutorialPage.Shooting);

    bool SkillPage() =>
        OwnSkill?.IsActive() == true && PossessionMs(match.GetLocalTeam()) > 999
        && ShowTutorialPage(TutorialPage.Skill, LTLocalization.GetText(OwnSkill.displayName));

    public bool FatiguePage() => ShowTutorialPage(TutorialPage.Fatigue);

    /// <summary>Explains stamina, when the user has just seen the controlled player lose some.</summary>
    internal void OnFatigueTipTimer()
    {
        if (match.IsHoldFlagSet() && !match.IsPlayback() && match.GetLocalInputController().IsManualControl()) FatiguePage();
    }

    internal bool RoutinePage(TacticRoutineInfo routine) =>
        ShowTutorialPage(TutorialPage.Routine, LTLocalization.GetText(routine.name),
            RoutineBar.GetFinishingButton(routine.routineType)?.Button);

    bool ShowTutorialPage(TutorialPage page, string title = "", ButtonFunction? button = null)
    {
        if (!IsTutorial || hud.TutorialPages.IsOpen || pageCount[(int)page] == 0 || hud.IsCloseUp) return false;
        // Users who only watch would have to click every page away.
        if (page != TutorialPage.CoachMode && !match.GetLocalInputController().IsManualControl()) return false;
        ulong now = match.GetPeriodStartTime();
        bool isUrgent = page is TutorialPage.Shooting or TutorialPage.Routine;
        if (!isUrgent && lastPageTime != 0 && now < lastPageTime + pageGap) return false;
        if (!hud.TutorialPages.Open(page, title, button))
        {
            pageCount[(int)page] = 0;
            return false;
        }
        lastPageTime = now;
        pageCount[(int)page]--;
        return true;
    }

    /// <summary>Cancels the pages that would only repeat the lesson, after the user has finished it.</summary>
    internal void SkipRepeatedPages()
    {
        foreach (TutorialPage page in (TutorialPage[])[TutorialPage.FirstTouch, TutorialPage.Shooting, TutorialPage.CoachMode])
            pageCount[(int)page] = 0;
    }
}
