namespace Simulation;

// Situations that are set up from outside: the start of a story match, a step of a lesson, a recording.
public sealed partial class MatchReferee
{
    /// <summary>Sets up the start of a story match.</summary>
    public void BeginStoryRestart(StoryMatchConfig config)
    {
        ulong time = match.SetClockByMinute(config.StartMinute);
        fouls.PendingCards.Clear();
        periodKickOffPending = true;
        restart.awardTime = time;
        restart.pauseCheckTime = 0;
        restart.startTime = time;
        restart.beginTime = time + 1500;
        restart.takerSide = config.StartSide switch
        {
            -1 => config.StartMinute is >= 45 and < 90 or >= 105 and < 120 ? 1 : 0,
            0 => match.GetLocalTeam().GetIndex(),
            _ => match.GetOpponentTeam().GetIndex(),
        };
        restart.active = true;
        restart.afterGoal = false;
        // The match starts in the middle of a period. Even in extra time, it must not end because of its score.
        restart.periodStart = false;

        int goal = match.GetTeam(restart.takerSide)!.GetAttackDirection();
        switch (config.StartRestartType)
        {
            case 1:
                Place(SetPieceType.KickOff, 0, 0);
                break;
            case 2:
                Place(SetPieceType.ThrowIn, GridX(12), -defines.pitchHalfHL);
                break;
            case 3:
                Place(SetPieceType.Corner, defines.pitchHalfWL * goal, defines.pitchHalfHL);
                restart.position = InsideLines(restart.position);
                break;
            case 4:
                Place(SetPieceType.Penalty, defines.penaltyMarkPos.x * goal, 0);
                break;
            case 5 when config.FreeKickSpot is [int column, int row]:
                Place(SetPieceType.FreeKick, GridX(column), GridY(row));
                restart.position = InsideLines(restart.position);
                break;
            case 5:
                Place(SetPieceType.FreeKick, 0, 0);
                break;
            case 6:
                Place(SetPieceType.GoalKick, -goal * (defines.pitchHalfWL * 92 / 100), 0);
                break;
        }
    }

    void Place(SetPieceType kind, long x, long y)
    {
        restart.kind = kind;
        restart.position = new FixVector3(x, y, 0);
    }

    /// <summary>Converts a column of the pitch grid to x. Cells are one metre wide, and columns count from the centre of the
    /// pitch towards the goal that the user attacks.</summary>
    long GridX(int column) =>
        Grid(column, match.Options.PitchWidth, defines.pitchHalfWL) * match.GetLocalTeam().GetAttackDirection();

    long GridY(int row) => Grid(row, match.Options.PitchHeight, defines.pitchHalfHL);

    static long Grid(int cell, long length, long half) =>
        SFixMath.Div(2L * cell * SFix.kOneRaw, length / 10000) * half / SFix.kOneRaw;

    /// <summary>Starts or repeats a step of a lesson: team 0 has the ball, and its receivers are placed where the pass has to
    /// go.</summary>
    public void SetupTutorialRestart(TutorialCheckType lesson)
    {
        long x = lesson switch { TutorialCheckType.Shoot => 350000, TutorialCheckType.Position => 0, _ => 30000 };
        FixVector3 ball = new(x, 0, 0);
        // The last attempt may have ended with the ball out of play.
        match.SetHoldFlag();
        match.EnableInput();
        ResumePlay();
        match.ResetSituation(ball);
        Arrange(SetPieceType.Tutorial, 0, lesson);
        Arrange(SetPieceType.None, -1);
        MatchTeam team = match.GetTeam(0)!;
        if (DribbleEvaluator.FindNearestTeamPlayer(team, ball, false, null) is { } holder)
        {
            restart.taker = holder;
            PlaceReceivers(team, holder, lesson, ball);
            match.Possession.GiveTo(holder);
        }
        GiveControl(0, match.DeviceController);
        Show(MatchSignalKind.SituationBegins);
    }

    /// <summary>For lessons on high passes and through balls: places the forwards 22 or 11 m ahead of the ball, where the pass
    /// has to go.</summary>
    static void PlaceReceivers(MatchTeam team, MatchPlayer holder, TutorialCheckType lesson, FixVector3 ball)
    {
        int ahead = lesson switch { TutorialCheckType.HighPass => 22, TutorialCheckType.LongPass => 11, _ => 0 };
        if (ahead == 0) return;
        int side = 1;
        foreach (MatchPlayer player in team.GetPlayers())
        {
            if (!player.IsOnPitch() || player == holder || player.GetFormationEntry().roleDefine != PlayerRoleDefine.Front)
                continue;
            player.PlaceAndFace(ball + new FixVector3(ahead * 10000L * team.GetAttackDirection(), side * 70000L, 0), ball);
            side = -side;
        }
    }

    /// <summary>Ends the lesson. If the ball went out of play during the lesson, the players are now placed for the
    /// restart.</summary>
    public void EndLesson()
    {
        LessonArrangesRestart = null;
        AllowChangeControl = true;
        ulong now = match.GetMatchTimeMs();
        if (!restart.active || now < restart.startTime) return;
        ArrangeRestart(restart.kind);
        if (!match.IsPlayStopped()) return;
        // The whistle has gone already, so the taker's time starts now.
        restart.beginTime = now;
        BeginRestart();
    }

    /// <summary>Continues a recording or a lesson from here, with the ball at the feet of `holder`. `positions`: where to place
    /// the players of both line-ups, one after the other; players without an entry stay where they are. `controlSide`: the team
    /// that `controller` takes over, by default the team of the user's device; -1: no change.</summary>
    public void SetupRecordedSituation(FixVector3 ballPosition, MatchPlayer? holder, ulong time, int controlSide,
        ReadOnlySpan<FixVector3> positions = default, InputController? controller = null)
    {
        offside.Forget();
        int side = match.ResetMatchState(ballPosition, time, holder) ? 1 : 0;
        // At a restart, the second call below also turns the players to the ball.
        PlacePlayers(positions);
        if (match.IsPlayStopped())
        {
            BeginRecordedRestart(match.GetSetPieceType(), side, holder, ballPosition);
            PlacePlayers(positions, ballPosition);
            match.GetTeam(side)!.GetPositioning().ReplaceTaker(restart.taker!, ballPosition);
        }
        else
        {
            if (holder != null)
                match.GetTeam(side)!.GetPositioning().SetSetPieceTakerById(holder.GetPlayerData().DatabaseID);
            Arrange(SetPieceType.Recording, side);
            Arrange(SetPieceType.None, -1);
            if (holder != null) match.Possession.GiveTo(holder);
        }
        if (controlSide >= 0) GiveControl(controlSide, controller ?? match.DeviceController);
        Show(MatchSignalKind.SituationBegins);
    }

    void PlacePlayers(ReadOnlySpan<FixVector3> positions, FixVector3? ball = null)
    {
        int index = 0;
        for (int team = 0; team < 2; team++)
            foreach (MatchPlayer player in match.GetTeam(team)!.GetPlayers())
                if (index == positions.Length) return;
                else if (ball is { } lookAt) player.PlaceAndFace(positions[index++], lookAt);
                else player.SetBodyPosition(positions[index++]);
    }

    /// <summary>Starts a restart right after its whistle. The player with the ball takes it, except at a kick-off, where he may
    /// be the receiver.</summary>
    void BeginRecordedRestart(SetPieceType kind, int side, MatchPlayer? holder, FixVector3 ball)
    {
        ulong now = match.GetMatchTimeMs();
        SetTimes(kind, now, 0, 0);
        restart.pauseCheckTime = 0;
        restart.takeDeadline = now + takeTimeout;
        restart.position = ball;
        restart.takerSide = side;
        restart.active = true;
        restart.periodStart = restart.afterGoal = periodKickOffPending = false;
        Arrange(kind, side);
        restart.taker = match.GetTeam(side)!.GetPositioning().GetSetPieceTaker();
        if (kind != SetPieceType.KickOff && holder != null) restart.taker = holder;
        EnsureTaker();
        QueueSetPieceCamera(kind);
    }

    /// <summary>Gives the user control of the player with the ball, otherwise of the nearest one. Never of the goalkeeper, who
    /// would be drawn out of his goal.</summary>
    void GiveControl(int side, InputController controller)
    {
        match.GetTeam(0)!.ResetControlSlots(true);
        match.GetTeam(1)!.ResetControlSlots(true);
        match.SetLocalSide(side);
        MatchTeam team = match.GetTeam(side)!;
        MatchPlayer? player = match.GetPossessionPlayer();
        if (player?.GetTeam() != team)
        {
            FixVector3 ball = match.GetBall().PredictL(0).FlattenZ();
            player = DribbleEvaluator.FindNearestTeamPlayer(team, ball, false, team.FindGoalkeeper());
        }
        if (player != null) team.SetControlledPlayer(player);
        match.BindInputController(side, controller);
    }
}
