using System.Drawing;

namespace Engine;

/// <summary>A camera, which looks along its node's forward axis.</summary>
public sealed class Camera : Component
{
    internal static readonly List<Camera> All = [];

    /// <summary>Vertical field of view, in degrees.</summary>
    public float Fov { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 500;
    /// <summary>Above 0: an orthographic camera that shows this height, in metres.</summary>
    public float Height { get; set; }
    /// <summary>The camera's part of the window, from 0 to 1, measured from the top left corner.</summary>
    public RectangleF View { get; set; } = new(0, 0, 1, 1);
    /// <summary>Bit mask of the layers that the camera draws.</summary>
    public int Layers { get; set; } = -1;
    /// <summary>If set, the camera only draws what is below this node.</summary>
    public Node? Only { get; set; }
    /// <summary>If set, the camera draws everything with this shader.</summary>
    public string? Shader { get; set; }
    public Texture? Target { get; set; }
    /// <summary>The part of the camera's image that is rendered, from 0 to 1, measured from the top left corner. Parts that
    /// something else covers need no drawing. The rest of `Target` stays as it was, so that a large image can be rendered over
    /// several ticks.</summary>
    public RectangleF RenderedArea { get; set; } = new(0, 0, 1, 1);
    /// <summary>Post-processing effects for `Target`. Each of these shaders gets the result of the one before.</summary>
    public Material[] Effects { get; set; } = [];
    internal Texture? EffectBuffer;
    /// <summary>Cameras with higher values draw over those with lower ones.</summary>
    public int Sorting { get; set; }
    public Color Background { get; set; } = new(0.35f, 0.55f, 0.8f, 1);
    /// <summary>Drawn where nothing else is. In its shader, "world - eye" is the viewing direction.</summary>
    public Material? Sky { get; set; }

    /// <summary>Background image that replaces the sky: what another camera sees beyond the far plane of this one.</summary>
    public Texture? Backdrop { get; set; }

    /// <summary>The first camera that renders to the window.</summary>
    public static Camera? Main
    {
        get
        {
            Camera? first = null;
            foreach (Camera camera in All)
                if (camera.Target == null && (first == null || CompareOrder(camera, first) < 0)) first = camera;
            return first;
        }
    }

    /// <summary>Compares cameras by the order in which they render. Those with a render target come first, as others may show its
    /// image.</summary>
    internal static int CompareOrder(Camera a, Camera b) =>
        (a.Target == null, a.Sorting, a.CreationIndex).CompareTo((b.Target == null, b.Sorting, b.CreationIndex));

    internal Vector2 Resolution => Target is { } target ? new(target.Width, target.Height)
        : new(App.Width * View.Width, App.Height * View.Height);

    /// <summary>Pixels per metre at a distance of one metre.</summary>
    internal float FocalLength => Height > 0 ? Resolution.Y / Height : Resolution.Y / 2 / MathF.Tan(Fov * MathF.PI / 360);

    internal Matrix4x4 ViewMatrix
    {
        get
        {
            Matrix4x4 at = Matrix4x4.CreateFromQuaternion(Node.WorldRotation);
            at.Translation = Node.WorldPosition;
            return Maths.Invert(at);
        }
    }

    /// <summary>The projection matrix: left-handed, with a depth from -1 to 1, as in OpenGL.</summary>
    internal Matrix4x4 Projection
    {
        get
        {
            Vector2 pixels = Resolution;
            float aspect = pixels.X / MathF.Max(1, pixels.Y), depth = Far - Near;
            if (Height > 0)
                return new(2 / (Height * aspect), 0, 0, 0, 0, 2 / Height, 0, 0, 0, 0, 2 / depth, 0, 0, 0,
                    -(Far + Near) / depth, 1);
            float y = 1 / MathF.Tan(Fov * MathF.PI / 360);
            return new(y / aspect, 0, 0, 0, 0, y, 0, 0, 0, 0, (Far + Near) / depth, 1, 0, 0, -2 * Far * Near / depth, 0);
        }
    }

    /// <summary>Converts a position in the scene to pixels from the top left corner. Z is the distance from the camera, negative
    /// behind it.</summary>
    public Vector3 ToScreen(Vector3 world)
    {
        Vector3 viewPosition = Vector3.Transform(world, ViewMatrix);
        Vector4 clip = Vector4.Transform(viewPosition, Projection);
        float w = MathF.Abs(clip.W) < 1e-6f ? 1e-6f : clip.W;
        Vector2 pixels = Resolution, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        return new(corner.X + (clip.X / w + 1) / 2 * pixels.X, corner.Y + (1 - clip.Y / w) / 2 * pixels.Y, viewPosition.Z);
    }

    /// <summary>Converts pixels from the top left corner to a position in the scene, at the distance `screen.Z` from the
    /// camera.</summary>
    public Vector3 ToWorld(Vector3 screen)
    {
        Vector2 pixels = Resolution, corner = Target != null ? default : new(View.X * App.Width, View.Y * App.Height);
        Matrix4x4 projection = Projection;
        float x = (screen.X - corner.X) / pixels.X * 2 - 1, y = 1 - (screen.Y - corner.Y) / pixels.Y * 2;
        float depth = Height > 0 ? 1 : screen.Z;
        Vector3 viewPosition = new(x * depth / projection.M11, y * depth / projection.M22, screen.Z);
        return Vector3.Transform(viewPosition, Maths.Invert(ViewMatrix));
    }

    /// <summary>Whether the camera draws models of this node.</summary>
    internal bool CanSee(Node node) => (Layers >> node.Layer & 1) != 0 && (Only == null || node.IsSameOrBelow(Only));

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
