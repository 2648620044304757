using System.Drawing;

namespace Engine;

/// Looks along its node's forward.
public sealed class Camera : Component
{
    internal static readonly List<Camera> All = [];

    /// Vertical, in degrees.
    public float Fov { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 500;
    /// Above 0: no perspective, and this many metres from top to bottom.
    public float Height { get; set; }
    /// Its part of the window, from 0 to 1, counted from the top left corner.
    public RectangleF View { get; set; } = new(0, 0, 1, 1);
    /// Bit n: draws what is in layer n.
    public int Layers { get; set; } = -1;
    /// Draws only what hangs below this node.
    public Node? Only { get; set; }
    /// Draws everything with this shader.
    public string? Shader { get; set; }
    public Texture? Target { get; set; }
    /// The part of its Target that it draws, from one height to another, 0 to 1. The rest stays as it was: so a large picture
    /// can be made in several ticks.
    public (float From, float To) Band { get; set; } = (0, 1);
    /// What becomes of the picture in its Target, one after the other:
    /// each of these shaders finds there what the one before has left.
    public Material[] Effects { get; set; } = [];
    internal Texture? Before;
    /// Later ones draw over earlier ones.
    public int Sorting { get; set; }
    public Color Background { get; set; } = new(0.35f, 0.55f, 0.8f, 1);
    /// Drawn where nothing else is. Its shader finds the direction of sight in "world - eye".
    public Material? Sky { get; set; }

    /// What another camera sees of things that are further away than all that this one draws. It takes the place of the sky.
    public Texture? Beyond { get; set; }

    /// The one whose picture fills the window.
    public static Camera? Main => All.Where(one => one.Target == null).MinBy(one => (one.Sorting, one.Age));

    internal Vector2 Pixels => Target is { } target ? new(target.Width, target.Height)
        : new(App.Width * View.Width, App.Height * View.Height);

    /// Pixels that a metre takes at a distance of one.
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

    /// Left-handed, depth -1 to 1 as the graphics card wants it.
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

    /// Pixels from the top left corner, and the distance from the camera: below 0 it is behind it.
    public Vector3 ToScreen(Vector3 world)
    {
        Vector3 seen = Vector3.Transform(world, Sight);
        Vector4 clip = Vector4.Transform(seen, Projection);
        float w = MathF.Abs(clip.W) < 1e-6f ? 1e-6f : clip.W;
        Vector2 pixels = Pixels, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        return new(corner.X + (clip.X / w + 1) / 2 * pixels.X, corner.Y + (1 - clip.Y / w) / 2 * pixels.Y, seen.Z);
    }

    /// The point at the distance screen.Z from the camera.
    public Vector3 ToWorld(Vector3 screen)
    {
        Vector2 pixels = Pixels, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        Matrix4x4 projection = Projection;
        float x = (screen.X - corner.X) / pixels.X * 2 - 1, y = 1 - (screen.Y - corner.Y) / pixels.Y * 2;
        float deep = Height > 0 ? 1 : screen.Z;
        Vector3 seen = new(x * deep / projection.M11, y * deep / projection.M22, screen.Z);
        return Vector3.Transform(seen, Maths.Invert(Sight));
    }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
