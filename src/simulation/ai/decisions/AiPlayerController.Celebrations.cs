namespace Simulation;

/// <summary>Celebrations and other reactions, by the `specialvar1` of their clips. `Wings`: running with arms
/// spread.</summary>
public enum Reaction
{
    Wings = 10, KneeSlide = 11, RaisedFist = 12, HandsOnHead = 13, Hug = 14, HugKneeling = 15, OwnCelebration = 16,
}

// Celebrations and disappointment after goals, during a shoot-out and at full time.
public sealed partial class AiPlayerController
{
    void MoveAfterGoal(PlayerCommandList commands)
    {
        if (!IsKeeper && IsInGoal) ComeOutOfGoal(commands);
        else if (match.GetEventSide() != ownTeam.GetIndex()) ShowDisappointment(commands);
        else if (ownTeam.GetBallHolder() is { } scorer) CelebrateGoal(commands, scorer);
        else AddMovement(commands, Me.GetFacing(), GameDefines.kIdleVelocity, BallOnGround);
    }

    /// <summary>Whether he stands inside the goal, behind the line.</summary>
    bool IsInGoal => Me.GetPosition() is var position && Math.Abs(position.y) < match.Defines.goalHalfWidthL
        && Math.Abs(position.x) > match.Defines.pitchHalfWL
        && Math.Abs(position.x) < match.Defines.pitchHalfWL + match.Defines.goalDepthL;

    /// <summary>A player who has followed the ball into the goal leaves it before he celebrates, or he would run through the
    /// net.</summary>
    void ComeOutOfGoal(PlayerCommandList commands)
    {
        FixVector3 mouth = new(-SFixMath.SignLong(Me.GetPosition().x) * 10000, 0, 0);
        AddMovement(commands, mouth, GameDefines.kWalkVelocity, Me.GetPosition() + mouth * 10);
    }

    /// <summary>At full time the winners run to the scorer of their last goal, the losers put their hands on their heads, and
    /// after a draw everybody walks to the middle to shake hands.</summary>
    void MoveAfterEnd(PlayerCommandList commands)
    {
        int lead = match.GetStatistics().GetLead(ownTeam.GetIndex());
        MatchPlayer lastScorer = match.Scorer is { } scorer && scorer.GetTeamIndex() == ownTeam.GetIndex() ? scorer
            : ownTeam.GetBallHolder() ?? Me;
        FixVector3 heading = Me.GetFacing();
        if (lead < 0) ShowDisappointment(commands);
        else if (lead == 0)
            AddMovement(commands, (-Me.GetPosition()).NormalizedOr(heading), GameDefines.kDribbleVelocity, FixVector3.Zero);
        else if (lastScorer == owner) Run(commands, heading, Reaction.RaisedFist, true);
        else JoinCelebration(commands, lastScorer, Reaction.Hug);
    }

    /// <summary>In a shoot-out, the team that benefits from the last penalty cheers, and a player who has missed puts his hands
    /// on his head.</summary>
    void WatchShootOut(PlayerCommandList commands)
    {
        bool isTaken = !match.IsHoldFlagSet() && match.GetHistoryBaseTime() != 0;
        bool isOurs = match.GetStatistics().ShootOut.Side == ownTeam.GetIndex();
        if (isTaken && match.IsBallInGoal() == isOurs)
            PlaySpecialClip(commands, Reaction.RaisedFist, Me.GetFacing(), GameDefines.kIdleVelocity);
        else if (isTaken && match.GetReferee().GetRestartState().taker == owner)
            PlaySpecialClip(commands, Reaction.HandsOnHead, Me.GetFacing(), GameDefines.kIdleVelocity);
        WaitForRestart(commands);
    }

    /// <summary>Most players put their hands on their heads, and one in three turns away and walks to the middle. So does anybody
    /// who stands where the opponents celebrate; a goalkeeper walks back to his goal instead.</summary>
    void ShowDisappointment(PlayerCommandList commands)
    {
        const long celebrationRadius = 90000, atGoal = 40000;
        FixVector3 heading = Me.GetFacing(), position = Me.GetPosition();
        FixVector3 toTarget = (Me.IsGoalkeeper() ? ownTeam.OwnGoal : default) - position;
        bool isAmongThem = match.Scorer is { } scorer && FixVector3.Distance(scorer.GetPosition(), position) < celebrationRadius;
        bool leaves = Me.IsGoalkeeper() ? isAmongThem && toTarget.Magnitude() > atGoal
            : isAmongThem || Me.GetPlayerIndex() % 3 == 0;
        if (!leaves) PlaySpecialClip(commands, Reaction.HandsOnHead, heading, GameDefines.kIdleVelocity);
        AddMovement(commands, leaves ? toTarget.NormalizedOr(heading) : heading,
            leaves ? GameDefines.kDribbleVelocity : GameDefines.kIdleVelocity, leaves ? FixVector3.Zero : BallOnGround);
    }

    /// <summary>The scorer runs to the touchline with his arms spread, and ends on his knees, with his own celebration or with a
    /// raised fist. His teammates catch up with him and hug him.</summary>
    void CelebrateGoal(PlayerCommandList commands, MatchPlayer scorer)
    {
        const ulong runTime = 1200;
        const long fromGoalLine = 170000;
        FixVector3 position = scorer.GetPosition();
        bool stops = match.CelebrationTime > runTime;
        bool onKnees = (scorer.GetPlayerIndex() + match.GetStatistics().GetGoalCount(ownTeam.GetIndex())) % 2 == 0;
        if (scorer != owner)
        {
            JoinCelebration(commands, scorer, onKnees ? Reaction.HugKneeling : Reaction.Hug);
            return;
        }
        var target = new FixVector3(ownTeam.GetAttackDirection() * (match.Defines.pitchHalfWL - fromGoalLine),
            (position.y >= 0 ? 1 : -1) * match.Defines.pitchHalfHL, 0);
        Reaction end = onKnees && Me.GetMoveState() != Gait.Idle ? Reaction.KneeSlide : Reaction.RaisedFist;
        if (stops && end == Reaction.RaisedFist)
            PlaySpecialClip(commands, Reaction.OwnCelebration, (target - position).NormalizedOr(Me.GetFacing()),
                GameDefines.kIdleVelocity);
        Run(commands, target - position, stops ? end : Reaction.Wings, stops);
    }

    void JoinCelebration(PlayerCommandList commands, MatchPlayer scorer, Reaction embrace)
    {
        const long far = 400000, near = 60000, speedPerMs = 70, maxLeadMs = 900, slow = 12000;
        // The clip of a hug, or coming to a stop, carries running players further.
        const long maxRunningHug = 24000, minRunningHug = 19000, maxStandingHug = 11500, elbowRoom = 10000, arrived = 3500;
        FixVector3 toScorer = scorer.GetPosition() - Me.GetPosition(), heading = Me.GetFacing();
        long distance = toScorer.Magnitude();
        bool runs = Me.GetVelocity().Magnitude() > slow;
        // To where the scorer will be by then.
        FixVector3 toMeeting = toScorer + scorer.GetVelocity() * Math.Min(distance / speedPerMs, maxLeadMs) / 1000;
        // Players who are too far away for a hug raise their fists where they are. So does the goalkeeper, who has to stay back.
        if (distance > far || Me.IsGoalkeeper()) Run(commands, toScorer, Reaction.RaisedFist, true);
        // One in three runs with his arms spread.
        else if (distance > near && Me.GetPlayerIndex() % 3 == 0) Run(commands, toMeeting, Reaction.Wings, false);
        else if (distance > near)
            AddMovement(commands, toMeeting.NormalizedOr(heading), GameDefines.kSprintVelocity, scorer.GetPosition());
        else if ((IsInFrontOf(scorer) || IsBehindTeammate(toScorer, scorer, runs ? minRunningHug : elbowRoom))
            && GetVectorToRing(scorer) is var toRing && toRing.Magnitude() > arrived)
            AddMovement(commands, toRing.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());
        // If he faced another way, or the scorer were still sliding, he would hug thin air.
        else if (scorer.GetVelocity().Magnitude() < slow
            && (runs ? distance > minRunningHug && distance < maxRunningHug : distance < maxStandingHug)
            && SFix.Abs(toScorer.NormalizedOr(heading).AngleTo(heading)) < SFix.kOne) Run(commands, toScorer, embrace, true);
        else if (distance < (runs ? minRunningHug : maxStandingHug)) Wait();
        else AddMovement(commands, toMeeting.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());

        void Wait() =>
            AddMovement(commands, toScorer.NormalizedOr(heading), GameDefines.kIdleVelocity, scorer.GetPosition());
    }

    /// <summary>Whether he stands in front of the scorer and hides him from view.</summary>
    bool IsInFrontOf(MatchPlayer scorer) =>
        SFix.Abs((Me.GetPosition() - scorer.GetPosition()).AngleTo(scorer.GetFacing())) < SFix.kOne;

    /// <summary>The vector to his position in the ring around the scorer. On either side the nearest player stands beside the
    /// scorer, and the others behind that player.</summary>
    FixVector3 GetVectorToRing(MatchPlayer scorer)
    {
        const long radius = 10500;
        SFix firstAngle = new SFix(12, 10), angleStep = new SFix(8, 10);
        FixVector3 facing = scorer.GetFacing(), offset = Me.GetPosition() - scorer.GetPosition();
        bool left = offset.LiesLeftOf(facing);
        SFix angle = firstAngle;
        foreach (MatchPlayer teammate in ownTeam.GetPlayers())
        {
            FixVector3 otherOffset = teammate.GetPosition() - scorer.GetPosition();
            if (teammate != owner && teammate != scorer && teammate.IsOnPitch() && otherOffset.LiesLeftOf(facing) == left
                && otherOffset.Magnitude() < offset.Magnitude()) angle += angleStep;
        }
        return facing.RotateXY(left ? angle : -angle).NormalizedTo(radius) - offset;
    }

    /// <summary>Whether a teammate is closer than `distance` on his way to the scorer.</summary>
    bool IsBehindTeammate(FixVector3 toScorer, MatchPlayer scorer, long distance)
    {
        SFix maxAngle = new SFix(7, 10);
        FixVector3 direction = toScorer.NormalizedOr(Me.GetFacing());
        foreach (MatchPlayer teammate in ownTeam.GetPlayers())
        {
            FixVector3 toTeammate = teammate.GetPosition() - Me.GetPosition();
            if (teammate != owner && teammate != scorer && teammate.IsOnPitch() && toTeammate.Magnitude() < distance
                && SFix.Abs(toTeammate.NormalizedOr(direction).AngleTo(direction)) < maxAngle) return true;
        }
        return false;
    }

    void Run(PlayerCommandList commands, FixVector3 toTarget, Reaction reaction, bool stops)
    {
        FixVector3 heading = Me.GetFacing(), direction = toTarget.NormalizedOr(heading);
        SFix speed = stops ? GameDefines.kIdleVelocity : GameDefines.kSprintVelocity;
        // Nobody turns round with his arms spread.
        if (stops || SFix.Abs(direction.AngleTo(heading)) < SFix.kOne) PlaySpecialClip(commands, reaction, direction, speed);
        AddMovement(commands, direction, speed, Me.GetPosition() + direction * 10);
    }

    static void PlaySpecialClip(PlayerCommandList commands, Reaction reaction, FixVector3 direction, SFix speed) =>
        PlaySpecialClip(commands, (int)reaction, direction, speed);

    /// <summary>Adds a clip that is only played if it fits his speed. Otherwise the next command counts.</summary>
    static void PlaySpecialClip(PlayerCommandList commands, int clip, FixVector3 direction, SFix speed)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Special;
        command.hasSpecialVar1 = true;
        command.specialVar1 = clip;
        command.hasDesiredDirection = true;
        command.desiredDirection = direction;
        command.desiredVelocity = speed;
        command.isFree = false;
    }
}
