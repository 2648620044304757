/*
 * Turns the sparse keys of a track into a rotation and a position at a given frame or time. The
 * samplers share one pattern: a track without keys gives identity and zero, the nearest key holds
 * before the first key and after the last one while the clip still runs, and neighbouring keys are
 * blended in between. At the end of the clip, a track with at least two keys is extrapolated from
 * its last two. Sampling by frame or by milliseconds is in fixed point, while sampling for drawing
 * returns floats. Key frames must be in ascending order and up to date, so `BuildKeyFrameLists`
 * has to run first.
 */
using System.Numerics;

namespace Simulation;

public sealed partial class AnimClip
{
    const int msPerFrame = 10;

    /// <summary>Samples a track at a frame. Returns whether it has a key at exactly this frame. If there is no such track,
    /// `rotation` and `position` stay unchanged.</summary>
    public bool SampleTrack(string trackName, int frame, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation = true, bool wantPosition = true)
    {
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) return false;
        // Both values are passed as `out`, so once the track is found the caller's rotation and
        // position are overwritten, even one that is not wanted: it becomes identity or zero.
        SampleTrackKeys(track, frame, out rotation, out position, wantRotation, wantPosition);
        return Array.BinarySearch(track.keyFrames, frame) >= 0;
    }

    /// <summary>Samples a track at a time between frames. Returns whether there is such a track.</summary>
    internal bool SampleTrackAtTime(string trackName, SFix timeMs, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation = true, bool wantPosition = true)
    {
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) return false;
        SampleTrackKeysAtTime(track, timeMs, out rotation, out position, wantRotation, wantPosition);
        return true;
    }

    /// <summary>Returns the position of the root at a frame.</summary>
    internal FixVector3 SampleRoot(int frame)
    {
        FixQuaternion rotation = default;
        FixVector3 position = default;
        SampleTrack("player", frame, ref rotation, ref position, wantRotation: false);
        return position;
    }

    internal void SampleTrackKeys(AnimClipTrack track, int frame, out FixQuaternion rotation, out FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = FixQuaternion.identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        if (frame >= frameCount && count > 1)
        {
            // The last key lies at 1 and the last interval is the unit: with the last keys at 20
            // and 30, frame 35 gives 1 + 5 / 10 = 1.5.
            SFix beyond = SFix.kOne + SFix.FromInt(frame - frames[^1]) / SFix.FromInt(frames[^1] - frames[^2]);
            Extrapolate(track, beyond, ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        int next = frame <= 0 ? 0 : FirstAtOrAfter(frames, frame);
        if (next == 0 || next == count || frame >= frameCount)
        {
            // After the track's last key `next` equals `count`, so the index is limited to that
            // key. A track with a single key ends up here at any frame.
            ReadKey(track, Math.Min(next, count - 1), ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        int gap = frames[next] - frames[next - 1];
        int since = frame - frames[next - 1];
        if (wantRotation) rotation = track.RotationAt(next - 1).Slerp(SFix.FromInt(since) / gap, track.RotationAt(next));
        // With keys at 10 and 13, frame 11 gives 3333 elapsed and 6666 remaining, hence weights of
        // 6667 and 3334. Exactly on a key, the weights are 0 and 10000.
        if (wantPosition) position = Interpolate(track, next, since * 10000 / gap, (gap - since) * 10000 / gap);
    }

    void SampleTrackKeysAtTime(AnimClipTrack track, SFix timeMs, out FixQuaternion rotation, out FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = FixQuaternion.identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        // Extrapolation starts at the last frame itself, not one frame later as in
        // `SampleTrackKeys`. If the track has a key there, the factor is 1 and yields that key's
        // position. The test for more than 0 keeps time 0 of a one-frame clip on the first key.
        bool atEnd = timeMs > 0 && timeMs >= SFix.FromInt(msPerFrame * (frameCount - 1));
        if (atEnd && count > 1)
        {
            SFix beyond = SFix.kOne
                + (timeMs - SFix.FromInt(msPerFrame * frames[^1])) / SFix.FromInt(msPerFrame * (frames[^1] - frames[^2]));
            Extrapolate(track, beyond, ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        // The first key at or after `timeMs`.
        const long rawPerFrame = msPerFrame * SFix.kOneRaw;
        // Rounds up to whole frames: 125 ms becomes frame 13. Rounding down to 12 could choose a
        // key before the requested time, and the time left until it would be negative.
        int next = timeMs <= 0 ? 0 : FirstAtOrAfter(frames, (int)((timeMs.rawValue + rawPerFrame - 1) / rawPerFrame));
        if (next == 0 || next == count || atEnd)
        {
            ReadKey(track, Math.Min(next, count - 1), ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        int gap = (frames[next] - frames[next - 1]) * msPerFrame;
        SFix since = timeMs - SFix.FromInt(msPerFrame * frames[next - 1]);
        SFix left = SFix.FromInt(msPerFrame * frames[next]) - timeMs;
        if (wantRotation) rotation = track.RotationAt(next - 1).Slerp(since / gap, track.RotationAt(next));
        if (wantPosition) position = Interpolate(track, next, (int)(since * 10000 / gap), (int)(left * 10000 / gap));
    }

    /// <summary>Samples a track for drawing, in scene coordinates (y up) and metres.</summary>
    public void SampleTrackKeysView(AnimClipTrack track, int frame, out Quaternion rotation, out Vector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = Quaternion.Identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        bool beyond = frame >= frameCount && count > 1;
        // Past the end the last pair of keys is used, so `t` below exceeds 1 and continues the
        // motion.
        int next = beyond ? count - 1 : frame <= 0 ? 0 : FirstAtOrAfter(frames, frame);
        if (!beyond && (next == 0 || next == count || frame >= frameCount))
        {
            next = Math.Min(next, count - 1);
            if (wantRotation) rotation = track.RotationAt(next).ToFloatQuaternion();
            if (wantPosition) position = track.PositionAt(next).ToSceneVector();
            return;
        }
        int gap = frames[next] - frames[next - 1];
        int since = frame - frames[next - 1];
        float t = since / (float)gap;
        if (wantRotation)
            rotation = Quaternion.Slerp(
                track.RotationAt(next - 1).ToFloatQuaternion(), track.RotationAt(next).ToFloatQuaternion(), t);
        if (!wantPosition) return;
        Vector3 start = track.PositionAt(next - 1).ToSceneVector(), end = track.PositionAt(next).ToSceneVector();
        // Between keys the weights are truncated as in `Interpolate`, which keeps the drawn
        // position in step with the fixed-point one.
        position = beyond
            ? start * (1 - t) + end * t
            : (start * (10000 - since * 10000 / gap) + end * (10000 - (gap - since) * 10000 / gap)) / 10000f;
    }

    static int FirstAtOrAfter(int[] frames, int frame)
    {
        // A failed search returns the complement of the index of the next larger key, or of the
        // length if there is none. For keys 0, 10 and 20, frame 12 gives 2 and frame 25 gives 3.
        int index = Array.BinarySearch(frames, frame);
        return index < 0 ? ~index : index;
    }

    /// <summary>Interpolates between key `next` and the one before it. `elapsed` is the time since the earlier key, `remaining`
    /// the time until `next`, both in ten-thousandths of the interval. Both are truncated, so the weights may add up to
    /// 10001.</summary>
    static FixVector3 Interpolate(AnimClipTrack track, int next, int elapsed, int remaining) =>
        (track.PositionAt(next - 1) * (10000 - elapsed) + track.PositionAt(next) * (10000 - remaining)) / 10000;

    static void ReadKey(AnimClipTrack track, int key, ref FixQuaternion rotation, ref FixVector3 position, bool wantRotation,
        bool wantPosition)
    {
        if (wantRotation) rotation = track.RotationAt(key);
        if (wantPosition) position = track.PositionAt(key);
    }

    /// <summary>Extrapolates the motion between the last two keys. `t`: 0 at the first of them, 1 at the second.</summary>
    static void Extrapolate(AnimClipTrack track, SFix t, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        // Needs two keys, which the callers ensure by testing the count.
        int last = track.keyFrames.Length - 1;
        if (wantRotation) rotation = track.RotationAt(last - 1).Slerp(t, track.RotationAt(last));
        // Continues at the speed of the last interval: coordinates 2 and 3 give 3.5 at `t` = 1.5.
        if (wantPosition) position = track.PositionAt(last - 1) * (SFix.kOne - t) + track.PositionAt(last) * t;
    }
}
