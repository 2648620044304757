/*
 * Reflects a clip in the plane x = 0 or turns it about the vertical axis, changing its keys in
 * place. Tracks, extensions and direction vectors must undergo the same change, or the ball would
 * no longer fit the body. The root has to be track 0 and the body track 1. Once the keys have
 * changed, the cached motion summary is cleared.
 */
namespace Simulation;

public sealed partial class AnimClip
{
    /// <summary>Mirrors the clip: swaps left and right in its bones, feet, ball positions and properties.</summary>
    internal void Mirror()
    {
        name += "_mirror";
        Foot = Foot == FootSide.Right ? FootSide.Left : FootSide.Right;

        // Acts only from the left track of a pair: swapping again from the right one would undo
        // it.
        foreach (AnimClipTrack left in tracks)
            if (left.name.StartsWith("left", StringComparison.Ordinal)
                && FindTrack(left.name.Replace("left", "right")) is { } right) left.SwapKeys(right);

        tracks[0].ChangePositions(static position => position.WithX(-position.x));
        // Reflection keeps the x part of a rotation and reverses y and z, so a turn to the left
        // becomes an equal turn to the right.
        foreach (AnimClipTrack track in tracks)
            track.ChangeRotations(static rotation => new(rotation.x, -rotation.y, -rotation.z, rotation.w));

        foreach (AnimClipExtension extension in extensions.Values) extension.Mirror();
        for (int i = 0; i < ikClips.Count; i++) ikClips[i] = ikClips[i].Mirror();

        Info.touchFoot = SwapLeftRightPrefix(Info.touchFoot);
        Info.outgoingRetainState = SwapLeftRightPrefix(Info.outgoingRetainState);
        Info.outgoingSpecialState = SwapLeftRightPrefix(Info.outgoingSpecialState);
        Info.incomingRetainState = SwapLeftRightPrefix(Info.incomingRetainState);
        Info.incomingSpecialState = SwapLeftRightPrefix(Info.incomingSpecialState);
        Info.ballDirection = Info.ballDirection.WithX(-Info.ballDirection.x);
        Info.incomingBallDirection = Info.incomingBallDirection.WithX(-Info.incomingBallDirection.x);
        Info.bumpDirection = Info.bumpDirection.WithX(-Info.bumpDirection.x);
        InvalidateCachedValues();
    }

    /// <summary>
    /// The prefix decides which way to swap, and `Replace` then changes each occurrence in the
    /// text. Other text is returned unchanged.
    /// </summary>
    internal static string SwapLeftRightPrefix(string text) =>
        text.StartsWith("left", StringComparison.Ordinal) ? text.Replace("left", "right")
        : text.StartsWith("right", StringComparison.Ordinal) ? text.Replace("right", "left")
        : text;

    /// <summary>Rotates clips that start from a standstill so that they start facing straight ahead, whichever way they were
    /// authored.</summary>
    internal void NormalizeStartFacing()
    {
        if (GetStartSpeedRaw() > 0) return;
        // Reading the facing fills the cached summary, hence the reset at the end. A start 0.5
        // radians to the left gives a turn of -0.5.
        SFix turn = -GetStartFacing();

        tracks[0].ChangePositions(position => position.RotateXY(turn));
        FixQuaternion bodyTurn = FixQuaternion.SetAngleAxis(turn, SVector3.SV001) * FixQuaternion.identity;
        tracks[1].ChangeRotations(rotation => bodyTurn * rotation);
        foreach (AnimClipExtension extension in extensions.Values) extension.Rotate(turn);
        Info.ballDirection = Info.ballDirection.RotateXY(turn);
        Info.incomingBallDirection = Info.incomingBallDirection.RotateXY(turn);
        Info.bumpDirection = Info.bumpDirection.RotateXY(turn);
        InvalidateCachedValues();
    }
}
