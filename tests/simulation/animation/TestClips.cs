using System.Globalization;
using System.Text;

namespace Simulation.Tests;

/// <summary>A simple skeleton, and small clips for it with linear movements.</summary>
static class TestClips
{
    public static readonly Rig Rig = Rig.Parse("""
        node,player,,0,0,0
        node,body,player,0,0,9400
        node,middle,body,0,0,1000
        node,neck,middle,0,0,4600
        node,left_elbow,middle,1900,0,1200
        node,left_thigh,body,950,0,-300
        node,left_knee,left_thigh,0,0,-4300
        node,left_ankle,left_knee,0,0,-4000
        node,right_elbow,middle,-1900,0,1200
        node,right_thigh,body,-950,0,-300
        node,right_knee,right_thigh,0,0,-4300
        node,right_ankle,right_knee,0,0,-4000
        """);

    /// <summary>Returns the text of a clip whose root starts out along -y and has turned `turn` degrees to the left at its end.
    /// The body is turned by `facing` degrees throughout or, if that is `null`, turns with the root. Speeds are in metres per
    /// second.</summary>
    public static string Text(string type, double start = 0, double end = 0, double turn = 0, double? facing = null,
        int frames = 25, string extension = "", string properties = "")
    {
        var text = new StringBuilder("player");
        double x = 0, y = 0;
        for (int frame = 0; frame < frames; frame++)
        {
            if (frame > 0)
            {
                double progress = frames > 2 ? (frame - 1) / (double)(frames - 2) : 1;
                double step = (start + (end - start) * progress) / 100, angle = turn * progress * Math.PI / 180;
                x += step * Math.Sin(angle);
                y -= step * Math.Cos(angle);
            }
            text.Append(CultureInfo.InvariantCulture, $",{frame},{x:F6},{y:F6},0");
        }
        text.Append("\nbody").Append(Yaw(0, facing ?? 0)).Append(Yaw(frames - 1, facing ?? turn)).Append('\n');
        foreach (string bone in (string[])["middle", "left_thigh", "right_thigh", "left_knee", "right_knee"])
            text.Append(bone).Append(",0,0,0,0,1,").Append(frames - 1).Append(bone.StartsWith("left") ? ",0.3" : ",-0.2")
                .Append(",0,0,1\n");
        if (extension != "") text.Append("extension,football,").Append(extension).Append('\n');
        return text.Append($"<prop><type>{type}</type>{properties}</prop>\n").ToString();
    }

    static string Yaw(int frame, double degrees)
    {
        double half = degrees * Math.PI / 360;
        return string.Create(CultureInfo.InvariantCulture, $",{frame},0,0,{Math.Sin(half):F6},{Math.Cos(half):F6}");
    }

    public static AnimClip Parse(string name, string text)
    {
        var clip = new AnimClip();
        clip.AddExtension(AnimationLibrary.BallPointsExtension, new AnimationExtensionTable(clip));
        clip.ParseFromTextAsset(name, text);
        return clip;
    }

    public static readonly (string Name, string Text) Idle =
        ("000_idlelevel1", Text("movement", properties: "<idlelevel>1</idlelevel>"));

    /// <summary>The same templates as in the game's own clips, but without their poses.</summary>
    public static IEnumerable<(string Name, string Text)> Templates()
    {
        (double Speed, int[] Facings)[] sets = [(0, [0]), (3.5, [0, 45, 90, 135, 225, 270, 315]), (5, [0, 45, 90, 270, 315]),
            (7, [0])];
        foreach (var (speed, facings) in sets)
            foreach (int facing in facings)
                yield return ($"templates_v{(int)speed}_b{facing:000}",
                    Text("movement", speed, speed, facing: facing > 180 ? facing - 360 : facing));
    }

    public static AnimationLibrary Load(params (string Name, string Text)[] files)
    {
        var library = new AnimationLibrary();
        library.LoadClips([Idle, .. files], Rig);
        return library;
    }
}
