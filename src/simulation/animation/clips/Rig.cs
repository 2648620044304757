using System.Globalization;

namespace Simulation;

/// <summary>Bones that the code refers to, named as in the rig file.</summary>
public enum HumanoidNode
{
    root, body, middle, spine, neck,
    left_shoulder, left_elbow, left_thigh, left_knee, left_ankle,
    right_shoulder, right_elbow, right_thigh, right_knee, right_ankle,
    wings_root,
}

/// <summary>A bone with its offset from its parent.</summary>
public sealed record HumanoidNodeRef(string name, string parentName, FixVector3 offset);

/// <summary>Hitbox of a body part, in the coordinates of its bone.</summary>
public sealed record HumanoidHitBox(
    string name, string boneName, FixVector3 position, FixQuaternion rotation, FixVector3 center, FixVector3 size);

/// <summary>The skeleton that all players share: bones and hitboxes. Read-only once loaded.</summary>
[Shared]
public sealed class Rig
{
    readonly Dictionary<string, HumanoidNodeRef> nodeInfos = new();
    readonly List<HumanoidNodeRef> nodes = new();
    readonly List<HumanoidHitBox> colliders = new();

    /// <summary>In the order of the file: parents first.</summary>
    public IReadOnlyList<HumanoidNodeRef> Nodes => nodes;
    public IReadOnlyList<HumanoidHitBox> GetColliders() => colliders;

    public HumanoidNodeRef GetNodeInfo(string name) =>
        nodeInfos.TryGetValue(name, out var node) ? node : throw new KeyNotFoundException($"The rig has no bone \"{name}\".");

    internal bool HasNode(string name) => nodeInfos.ContainsKey(name);

    /// <summary>Parses lines of "node,name,parent,x,y,z" and "collider,name,bone,position,rotation,centre,size". Skips all other
    /// lines.</summary>
    public static Rig Parse(string text)
    {
        var rig = new Rig();
        int number = 0;
        foreach (string line in text.Split('\n'))
        {
            number++;
            string[] fields = line.TrimEnd('\r').Split(',');
            int requiredFields = fields[0] switch { "node" => 6, "collider" => 16, _ => 0 };
            if (requiredFields == 0) continue;
            if (fields.Length < requiredFields)
                throw new FormatException($"Rig file, line {number}: {fields.Length} fields instead of {requiredFields}.");
            long Number(int field) =>
                long.TryParse(fields[field], NumberStyles.Integer, CultureInfo.InvariantCulture, out long value)
                    ? value
                    : throw new FormatException($"Rig file, line {number}: \"{fields[field]}\" is not a whole number.");
            FixVector3 Vector(int first) => new(Number(first), Number(first + 1), Number(first + 2));

            if (fields[0] == "node")
            {
                var node = new HumanoidNodeRef(fields[1], fields[2], Vector(3));
                if (!rig.nodeInfos.TryAdd(node.name, node))
                    throw new FormatException($"Rig file, line {number}: bone \"{node.name}\" is defined twice.");
                rig.nodes.Add(node);
            }
            else
            {
                var rotation = new FixQuaternion((int)Number(6), (int)Number(7), (int)Number(8), (int)Number(9));
                rig.colliders.Add(new HumanoidHitBox(fields[1], fields[2], Vector(3), rotation, Vector(10), Vector(13)));
            }
        }
        if (rig.nodes.Count == 0) throw new FormatException("The rig file has no bones.");
        return rig;
    }
}
