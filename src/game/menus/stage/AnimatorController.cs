using System.Globalization;
using Simulation;

namespace Game;

/// <summary>Named poses for the footballers in the menus: joint rotations on top of the standing animation.</summary>
public sealed class AnimatorController
{
    /// <summary>`Seconds`: blend time. `HeldObject`: the object he holds, a child of "things". `Grip`: 0 for relaxed hands, 1 for
    /// fists. `NextState`: the state that follows automatically.</summary>
    internal sealed record State(float Seconds, (int Bone, Quaternion Rotation)[] Joints, string HeldObject, float Grip,
        string NextState);

    const string showPrefix = "show=", gripPrefix = "grip=", thenPrefix = "then=";

    readonly Dictionary<string, State> states = [];

    public string Name { get; }

    AnimatorController(string name) => Name = name;

    internal State? Find(string state) => states.GetValueOrDefault(state);

    /// <summary>Parses one state per line: name, blend time in seconds, joint rotations such as left_elbow=pitch,yaw,roll, and
    /// optionally show=OBJECT, grip=FRACTION and then=STATE for the state that follows automatically.</summary>
    public static AnimatorController Parse(string name, string text)
    {
        AnimatorController controller = new(name);
        foreach ((int number, string[] words) in WordLines.Read(text))
        {
            if (words.Length < 2 || !float.TryParse(words[1], CultureInfo.InvariantCulture, out float seconds))
                throw new FormatException($"{name}, line {number}: the blend time in seconds is missing.");
            float gripValue = float.TryParse(GetOption(gripPrefix), CultureInfo.InvariantCulture, out float part) ? part : 0;
            var joints = words[2..].Where(word =>
                !(word.StartsWith(showPrefix) || word.StartsWith(gripPrefix) || word.StartsWith(thenPrefix)));
            controller.states[words[0]] =
                new(seconds, [.. joints.Select(ParseJoint)], GetOption(showPrefix), gripValue, GetOption(thenPrefix));

            string GetOption(string prefix) => words.FirstOrDefault(word => word.StartsWith(prefix), prefix)[prefix.Length..];
        }
        return controller;
    }

    static (int, Quaternion) ParseJoint(string word)
    {
        string[] parts = word.Split('=');
        float[] angles = [.. parts[1].Split(',').Select(angle => float.Parse(angle, CultureInfo.InvariantCulture))];
        return (SHumanoidInfo.IndexOf(parts[0]), Maths.FromAngles(new(angles[0], angles[1], angles[2])));
    }
}
