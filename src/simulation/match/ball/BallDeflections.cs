namespace Simulation;

/// <summary>Lets the ball bounce off players who have not played it.</summary>
sealed class BallDeflections
{
    /// <summary>Minimum time between two deflections, in ms.</summary>
    const uint kDeflectionPause = 150;
    const int kRecentTouch = 200;
    /// <summary>Speed relative to the player from which he cannot avoid the ball: 9 m/s.</summary>
    const long kHardBallSpeed = 90000;
    /// <summary>Rebound of a hard ball: 30% of its speed towards the body is reversed, its speed past the body is kept, and then
    /// both are reduced by another 30%.</summary>
    static readonly SFix kBounce = new(13, 10), kRestitution = SFix.kDotSeven;

    [Scratch] readonly MatchSimulation match;
    [Scratch] readonly Ball ball;
    [Scratch] readonly List<MatchPlayer> activePlayers = new(2 * GameDefines.kPlayerNum);
    ulong lastDeflectionTime;

    public BallDeflections(MatchSimulation match)
    {
        this.match = match;
        ball = match.GetBall();
    }

    public void Reset() => lastDeflectionTime = 0;

    struct BodyHits
    {
        public FixVector3 direction;
        public SFix strength;
        public int count;
        public bool sliding;
    }

    public void ResolveAccidentalBallContact()
    {
        ulong now = match.GetMatchTimeMs();
        if (lastDeflectionTime + kDeflectionPause >= now || ball.CollisionNeg >= now) return;
        var hits = FindAccidentalBallContacts();
        if (hits.strength > SFix.kZero) ApplyBallDeflection(hits);
    }

    BodyHits FindAccidentalBallContacts()
    {
        match.CollectPlayers(activePlayers);
        var hits = new BodyHits();
        foreach (var player in activePlayers)
            if (CanDeflect(player) && !FindBodyHits(player, ref hits)) break;
        return hits;
    }

    bool CanDeflect(MatchPlayer player)
    {
        if (player.GetTimerRemainingFraction(kRecentTouch) > SFix.kDot01) return false;
        var action = player.GetCurrentActionType();
        if (action != PlayerActionType.Sliding && !player.IsGoalkeeper() && !IsTooFastFor(player)
            && player.GetTeam().GetOpponent().GetBallHolderTimeDecay(kRecentTouch) <= SFix.kDot01)
            return false;
        if (player.Reach.IsFirstToBall || ChallengeDelay.IsKeptFromBall(player, 0)) return false;
        return action switch
        {
            PlayerActionType.Movement or PlayerActionType.Trip or PlayerActionType.Sliding or PlayerActionType.Special => true,
            PlayerActionType.Deflect or PlayerActionType.Interfere => HasMisjudgedBall(player),
            _ => false,
        };
    }

    /// <summary>Whether the ball is too fast for the player to avoid it. Such a ball hits anybody in its path, also teammates of
    /// the player who kicked it.</summary>
    bool IsTooFastFor(MatchPlayer player) =>
        (ball.GetMovementL() - player.GetVelocity()).SqrMagnitude() > kHardBallSpeed * kHardBallSpeed;

    /// <summary>Whether the player has misjudged the ball: one second from now it will be more than 0.5 m from where he expected
    /// it when his clip started.</summary>
    bool HasMisjudgedBall(MatchPlayer player)
    {
        var perceived = match.Perception.GetEvaluatorAtTime((int)(match.GetMatchTimeMs() - player.GetPlayback().startClock));
        return FixVector3.Distance(perceived.GetPredictedPosition(1000, player), ball.PredictL(1000)) > 5000;
    }

    /// <summary>Adds the player's body parts that the ball hits to `hits`. Returns false if he may not touch the ball: the
    /// players after him are then not checked either.</summary>
    bool FindBodyHits(MatchPlayer player, ref BodyHits hits)
    {
        const long hipHeight = 8000, farAway = 24999;
        var position = ball.PredictL(0);
        if (FixVector3.Distance(player.GetPosition() + new FixVector3(0, 0, hipHeight), position) > farAway) return true;

        var action = player.GetCurrentActionType();
        bool usesHands = player.IsHandsClipActive();
        SFix reach = GetBodyReach(player, action);
        if (!usesHands && BlocksWithLeg(player)) reach += legReach;
        long radius = usesHands ? 0 : reach.FromMetres();
        bool touched = false;
        var body = player.GetMatchHumanoid();
        body.UpdateHitBoxes();
        foreach (var collider in match.Rig.GetColliders())
        {
            var box = body.GetHitBoxBounds(collider.name);
            if (box == null) continue;
            long distance = FixVector3.Distance(position, box.ClosestPoint(position));
            if (distance > radius) continue;
            if (!touched)
            {
                if (!ball.CanTouchBall(player.GetTeamIndex(), player, true)) return false;
                touched = true;
            }
            hits.sliding |= action == PlayerActionType.Sliding;
            MatchDebugLog.LogTrace("HIT: {0}", collider.name);
            if (usesHands && collider.name.Contains("arm", StringComparison.Ordinal)) continue;
            if (player == player.GetTeam().GetControlledPlayer() && action != PlayerActionType.Deflect
                && match.Possession.GetPossessionHolderTimeDecay(kRecentTouch) < SFix.kDot01)
            {
                player.MarkBodyTouchedBall();
                continue;
            }
            AddHit(player, box, position, distance, usesHands ? default : reach, ref hits);
        }
        return true;
    }

    /// <summary>How far a stretched leg reaches beyond the body, in metres.</summary>
    static readonly SFix legReach = SFix.kOneFourth;

    /// <summary>Whether the player stretches out a leg to block a shot from more than 14 m. Exempt are shots by users, who have
    /// aimed for a gap, and shots directly from a restart.</summary>
    bool BlocksWithLeg(MatchPlayer player)
    {
        const long longRange = 140000;
        return ball.GetBallTouchType() == PlayerActionType.Shot && !player.IsGoalkeeper() && !match.Options.IsSmallPitch
            && match.GetPossessionTeamLeadPlayer() is { HeldBySlot: false } shooter && shooter.GetTeam() != player.GetTeam()
            && shooter.GetBallTakenTime() != match.GetHistoryBaseTime()
            && FixVector3.Distance(shooter.GetPosition(), player.GetTeam().OwnGoal) > longRange;
    }

    /// <summary>Returns the distance in metres between the body and the centre of the ball at which they touch. Good tacklers
    /// gain 10 cm.</summary>
    static SFix GetBodyReach(MatchPlayer player, PlayerActionType action)
    {
        SFix margin = new SFix(player.Reach.CanPlayBall ? -3 : 3, 100);
        if (action == PlayerActionType.Sliding)
            margin += SFix.kDotOne * (player.GetStat(PlayerProperty.TechSlidingTackle) / SFix.kDotEight);
        if (action == PlayerActionType.Interfere)
            margin += SFix.kDotOne * (player.GetStat(PlayerProperty.TechStandingTackle) / SFix.kDotEight);
        return GameDefines.kBallRadius + margin;
    }

    /// <summary>Adds a body part that the ball has hit. The ball bounces off a player whom it surprises; otherwise he mostly
    /// carries it along.</summary>
    void AddHit(MatchPlayer player, FixBounds box, FixVector3 position, long distance, SFix reach, ref BodyHits hits)
    {
        SFix surprise = IsTooFastFor(player) ? SFix.kOne : player.GetTeam().GetOpponent().GetBallHolderTimeDecay(kRecentTouch);
        SFix bounce = surprise * SFix.kDotEight + SFix.kDotTwo;
        hits.direction += (position - box.GetCenter()).NormalizedOr(default) * bounce
            + player.GetVelocity() * (SFix.kOne - bounce);
        hits.count++;
        player.GetTeam().TakeBall(player, null, BallTouchKind.Accidental);
        SFix depth = (SFix.FromInt(distance) - reach * 10000) / SFix.FromInt(box.GetRadius());
        hits.strength += (SFix.kOne - SFix.Clamp(depth, default, SFix.kOne)) * SFix.kDotNine + SFix.kDotOne;
    }

    void ApplyBallDeflection(in BodyHits hits)
    {
        var direction = hits.direction / hits.count;
        direction = direction.WithZ((long)(SFix.FromInt(direction.z) * new SFix(6, 10))).NormalizedOr(default);
        var before = ball.GetMovementL();
        // The ball leaves the body at 6 m/s plus 60% of its speed, and a fifth of its old velocity is reversed.
        var bounced = direction * 6 + direction * before.Magnitude() * 6 / 10 / 10000 + before * -SFix.kDotTwo;
        SFix weight = SFix.Clamp(hits.strength, default, SFix.kOne) / 2 + SFix.kHalf;
        var after = bounced * weight + before * (SFix.kOne - weight);
        if (hits.sliding)
        {
            SFix slideBoost = new SFix(13, 10);
            after = new FixVector3(
                (long)(SFix.FromInt(after.x) * slideBoost), (long)(SFix.FromInt(after.y) * slideBoost), after.z);
        }
        else if (after.Magnitude() > before.Magnitude())
        {
            after = after.NormalizedOr(default).WithLength(before.Magnitude()) * new SFix(7, 10);
        }
        // A hard ball glances off, most of all at the edge of the body. Many blocked shots go out for a corner this way.
        if (!hits.sliding && before.SqrMagnitude() > kHardBallSpeed * kHardBallSpeed
            && FixVector3.Dot(before, direction) is < 0 and var impact)
            after = (before - direction.WithLength(impact) * kBounce) * kRestitution;
        ball.SetRotation(RandomSpin(), RandomSpin(), RandomSpin(), SFix.kHalf * weight, false);
        ball.Touch(after, PlayerActionType.None, null);
        lastDeflectionTime = match.GetMatchTimeMs();

        // In rad/s
        SFix RandomSpin() => match.Random.RandomFixRange(-30, 30);
    }
}
