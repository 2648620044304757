namespace Simulation;

// Whether a pass gets through, and how far ahead of a runner it may be played.
public static partial class DribbleEvaluator
{
    static bool IsOutsidePitch(MatchSimulation match, FixVector3 point) =>
        Math.Abs(point.y) > match.Defines.pitchHalfHL || Math.Abs(point.x) > match.Defines.pitchHalfWL;

    /// <summary>Returns how safe a pass is: 1 when the passing lane is open, 0 when it is blocked or the receiver, who stands at
    /// `receiverPoint`, gets there too late. `margin`: the receiver's head start over opponents at the end of the pass, in
    /// metres; below 0, the ball also counts as slower.</summary>
    public static SFix EvaluatePassLane(MatchPlayer passer, FixVector3 receiverPoint, FixVector3 target, PlayerActionType action,
        List<PlayerImage> opponents, SFix margin)
    {
        const long blockDistance = 13998, atPassersFeet = 5000, runSpeed = 80000;
        // 36 degrees
        SFix behindBody = SFix.FromRaw(41176);
        var match = passer.GetMatch();
        var ball = match.GetBall().PredictL(0);
        var position = passer.GetPosition();
        long ahead = passer.GetTeam().GetAttackDirection();

        // The passer's own body blocks the ball.
        if (ball.x * ahead < position.x * ahead && position.x * ahead < target.x * ahead
            && SFix.Abs((target - position).AngleTo(target - ball)) < behindBody) return default;

        // Speed of the ball: from 16 m/s for short passes to 24 m/s for those over 30 m.
        long distance = FixVector3.Distance(target, ball);
        SFix slowness = SFix.kOneAndHalf - SFix.kHalf * SFixMath.InverseLerpLong(distance, 100000, 300000);
        SFix ballSpeed = SFix.FromInt(margin < SFix.kZero ? 160000 : 240000) / slowness;
        SFix ballTime = SFix.FromInt(distance) / ballSpeed;
        SFix runTime = SFix.FromInt(FixVector3.Distance(target, receiverPoint)) / runSpeed;
        SFix ratio = runTime / ballTime;
        if (ratio > SFix.kOneAndHalf) return default;

        // If the receiver arrives after the ball, he meets it further on, as it keeps rolling.
        var end = ball + (target - ball) * SFix.Pow(SFix.Clamp(ratio, SFix.kOne, SFix.kOneAndHalf), new(12, 10));
        if (IsOutsidePitch(match, end)) return default;
        var lane = match.Scratch.lane;
        lane.SetPoint(0, ball);
        lane.SetPoint(1, end);
        long threshold = FixVector3.Distance(end, receiverPoint) - margin.FromMetres();
        SFix risk = default;
        foreach (var opponent in opponents)
        {
            var at = opponent.Position + opponent.Velocity / 5;
            long toEnd = FixVector3.Distance(end, at);
            // Adds 2 m for the goalkeeper, and for each opponent just beyond the end point. `threshold` is never reset, so these
            // additions also apply to all opponents who follow in the list. The goalkeeper comes first.
            if (opponent.Role == PlayerRole.GK || at.x * ahead > end.x * ahead && toEnd <= 49999) threshold += 20000;
            if (toEnd < threshold) return default;

            long aside = lane.DistanceToPoint(at, out SFix t);
            long along = ((end - ball) * SFix.Clamp(t, SFix.kZero, SFix.kOne)).Magnitude();
            if (aside <= blockDistance && t < SFix.kOne && along > atPassersFeet) return default;
            if (along <= blockDistance || !IsInterceptWindow(action, t)) continue;
            // How long the opponent needs to get into the lane, in seconds.
            SFix opponentTime = SFix.FromInt(aside + 10000) / runSpeed
                + SFix.kDotTwo * (SFix.kOne - SFixMath.InverseLerpLong(along, 30000, 120000));
            risk += SFix.Clamp(SFix.kDotTwo + SFix.FromInt(along) / ballSpeed * t - opponentTime + SFix.kDotOne,
                SFix.kZero, SFix.kHalf);
        }
        return SFix.kOne - SFixMath.InverseLerp(risk, SFix.kZero, SFix.kHalf);
    }

    /// <summary>Whether opponents can intercept a pass at the fraction `t` of its path. They only reach high balls near the
    /// end.</summary>
    static bool IsInterceptWindow(PlayerActionType action, SFix t) =>
        t >= SFix.kDotOne && t <= new SFix(12, 10) && (action != PlayerActionType.HighPass || t > new SFix(3, 4));

    /// <summary>Returns how far ahead of `target` the ball can be played towards the goal while the pass stays about as safe as
    /// one to the receiver's feet.</summary>
    static FixVector3 ComputeThroughPassLead(MatchPlayer passer, MatchPlayer receiver, FixVector3 target, PlayerActionType action)
    {
        const long metre = 10000;
        var match = passer.GetMatch();
        var team = passer.GetTeam();
        long ahead = team.GetAttackDirection();
        if (action == PlayerActionType.HighPass) return new(6 * metre * ahead, 0, 0);

        long goalLine = match.Defines.pitchHalfWL;
        var from = receiver.GetPosition();
        long depth = from.x * ahead;
        long distance = FixVector3.Distance(from, new(depth < 0 ? -goalLine * ahead : goalLine * ahead, 0, 0));
        SFix leadFraction = SFixMath.InverseLerpLong(distance, 10 * metre, goalLine) / 3 + SFix.kDotThree;
        SFix roleFactor = GetRoleAttackWeight(receiver.GetFormationEntry().role) + SFix.kOneFourth;
        long maxLead = (long)(SFix.FromInt(distance) * leadFraction * roleFactor
            + SFixMath.InverseLerpLong(distance, 5 * metre, 10 * metre) * (2 * metre));
        bool chip = action == PlayerActionType.ChipPass;
        long step = chip || maxLead < 15 * metre ? metre : maxLead / 15;

        var opponents = match.Scratch.laneImages;
        opponents.Clear();
        match.Perception.GetEvaluatorAtTime(10).FillPlayerImages(1 - team.GetIndex(), opponents);
        SFix plain = EvaluatePassLane(passer, from, target, PlayerActionType.ThroughPass, opponents, 3);
        SFix required = SFix.Max(plain * (target.x * ahead > 10 * metre ? SFix.kDotThree : SFix.kDotSeven), SFix.kDotThree);

        long minLead = Math.Min(metre, (goalLine - depth) * 4 / 10), lead = minLead;
        for (long candidate = chip ? 8 * metre : maxLead; candidate > minLead; candidate -= step)
        {
            var end = target + new FixVector3(candidate * ahead, 0, 0);
            if (EvaluatePassLane(passer, from, end, PlayerActionType.ThroughPass, opponents, 3) <= required) continue;
            if (candidate >= 1) lead = candidate;
            break;
        }
        opponents.Clear();
        return new(lead * ahead, 0, 0);
    }
}
