namespace Simulation;

/// <summary>Collisions between players: they push each other aside, stumble and commit fouls.</summary>
[Scratch]
sealed class BodyCollisions
{
    // A body is a circle with the radius `kBodyRadius`. Players lean on each other when their centres are within
    // `kContactDistance`. 10000 = 1 m.
    const long kBodyRadius = 2879;
    const long kContactDistance = 14396;
    const long kTackleReach = 19999;
    const long kMaxPush = 800;

    readonly MatchSimulation match;
    readonly CollisionStrength strength;
    readonly List<MatchPlayer> activePlayers = new(2 * GameDefines.kPlayerNum);
    readonly FixVector3[] positions = new FixVector3[2 * GameDefines.kPlayerNum];
    /// <summary>For each of `activePlayers`, the players he touches.</summary>
    readonly List<BodyContact>[] contactLists = new List<BodyContact>[2 * GameDefines.kPlayerNum];

    public BodyCollisions(MatchSimulation match)
    {
        this.match = match;
        for (int i = 0; i < contactLists.Length; i++) contactLists[i] = new List<BodyContact>(8);
        strength = new CollisionStrength(match.Tables);
    }

    public void ResolveBodyCollisions()
    {
        match.CollectPlayers(activePlayers);
        foreach (var list in contactLists) list.Clear();
        UpdatePositions();
        for (int i = 0; i < activePlayers.Count; i++)
        {
            for (int j = i + 1; j < activePlayers.Count; j++)
            {
                // Fast path: nearly all pairs are further apart.
                if ((positions[i] - positions[j]).SqrMagnitude() >= (kTackleReach + 1) * (kTackleReach + 1)) continue;
                CollidePlayerPair(activePlayers[i], activePlayers[j], contactLists[i], contactLists[j]);
                UpdatePositions();
            }
        }

        for (int i = 0; i < activePlayers.Count; i++)
        {
            SFix total = default;
            foreach (var contact in contactLists[i]) total += contact.push;
            if (total <= SFix.kZero) continue;
            var player = activePlayers[i];
            FixVector3 dragged = default;
            foreach (var contact in contactLists[i])
                dragged += (contact.other.GetVelocity() - player.GetVelocity()) * contact.push * (contact.push / total);
            player.ApplyTargetPoint(dragged / 100);
        }
        foreach (MatchPlayer player in activePlayers)
        {
            // A player who dives for a ball beside the goal is not held back.
            if (player.GetCurrentActionType() == PlayerActionType.Deflect) continue;
            KeepOutOfNet(player);
            KeepOutOfPost(player);
        }
        MoveRefereeAside();
    }

    /// <summary>Moves the referee out of the way. He does not push anybody, so players would run through him.</summary>
    void MoveRefereeAside()
    {
        const long minDistance = 10000;
        if (!match.GetOfficialsCrew().IsEnabled) return;
        MatchOfficial referee = match.GetOfficialsCrew().Referee;
        foreach (MatchPlayer player in activePlayers)
        {
            long distance = FixVector3.Distance(referee.GetPosition(), player.GetPosition());
            if (distance < minDistance) StepAside(referee, player, minDistance - distance);
        }
    }

    /// <summary>Stops players from running through the back and the sides of a net, in both directions.</summary>
    void KeepOutOfNet(MatchPlayer player)
    {
        FixVector3 position = player.GetPosition();
        if (Math.Abs(position.x) <= match.Defines.pitchHalfWL) return;
        long behind = Math.Abs(position.x) - match.Defines.pitchHalfWL - match.Defines.goalDepthL;
        long beside = Math.Abs(position.y) - match.Defines.goalHalfWidthL;
        // Distance from the nearest side of the net; negative inside the goal.
        long outside = Math.Max(behind, beside);
        if (Math.Abs(outside) >= kBodyRadius) return;
        long push = Math.Min(kBodyRadius - Math.Abs(outside), kMaxPush) * (outside < 0 ? -1 : 1);
        player.ApplyTargetPoint(behind > beside ? new(SFixMath.SignLong(position.x) * push, 0, 0)
            : new(0, SFixMath.SignLong(position.y) * push, 0));
    }

    /// <summary>Pushes a player out of a goal post.</summary>
    void KeepOutOfPost(MatchPlayer player)
    {
        const long minDistance = kBodyRadius + 600;
        FixVector3 position = player.GetPosition().FlattenZ();
        FixVector3 fromPost = position - new FixVector3(SFixMath.SignLong(position.x) * match.Defines.pitchHalfWL,
            SFixMath.SignLong(position.y) * match.Defines.goalHalfWidthL, 0);
        if (fromPost.SqrMagnitude() >= minDistance * minDistance) return;
        long depth = Math.Min(minDistance - fromPost.Magnitude(), kMaxPush);
        FixVector3 ontoPitch = new(-SFixMath.SignLong(position.x) * 10000, 0, 0);
        player.ApplyTargetPoint(fromPost.NormalizedOr(ontoPitch).WithLength(depth));
    }

    /// <summary>Reads the positions of all players. Call after each pair: a player who was pushed meets the next one at his new
    /// position.</summary>
    void UpdatePositions()
    {
        for (int i = 0; i < activePlayers.Count; i++) positions[i] = activePlayers[i].GetPosition();
    }

    void CollidePlayerPair(MatchPlayer a, MatchPlayer b, List<BodyContact> contactsOfA, List<BodyContact> contactsOfB)
    {
        long distance = FixVector3.Distance(a.GetPosition(), b.GetPosition());
        if (distance < kContactDistance && !PushApart(a, b, distance, contactsOfA, contactsOfB)) return;
        HitByTackle(a, b);
    }

    /// <summary>Pushes two players apart. Returns false if a skill lets one of them run through the other.</summary>
    bool PushApart(MatchPlayer a, MatchPlayer b, long distance, List<BodyContact> contactsOfA, List<BodyContact> contactsOfB)
    {
        if (a.GetTeamIndex() != b.GetTeamIndex())
        {
            SFix dominant = new SFix(11, 10);
            if (a.GetTeam().GetSmoothedControlRatio() >= dominant) match.Events.Raise(MatchEventKind.BodyCollisionSP, b, a);
            else if (b.GetTeam().GetSmoothedControlRatio() >= dominant) match.Events.Raise(MatchEventKind.BodyCollisionSP, a, b);
        }
        var controlling = a.GetTeamIndex() == match.GetControlSide() ? a : b;
        var other = controlling == a ? b : a;
        int level = controlling.Piercing.GetTouchLevel();
        if (other.Piercing.ResolveTouchLevel(level, controlling) < level)
        {
            if (distance < 2 * kBodyRadius) StepAside(other, controlling, 2 * kBodyRadius - distance);
            return false;
        }

        // `resistance`: how well `a` stands his ground against `b`, from 0 to 1.
        var fromB = (a.GetPosition() - b.GetPosition()).NormalizedOr(FixVector3.NegUnitY);
        SFix balance = GetBalance(a, b, fromB);
        SFix resistance = a.Reach.ReachesBeforeOpponents ? SFix.kOne
            : b.Reach.ReachesBeforeOpponents ? default
            : balance / 2 + SFix.kHalf;

        bool overlap = distance < 2 * kBodyRadius;
        if (overlap) Separate(a, b, fromB, distance, resistance);

        SFix closeness = SFix.Clamp(SFix.kOne - new SFix((int)Math.Max(0, distance - 2 * kBodyRadius), 8638),
            default, SFix.kOne);
        SFix weight = SFix.kOneFourth * SFix.Pow(closeness, SFix.kDotTwo);
        contactsOfA.Add(new BodyContact(b, weight * (SFix.kOne - resistance)));
        contactsOfB.Add(new BodyContact(a, weight * resistance));

        if (overlap) Bump(a, b, fromB, balance);
        return true;
    }

    /// <summary>Moves `player` out of the way of `runner`, whom he cannot stop. Otherwise they would run on inside each
    /// other.</summary>
    static void StepAside(MatchPlayerBase player, MatchPlayer runner, long depth)
    {
        const long sideStep = 300;
        FixVector3 direction = runner.GetFacing();
        bool left = (player.GetPosition() - runner.GetPosition()).LiesLeftOf(direction);
        SFix angle = left ? SFix.kPiOver2 : -SFix.kPiOver2;
        player.ApplyTargetPoint(direction.RotateXY(angle).WithLength(Math.Min(depth, sideStep)));
    }

    /// <summary>Returns who holds his ground when two players run into each other: from -1 (only `b`) to 1 (only `a`).</summary>
    SFix GetBalance(MatchPlayer a, MatchPlayer b, FixVector3 fromB)
    {
        bool headerA = a.IsPlayingHeaderClip(), headerB = b.IsPlayingHeaderClip();
        SFix faster = (a.GetMoveStateVelocity() - b.GetMoveStateVelocity()) / GameDefines.kSprintVelocity / 10;
        SFix balance = GetTurnedTowards(a, fromB) * 3 / 10 - GetTurnedTowards(b, -fromB) * 3 / 10
            - SFix.Clamp(faster, -SFix.kDotTwo, SFix.kDotTwo) + (strength.GetCollisionWinChance(a, b) * 2 - SFix.kOne);
        if ((a.Skills.GetTimedMoveCommand() & SpecialMoveCommand.Charge) != 0) balance -= SFix.kDotTwo;
        if ((b.Skills.GetTimedMoveCommand() & SpecialMoveCommand.Charge) != 0) balance += SFix.kDotTwo;
        balance = SFix.Clamp(balance, -SFix.kOne, SFix.kOne);
        if (!headerA && !headerB) return balance;
        return !headerA || headerB && balance < SFix.kZero ? -SFix.kOne : SFix.kOne;
    }

    /// <summary>Returns how far the player's body faces `direction`: from 1 (exactly) to 0 (the opposite way).</summary>
    static SFix GetTurnedTowards(MatchPlayer player, FixVector3 direction)
    {
        var bodyDirection = player.GetFacing().RotateXY(player.GetMotionAngle() * 7 / 10);
        return SFix.Clamp(SFix.FromInt(FixVector3.Dot(bodyDirection, direction)) / 10000 / 2 + SFix.kHalf, default, SFix.kOne);
    }

    void Separate(MatchPlayer a, MatchPlayer b, FixVector3 fromB, long distance, SFix resistance)
    {
        long depth = kBodyRadius - distance / 2;
        var pushA = fromB * depth * (SFix.kOne - resistance) * 2 / 10000;
        var pushB = -fromB * depth * resistance * 2 / 10000;
        if (b == match.GetPossessionPlayer())
        {
            if (b.Reach.CanPlayBall) pushA += GetSidestep(b, a);
        }
        else if (a == match.GetPossessionPlayer() && a.Reach.CanPlayBall)
        {
            pushB += GetSidestep(a, b);
        }
        a.ApplyTargetPoint(pushA.ClampedMagnitude(kMaxPush));
        b.ApplyTargetPoint(pushB.ClampedMagnitude(kMaxPush));
    }

    /// <summary>Returns a push that steers a player who runs into the ball carrier around him, on the nearer side.</summary>
    static FixVector3 GetSidestep(MatchPlayer owner, MatchPlayer other)
    {
        SFix angle = new SFix(3, 10) * SFix.kPi;
        var left = owner.GetPosition() + owner.GetFacing().RotateXY(angle) * kBodyRadius * 2 / 10000;
        var right = owner.GetPosition() + owner.GetFacing().RotateXY(-angle) * kBodyRadius * 2 / 10000;
        var from = other.GetPosition();
        var flank = FixVector3.Distance(from, left) < FixVector3.Distance(from, right) ? left : right;
        return (flank - from).ClampedMagnitude(99) * other.GetStat(PlayerProperty.TechDribble) * 3 / 10;
    }

    // Stumbles and fouls

    void Bump(MatchPlayer a, MatchPlayer b, FixVector3 fromB, SFix balance)
    {
        if (a.Reach.IsBallHighAtReach() || b.Reach.IsBallHighAtReach()) return;
        SFix resistance = (balance + SFix.kOne) / 2;
        SFix motionA = GetMotion(a), motionB = GetMotion(b);
        // The closer they will be in 30 ms, the harder they hit each other.
        var aheadA = a.GetPosition() + a.GetVelocity() * 3 / 100;
        var aheadB = b.GetPosition() + b.GetVelocity() * 3 / 100;
        SFix apart = SFixMath.InverseLerpLong(FixVector3.Distance(aheadA, aheadB), 0, 2 * kBodyRadius);
        SFix closeness = SFix.Pow(SFix.kOne - apart, SFix.kDotFour) * 2;
        SFix hitA = (motionA + closeness) / 3 * SFixMath.SineEaseBlend(SFix.kOne - resistance, SFix.kOne) + GetTackleForce(b);
        SFix hitB = (motionB + closeness) / 3 * SFixMath.SineEaseBlend(resistance, SFix.kOne) + GetTackleForce(a);

        if (a.GetTeamIndex() == b.GetTeamIndex())
        {
            hitA -= SFix.kDotTwo;
            hitB -= SFix.kDotTwo;
        }
        else
        {
            // Skills that react to the events below may set the bonus again.
            a.ExtraHitForce = b.ExtraHitForce = default;
            a.RaiseBodyCollision(b);
            b.RaiseBodyCollision(a);
        }
        hitA += a.ExtraHitForce;
        hitB += b.ExtraHitForce;
        int levelA = GetHitLevel(hitA), levelB = GetHitLevel(hitB);
        if (levelA == 1 && levelB == 1)
        {
            if (hitA > hitB) levelB = 0;
            else levelA = 0;
        }
        if (levelA > 0)
            React(a, b, levelA, (fromB + a.GetVelocity() / 10 + b.GetVelocity() * 6 / 100).NormalizedOr(fromB));
        if (levelB > 0)
            React(b, a, levelB, (b.GetVelocity() / 10 + a.GetVelocity() * 6 / 100 - fromB).NormalizedOr(-fromB));
    }

    static SFix GetMotion(MatchPlayer player) => SFix.Clamp(player.GetBodySpeed() / 10000 * 5, default, SFix.kOne);

    static SFix GetTackleForce(MatchPlayer player)
    {
        var action = player.GetCurrentActionType();
        if (action == PlayerActionType.Interfere) return SFix.kDotOne;
        bool charges = action == PlayerActionType.Sliding
            || (player.Skills.GetTimedMoveCommand() & (SpecialMoveCommand.Charge | SpecialMoveCommand.Pressure)) != 0;
        return charges ? SFix.kDotThree : default;
    }

    /// <summary>Returns the effect of a hit: 0 none, 1 the player stumbles, 2 he falls.</summary>
    static int GetHitLevel(SFix hit) => hit > new SFix(60, 100) ? 2 : hit > new SFix(30, 100) ? 1 : 0;

    void React(MatchPlayer player, MatchPlayer other, int level, FixVector3 direction)
    {
        if (level == 1 && player.Reach.ReachesBeforeOpponents) level = 2;
        player.OnBodyCollision(direction, level, other);
        match.GetReferee().JudgeContactFoul(player, other, level);
    }

    static bool IsTackling(MatchPlayer player) => player.GetCurrentActionType() switch
    {
        PlayerActionType.Sliding => player.GetPlaybackFrame() is >= 6 and <= 27,
        PlayerActionType.Charge => true,
        _ => false,
    };

    /// <summary>Whether the tackler's leg reaches the ball within the next 200 ms. Then it is no foul, because nobody could tell
    /// whether he hits the opponent first.</summary>
    bool IsAboutToTouchBall(MatchPlayer tackler)
    {
        const ulong maxTime = 200;
        ulong touch = tackler.GetPlayback().clockMark, now = match.GetMatchTimeMs();
        return touch >= now && touch <= now + maxTime;
    }

    /// <summary>Lets a player who slides or charges trip the other one if their bodies touch.</summary>
    void HitByTackle(MatchPlayer a, MatchPlayer b)
    {
        bool tackles = IsTackling(a);
        if (tackles == IsTackling(b)) return;
        var (tackler, target) = tackles ? (a, b) : (b, a);
        // The tackler does not reach out at the beginning and at the end of his clip.
        const int firstFrame = 11, lastFrames = 6;
        int frame = tackler.GetPlaybackFrame();
        if (frame < firstFrame || frame >= tackler.GetClipFrameCount() - lastFrames || IsAboutToTouchBall(tackler)) return;

        tackler.GetMatchHumanoid().UpdateHitBoxes();
        target.GetMatchHumanoid().UpdateHitBoxes();
        int level = tackler.GetCurrentActionType() == PlayerActionType.Charge ? 2 : 3;
        var colliders = match.Rig.GetColliders();
        for (int i = 0; i < colliders.Count; i++)
        {
            string name = colliders[i].name;
            if (tackler.GetMatchHumanoid().GetHitBoxBounds(name) is not { } box)
            {
                MatchDebugLog.LogError($"Cannot find bounds {tackler.GetPlayerIndex()} {name}, name {name}");
                continue;
            }
            if (!Touches(box, target)) continue;
            target.OnBodyCollision(target.GetFacing(), level, tackler);
            match.GetReferee().JudgeContactFoul(target, tackler, level);
        }
    }

    bool Touches(FixBounds box, MatchPlayer target)
    {
        var colliders = match.Rig.GetColliders();
        for (int i = 0; i < colliders.Count; i++)
            if (target.GetMatchHumanoid().GetHitBoxBounds(colliders[i].name) is { } hit && box.Intersects(hit)) return true;
        return false;
    }
}
