using static Simulation.TeamTacticParam;

namespace Simulation;

// Positions of players who are not involved with the ball.
public sealed partial class TeamPositioning
{
    /// <summary>Fractions of the pitch's length and width that the formation covers when all tactic values are 1.</summary>
    [Scratch] readonly SFix depthScale;
    static readonly SFix widthScale = new(95, 100);
    /// <summary>How far players move inside when the ball is in front of their penalty area, as a fraction of their distance from
    /// the middle.</summary>
    static readonly SFix maxNarrowing = SFix.kDotTwo;

    /// <summary>Returns where a player should be now. `useAssigned`: in the position of the formation that he currently fills,
    /// instead of his own.</summary>
    public FixVector3 GetTargetPosition(MatchPlayer player, bool useAssigned)
    {
        long ahead = -DefendedSide, halfLength = HalfLength, halfWidth = HalfWidth;
        var role = (useAssigned ? player.GetAssignedFormationEntry() : player.GetFormationEntry()).role;
        var reference = match.GetPossessionPlayer()!.GetPosition();
        var focus = GetBallFocus(player, reference);
        SFix attack = ComputeAttackRatio(ref reference, focus.x, player), defence = SFix.kOne - attack;

        SFix depth = depthScale * Blend(role, OffenseDepthFactor, DefenseDepthFactor, attack);
        SFix width = widthScale * Blend(role, OffenseWidthFactor, DefenseWidthFactor, attack);
        var middle = GetBlockMiddle(player, role, focus, attack, depth, width);
        var area = new FormationArea
        {
            back = (long)(SFix.FromInt(middle.x) - depth * halfLength * ahead),
            front = (long)(SFix.FromInt(middle.x) + depth * halfLength * ahead),
            low = (long)(SFix.FromInt(middle.y) - width * halfWidth),
            high = (long)(SFix.FromInt(middle.y) + width * halfWidth),
            lateralPoint = focus.y,
            lateralPull = SFix.kHalf * attack + SFix.kDotTwo * defence,
            middleTarget = BlendMidfieldFocus(GetTacticValue(role, OffenseMidfieldFocus),
                GetTacticValue(role, DefenseMidfieldFocus), attack, focus.x),
            middlePull = Blend(role, OffenseMidfieldFocusStrength, DefenseMidfieldFocusStrength, attack),
        };
        SFix pull = match.Options.IsSmallPitch ? SFix.kDotThree * attack + SFix.kDotThree * defence
            : Blend(role, OffenseMicroFocusStrength, DefenseMicroFocusStrength, attack);
        area.focusPull = BlendMicroFocus(ref reference, pull, attack, focus.x, area.back);
        area.focus = reference;

        var target = DribbleEvaluator.ComputeZoneTargetPosition(player, area, useAssigned);
        return new(SFixMath.ClampLong(DropBack(role, target.x, defence), -halfLength, halfLength),
            SFixMath.ClampLong(NarrowDefence(target.y, defence), -halfWidth, halfWidth), target.z);
    }

    SFix Blend(PlayerRole role, TeamTacticParam attacking, TeamTacticParam defending, SFix attack) =>
        GetTacticValue(role, attacking) * attack + GetTacticValue(role, defending) * (SFix.kOne - attack);

    /// <summary>Returns the middle of the team's block. It follows the ball and, to a small extent, shifts towards the goal of
    /// the team that was under pressure in the last 6 s. `depth` and `width`: size of the block as fractions of the
    /// pitch.</summary>
    FixVector3 GetBlockMiddle(MatchPlayer player, PlayerRole role, FixVector3 focus, SFix attack, SFix depth, SFix width)
    {
        const long fullBackAdvance = 200000;
        long side = DefendedSide, ahead = -side, halfLength = HalfLength, halfWidth = HalfWidth;
        SFix trendWeight = Blend(role, OffenseSideFocusStrength, DefenseSideFocusStrength, attack);
        long trend = (long)(SFix.kDotTwo * (2 * attack - SFix.kOne) * ahead * halfLength
            + (SFix.kOne - SFix.kDotTwo) * -match.PlayBalance.GetAverageBalance() * halfLength);
        long ownHalfShift = (long)(SFix.FromInt(halfLength * side)
            * ((2 * GetTacticValue(role, OffenseOwnHalfFactor) - SFix.kOne) * attack
                + (2 * GetTacticValue(role, DefenseOwnHalfFactor) - SFix.kOne) * (SFix.kOne - attack)));
        long x = SFixMath.ClampLong((long)(SFix.FromInt(focus.x) * (SFix.kOne - trendWeight)
            + SFix.FromInt(trend) * trendWeight + SFix.FromInt(ownHalfShift)), -halfLength, halfLength);
        long y = SFixMath.ClampLong(focus.y, -halfWidth, halfWidth);
        if (attack > SFix.kDotSeven && IsFullBackOnSide(player, focus.y)) x += ahead * fullBackAdvance;

        // The larger the block, the closer its middle stays to that of the pitch.
        SFix maxShift = new(95, 100), sideways = SFix.kDotThree;
        x = (long)(SFix.FromInt(x) * ((SFix.kOne - depth) * maxShift + (SFix.kOne - maxShift)));
        y = (long)(SFix.FromInt(y) * ((SFix.kOne - width) * SFix.kDotNine / 10 + (SFix.kOne - SFix.kDotNine)));
        y = (long)SFix.Clamp(SFix.FromInt(y), SFix.FromInt(-halfWidth) * sideways, SFix.FromInt(halfWidth) * sideways);
        return new(x, y, 0);
    }

    /// <summary>Moves `y` towards the ball while the team defends: the closer the ball is to the goal, the further. This blocks
    /// passes and shots.</summary>
    long NarrowDefence(long y, SFix defence)
    {
        const long far = 450000, near = 150000;
        if (match.Options.IsSmallPitch) return y;
        var ball = match.GetBall().PredictL(300);
        SFix narrowing = maxNarrowing * defence
            * (SFix.kOne - SFixMath.InverseLerpLong(HalfLength - ball.x * DefendedSide, near, far));
        return y + (long)(SFix.FromInt(ball.y / 3 - y) * narrowing);
    }

    /// <summary>Moves `x` back while the opponents attack: the back four hold the defensive line and midfielders stay in front of
    /// it, so that most players are between ball and goal. On small pitches everybody is close to the goal anyway.</summary>
    long DropBack(PlayerRole role, long x, SFix defence)
    {
        if (match.Options.IsSmallPitch) return x;
        long beforeLine = role switch
        {
            PlayerRole.CB or PlayerRole.LB or PlayerRole.RB => 0,
            PlayerRole.DM or PlayerRole.CM or PlayerRole.LM or PlayerRole.RM => 130000,
            PlayerRole.AM or PlayerRole.LWF or PlayerRole.RWF => 200000,
            _ => HalfLength * 2,
        };
        long side = DefendedSide, missing = defensiveLineX * side - beforeLine - x * side;
        return missing <= 0 ? x : x + (long)(SFix.FromInt(missing) * defence) * side;
    }

    /// <summary>Returns the recent average position of the ball, over a shorter time the closer its carrier is. For high balls,
    /// returns the point where they come down.</summary>
    FixVector3 GetBallFocus(MatchPlayer player, FixVector3 carrier)
    {
        const long risingFast = 30000, high = 50000;
        var ball = match.GetBall();
        SFix near = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(carrier, player.GetPosition()), 20000, 300000);
        long x = ball.GetAveragePosition((uint)(SFix.FromInt(3500) * (SFix.kOne - near * 7 / 10))).x;
        long y = ball.GetAveragePosition((uint)(SFix.FromInt(4000) * (SFix.kOne - near * 5 / 10))).y;
        if (ball.groundPoints.Count > 0)
        {
            x = ball.groundPoints[0].x;
            y = ball.groundPoints[0].y;
        }
        else if (ball.GetMovementL().z > risingFast || ball.PredictL(0).z > high)
        {
            var landing = ball.PredictL(3000);
            x = landing.x;
            y = landing.y;
        }
        if (match.GetHolder() != null) x = (long)(SFix.FromInt(x) * SFix.kDotEight);
        return new(x, y, 0);
    }

    /// <summary>Returns how far forward `x` is from this team's view, from 0 to 1. `reach`: distance of both limits from the
    /// halfway line, as a fraction of half the pitch length.</summary>
    SFix GetAdvance(long x, SFix reach) => SFixMath.InverseLerp(SFix.FromInt(x) / HalfLength * -DefendedSide, -reach, reach);

    /// <summary>Returns how much the team attacks, from 0 (it defends) to 1. Moves the reference point from the ball carrier to
    /// where the ball has been recently.</summary>
    SFix ComputeAttackRatio(ref FixVector3 reference, long focusX, MatchPlayer player)
    {
        bool cautious = player.GetAssignedFormationEntry().role == PlayerRole.CB;
        SFix control = SFixMath.InverseLerp(controlRatio - SFix.kHalf,
            cautious ? SFix.kDotSix : SFix.kDotThree, cautious ? SFix.kOne : SFix.kDotSeven);
        SFix undecided = (SFix.kOne - SFix.Abs(2 * control - SFix.kOne)) * SFix.kDotFour;
        SFix ratio = control * (SFix.kOne - undecided) + GetAdvance(focusX, SFix.kDotSeven) * undecided;
        ratio = SFix.Clamp(ratio + (urgency - SFix.kHalf) * SFix.kDotThree, SFix.kZero, SFix.kOne);

        var ball = match.GetBall();
        reference = ball.groundPoints.Count > 0 ? ball.groundPoints[0]
            : ball.GetAveragePosition(3000).FlattenZ() * ratio
                + (ball.GetAveragePosition(2000).FlattenZ() / 2 + reference / 2) * (SFix.kOne - ratio);
        return ratio;
    }

    static bool IsFullBackOnSide(MatchPlayer player, long ballY) =>
        player.GetFormationEntry().role is PlayerRole.LB or PlayerRole.RB && player.GetPosition().y >= 0 == ballY >= 0;

    /// <summary>Returns how strongly the reference point attracts players. Attackers offer themselves 1 m ahead of it, defenders
    /// stay 2 m behind it.</summary>
    SFix BlendMicroFocus(ref FixVector3 reference, SFix strength, SFix attack, long focusX, long back)
    {
        long side = DefendedSide, end = HalfLength, y = 9 * reference.y / 10;
        long behind = Math.Min(SFixMath.ClampLong(reference.x + 20000 * side, -end, end) * side, back * side) * side;
        long ahead = SFixMath.ClampLong(reference.x - 10000 * side, -end, end);
        reference = new FixVector3(ahead, y, 0) * attack + new FixVector3(behind, y, 0) * (SFix.kOne - attack);

        SFix advance = GetAdvance(focusX, SFix.kDotSeven) * SFix.kDotSeven + SFix.kDotThree;
        SFix share = SFix.Pow(advance, SFix.kDotEight) * attack
            + SFix.Pow(SFix.kOne - advance, SFix.kDotSix) * (SFix.kOne - attack);
        return strength * (SFix.kDotTwo + SFix.kDotEight * share);
    }

    SFix BlendMidfieldFocus(SFix attacking, SFix defending, SFix attack, long focusX) =>
        (attacking * attack + (SFix.kOne - defending) * (SFix.kOne - attack)) * SFix.kDotSeven
            + GetAdvance(focusX, SFix.kDotEight) * SFix.kDotThree;
}
