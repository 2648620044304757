namespace Simulation;

public static partial class DribbleEvaluator
{
    /// Where all sources together draw somebody at this point; 80000 long when they agree. Nearer than attractRange a pull
    /// weakens, so that nobody trembles on the spot.
    public static FixVector3 SumInfluenceVectors(List<InfluenceSource> sources, FixVector3 point, long attractRange)
    {
        FixVector3 sum = default;
        SFix total = SFix.kZero;
        foreach (InfluenceSource source in sources)
        {
            FixVector3 way = source.position - point;
            long distance = way.Magnitude();
            SFix strength = SFix.kOne;
            if (source.falloff == InfluenceFalloff.Variable)
            {
                strength = SFix.Clamp(SFix.kOne - SFix.FromInt(distance) / 10000 / source.radius, SFix.kZero, SFix.kOne);
                if (strength == SFix.kZero) continue;
                if (source.exponent != SFix.kOne) strength = SFix.Pow(strength, source.exponent);
            }

            FixVector3 pull = way.NormalizedOr(default);
            if (source.kind == InfluenceKind.Repel) pull = -pull;
            else if (distance < attractRange) pull = pull * distance / attractRange;
            SFix weight = source.weight * strength;
            sum += pull * weight;
            total += weight;
        }
        return total == SFix.kZero ? default : sum / total * 80000 / 10000;
    }
}
