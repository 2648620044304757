namespace Simulation;

/// <summary>Generates clips for changes of direction and speed, by joining pairs of template clips.</summary>
static class TemplateClips
{
    static readonly SFix margin = new(1, 100);

    /// <summary>Returns one of nine turns: 0°, or 45°, 90°, 135° or 178° to either side.</summary>
    static SFix GetTurnAngle(int index)
    {
        SFix angle = ((index + 1) / 2) switch
        {
            1 => SFix.Lerp(SFix.kPi, 25, 100),
            2 => SFix.kPiOver2,
            3 => SFix.Lerp(SFix.kPi, 75, 100),
            4 => SFix.Lerp(SFix.kPi, 99, 100),
            _ => default,
        };
        return SFixMath.IsOdd(index) ? angle : -angle;
    }

    /// <summary>Generates a clip for every combination of start, end and turn that a body can do in a quarter of a
    /// second.</summary>
    public static AnimClip[] GenerateTemplateClips(IReadOnlyList<AnimClip> templates)
    {
        const int turns = 9;
        var transitions = new List<TemplateTransition>();
        // The second template serves as the pattern for all generated clips.
        if (templates.Count >= 2)
            foreach (AnimClip start in templates)
                foreach (AnimClip end in templates)
                    for (int i = 0; i < turns; i++)
                        if (CanJoin(start, end, GetTurnAngle(i))) transitions.Add(new(start, end, GetTurnAngle(i)));

        var result = new AnimClip[transitions.Count];
        Parallel.For(0, result.Length, i => result[i] = transitions[i].CreateClip(templates[1]));
        return result;
    }

    static int StartGait(AnimClip clip) => (int)AnimationLibrary.GetSpeedClassA(clip.GetStartSpeed());
    static int EndGait(AnimClip clip) => (int)AnimationLibrary.GetSpeedClassA(clip.GetEndSpeed());

    static bool CanJoin(AnimClip start, AnimClip end, SFix turn)
    {
        int startGait = StartGait(start), endGait = EndGait(end);
        SFix quarter = SFix.kPi / 4 + margin;
        SFix offset = end.GetEndFacingOffset(), size = SFix.Abs(turn);
        if (endGait - startGait > 1) return false;
        if (startGait == (int)Gait.Sprint && endGait == (int)Gait.Dribble && (SFix.Abs(offset) > quarter || size > quarter))
            return false;
        if (startGait > 0 && endGait > 0 && size > SFix.kPiOver2 + margin) return false;
        if (startGait + endGait >= 5 && size > quarter) return false;
        SFix bodyTurn = SFixMath.Wrap(-SFix.kPi, SFix.kPi, offset - start.GetStartFacing());
        return SFix.Abs(turn + bodyTurn) <= SFix.kPi + margin;
    }
}
