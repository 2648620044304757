namespace Simulation;

/// <summary>One of the ways and speeds at which clips end.</summary>
public sealed record AnimVelocityClass(int id, FixVector3 velocity, Gait gait, SFix angle);

/// <summary>What is wrong with a clip file. Rejected clips are not in the library.</summary>
public sealed record ClipProblem(string Clip, string Text, bool Rejected);

/// <summary>Every clip a body can play, by number, and the tree that finds the fitting ones.
/// Loaded once; from then on only read, by all matches and threads at once.</summary>
[Scratch]
[Shared]
public sealed partial class AnimationLibrary
{
    /// <summary>The name under which a clip keeps the points where it touches the ball.</summary>
    public const string BallExtension = "football";

    readonly List<AnimClip> clips = new();
    readonly AnimVelocityClass[] velocityClasses = BuildVelocityClasses();
    readonly FixVector3[] directions =
        [.. HumanoidBase.ListedAngles.Select(static angle => FixVector3.NegUnitY.RotateXY(angle))];
    readonly AnimLookupTree lookupTree = new();
    readonly List<ClipProblem> problems = new();

    /// <summary>What the last loading had to say, in the order of the files.</summary>
    public IReadOnlyList<ClipProblem> Problems => problems;

    public AnimClip GetClip(int index) => clips[index];

    public List<AnimClip> GetClips() => clips;

    public AnimVelocityClass GetVelocityClass(int index) => velocityClasses[index];

    /// <summary>Standing, then eleven turns at each of the three speeds. The last of each repeats the first: ids keep their
    /// places, and the first of equals wins.</summary>
    static AnimVelocityClass[] BuildVelocityClasses()
    {
        int[] turns = [0, 20, 45, 90, 135, 179, -20, -45, -90, -135, 0];
        var classes = new List<AnimVelocityClass> { new(0, default, Gait.Idle, default) };
        foreach (Gait gait in (Gait[])[Gait.Dribble, Gait.Walk, Gait.Sprint])
            foreach (int turn in turns)
            {
                SFix angle = SFix.kPi / 180 * turn;
                FixVector3 velocity = FixVector3.NegUnitY.RotateXY(angle) * GetGaitTableValue(gait) / 10000;
                classes.Add(new(classes.Count, velocity, gait, angle));
            }
        return [.. classes];
    }
}
