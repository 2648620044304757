namespace Simulation;

/// <summary>Celebrations and other reactions. The values are those of the clip property `specialvar1`. `Wings`: running with arms
/// spread.</summary>
public enum Reaction
{
    Wings = 10, KneeSlide = 11, RaisedFist = 12, HandsOnHead = 13, Hug = 14, HugKneeling = 15, OwnCelebration = 16,
}

/// <summary>How a player shows joy or disappointment: after goals, during a shoot-out and at full time.</summary>
readonly struct Celebration(MatchPlayer me, PlayerCommandList commands)
{
    readonly MatchSimulation match = me.GetMatch();
    readonly MatchTeam team = me.GetTeam();

    FixVector3 BallOnGround => match.GetBall().CurrentPos().FlattenZ();

    /// <summary>Moves a player after full time. The winners run to the scorer of their last goal, the losers put their hands on
    /// their heads, and after a draw everybody walks to the middle to shake hands.</summary>
    public void MoveAfterEnd()
    {
        int lead = match.GetStatistics().GetLead(team.GetIndex());
        var lastScorer = match.Scorer is { } scorer && scorer.GetTeamIndex() == team.GetIndex() ? scorer
            : team.GetBallHolder() ?? me;
        var heading = me.GetFacing();
        if (lead < 0) ShowDisappointment();
        else if (lead == 0)
            commands.AddMovement((-me.GetPosition()).NormalizedOr(heading), GameDefines.kDribbleVelocity, FixVector3.Zero);
        else if (lastScorer == me) React(heading, Reaction.RaisedFist, true);
        else JoinScorer(lastScorer, Reaction.Hug);
    }

    /// <summary>Makes a player watch a shoot-out. The team that benefits from the last penalty cheers, and a player who has
    /// missed puts his hands on his head.</summary>
    public void WatchShootOut()
    {
        bool isTaken = !match.IsHoldFlagSet() && match.GetHistoryBaseTime() != 0;
        bool isOurs = match.GetStatistics().ShootOut.Side == team.GetIndex();
        if (isTaken && match.IsBallInGoal() == isOurs)
            commands.AddReaction(Reaction.RaisedFist, me.GetFacing(), GameDefines.kIdleVelocity);
        else if (isTaken && match.GetReferee().GetRestartState().taker == me)
            commands.AddReaction(Reaction.HandsOnHead, me.GetFacing(), GameDefines.kIdleVelocity);
        commands.AddMovement(me.GetFacing(), GameDefines.kIdleVelocity, BallOnGround);
    }

    /// <summary>Whether the player stands inside the goal, behind the line.</summary>
    public bool IsInGoal => me.GetPosition() is var position && Math.Abs(position.y) < match.Defines.goalHalfWidthL
        && Math.Abs(position.x) > match.Defines.pitchHalfWL
        && Math.Abs(position.x) < match.Defines.pitchHalfWL + match.Defines.goalDepthL;

    /// <summary>Makes a player who has followed the ball into the goal leave it before he celebrates. Otherwise he would run
    /// through the net.</summary>
    public void LeaveGoal()
    {
        FixVector3 mouth = new(-SFixMath.SignLong(me.GetPosition().x) * 10000, 0, 0);
        commands.AddMovement(mouth, GameDefines.kWalkVelocity, me.GetPosition() + mouth * 10);
    }

    /// <summary>Makes a player put his hands on his head. One outfield player in three, and any near the celebrating scorer,
    /// walks to the centre spot instead; a goalkeeper near the scorer walks back to his goal.</summary>
    public void ShowDisappointment()
    {
        const long celebrationRadius = 90000, atGoal = 40000;
        FixVector3 heading = me.GetFacing(), position = me.GetPosition();
        var toTarget = (me.IsGoalkeeper() ? team.OwnGoal : default) - position;
        bool isAmongThem = match.Scorer is { } scorer && FixVector3.Distance(scorer.GetPosition(), position) < celebrationRadius;
        bool leaves = me.IsGoalkeeper() ? isAmongThem && toTarget.Magnitude() > atGoal
            : isAmongThem || me.GetPlayerIndex() % 3 == 0;
        if (leaves)
        {
            commands.AddMovement(toTarget.NormalizedOr(heading), GameDefines.kDribbleVelocity, FixVector3.Zero);
            return;
        }
        commands.AddReaction(Reaction.HandsOnHead, heading, GameDefines.kIdleVelocity);
        commands.AddMovement(heading, GameDefines.kIdleVelocity, BallOnGround);
    }

    /// <summary>Makes a player celebrate his team's goal. The scorer runs to the touchline with his arms spread, and ends on his
    /// knees, with his own celebration or with a raised fist. His teammates catch up with him and hug him.</summary>
    public void CelebrateGoal(MatchPlayer scorer)
    {
        const ulong runTime = 1200;
        const long fromGoalLine = 170000;
        bool onKnees = (scorer.GetPlayerIndex() + match.GetStatistics().GetGoalCount(team.GetIndex())) % 2 == 0;
        if (scorer != me)
        {
            JoinScorer(scorer, onKnees ? Reaction.HugKneeling : Reaction.Hug);
            return;
        }
        var position = me.GetPosition();
        var target = new FixVector3(team.GetAttackDirection() * (match.Defines.pitchHalfWL - fromGoalLine),
            (position.y >= 0 ? 1 : -1) * match.Defines.pitchHalfHL, 0);
        if (match.CelebrationTime <= runTime)
        {
            React(target - position, Reaction.Wings, false);
            return;
        }
        bool slides = onKnees && me.GetMoveState() != Gait.Idle;
        if (!slides)
            commands.AddReaction(Reaction.OwnCelebration, (target - position).NormalizedOr(me.GetFacing()),
                GameDefines.kIdleVelocity);
        React(target - position, slides ? Reaction.KneeSlide : Reaction.RaisedFist, true);
    }

    /// <summary>Makes a player run to the scorer and hug him. Players who are too far away, and the goalkeeper, raise their fists
    /// where they stand.</summary>
    void JoinScorer(MatchPlayer scorer, Reaction embrace)
    {
        const long far = 400000, near = 60000, speedPerMs = 70, maxLeadMs = 900;
        var toScorer = scorer.GetPosition() - me.GetPosition();
        long distance = toScorer.Magnitude();
        // Leads to where the scorer will be when this player arrives.
        var toMeeting = toScorer + scorer.GetVelocity() * Math.Min(distance / speedPerMs, maxLeadMs) / 1000;
        if (distance > far || me.IsGoalkeeper()) React(toScorer, Reaction.RaisedFist, true);
        else if (distance <= near) Hug(scorer, embrace, toScorer, toMeeting);
        // One in three players runs with his arms spread.
        else if (me.GetPlayerIndex() % 3 == 0) React(toMeeting, Reaction.Wings, false);
        else commands.AddMovement(toMeeting.NormalizedOr(me.GetFacing()), GameDefines.kSprintVelocity, scorer.GetPosition());
    }

    void Hug(MatchPlayer scorer, Reaction embrace, FixVector3 toScorer, FixVector3 toMeeting)
    {
        const long slow = 12000, elbowRoom = 10000, arrived = 3500;
        // Distances to the scorer at which a hug can begin. Running players begin further away: they move on during the clip.
        const long minRunningHug = 19000, maxRunningHug = 24000, maxStandingHug = 11500;
        bool runs = me.GetVelocity().Magnitude() > slow;
        var heading = me.GetFacing();
        long distance = toScorer.Magnitude();
        bool isInReach = runs ? distance is > minRunningHug and < maxRunningHug : distance < maxStandingHug;
        bool isInTheWay = IsInFrontOf(scorer) || IsBehindTeammate(toScorer, scorer, runs ? minRunningHug : elbowRoom);
        if (isInTheWay && GetVectorToRing(scorer) is var toRing && toRing.Magnitude() > arrived)
            commands.AddMovement(toRing.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());
        // If he faced another way, or the scorer were still sliding, he would hug thin air.
        else if (isInReach && scorer.GetVelocity().Magnitude() < slow
            && SFix.Abs(toScorer.NormalizedOr(heading).AngleTo(heading)) < SFix.kOne) React(toScorer, embrace, true);
        else if (distance < (runs ? minRunningHug : maxStandingHug))
            commands.AddMovement(toScorer.NormalizedOr(heading), GameDefines.kIdleVelocity, scorer.GetPosition());
        else commands.AddMovement(toMeeting.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());
    }

    /// <summary>Whether the player stands in front of the scorer and hides him from view.</summary>
    bool IsInFrontOf(MatchPlayer scorer) =>
        SFix.Abs((me.GetPosition() - scorer.GetPosition()).AngleTo(scorer.GetFacing())) < SFix.kOne;

    /// <summary>Returns the vector to the player's position in the ring around the scorer. On either side, the nearest player
    /// stands beside the scorer, and the others behind that player.</summary>
    FixVector3 GetVectorToRing(MatchPlayer scorer)
    {
        const long radius = 10500;
        SFix firstAngle = new SFix(12, 10), angleStep = new SFix(8, 10);
        FixVector3 facing = scorer.GetFacing(), offset = me.GetPosition() - scorer.GetPosition();
        bool left = offset.LiesLeftOf(facing);
        SFix angle = firstAngle;
        foreach (var teammate in team.GetPlayers())
        {
            var otherOffset = teammate.GetPosition() - scorer.GetPosition();
            if (teammate != me && teammate != scorer && teammate.IsOnPitch() && otherOffset.LiesLeftOf(facing) == left
                && otherOffset.Magnitude() < offset.Magnitude()) angle += angleStep;
        }
        return facing.RotateXY(left ? angle : -angle).NormalizedTo(radius) - offset;
    }

    /// <summary>Whether a teammate stands between the player and the scorer, closer than `distance`.</summary>
    bool IsBehindTeammate(FixVector3 toScorer, MatchPlayer scorer, long distance)
    {
        SFix maxAngle = new SFix(7, 10);
        var direction = toScorer.NormalizedOr(me.GetFacing());
        foreach (var teammate in team.GetPlayers())
        {
            var toTeammate = teammate.GetPosition() - me.GetPosition();
            if (teammate != me && teammate != scorer && teammate.IsOnPitch() && toTeammate.Magnitude() < distance
                && SFix.Abs(toTeammate.NormalizedOr(direction).AngleTo(direction)) < maxAngle) return true;
        }
        return false;
    }

    void React(FixVector3 toTarget, Reaction reaction, bool stops)
    {
        FixVector3 heading = me.GetFacing(), direction = toTarget.NormalizedOr(heading);
        SFix speed = stops ? GameDefines.kIdleVelocity : GameDefines.kSprintVelocity;
        // Nobody turns round with his arms spread.
        if (stops || SFix.Abs(direction.AngleTo(heading)) < SFix.kOne) commands.AddReaction(reaction, direction, speed);
        commands.AddMovement(direction, speed, me.GetPosition() + direction * 10);
    }
}
