namespace Engine;

/// <summary>A clip of a timeline: defines what happens, and when. It refers to nodes by their paths from the director's
/// node.</summary>
public abstract class ClipAsset
{
    public string Name { get; internal set; } = "";
    public Track Track { get; internal set; } = null!;
    /// <summary>Start time and length, in seconds.</summary>
    public double Start { get; set; }
    public double Length { get; set; }

    public double End => Start + Length;

    public abstract ClipBehaviour Create(Director director);
}

/// <summary>Runs a clip while it plays.</summary>
public abstract class ClipBehaviour
{
    public Director Director { get; internal set; } = null!;
    public ClipAsset Clip { get; internal set; } = null!;
    internal bool IsActive { get; set; }

    public virtual void OnStart() { }
    /// <summary>Called in each tick, even while the timeline is held.</summary>
    public virtual void OnTick() { }
    public virtual void OnStop() { }
}

/// <summary>Plays a motion of the track's node.</summary>
public sealed class MotionAsset : ClipAsset
{
    public string Motion { get; set; } = "";

    public override ClipBehaviour Create(Director director) => new Behaviour { Motion = Motion, Node = director.NodeOf(Track) };

    sealed class Behaviour : ClipBehaviour
    {
        internal string Motion = "";
        internal Node? Node;

        public override void OnStart() => Node.Alive()?.Play(Motion);
    }
}
