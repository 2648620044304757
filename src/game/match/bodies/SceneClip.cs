using System.Runtime.CompilerServices;
using Simulation;

namespace Game;

/// <summary>A clip's keys converted for rendering: floats, y up, in metres.</summary>
sealed class SceneClip
{
    internal sealed class Track
    {
        public required string Name;
        /// <summary>Index in the rig of the bone that this track moves; -1 for the root, which does not rotate.</summary>
        public int Bone;
        public required int[] Frames;
        public required Quaternion[] Rotations;
        /// <summary>Root positions, one per clip frame.</summary>
        public required Vector3[] Positions;

        public Vector3 PositionAt(float time)
        {
            int last = Positions.Length - 1, frame = Math.Clamp((int)time, 0, last);
            return Vector3.Lerp(Positions[frame], Positions[Math.Min(frame + 1, last)], Math.Clamp(time - frame, 0, 1));
        }
    }

    static readonly ConditionalWeakTable<AnimClip, SceneClip> cache = new();

    public AnimClip Clip { get; }
    public Track[] Tracks { get; }
    /// <summary>Clip frame in which the player touches the ball. -1: none.</summary>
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
            Positions = track.IsRoot ? SampleRootMotion(clip, track) : [],
        })];
        if (clip.GetActionType() == AnimActionType.movement)
            UseShortestTurn(Tracks.First(track => track.Bone == SHumanoidInfo.Body).Rotations);
    }

    static Vector3[] SampleRootMotion(AnimClip clip, AnimClipTrack root)
    {
        var positions = new Vector3[clip.GetFrameCount()];
        for (int frame = 0; frame < positions.Length; frame++)
            clip.SampleTrackKeysView(root, frame, out _, out positions[frame], wantRotation: false, wantPosition: true);
        return positions;
    }

    /// <summary>Reverses turns that take the long way round. In clips of players who turn back, the interpolated body could
    /// otherwise spin by 270° in a quarter of a second.</summary>
    static void UseShortestTurn(Quaternion[] body)
    {
        const float whole = 2 * MathF.PI, tooFar = 0.55f * whole;
        Span<float> turned = stackalloc float[body.Length];
        for (int i = 1; i < body.Length; i++)
            turned[i] = turned[i - 1] + MathF.IEEERemainder(GetYaw(body[i]) - GetYaw(body[i - 1]), whole);
        float turn = turned[^1];
        if (MathF.Abs(turn) < tooFar) return;
        for (int i = 1; i < body.Length; i++)
            body[i] = Quaternion.CreateFromAxisAngle(Vector3.UnitY, -whole * turned[i] / MathF.Abs(turn)) * body[i];
    }

    internal static float GetYaw(Quaternion body)
    {
        Vector3 ahead = Vector3.Transform(Vector3.UnitZ, body);
        return MathF.Atan2(ahead.X, ahead.Z);
    }

    /// <summary>Returns the converted clip. Each clip is converted when it is first displayed.</summary>
    public static SceneClip Of(AnimClip clip) => cache.GetValue(clip, source => new(source));
}
