namespace Game;

/// <summary>What a bone does beside its clip.</summary>
sealed class BoneRotationSample
{
    /// <summary>0: nothing, 1: only this.</summary>
    public float weight;
    public Quaternion rotation = Quaternion.Identity;
    /// <summary>On top of the clip's turn, not in its place.</summary>
    public bool relative;

    public Quaternion LayOver(Quaternion clip) =>
        Quaternion.Normalize(Quaternion.Slerp(clip, relative ? rotation * clip : rotation, weight));
}
