using System.Runtime.InteropServices;

namespace Simulation;

public static partial class DribbleEvaluator
{
    static readonly SFix[] attackWeights =
    [
        SFix.kHalf, SFix.kZero, SFix.kZero, SFix.kOneFourth, SFix.kOneFourth, SFix.kOneFourth, SFix.kHalf, SFix.kHalf, SFix.kHalf,
        new(3, 4), SFix.kOne, SFix.kOne, SFix.kOne, SFix.kOne,
    ];

    /// How much a role is about attacking: 0 at the back, 1 up front.
    public static SFix GetRoleAttackWeight(PlayerRole role) =>
        (uint)role < (uint)attackWeights.Length ? attackWeights[(int)role] : SFix.kHalf;

    /// Where a field of influences moves somebody who stands at `point`: up to 8 m, the full way when all agree. Within
    /// `attractRange` of a source its pull fades.
    public static FixVector3 SumInfluenceVectors(List<InfluenceSource> sources, FixVector3 point, long attractRange)
    {
        const int fullLength = 8;
        FixVector3 sum = default;
        SFix total = default;
        foreach (ref readonly var source in CollectionsMarshal.AsSpan(sources))
        {
            var way = source.position - point;
            long distance = way.Magnitude();
            SFix strength = SFix.kOne;
            if (source.falloff == InfluenceFalloff.Variable)
            {
                strength = SFix.Clamp(SFix.kOne - SFix.FromInt(distance) / 10000 / source.radius, SFix.kZero, SFix.kOne);
                if (strength == SFix.kZero) continue;
                if (source.exponent != SFix.kOne) strength = SFix.Pow(strength, source.exponent);
                if (strength == SFix.kZero) continue;
            }

            var pull = way.NormalizedOr(default);
            if (source.kind == InfluenceKind.Repel) pull = -pull;
            else if (distance < attractRange) pull = pull * distance / attractRange;
            SFix weight = source.weight * strength;
            sum += pull * weight;
            total += weight;
        }
        return sum / total * fullLength;
    }
}
