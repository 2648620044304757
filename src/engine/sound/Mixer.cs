namespace Engine;

/// The volume of everything. Snapshots, how loud each group is, stand in "mixer.txt": `cheers  crowd=0 effects=-6`, in dB.
public static class Mixer
{
    /// In dB, 0: as recorded, -80: silence.
    public static float Master { get; set; }

    public static void Blend(string snapshot, float seconds) { }

    internal static void Tick() { }
    internal static void Close() { }
}
