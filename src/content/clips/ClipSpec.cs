/*
 * Parses a clip list into one ClipSpec per clip line. A bracketed line opens a group, whose type
 * and settings apply to the clip lines below it until the next bracketed line. Each clip line goes
 * through the private constructor, which hands first the group's settings and then the clip's own
 * to Set. Names that Set knows fill fields, and other names are kept as text in Properties.
 */
namespace Content;

/// <summary>A clip's entry in content/clips/list.txt. The first lines of that file explain the settings.</summary>
sealed class ClipSpec
{
    public string Name = "", Type = "";
    public double StartSpeed, EndSpeed, Turn, BodyAngle, StepToBall;
    public int Frames, Steps = 1, Touch = -1;
    public string Ball = "", FootPlant = "", Overlay = "";
    public double? KickAngle;
    public bool LeftFoot;
    /// <summary>Whether the player reaches his final speed soon after the start, long before the touch.</summary>
    public bool HasEarlySpeedChange;
    /// <summary>Frames in which the left and the right foot land.</summary>
    public double[] Left = [], Right = [];
    public readonly List<(string Name, string Value)> Properties = [];

    public static List<ClipSpec> Read(string path)
    {
        var specs = new List<ClipSpec>();
        string[] shared = [];
        string type = "";
        int number = 0;
        foreach (string raw in File.ReadLines(path))
        {
            number++;
            string[] f = raw.Split(' ', StringSplitOptions.RemoveEmptyEntries);
            if (f.Length == 0 || f[0][0] == '#') continue;
            if (f[0][0] == '[')
            {
                type = f[0].Trim('[', ']');
                shared = f[1..];
                continue;
            }
            // The constructor reads words 0 to 3 without checking the length, so shorter lines
            // must be stopped here.
            if (f.Length < 4) throw new FormatException($"{path}, line {number}: a clip needs a name, start, end and turn");
            try { specs.Add(new ClipSpec(type, f, shared)); }
            catch (FormatException fault) { throw new FormatException($"{path}, line {number}: {fault.Message}"); }
        }
        return specs;
    }

    ClipSpec(string type, string[] words, string[] shared)
    {
        (Name, Type) = (words[0], type);
        (StartSpeed, EndSpeed, Turn) = (Number.Parse(words[1]), Number.Parse(words[2]), Number.Parse(words[3]));
        // The order lets a clip override its group: with `steps=2` on the group and `steps=3` on
        // the clip, Steps ends as 3.
        foreach (string setting in shared.Concat(words[4..])) Set(setting);
        if (KickAngle == null && type != "sliding") return;
        // The kick angle counts from the final heading. Turn 0 with `kick=30` gives
        // "0.5,-0.866,0"; a sliding clip without a kick angle aims along Turn itself.
        Point aim = Point.Heading(Turn + (KickAngle ?? 0));
        Properties.Add(("balldirection", FormattableString.Invariant($"{aim.X:0.####},{aim.Y:0.####},0")));
    }

    void Set(string setting)
    {
        int equals = setting.IndexOf('=');
        string name = equals < 0 ? setting : setting[..equals], value = equals < 0 ? "" : setting[(equals + 1)..];
        switch (name)
        {
            case "frames": Frames = int.Parse(value); break;
            case "steps": Steps = int.Parse(value); break;
            case "touch": Touch = int.Parse(value); break;
            case "ball": Ball = value; break;
            case "body": BodyAngle = Number.Parse(value); break;
            case "kick": KickAngle = Number.Parse(value); break;
            case "plant": FootPlant = value; break;
            case "over": Overlay = value; break;
            case "step": StepToBall = Number.Parse(value); break;
            case "early": HasEarlySpeedChange = true; break;
            // Values other than "left" reset the flag, so a clip can undo its group's `foot=left`.
            case "foot": LeftFoot = value == "left"; break;
            case "left": Left = Number.ParseList(value); break;
            case "right": Right = Number.ParseList(value); break;
            default:
                // Dropping the earlier entry keeps one value per name when a clip repeats a
                // setting of its group.
                Properties.RemoveAll(p => p.Name == name);
                Properties.Add((name, value));
                break;
        }
    }
}
