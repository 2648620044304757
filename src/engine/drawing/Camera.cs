using System.Drawing;

namespace Engine;

/// <summary>Looks along its node's forward.</summary>
public sealed class Camera : Component
{
    internal static readonly List<Camera> All = [];

    /// <summary>Vertical, in degrees.</summary>
    public float Fov { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 500;
    /// <summary>Above 0: no perspective, and this many metres from top to bottom.</summary>
    public float Height { get; set; }
    /// <summary>Its part of the window, from 0 to 1, counted from the top left corner.</summary>
    public RectangleF View { get; set; } = new(0, 0, 1, 1);
    /// <summary>Bit n: draws what is in layer n.</summary>
    public int Layers { get; set; } = -1;
    /// <summary>Draws only what hangs below this node.</summary>
    public Node? Only { get; set; }
    /// <summary>Draws everything with this shader.</summary>
    public string? Shader { get; set; }
    public Texture? Target { get; set; }
    /// <summary>The part of its picture that is drawn, from 0 to 1, counted from the top left corner. What something else covers
    /// costs nothing then. In its Target the rest stays as it was: so a large picture can be made in several ticks.</summary>
    public RectangleF Drawn { get; set; } = new(0, 0, 1, 1);
    /// <summary>What becomes of the picture in its Target, one after the other:
    /// each of these shaders finds there what the one before has left.</summary>
    public Material[] Effects { get; set; } = [];
    internal Texture? Before;
    /// <summary>Later ones draw over earlier ones.</summary>
    public int Sorting { get; set; }
    public Color Background { get; set; } = new(0.35f, 0.55f, 0.8f, 1);
    /// <summary>Drawn where nothing else is. Its shader finds the direction of sight in "world - eye".</summary>
    public Material? Sky { get; set; }

    /// <summary>What another camera sees of things that are further away than all that this one draws. It takes the place of the
    /// sky.</summary>
    public Texture? Beyond { get; set; }

    /// <summary>The one whose picture fills the window.</summary>
    public static Camera? Main
    {
        get
        {
            Camera? first = null;
            foreach (Camera one in All)
                if (one.Target == null && (first == null || InTurn(one, first) < 0)) first = one;
            return first;
        }
    }

    /// <summary>Pictures that others show come first.</summary>
    internal static int InTurn(Camera a, Camera b) =>
        (a.Target == null, a.Sorting, a.Age).CompareTo((b.Target == null, b.Sorting, b.Age));

    internal Vector2 Pixels => Target is { } target ? new(target.Width, target.Height)
        : new(App.Width * View.Width, App.Height * View.Height);

    /// <summary>Pixels that a metre takes at a distance of one.</summary>
    internal float Focal => Height > 0 ? Pixels.Y / Height : Pixels.Y / 2 / MathF.Tan(Fov * MathF.PI / 360);

    internal Matrix4x4 Sight
    {
        get
        {
            Matrix4x4 at = Matrix4x4.CreateFromQuaternion(Node.WorldRotation);
            at.Translation = Node.WorldPosition;
            return Maths.Invert(at);
        }
    }

    /// <summary>Left-handed, depth -1 to 1 as the graphics card wants it.</summary>
    internal Matrix4x4 Projection
    {
        get
        {
            Vector2 pixels = Pixels;
            float aspect = pixels.X / MathF.Max(1, pixels.Y), depth = Far - Near;
            if (Height > 0)
                return new(2 / (Height * aspect), 0, 0, 0, 0, 2 / Height, 0, 0, 0, 0, 2 / depth, 0, 0, 0,
                    -(Far + Near) / depth, 1);
            float y = 1 / MathF.Tan(Fov * MathF.PI / 360);
            return new(y / aspect, 0, 0, 0, 0, y, 0, 0, 0, 0, (Far + Near) / depth, 1, 0, 0, -2 * Far * Near / depth, 0);
        }
    }

    /// <summary>Pixels from the top left corner, and the distance from the camera: below 0 it is behind it.</summary>
    public Vector3 ToScreen(Vector3 world)
    {
        Vector3 seen = Vector3.Transform(world, Sight);
        Vector4 clip = Vector4.Transform(seen, Projection);
        float w = MathF.Abs(clip.W) < 1e-6f ? 1e-6f : clip.W;
        Vector2 pixels = Pixels, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        return new(corner.X + (clip.X / w + 1) / 2 * pixels.X, corner.Y + (1 - clip.Y / w) / 2 * pixels.Y, seen.Z);
    }

    /// <summary>The point at the distance screen.Z from the camera.</summary>
    public Vector3 ToWorld(Vector3 screen)
    {
        Vector2 pixels = Pixels, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        Matrix4x4 projection = Projection;
        float x = (screen.X - corner.X) / pixels.X * 2 - 1, y = 1 - (screen.Y - corner.Y) / pixels.Y * 2;
        float deep = Height > 0 ? 1 : screen.Z;
        Vector3 seen = new(x * deep / projection.M11, y * deep / projection.M22, screen.Z);
        return Vector3.Transform(seen, Maths.Invert(Sight));
    }

    /// <summary>Whether what hangs at this node belongs into its picture.</summary>
    internal bool Films(Node node) => (Layers >> node.Layer & 1) != 0 && (Only == null || node.IsBelow(Only));

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
