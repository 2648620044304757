using System.Runtime.CompilerServices;
using Simulation;

namespace Game;

/// A clip's keys as the picture needs them: floats, y up, in metres.
sealed class SceneClip
{
    internal sealed class Track
    {
        public required string Name;
        /// Place of its bone in the rig; the root has none that turns.
        public int Bone;
        public required int[] Frames;
        public required Quaternion[] Rotations;
        public required Vector3[] Positions;

        public Vector3 PositionAt(float time)
        {
            if (Frames.Length == 0) return default;
            int next = 0;
            while (next < Frames.Length && Frames[next] < time) next++;
            if (next == 0 || next == Frames.Length) return Positions[Math.Min(next, Frames.Length - 1)];
            return Vector3.Lerp(Positions[next - 1], Positions[next], (time - Frames[next - 1]) / (Frames[next] - Frames[next - 1]));
        }
    }

    static readonly ConditionalWeakTable<AnimClip, SceneClip> known = new();

    public AnimClip Clip { get; }
    public Track[] Tracks { get; }
    /// -1: touches no ball.
    public int ContactFrame => Clip.Info.contactFrame;

    SceneClip(AnimClip clip)
    {
        Clip = clip;
        Tracks = [.. clip.GetTracks().Select(track => new Track
        {
            Name = track.name,
            Bone = track.IsRoot ? -1 : SHumanoidInfo.IndexOf(track.name),
            Frames = track.keyFrames,
            Rotations = [.. track.keyFrames.Select((_, i) => track.RotationAt(i).ToFloatQuaternion())],
            Positions = [.. track.keyFrames.Select((_, i) => track.PositionAt(i).ToSceneVector())],
        })];
    }

    /// Worked out when a clip is first shown.
    public static SceneClip Of(AnimClip clip) => known.GetValue(clip, made => new(made));
}
