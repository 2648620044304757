namespace Simulation;

// The ball out of play, and the restarts that follow.
public sealed partial class MatchReferee
{
    /// <summary>Minimum distance of a throw-in from the corner flag, 10000 = 1 m.</summary>
    const long kThrowInFromCorner = 6000;

    /// <summary>Camera view that the user has chosen.</summary>
    const int kUsersView = -1;

    static int Other(int side) => Math.Abs(side - 1);

    void CheckGoalLine()
    {
        bool goal = match.GetRestartFlag();
        if (!goal && !defines.IsOverGoalLine(lastBallPosition)) return;
        if (MustWaitForInput()) return;
        foul.advantage = false;
        if (goal) fouls.FileFoul();
        else if (TryAwardFoulRestart()) return;

        restart.afterGoal = false;
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        ulong now = match.GetMatchTimeMs();
        MatchTeam team = match.GetPossessionTeam();
        int defended = team.GetDefendedSide();

        if (goal)
        {
            SetTimes(SetPieceType.KickOff, now, kGoalToStart, kKickOffToBegin);
            restart.position = match.Options.CentrePoint;
            restart.takerSide = Other(match.GetEventSide());
            restart.afterGoal = true;
            Show(MatchSignalKind.CrowdPhase, (long)(match.GetEventSide() == 1 ? AudioPhase.AwayGoal : AudioPhase.HomeGoal));
        }
        else
        {
            restart.takerSide = Other(team.GetIndex());
            if (lastBallPosition.x * defended > 0)
            {
                SetTimes(SetPieceType.Corner, now, kToStart, kToBegin);
                // Not in the corner itself, where the flag stands.
                restart.position = InsideLines(new(defended * defines.pitchHalfWL, NearTouchLine(), 0));
                match.GetStatistics().AddCorners(restart.takerSide);
            }
            else
            {
                SetTimes(SetPieceType.GoalKick, now, kToStart, kToBegin);
                restart.position = new FixVector3(-defended * (defines.pitchHalfWL * 92 / 100), 0, 0);
                PlayMissedShotSound(team);
            }
        }
        match.PendingSave.UpdatePairEvent(null, restart.kind);
        restart.active = true;
    }

    long NearTouchLine() => lastBallPosition.y < 1 ? -defines.pitchHalfHL : defines.pitchHalfHL;

    /// <summary>Plays the sound of disappointed supporters if their team has missed with a shot.</summary>
    void PlayMissedShotSound(MatchTeam team)
    {
        if (match.GetBall().GetBallTouchType() == PlayerActionType.Shot)
            match.Signals.Send(new MatchSignal(MatchSignalKind.AttackFailedSound, team.GetIndex()));
    }

    void CheckTouchLine()
    {
        if (!defines.IsOverTouchLine(lastBallPosition)) return;
        if (MustWaitForInput()) return;
        foul.advantage = false;
        if (TryAwardFoulRestart()) return;

        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        long end = defines.pitchHalfWL - kThrowInFromCorner;
        restart.takerSide = Other(match.GetPossessionTeam().GetIndex());
        SetTimes(SetPieceType.ThrowIn, match.GetMatchTimeMs(), kToStart, kToBegin);
        restart.position = new FixVector3(SFixMath.ClampLong(lastBallPosition.x, -end, end), NearTouchLine(), 0);
        restart.active = true;
    }

    // Offside

    /// <summary>Records an offside when a team touches the ball. `TryStopPlay` punishes it in the next step that is not a
    /// prediction: predicted input may be wrong.</summary>
    internal void CheckOffside()
    {
        if (match.Options.HasRule(MatchRuleFlags.Offside)) offside.Check(match.GetPossessionTeam(), restart.active);
    }

    /// <summary>Whether a linesman is flagging an offside. He keeps his flag up until the free kick may be taken.</summary>
    public bool IsOffsideFlagged =>
        restart.active && offsideTime != 0 && restart.awardTime == offsideTime && match.GetMatchTimeMs() < restart.beginTime;

    void PunishOffside()
    {
        MatchPlayer offender = offside.Offender!;
        offside.Offender = null;
        foul.advantage = false;
        if (TryAwardFoulRestart()) return;

        int side = offender.GetTeamIndex();
        match.ClearHoldFlag();
        Show(MatchSignalKind.PassRouteHidden);
        offsideTime = match.GetMatchTimeMs();
        SetTimes(SetPieceType.FreeKick, offsideTime, kToStart, kToBegin);
        restart.position = InsideLines(offside.Spot);
        restart.takerSide = Other(side);
        restart.active = true;
        Announce("Game5", 2, 1, false);
        match.GetStatistics().AddOffSide(side);
        offender.GetPlayerData().AddOffSide(1);
        match.GetStatistics().AddFreekicks(Other(side));
    }

    /// <summary>Moves the spot of a restart inside the lines: a foul may have happened slightly off the pitch, where nobody could
    /// play the ball.</summary>
    FixVector3 InsideLines(FixVector3 spot)
    {
        const long margin = 5000;
        long x = defines.pitchHalfWL - margin, y = defines.pitchHalfHL - margin;
        return new(SFixMath.ClampLong(spot.x, -x, x), SFixMath.ClampLong(spot.y, -y, y), spot.z);
    }

    // Placing the players

    void ArrangeRestart(SetPieceType kind)
    {
        if (match.GetPeriodStartTime() != 0 && IsLesson) return;
        offside.Forget();
        match.ResetSituation(restart.position);
        Arrange(kind, restart.takerSide);
        restart.taker = match.GetTeam(restart.takerSide)!.GetPositioning().GetSetPieceTaker();
        EnsureTaker();
        QueueSetPieceCamera(kind);
    }

    /// <summary>Replaces a taker who has left the pitch by the nearest player. Otherwise play would never resume.</summary>
    void EnsureTaker()
    {
        if (restart.taker?.IsOnPitch() == true) return;
        // The team has no players left, so the opponents continue alone.
        if (FindNearest(match.GetTeam(restart.takerSide)!) == null) restart.takerSide = Other(restart.takerSide);
        MatchTeam side = match.GetTeam(restart.takerSide)!;
        if (FindNearest(side) is not { } nearest) return;
        restart.taker = nearest;
        side.GetPositioning().ReplaceTaker(nearest, restart.position);
    }

    void Arrange(SetPieceType kind, int side, TutorialCheckType lesson = TutorialCheckType.None)
    {
        match.GetTeam(0)!.GetPositioning().ArrangeForRestart(kind, side, lesson);
        match.GetTeam(1)!.GetPositioning().ArrangeForRestart(kind, side, lesson);
    }

    MatchPlayer? FindNearest(MatchTeam team) => DribbleEvaluator.FindNearestTeamPlayer(team, restart.position, false, null);

    void QueueSetPieceCamera(SetPieceType kind)
    {
        if (restart.takerSide != match.GetUserSide()) return;
        switch (kind)
        {
            case SetPieceType.FreeKick:
                int attack = match.GetTeam(restart.takerSide)!.GetAttackDirection();
                if (match.GetBall().CurrentPos().x * attack >= 100001)
                    Show(MatchSignalKind.CameraView, (long)ECameraMove.FreeKickview);
                break;
            case SetPieceType.Corner:
                Show(MatchSignalKind.CameraView, (long)ECameraMove.Cornerview);
                break;
            case SetPieceType.Penalty:
                Show(MatchSignalKind.CameraView, (long)ECameraMove.Penaltyview);
                break;
        }
    }

    /// <summary>Returns the button to press for a user who waits too long with a restart or with the ball in the goalkeeper's
    /// hands; `e_ButtonFunction_Size`: none.</summary>
    internal ButtonFunction GetAutoKickButton()
    {
        if (match.GetPossessionPlayer() is not { } holder || holder.GetTeamIndex() != match.GetUserSide())
            return ButtonFunction.e_ButtonFunction_Size;
        ulong now = match.GetMatchTimeMs();
        if (match.IsHoldFlagSet() && match.IsPlayStopped() && IsDue(restart.takeDeadline, now))
            return restart.kind == SetPieceType.Penalty
                ? ButtonFunction.e_ButtonFunction_Shot
                : ButtonFunction.e_ButtonFunction_ShortPass;

        if (match.GetHolder()?.IsGoalkeeper() != true) keeperHoldDeadline = 0;
        else if (keeperHoldDeadline == 0) keeperHoldDeadline = now + 3000;
        // If the user has already requested a kick, it follows as soon as the player has turned, and needs no button.
        else if (IsDue(keeperHoldDeadline, now) && !holder.GetActiveController().IsKickDue)
            return ButtonFunction.e_ButtonFunction_ShortPass;
        return ButtonFunction.e_ButtonFunction_Size;
    }

    /// <summary>Whether to press the button now: briefly, and again after a while, because the first press may have been
    /// impossible or meant for another taker.</summary>
    static bool IsDue(ulong deadline, ulong now)
    {
        const ulong pressMs = 600, repeatMs = 2600;
        return deadline != 0 && deadline <= now && (now - deadline) % repeatMs <= pressMs;
    }
}
