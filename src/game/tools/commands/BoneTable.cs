using System.Globalization;
using Simulation;

namespace Game;

/// <summary>`./play clip NAME --frame N --bones`: prints position and rotation of each bone, relative to the start of the clip.
/// The match calculates with the same values. Useful for clips in which a player has to meet the ball or another
/// player.</summary>
static class BoneTable
{
    internal static int Print(AnimClip clip, int frame)
    {
        frame = Math.Clamp(frame, 0, clip.GetFrameCount() - 1);
        Console.WriteLine($"{clip.GetName()}, frame {frame}: centimetres to the left, back and up, and degrees about these axes");
        Console.WriteLine(new TextTable
        {
            columnNames = ["bone", "left", "back", "up", "lean", "tilt", "yaw"],
            rows = [.. Place(GameContent.Instance.Rig, clip, frame).Select(Row)],
        });
        return 0;
    }

    static List<string> Row(FixTransformNode bone)
    {
        SVector3 at = bone.GetWorldPosition();
        bone.GetWorldRotation().ToEulerAnglesFix(out SFix lean, out SFix tilt, out SFix yaw);
        SFix degrees = SFix.FromInt(180) / SFix.kPi;
        return [bone.Name!, .. new[] { at.x * 100, at.y * 100, at.z * 100, lean * degrees, tilt * degrees, yaw * degrees }
            .Select(value => (MathF.Round((float)value, 1) + 0f).ToString("0.0", CultureInfo.InvariantCulture))];
    }

    /// <summary>Returns all bones of the rig in its order, with their world positions and rotations.</summary>
    internal static IEnumerable<FixTransformNode> Place(Rig rig, AnimClip clip, int frame)
    {
        Dictionary<string, FixTransformNode> placed = [];
        foreach (HumanoidNodeRef info in rig.Nodes)
        {
            FixQuaternion turn = FixQuaternion.identity;
            FixVector3 moved = default;
            clip.SampleTrack(info.name, frame, ref turn, ref moved);
            FixTransformNode joint = new(info.name);
            joint.SetParent(placed.GetValueOrDefault(info.parentName));
            joint.SetLocalPosition((info.parentName == "" ? moved : info.offset).ToSVector3(), false);
            joint.SetLocalRotation(turn.ToSFixQuaternion(), false);
            // Its position is already absolute, so callers get the bone without its parents.
            FixTransformNode bone = placed[info.name] = new(info.name);
            bone.SetLocalPosition(joint.GetWorldPosition(), false);
            bone.SetLocalRotation(joint.GetWorldRotation(), false);
            yield return bone;
        }
    }
}
