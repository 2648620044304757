namespace Simulation;

/// <summary>What clips call these, as `specialvar1`.</summary>
public enum Joy { Wings = 10, Knees = 11, Fist = 12, Sorrow = 13, Hug = 14, Over = 15, Own = 16 }

// After a goal: the picture that everybody remembers.
public sealed partial class AiPlayerController
{
    void MoveAfterGoal(PlayerCommandList commands)
    {
        if (!IsKeeper && IsInGoal) ComeOutOfGoal(commands);
        else if (match.GetEventSide() != ownTeam.GetIndex()) Regret(commands);
        else if (ownTeam.GetBallHolder() is { } scorer) Rejoice(commands, scorer);
        else AddMovement(commands, Me.GetFacing(), GameDefines.kIdleVelocity, BallOnGround);
    }

    /// <summary>Behind the line, with the net around him.</summary>
    bool IsInGoal => Me.GetPosition() is var place && Math.Abs(place.y) < match.Defines.goalHalfWidthL
        && Math.Abs(place.x) > match.Defines.pitchHalfWL
        && Math.Abs(place.x) < match.Defines.pitchHalfWL + match.Defines.goalDepthL;

    /// <summary>Whoever has run in after the ball does not cheer through the net.</summary>
    void ComeOutOfGoal(PlayerCommandList commands)
    {
        FixVector3 mouth = new(-SFixMath.SignLong(Me.GetPosition().x) * 10000, 0, 0);
        AddMovement(commands, mouth, GameDefines.kWalkVelocity, Me.GetPosition() + mouth * 10);
    }

    /// <summary>Who has won runs to the man of the last goal, who has lost holds his head, and after a draw all go to shake
    /// hands.</summary>
    void MoveAfterEnd(PlayerCommandList commands)
    {
        int lead = match.GetStatistics().GetLead(ownTeam.GetIndex());
        MatchPlayer hero = match.Scorer is { } scorer && scorer.GetTeamIndex() == ownTeam.GetIndex() ? scorer
            : ownTeam.GetBallHolder() ?? Me;
        FixVector3 heading = Me.GetFacing();
        if (lead < 0) Regret(commands);
        else if (lead == 0)
            AddMovement(commands, (-Me.GetPosition()).NormalizedOr(heading), GameDefines.kDribbleVelocity, FixVector3.Zero);
        else if (hero == owner) Run(commands, heading, Joy.Fist, true);
        else Join(commands, hero, Joy.Hug);
    }

    /// <summary>A shoot-out: those cheer whom the last penalty pleases, and who has missed it holds his head.</summary>
    void LookOn(PlayerCommandList commands)
    {
        bool isTaken = !match.IsHoldFlagSet() && match.GetHistoryBaseTime() != 0;
        bool isOurs = match.GetStatistics().ShootOut.Side == ownTeam.GetIndex();
        if (isTaken && match.IsBallInGoal() == isOurs) Show(commands, Joy.Fist, Me.GetFacing(), GameDefines.kIdleVelocity);
        else if (isTaken && match.GetReferee().GetRestartState().taker == owner)
            Show(commands, Joy.Sorrow, Me.GetFacing(), GameDefines.kIdleVelocity);
        WaitForRestart(commands);
    }

    /// <summary>Most hold their heads; one in three turns his back on it all and walks to the middle. So does whoever stands
    /// where the others rejoice; a keeper goes to get the ball out of his net.</summary>
    void Regret(PlayerCommandList commands)
    {
        const long amongThem = 90000, atGoal = 40000;
        FixVector3 heading = Me.GetFacing(), position = Me.GetPosition();
        FixVector3 way = (Me.IsGoalkeeper() ? ownTeam.OwnGoal : default) - position;
        bool isAmongThem = match.Scorer is { } scorer && FixVector3.Distance(scorer.GetPosition(), position) < amongThem;
        bool leaves = Me.IsGoalkeeper() ? isAmongThem && way.Magnitude() > atGoal
            : isAmongThem || Me.GetPlayerIndex() % 3 == 0;
        if (!leaves) Show(commands, Joy.Sorrow, heading, GameDefines.kIdleVelocity);
        AddMovement(commands, leaves ? way.NormalizedOr(heading) : heading,
            leaves ? GameDefines.kDribbleVelocity : GameDefines.kIdleVelocity, leaves ? FixVector3.Zero : BallOnGround);
    }

    /// <summary>The scorer turns away to the touch line with his arms wide and ends on his knees, in a way that is
    /// his own, or with a fist in the air. His team-mates cut him off and take him in their arms.</summary>
    void Rejoice(PlayerCommandList commands, MatchPlayer scorer)
    {
        const ulong run = 1200;
        const long fromLine = 170000;
        FixVector3 position = scorer.GetPosition();
        bool stops = match.CelebrationTime > run;
        bool knees = (scorer.GetPlayerIndex() + match.GetStatistics().GetGoalCount(ownTeam.GetIndex())) % 2 == 0;
        if (scorer != owner)
        {
            Join(commands, scorer, knees ? Joy.Over : Joy.Hug);
            return;
        }
        var stand = new FixVector3(ownTeam.GetAttackDirection() * (match.Defines.pitchHalfWL - fromLine),
            (position.y >= 0 ? 1 : -1) * match.Defines.pitchHalfHL, 0);
        Joy end = knees && Me.GetMoveState() != Gait.Idle ? Joy.Knees : Joy.Fist;
        if (stops && end == Joy.Fist)
            Show(commands, Joy.Own, (stand - position).NormalizedOr(Me.GetFacing()), GameDefines.kIdleVelocity);
        Run(commands, stand - position, stops ? end : Joy.Wings, stops);
    }

    void Join(PlayerCommandList commands, MatchPlayer scorer, Joy embrace)
    {
        const long far = 400000, near = 60000, pace = 70, longestLead = 900, slow = 12000;
        // Who still runs is carried on by his embrace, or until he stands.
        const long reach = 24000, carried = 19000, arm = 11500, elbow = 10000, there = 3500;
        FixVector3 way = scorer.GetPosition() - Me.GetPosition(), heading = Me.GetFacing();
        long distance = way.Magnitude();
        bool runs = Me.GetVelocity().Magnitude() > slow;
        // To where he will be by then.
        FixVector3 ahead = way + scorer.GetVelocity() * Math.Min(distance / pace, longestLead) / 1000;
        // Who is too far away for a hug throws up his fist where he is, and so does the keeper: somebody has to stay at home.
        if (distance > far || Me.IsGoalkeeper()) Run(commands, way, Joy.Fist, true);
        // Two of three just run.
        else if (distance > near && Me.GetPlayerIndex() % 3 == 0) Run(commands, ahead, Joy.Wings, false);
        else if (distance > near)
            AddMovement(commands, ahead.NormalizedOr(heading), GameDefines.kSprintVelocity, scorer.GetPosition());
        else if ((IsBefore(scorer) || IsBehindMate(way, scorer, runs ? carried : elbow)) && WayToRing(scorer) is var round
            && round.Magnitude() > there)
            AddMovement(commands, round.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());
        // Who looks elsewhere, or comes while the scorer still slides on, would embrace the air.
        else if (scorer.GetVelocity().Magnitude() < slow && (runs ? distance > carried && distance < reach : distance < arm)
            && SFix.Abs(way.NormalizedOr(heading).AngleTo(heading)) < SFix.kOne) Run(commands, way, embrace, true);
        else if (distance < (runs ? carried : arm)) Wait();
        else AddMovement(commands, ahead.NormalizedOr(heading), GameDefines.kWalkVelocity, scorer.GetPosition());

        void Wait() =>
            AddMovement(commands, way.NormalizedOr(heading), GameDefines.kIdleVelocity, scorer.GetPosition());
    }

    /// <summary>Between the scorer's face and those who want to see it.</summary>
    bool IsBefore(MatchPlayer scorer) =>
        SFix.Abs((Me.GetPosition() - scorer.GetPosition()).AngleTo(scorer.GetFacing())) < SFix.kOne;

    /// <summary>To his place in the ring that stands around the scorer: on either side the nearest beside him, the next behind
    /// that one.</summary>
    FixVector3 WayToRing(MatchPlayer scorer)
    {
        const long radius = 10500;
        SFix beside = new SFix(12, 10), next = new SFix(8, 10);
        FixVector3 look = scorer.GetFacing(), from = Me.GetPosition() - scorer.GetPosition();
        bool left = from.LiesLeftOf(look);
        SFix angle = beside;
        foreach (MatchPlayer mate in ownTeam.GetPlayers())
        {
            FixVector3 other = mate.GetPosition() - scorer.GetPosition();
            if (mate != owner && mate != scorer && mate.IsOnPitch() && other.LiesLeftOf(look) == left
                && other.Magnitude() < from.Magnitude()) angle += next;
        }
        return look.RotateXY(left ? angle : -angle).NormalizedTo(radius) - from;
    }

    /// <summary>On the way to the scorer somebody else is so near.</summary>
    bool IsBehindMate(FixVector3 way, MatchPlayer scorer, long room)
    {
        SFix width = new SFix(7, 10);
        FixVector3 ahead = way.NormalizedOr(Me.GetFacing());
        foreach (MatchPlayer mate in ownTeam.GetPlayers())
        {
            FixVector3 between = mate.GetPosition() - Me.GetPosition();
            if (mate != owner && mate != scorer && mate.IsOnPitch() && between.Magnitude() < room
                && SFix.Abs(between.NormalizedOr(ahead).AngleTo(ahead)) < width) return true;
        }
        return false;
    }

    void Run(PlayerCommandList commands, FixVector3 way, Joy joy, bool stops)
    {
        FixVector3 heading = Me.GetFacing(), direction = way.NormalizedOr(heading);
        SFix speed = stops ? GameDefines.kIdleVelocity : GameDefines.kSprintVelocity;
        // With his arms wide nobody turns round.
        if (stops || SFix.Abs(direction.AngleTo(heading)) < SFix.kOne) Show(commands, joy, direction, speed);
        AddMovement(commands, direction, speed, Me.GetPosition() + direction * 10);
    }

    static void Show(PlayerCommandList commands, Joy joy, FixVector3 direction, SFix speed) =>
        Show(commands, (int)joy, direction, speed);

    /// <summary>Only where a clip fits his pace; else he does what comes after it.</summary>
    static void Show(PlayerCommandList commands, int clip, FixVector3 direction, SFix speed)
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
