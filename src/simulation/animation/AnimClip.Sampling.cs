/*
 * Works out the rotation and position of an animation track between its keys, by frame number or
 * by time in ms. The entry points look up a track by name and pass it to the samplers, which share
 * one pattern: find the first key at or after the wanted moment, then hold an end key, blend two
 * neighbours or continue the last two keys past the end of the clip. Simulation poses use
 * fixed-point numbers; the variant for the picture repeats the frame sampling in floats. Nothing
 * is kept between calls.
 */
using System.Numerics;

namespace Simulation;

public sealed partial class AnimClip
{
    /// <summary>
    /// Key frames count in steps of this length, so a key at frame 30 stands at 300 ms.
    /// </summary>
    const int msPerFrame = 10;

    /// Reads a track at a frame. Without such a track nothing is written. True when a key stands exactly there.
    public bool SampleTrack(string trackName, int frame, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation = true, bool wantPosition = true)
    {
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) return false;
        // Both values are overwritten once the track exists: an unwanted one comes back as
        // identity or zero, not as the caller passed it in.
        SampleTrackKeys(track, frame, out rotation, out position, wantRotation, wantPosition);
        // False does not mean that nothing was written, because a pose blended between two keys
        // also ends here.
        return track.keys.ContainsKey(frame);
    }

    /// The same between two frames. True when there is such a track.
    public bool SampleTrackAtTime(string trackName, SFix timeMs, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation = true, bool wantPosition = true)
    {
        AnimClipTrack? track = FindTrack(trackName);
        if (track == null) return false;
        SampleTrackKeysAtTime(track, timeMs, out rotation, out position, wantRotation, wantPosition);
        return true;
    }

    /// Where the root stands at a frame.
    public FixVector3 SampleRoot(int frame)
    {
        FixQuaternion rotation = default;
        FixVector3 position = default;
        // Without a "player" track the position stays zero.
        SampleTrack("player", frame, ref rotation, ref position, wantRotation: false);
        return position;
    }

    /// <summary>
    /// A track without keys gives identity and zero. Before the first key the first one holds;
    /// after the last key that one holds until `frameCount` is reached, where extrapolation starts.
    /// </summary>
    public void SampleTrackKeys(AnimClipTrack track, int frame, out FixQuaternion rotation, out FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = FixQuaternion.identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        if (frame >= frameCount && count > 1)
        {
            // Progress counted from the second last key, with 1 at the last. Keys at 20 and 30 and
            // frame 35 give 1 + 5 / 10 = 1.5.
            SFix beyond = SFix.kOne + SFix.FromInt(frame - frames[^1]) / SFix.FromInt(frames[^1] - frames[^2]);
            Extrapolate(track, beyond, ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        int next = frame <= 0 ? 0 : FirstAtOrAfter(frames, frame);
        if (next == 0 || next == count || frame >= frameCount)
        {
            // `next` equals `count` when the frame lies after the last key, so it is cut to the
            // last index.
            AnimTrackKey key = track.KeyAt(Math.Min(next, count - 1));
            if (wantRotation) rotation = key.rotation;
            if (wantPosition) position = key.position;
            return;
        }
        AnimTrackKey from = track.KeyAt(next - 1), to = track.KeyAt(next);
        int gap = frames[next] - frames[next - 1];
        int since = frame - frames[next - 1];
        if (wantRotation) rotation = from.rotation.Slerp(SFix.FromInt(since) / gap, to.rotation);
        // Each weight is 10000 minus the rounded-down share of the distance to its own key. With a
        // gap of 3 and 1 frame passed: 10000 - 3333 = 6667 and 10000 - 6666 = 3334.
        if (wantPosition)
            position = Mix(from.position, 10000 - since * 10000 / gap, to.position, 10000 - (gap - since) * 10000 / gap);
    }

    public void SampleTrackKeysAtTime(AnimClipTrack track, SFix timeMs, out FixQuaternion rotation, out FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = FixQuaternion.identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        // Extrapolation starts at the time of the last frame, `frameCount - 1`, one frame earlier
        // than in `SampleTrackKeys`. If the last key stands there, the factor is exactly 1 at that
        // moment. The test for a positive time keeps time 0 of a one-frame clip on its first key.
        bool atEnd = timeMs > 0 && timeMs >= SFix.FromInt(msPerFrame * (frameCount - 1));
        if (atEnd && count > 1)
        {
            SFix beyond = SFix.kOne
                + (timeMs - SFix.FromInt(msPerFrame * frames[^1])) / SFix.FromInt(msPerFrame * (frames[^1] - frames[^2]));
            Extrapolate(track, beyond, ref rotation, ref position, wantRotation, wantPosition);
            return;
        }
        // The first key whose time is not before the wanted one.
        int next = timeMs <= 0 ? 0 : FirstAtOrAfter(frames, (int)((timeMs.rawValue + 10 * SFix.kOneRaw - 1) / (10 * SFix.kOneRaw)));
        // The time was rounded up to a whole frame: 95 and 100 ms both give frame 10, 101 ms gives
        // 11. So the key before `next` is always earlier than the wanted time.
        if (next == 0 || next == count || atEnd)
        {
            AnimTrackKey key = track.KeyAt(Math.Min(next, count - 1));
            if (wantRotation) rotation = key.rotation;
            if (wantPosition) position = key.position;
            return;
        }
        AnimTrackKey from = track.KeyAt(next - 1), to = track.KeyAt(next);
        int gap = (frames[next] - frames[next - 1]) * msPerFrame;
        SFix since = timeMs - SFix.FromInt(msPerFrame * frames[next - 1]);
        SFix left = SFix.FromInt(msPerFrame * frames[next]) - timeMs;
        if (wantRotation) rotation = from.rotation.Slerp(since / gap, to.rotation);
        if (wantPosition)
            position = Mix(from.position, 10000 - (int)(since * 10000 / gap), to.position, 10000 - (int)(left * 10000 / gap));
    }

    /// The same as `SampleTrackKeys` for the picture: y up, in metres.
    public void SampleTrackKeysView(AnimClipTrack track, int frame, out Quaternion rotation, out Vector3 position,
        bool wantRotation, bool wantPosition)
    {
        rotation = Quaternion.Identity;
        position = default;
        int[] frames = track.keyFrames;
        int count = frames.Length;
        if (count == 0) return;

        bool beyond = frame >= frameCount && count > 1;
        // Past the end, the last two keys are chosen as the pair, so the code below can both blend
        // and extrapolate.
        int next = beyond ? count - 1 : frame <= 0 ? 0 : FirstAtOrAfter(frames, frame);
        // Without the test of `beyond`, a frame past the end would stop at the last key here.
        if (!beyond && (next == 0 || next == count || frame >= frameCount))
        {
            AnimTrackKey key = track.KeyAt(Math.Min(next, count - 1));
            if (wantRotation) rotation = key.rotation.ToFloatQuaternion();
            if (wantPosition) position = key.position.ToSceneVector();
            return;
        }
        AnimTrackKey from = track.KeyAt(next - 1), to = track.KeyAt(next);
        int gap = frames[next] - frames[next - 1];
        int since = frame - frames[next - 1];
        if (wantRotation)
            rotation = Quaternion.Slerp(from.rotation.ToFloatQuaternion(), to.rotation.ToFloatQuaternion(), since / (float)gap);
        if (!wantPosition) return;
        Vector3 start = from.position.ToSceneVector(), end = to.position.ToSceneVector();
        // Exceeds 1 past the end: keys at 20 and 30 and frame 35 give 15 / 10 = 1.5, as in
        // `SampleTrackKeys`. Inside the clip the position uses the same rounded weights as `Mix`
        // instead.
        float t = since / (float)gap;
        position = beyond
            ? start * (1 - t) + end * t
            : (start * (10000 - since * 10000 / gap) + end * (10000 - (gap - since) * 10000 / gap)) / 10000f;
    }

    /// <summary>
    /// Needs frames in ascending order. For 0, 10, 20 it returns 1 for frame 10, 2 for frame 11 and
    /// 3, the length, for frame 25.
    /// </summary>
    static int FirstAtOrAfter(int[] frames, int frame)
    {
        int index = Array.BinarySearch(frames, frame);
        // A failed search returns the complement of the index of the next larger element.
        return index < 0 ? ~index : index;
    }

    /// The two weights are cut off one by one; their sum may be 10001.
    static FixVector3 Mix(FixVector3 from, int fromWeight, FixVector3 to, int toWeight) =>
        (from * fromWeight + to * toWeight) / 10000;

    /// The last two keys go on as they did.
    static void Extrapolate(AnimClipTrack track, SFix t, ref FixQuaternion rotation, ref FixVector3 position,
        bool wantRotation, bool wantPosition)
    {
        // Needs at least two keys, which the callers check first.
        AnimTrackKey from = track.KeyAt(track.keyFrames.Length - 2), to = track.KeyAt(track.keyFrames.Length - 1);
        if (wantRotation) rotation = from.rotation.Slerp(t, to.rotation);
        if (wantPosition) position = from.position * (SFix.kOne - t) + to.position * t;
    }
}
