namespace Game;

/// <summary>An extra rotation that is blended with a bone's clip.</summary>
sealed class BoneRotationSample
{
    /// <summary>0: clip only, 1: `rotation` only.</summary>
    public float weight;
    public Quaternion rotation = Quaternion.Identity;
    /// <summary>Whether `rotation` is added to that of the clip, instead of replacing it.</summary>
    public bool relative;

    public Quaternion ApplyTo(Quaternion clip) =>
        Quaternion.Normalize(Quaternion.Slerp(clip, relative ? rotation * clip : rotation, weight));
}
