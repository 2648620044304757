using Simulation;

namespace Game;

/// <summary>Outlines a player's zone on the pitch, and its mirror image on the other wing.</summary>
public sealed class DrawArea : Component
{
    /// <summary>A metre in the simulation's unit of 0.1 mm. Zones are rounded to whole metres.</summary>
    const long metre = 10000;
    const float lineWidth = 0.08f, low = 0.1f, high = 0.11f;

    readonly List<Mark> lines = [];
    readonly Mark[] lights = new Mark[2];
    readonly Vector3[] points = new Vector3[16];
    MatchPlayer? shownPlayer;

    public static DrawArea? Instance { get; private set; }

    /// <summary>Visible lines.</summary>
    public IEnumerable<Mark> Lines => lines.Where(static line => line.Node.Active);

    protected override void OnCreate()
    {
        Instance = this;
        for (int i = 0; i < lights.Length; i++) lights[i] = Make("light", MarkShape.Zone, 0);
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    Mark Make(string name, MarkShape shape, float width)
    {
        Node node = new(name, Node) { Active = false };
        return node.Add<Mark>(mark => (mark.Shape, mark.Width, mark.Own) = (shape, width, true));
    }

    /// <summary>Outlines an area for a player. `area`: two corners as x1, z1, x2, z2, for a team that defends the goal at -x.
    /// Repeated calls for the same player are ignored until `Hide`.</summary>
    public void AddLine(long[] area, MatchPlayer player)
    {
        if (shownPlayer != null && (player == null || player.GetPlayerIndex() == shownPlayer.GetPlayerIndex())) return;
        shownPlayer = player;
        float At(int i) => i < area.Length ? area[i] / metre : 0;
        int side = -player.GetTeam().GetDefendedSide();
        var (x1, z1, x2, z2) = (At(0) * side, At(1), At(2) * side, At(3));
        for (int wing = 0; wing < 2; wing++, (z1, z2) = (-z1, -z2))
        {
            ReadOnlySpan<(float X, float Z)> corners = [(x1, z1), (x1, z2), (x2, z2), (x2, z1)];
            for (int i = 0; i < 4; i++)
            {
                var (from, to) = (corners[i], corners[(i + 1) % 4]);
                // The lines slope slightly, so that at most corners one is drawn above the other.
                points[8 * wing + 2 * i] = new(from.X, i + wing == 0 ? low : high, from.Z);
                points[8 * wing + 2 * i + 1] = new(to.X, i + wing == 0 ? high : low, to.Z);
            }
            lights[wing].Node.Position = new((x1 + x2) / 2, low - 0.01f, (z1 + z2) / 2);
            lights[wing].Size = new(Math.Abs(x1 - x2), Math.Abs(z1 - z2));
            lights[wing].Node.Active = true;
        }
        AddLine(points);
    }

    /// <summary>Draws a line between each pair of points: the first and second, the third and fourth, and so on.</summary>
    public void AddLine(IReadOnlyList<Vector3> ends)
    {
        for (int i = 0; i < ends.Count / 2; i++)
        {
            if (i == lines.Count) lines.Add(Make("line", MarkShape.Line, lineWidth));
            Vector3 offset = ends[2 * i + 1] - ends[2 * i];
            lines[i].Size = new(offset.Length(), 0);
            lines[i].Node.Position = (ends[2 * i] + ends[2 * i + 1]) / 2;
            lines[i].Node.Angles = new(0, -MathF.Atan2(offset.Z, offset.X) * 180 / MathF.PI, 0);
            lines[i].Node.Active = true;
        }
    }

    public void Hide()
    {
        shownPlayer = null;
        foreach (Mark mark in (IEnumerable<Mark>)[.. lines, .. lights]) mark.Node.Active = false;
    }
}
