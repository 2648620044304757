using Simulation;

namespace Game;

/// <summary>Position of a node in one frame, and the effect event of that frame, if any.</summary>
public sealed class TransformSample : ITransformSample<PlayerTagItem>
{
    public Vector3 position;
    public Quaternion rotation = Quaternion.Identity;
    public PlayerTagItem? tag;

    public void Set(ulong time, Vector3 position, Quaternion rotation, PlayerTagItem? tag)
    {
        Clear();
        (this.position, this.rotation, this.tag) = (position, rotation, tag);
    }

    public void Clear()
    {
        tag?.Reset();
        tag = null;
    }
}
