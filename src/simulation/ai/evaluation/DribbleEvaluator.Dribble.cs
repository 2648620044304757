using System.Runtime.InteropServices;

namespace Simulation;

// Where a player dribbles, and how a tackler anticipates it.
public static partial class DribbleEvaluator
{
    static readonly SFix[] attackWeights =
    [
        SFix.kHalf, SFix.kZero, SFix.kZero, SFix.kOneFourth, SFix.kOneFourth, SFix.kOneFourth, SFix.kHalf, SFix.kHalf, SFix.kHalf,
        new(3, 4), SFix.kOne, SFix.kOne, SFix.kOne, SFix.kOne,
    ];

    /// <summary>Returns how attacking a role is: from 0 for centre backs to 1 for forwards.</summary>
    public static SFix GetRoleAttackWeight(PlayerRole role) =>
        (uint)role < (uint)attackWeights.Length ? attackWeights[(int)role] : SFix.kHalf;

    /// <summary>Returns the movement that all sources together cause at `point`: up to 8 m if all of them agree. An attracting
    /// source closer than `attractRange` pulls less, the closer it is.</summary>
    public static FixVector3 SumInfluenceVectors(List<InfluenceSource> sources, FixVector3 point, long attractRange)
    {
        const int fullLength = 8;
        FixVector3 sum = default;
        SFix total = default;
        foreach (ref readonly var source in CollectionsMarshal.AsSpan(sources))
        {
            var toSource = source.position - point;
            long distance = toSource.Magnitude();
            SFix strength = SFix.kOne;
            if (source.falloff == InfluenceFalloff.Variable)
            {
                strength = SFix.Clamp(SFix.kOne - distance.ToMetres() / source.radius, SFix.kZero, SFix.kOne);
                if (strength == SFix.kZero) continue;
                if (source.exponent != SFix.kOne) strength = SFix.Pow(strength, source.exponent);
                if (strength == SFix.kZero) continue;
            }

            var pull = toSource.NormalizedOr(default);
            if (source.kind == InfluenceKind.Repel) pull = -pull;
            else if (distance < attractRange) pull = pull * distance / attractRange;
            SFix weight = source.weight * strength;
            sum += pull * weight;
            total += weight;
        }
        return sum / total * fullLength;
    }

    /// <summary>Decides in which direction (a unit vector) and how fast (10000 = 1 m/s) a player dribbles: towards the goal, away
    /// from opponents and lines.</summary>
    public static void EvaluateDribble(MatchPlayer player, MatchThreadedEvaluator evaluator, out FixVector3 direction,
        out long speed)
    {
        const long behindLine = 50000, pullFadesWithin = 100000, offTheGround = 5000;
        const int countedOpponents = 5;
        var match = player.GetMatch();
        var position = player.GetPosition();
        var velocity = player.GetVelocity();
        var team = player.GetTeam();
        var tactics = team.GetTeamData().GetTactics();
        var defines = match.Defines;
        var sources = match.Scratch.influenceScratch;
        sources.Clear();

        var opponents = match.Scratch.playerScratch;
        opponents.Clear();
        CollectNearestTeamPlayers(team.GetOpponent(), position, false, opponents, countedOpponents);
        foreach (var opponent in opponents)
        {
            var image = evaluator.GetPlayerImage(opponent);
            sources.Add(InfluenceSource.FadingPush(image.Position + image.Velocity * SFix.kOneFourth, weight: 2, radius: 10,
                exponent: SFix.kOne));
        }

        long touchLine = (defines.pitchHalfHL + behindLine) * SFixMath.SignLong(position.y);
        long goalLine = (defines.pitchHalfWL + behindLine) * SFixMath.SignLong(position.x);
        foreach (var line in (ReadOnlySpan<FixVector3>)[new(position.x, touchLine, 0), new(goalLine, position.y, 0)])
            sources.Add(InfluenceSource.FadingPush(line, weight: 4, radius: 10, exponent: SFix.kDotSeven));

        // Near the halfway line he may stay on his wing. The closer he gets to the goal, the more he heads for its middle.
        SFix magnet = tactics.TacticParams.GetFix(nameof(TeamTacticParam.DribbleCenterMagnet), SFix.kHalf);
        long depth = SFixMath.ClampLong(Math.Abs(position.x) * 10000 / defines.pitchHalfWL, 0, 10000);
        long widthFactor = (10000 - depth * depth / 10000) / 2;
        long y = (long)(SFix.FromInt(position.y) * (SFix.kOne - magnet) * widthFactor / 10000);
        SFix drive = SFix.kDotSeven + tactics.TacticParams.GetFix(nameof(TeamTacticParam.DribbleOffensiveness), SFix.kHalf) / 20
            + GetRoleAttackWeight(player.GetAssignedFormationEntry().role) / 20;
        drive *= SFix.kOne + player.GetStat(PlayerProperty.SpecialDribbleBias) * 5;
        sources.Add(InfluenceSource.Pull(team.AttackedGoal.WithY(y), drive));

        var movement = SumInfluenceVectors(sources, position + velocity * SFix.kOneFourth, pullFadesWithin);
        direction = movement.NormalizedOr(player.GetFacing());
        long desiredSpeed = GameplayTuning.GetRunSpeed(movement.Magnitude()) / 2;
        speed = AnimationLibrary.SnapSpeed(
            SFixMath.ClampLong(desiredSpeed, GameDefines.kWalkVelocityL, GameDefines.kSprintVelocityL));
        if (player.Reach.CanPlayBall && evaluator.GetPredictedPosition(0, null).z > offTheGround)
            speed = Math.Min(speed, GameDefines.kDribbleVelocityL);
    }

    /// <summary>How much faster the ball is than the dribbler after a touch: 2 m/s.</summary>
    const long kTouchSpeed = 20000;

    /// <summary>Returns where the ball will be in `ms` ms, the dribbler's next touch included. The worse the tackler, the more he
    /// relies on his delayed perception.</summary>
    public static FixVector3 PredictDribble(MatchPlayer tackler, MatchThreadedEvaluator perceived, uint ms)
    {
        var match = tackler.GetMatch();
        var ball = match.GetBall();
        var foreseen = ball.PredictL((int)ms);
        ulong now = match.GetMatchTimeMs();
        if (match.GetPossessionPlayer() is { } dribbler
            && dribbler.GetPlayback() is { actionType: PlayerActionType.BallControl } clip
            && clip.clockMark > now && clip.clockMark < now + ms)
        {
            var run = clip.endVelocity.FlattenZ();
            var touchVelocity = run + run.NormalizedOr(dribbler.GetFacing()).WithLength(kTouchSpeed);
            foreseen = ball.PredictL((int)(clip.clockMark - now)) + touchVelocity * (long)(now + ms - clip.clockMark) / 1000;
        }
        SFix skill = SFix.Clamp(SFix.kDotThree + tackler.GetStat(PlayerProperty.TechSlidingTackle) * SFix.kHalf, 0, 1);
        return perceived.GetPredictedPosition(ms, tackler) * (1 - skill) + foreseen * skill;
    }
}
