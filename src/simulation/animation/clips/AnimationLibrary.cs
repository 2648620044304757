namespace Simulation;

/// <summary>A combination of speed and direction in which clips can end.</summary>
public sealed record AnimVelocityClass(int id, FixVector3 velocity, Gait gait, SFix angle);

/// <summary>A problem with a clip file. Rejected clips are not in the library.</summary>
public sealed record ClipProblem(string Clip, string Text, bool Rejected);

/// <summary>All clips by index, with a search tree to find suitable ones. Read-only once loaded, so all matches and threads share
/// it.</summary>
[Scratch]
[Shared]
public sealed partial class AnimationLibrary
{
    /// <summary>Name of the extension with the positions at which a clip can touch the ball.</summary>
    public const string BallExtension = "football";

    readonly List<AnimClip> clips = new();
    readonly AnimVelocityClass[] velocityClasses = BuildVelocityClasses();
    readonly FixVector3[] directions =
        [.. ClipDirections.ListedAngles.Select(static angle => FixVector3.NegUnitY.RotateXY(angle))];
    readonly AnimLookupTree lookupTree = new();
    readonly List<ClipProblem> problems = new();

    /// <summary>Problems found while loading, in the order of the files.</summary>
    public IReadOnlyList<ClipProblem> Problems => problems;

    public AnimClip GetClip(int index) => clips[index];

    public List<AnimClip> GetClips() => clips;

    public AnimVelocityClass GetVelocityClass(int index) => velocityClasses[index];

    /// <summary>Idle, then eleven directions for each of the three speeds. The last of them repeats the first to keep the IDs as
    /// they are; searches find the first one.</summary>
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
