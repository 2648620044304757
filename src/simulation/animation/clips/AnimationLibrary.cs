namespace Simulation;

/// <summary>A combination of speed and direction in which clips can end.</summary>
sealed record AnimVelocityClass(int id, FixVector3 velocity, Gait gait, SFix angle);

/// <summary>A problem with a clip file. Rejected clips are not in the library; the others are used all the same.</summary>
public sealed record ClipProblem(string Clip, string Text, bool Rejected)
{
    public override string ToString() => Rejected ? $"Clip {Clip} is ignored: {Text}" : $"Clip {Clip}: {Text}";
}

/// <summary>All clips by index, with a search tree to find suitable ones. Read-only once loaded, so all matches and threads share
/// it.</summary>
[Scratch]
[Shared]
public sealed partial class AnimationLibrary
{
    /// <summary>Name of the extension with the positions at which a clip can touch the ball.</summary>
    internal const string BallPointsExtension = "football";

    /// <summary>Offset in metres from the elbow, knee or ankle to the point that touches the ball.</summary>
    internal static readonly SVector3 TouchPoint = new(0, 0, new SFix(-30, 85));

    internal static readonly AnimVelocityClass[] VelocityClasses = BuildVelocityClasses();

    readonly List<AnimClip> clips = new();
    readonly AnimLookupTree lookupTree = new();
    readonly List<ClipProblem> problems = new();

    /// <summary>Problems found while loading, in the order of the files.</summary>
    public IReadOnlyList<ClipProblem> Problems => problems;

    public AnimClip GetClip(int index) => clips[index];

    public List<AnimClip> GetClips() => clips;

    internal AnimVelocityClass GetVelocityClass(int index) => VelocityClasses[index];

    /// <summary>Loads clip files, given as names and texts. Their order determines the clips' indexes, so it must be the same on
    /// every device. Faulty files are left out and listed in `Problems`. Throws if no clip lets a player stand still.</summary>
    public void LoadClips(IEnumerable<(string Name, string Text)> files, Rig referenceRig)
    {
        if (clips.Count > 0) throw new InvalidOperationException("The animation library is loaded already.");
        foreach (AnimClip clip in new ClipLoader(referenceRig, problems).Load(files)) AddClip(clip);
        RequireIdleClip();
    }

    void AddClip(AnimClip clip)
    {
        clips.Add(clip);
        traits.Add(new ClipTraits(clip));
        ends.Add(new ClipEnd(clip));
        lookupTree.Insert(clips.Count - 1, clip);
    }

    void RequireIdleClip()
    {
        var found = new List<int>();
        QueryClips(found, new PlayerDecisionFlags
        {
            useActionType = true, actionType = PlayerActionType.Movement,
            useGait = true, gait = Gait.Idle, useEndGait = true, endGait = Gait.Idle,
        });
        if (found.Count > 0) return;
        ClipProblem? first = problems.Find(problem => problem.Rejected);
        throw new InvalidOperationException($"None of the {clips.Count} animation clips lets a player stand still."
            + (first == null ? "" : $" First clip left out: {first.Clip}: {first.Text}"));
    }

    /// <summary>Returns the class for standing, then eleven directions for each of three speeds. The eleventh direction repeats
    /// the first: without it, the IDs of all following classes would change.</summary>
    static AnimVelocityClass[] BuildVelocityClasses()
    {
        int[] turns = [0, 20, 45, 90, 135, 179, -20, -45, -90, -135, 0];
        var classes = new List<AnimVelocityClass> { new(0, default, Gait.Idle, default) };
        foreach (Gait gait in (Gait[])[Gait.Dribble, Gait.Walk, Gait.Sprint])
            foreach (int turn in turns)
            {
                SFix angle = SFix.kPi / 180 * turn;
                FixVector3 velocity = FixVector3.NegUnitY.RotateXY(angle).WithLength(GetGaitTableValue(gait));
                classes.Add(new(classes.Count, velocity, gait, angle));
            }
        return [.. classes];
    }
}
