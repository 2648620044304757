using Simulation;

namespace Game;

/// <summary>Graphics on the grass: crests, lines of tactic routines, the route of a pass, and the ring around the controlled
/// player.</summary>
public sealed class GrassMarks : MatchPart
{
    /// <summary>Seconds after which the crests disappear at the latest.</summary>
    const float logoTime = 8;

    internal PitchBoard teamLogo = null!;
    internal readonly TacticLineView[] tacticLines = new TacticLineView[2];
    internal BallRoute? ballRoute;
    internal PlayerHubMgr? playerHubMgr;
    Vector3 ballBefore;
    int chargeBefore;
    double perfectUntil;

    internal override void Listen()
    {
        On(MatchSignalKind.PassRoute, ShowRoute);
        On(MatchSignalKind.PassRouteHidden, _ => HideRoute());
        On(MatchSignalKind.SkillTip, ShowSkillTip);
        On(MatchSignalKind.ShotSound, PraiseShot);
        On(MatchSignalKind.ReplayBegins, _ => HideAll());
    }

    internal override void Begin() => InitGrass();

    internal override void Put(bool live)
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
        if (playerHubMgr != null) WatchFirstTimeShot(playerHubMgr);
        playerHubMgr?.PutUI();
        EndTimed();
        WatchCharge();
        ballRoute?.Put2D();
        foreach (TacticLineView lines in tacticLines) lines.UpdateLines();
    }

    internal override void End()
    {
        base.End();
        HideAll();
    }

    /// <summary>When a ball comes to the controlled player in front of the goal, shows the right moment for a first-time
    /// shot.</summary>
    void WatchFirstTimeShot(PlayerHubMgr hub)
    {
        const float nearest = 4, furthest = 22, beforeGoal = 22, aside = 20, soonest = 0.25f, latest = 1.1f;
        const int good = 250, widest = 220, narrowest = 78;
        const float overHead = 1.8f;
        Vector3 ball = launch.Scene!.Ball.WorldPosition, speed = (ball - ballBefore) / App.Delta;
        ballBefore = ball;
        MatchPlayer player = PlayerHubMgr.GetUserPlayer(match);
        if (hub.ShowsInputTime || !match.IsHoldFlagSet() || match.GetPossessionPlayer() == player
            || !match.GetLocalTeam().IsAttacking())
            return;
        Vector3 feet = launch.Scene.GetGroundPosition(player), toPlayer = (feet - ball) with { Y = 0 };
        float distance = toPlayer.Length(), pace = (speed with { Y = 0 }).Length();
        float ahead = (float)match.Defines.pitchHalfW - feet.X * match.GetLocalTeam().GetAttackDirection();
        if (distance < nearest || distance > furthest || ahead > beforeGoal || Math.Abs(feet.Z) > aside || pace < 6) return;
        float seconds = distance / pace;
        // The ball must come to him, not past him.
        if (seconds < soonest || seconds > latest || Vector3.Dot(speed, toPlayer) < 0.96f * pace * distance) return;
        int time = (int)(seconds * 1000);
        hub.ShowInputTime(time, widest, narrowest, [0, good], ball.Y > overHead, Color.One with { W = 0.6f }, style.Colour,
            match.GetMatchClock() + (ulong)time);
    }

    /// <summary>Remembers kicks that were released just before the power bar turned red. If it was a shot, the user is
    /// praised.</summary>
    void WatchCharge()
    {
        const int weakest = 560, strongest = 680;
        int charge = playerHubMgr?.ChargeValue ?? 0;
        if (charge == 0 && chargeBefore is >= weakest and <= strongest) perfectUntil = App.Now + 0.6;
        chargeBefore = charge;
    }

    void PraiseShot(MatchSignal signal)
    {
        if (signal.Side != match.GetUserSide() || App.Now > perfectUntil) return;
        perfectUntil = 0;
        if (match.GetTeam(signal.Side)?.GetPlayers().Find(player => player.GetPlayerIndex() == signal.Player) is { } shooter)
            hud.Heads.GetHeadBar(shooter)?.AddPerfectText(LTLocalization.GetText("Perfect"));
    }

    void HideAll()
    {
        playerHubMgr?.HideUI();
        EndTimed(all: true);
        ballRoute?.Hide2D();
        foreach (TacticLineView lines in tacticLines) lines.Clear();
    }

    /// <summary>Graphics on the grass are drawn in the order in which they are created. Those above the grass come
    /// last.</summary>
    internal void InitGrass()
    {
        MatchScene scene = launch.Scene!;
        int side = Math.Max(0, match.GetUserSide());
        teamLogo = PitchBoard.Make(match, looks);
        SkillAreaTips.Make(style);
        tacticLines[1 - side] = TacticLineView.Make(match, scene, 1 - side, new(looks[1 - side].Color));
        tacticLines[side] = TacticLineView.Make(match, scene, side, style);
        if (match.GetUserSide() < 0) return;
        ballRoute = BallRoute.Make(scene, style);
        playerHubMgr = PlayerHubMgr.Make(match, scene, style);
        ballRoute.MakeFlight();
    }

    void HideTeamLogo() => teamLogo.ShowTeamLogo(false);

    internal void ShowTeamLogo(bool show)
    {
        teamLogo.ShowTeamLogo(show);
        if (show) After(logoTime, HideTeamLogo);
        else Cancel(HideTeamLogo);
    }

    internal void ShowRoute(MatchSignal signal)
    {
        if (signal.Side != match.GetUserSide()) return;
        var kind = (PlayerActionType)signal.A;
        MatchPlayer? from = match.FindPlayerById(signal.Player), to = match.FindPlayerById(signal.OtherPlayer);
        if (from == null || !GameSettings.Instance.CursorMode) return;
        ballRoute?.Show(from, to, kind, new FixVector3(signal.B, signal.C, 0).ToSceneVector());
    }

    internal void ShowSkillTip(MatchSignal signal)
    {
        if (playerHubMgr == null || signal.Side != match.GetUserSide()
            || hud.GetMyContrlPlayerID() != signal.Player) return;
        // For skills that win the ball, shows how far he reaches.
        const int reach = 3;
        bool winsBall = signal.A == 1 && !match.GetLocalTeam().HasBallToPlay;
        if (winsBall)
        {
            SkillAreaTips.Instance?.ShowFollowArea(reach, PlayerHubMgr.GetUserPlayer(match), true);
            HideAreaAfter((ulong)signal.B, signal.Record as SkillDefine);
        }
        else if (signal.A != 1) EndTimed(all: true);
        if (signal.A == 1) playerHubMgr.AddSkillUITips(signal.Text, (int)signal.C, (ulong)signal.B);
        else playerHubMgr.RemoveSkillUITips(signal.Text);
    }

    readonly PooledList<PooledTimedEntry> entries = new();
    readonly List<PooledTimedEntry> timed = [];

    /// <summary>Hides the area after `ms` of match time, which does not run while play is stopped. If the same event of a skill
    /// shows it again, it stays longer; any other event replaces it.</summary>
    void HideAreaAfter(ulong ms, SkillDefine? skill)
    {
        PooledTimedEntry? entry = timed.Find(candidate => candidate.skill == skill);
        if (entry == null)
        {
            foreach (PooledTimedEntry other in timed) other.Reset();
            timed.Clear();
            timed.Add(entry = entries.Acquire());
            entry.skill = skill;
            entry.callback += _ => SkillAreaTips.Instance?.Hide();
        }
        entry.startClock = match.GetMatchClock();
        entry.otherClock = entry.startClock + ms;
    }

    void EndTimed(bool all = false)
    {
        ulong now = match.GetMatchClock();
        for (int i = timed.Count - 1; i >= 0; i--)
        {
            if (!all && !timed[i].IsDue(now)) continue;
            timed[i].Finish();
            timed.RemoveAt(i);
        }
    }

    internal void HideRoute()
    {
        // When play stops, the line disappears at once.
        if (!match.IsClockRunning()) ballRoute?.Reset();
        else ballRoute?.Hide();
    }

    internal void ShowAttackDirection()
    {
        // There is no room for both on the grass.
        teamLogo.ShowTeamLogo(false);
        teamLogo.ShowAttackDirection(match.GetUserSide(), style.Colour);
    }
}
