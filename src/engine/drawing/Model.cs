namespace Engine;

/// <summary>A mesh in its node's place, or bent by bones. Models of one mesh, shader and picture are drawn at once,
/// however many they are: their colours and "each" values may differ.</summary>
public class Model : Component
{
    internal static readonly List<Model> All = [];

    Material[] materials = [new()];

    public virtual Mesh? Mesh { get; set; }
    /// <summary>Each model has its own.</summary>
    public Material[] Materials { get => materials; set => materials = value.Length > 0 ? value : [new()]; }
    public Material Material { get => materials[0]; set => materials[0] = value; }

    /// <summary>With bones it is skinned: they place the points, and the own node does not count.</summary>
    public Node[] Bones { get; set; } = [];

    /// <summary>The mesh's far copy is drawn where it is smaller than so many pixels, and throws no shadow; 0: as the quality
    /// says.</summary>
    public float FarBelow { get; set; }
    /// <summary>Nothing is drawn where it is smaller than so many: a name that nobody could read.</summary>
    public float Least { get; set; }

    /// <summary>Throws a shadow on the ground.</summary>
    public bool Casts { get; set; }

    Matrix4x4[]? held;

    /// <summary>Stands still from now on as its bones are at this moment, whatever they do.</summary>
    public void Hold() => held = [.. Bones.Select(static bone => bone.World)];

    /// <summary>Moves with its bones again.</summary>
    public void Follow() => held = null;

    internal Matrix4x4 Pose(int bone) => held?[bone] ?? Bones[bone].World;

    /// <summary>Draws it in this tick's picture, without a node.</summary>
    public static void Draw(Mesh mesh, Matrix4x4 at, Material with, int layer = 0) => Renderer.Once(mesh, at, with, layer);

    // Where this picture's table has its bones.
    internal long TableView = -1;
    internal Matrix4x4[]? TableBinds;
    internal int TableRow;

    internal virtual Matrix4x4 Place => Node.World;
    /// <summary>Called before each camera draws it.</summary>
    internal virtual void Shape(Camera camera) { }

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
