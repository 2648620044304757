using Simulation;

namespace Game;

/// <summary>Graphics on the grass: crests, lines of tactic routines, the route of a pass, and the ring around the controlled
/// player.</summary>
public sealed class GrassMarks : MatchPart
{
    /// <summary>Seconds after which the crests disappear at the latest.</summary>
    const float logoTime = 8;

    PitchBoard teamLogo = null!;
    internal readonly TacticLineView[] tacticLines = new TacticLineView[2];
    BallRoute? ballRoute;
    internal PlayerHubMgr? playerHubMgr;
    internal SkillAreaTips? SkillAreas { get; private set; }
    /// <summary>Timer that hides the area of a skill when the skill ends, in match time.</summary>
    readonly PooledTimedEntry areaEnd = new();

    internal override void Listen()
    {
        On(MatchSignalKind.PassRoute, ShowRoute);
        On(MatchSignalKind.PassRouteHidden, _ => HideRoute());
        On(MatchSignalKind.SkillTip, ShowSkillTip);
        On(MatchSignalKind.ReplayBegins, _ => HideAll());
    }

    internal override void UpdateWidgets(bool live)
    {
        if (playerHubMgr != null)
        {
            playerHubMgr.IsRingShown = GameSettings.Instance.CursorMode;
            playerHubMgr.IsDefending = !hud.Keys.ContrlTypeOffense;
        }
        if (!live)
        {
            HideAll();
            return;
        }
        playerHubMgr?.PutUI();
        EndArea();
        ballRoute?.Put2D();
        foreach (TacticLineView lines in tacticLines) lines.UpdateLines();
    }

    internal override void End()
    {
        base.End();
        HideAll();
    }

    void HideAll()
    {
        playerHubMgr?.HideUI();
        EndArea(atOnce: true);
        ballRoute?.Hide2D();
        foreach (TacticLineView lines in tacticLines) lines.Clear();
    }

    /// <summary>Creates the graphics. What is created first is drawn first, so graphics above the grass come last.</summary>
    internal override void Begin()
    {
        MatchScene scene = launch.Scene!;
        int side = Math.Max(0, match.GetUserSide());
        teamLogo = PitchBoard.Make(match, looks);
        SkillAreas = SkillAreaTips.Make(scene, style);
        tacticLines[1 - side] = TacticLineView.Make(match, scene, 1 - side, new(looks[1 - side].Color));
        tacticLines[side] = TacticLineView.Make(match, scene, side, style);
        if (match.GetUserSide() < 0) return;
        ballRoute = BallRoute.Make(scene, style);
        playerHubMgr = PlayerHubMgr.Make(match, scene, style, ballRoute);
        ballRoute.MakeCurve();
    }

    void HideTeamLogo() => teamLogo.ShowTeamLogo(false);

    internal void ShowTeamLogo(bool show)
    {
        teamLogo.ShowTeamLogo(show);
        if (show) After(logoTime, HideTeamLogo);
        else Cancel(HideTeamLogo);
    }

    void ShowRoute(MatchSignal signal)
    {
        if (signal.Side != match.GetUserSide()) return;
        var kind = (PlayerActionType)signal.A;
        MatchPlayer? from = match.FindPlayerById(signal.Player), to = match.FindPlayerById(signal.OtherPlayer);
        if (from == null || !GameSettings.Instance.CursorMode) return;
        ballRoute?.Show(from, to, kind, new FixVector3(signal.B, signal.C, 0).ToSceneVector());
    }

    /// <summary>Shows the marks of a skill of the user's player when it begins, and removes them when it ends.</summary>
    void ShowSkillTip(MatchSignal signal)
    {
        if (playerHubMgr == null || signal.Side != match.GetUserSide() || signal.Player != match.GetMyContrlPlayerID()) return;
        bool begins = signal.A == 1;
        if (!begins)
        {
            playerHubMgr.SkillMarks.RemoveSkillUITips(signal.Text);
            EndArea(atOnce: true);
            return;
        }
        ulong duration = (ulong)signal.B;
        playerHubMgr.SkillMarks.AddSkillUITips(signal.Text, (int)signal.C, duration);
        // Radius in metres that is lit up for skills that win the ball.
        const int reach = 3;
        if (match.GetLocalTeam().HasBallToPlay) return;
        SkillAreas!.ShowFollowArea(reach, match.GetUserPlayer(), true);
        HideAreaAfter(duration);
    }

    void HideAreaAfter(ulong ms)
    {
        areaEnd.Reset();
        areaEnd.startClock = match.GetMatchClock();
        areaEnd.endClock = areaEnd.startClock + ms;
        areaEnd.callback += _ => SkillAreas!.Hide();
    }

    void EndArea(bool atOnce = false)
    {
        if (areaEnd.endClock > 0 && (atOnce || areaEnd.IsDue(match.GetMatchClock()))) areaEnd.Finish();
    }

    void HideRoute()
    {
        // When play stops, the line disappears at once.
        if (!match.IsClockRunning()) ballRoute?.Reset();
        else ballRoute?.Hide();
    }

    internal void ShowAttackDirection()
    {
        // Hide the crests, which the arrows would cover.
        teamLogo.ShowTeamLogo(false);
        teamLogo.ShowAttackDirection(match.GetUserSide(), style.Colour);
    }
}
