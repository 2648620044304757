namespace Engine;

/// <summary>Draws a mesh at its node, or deformed by bones. Any number of models with the same mesh, shader and texture are drawn
/// in one call, even if they differ in colour and in uniforms declared with `each` (see `ShaderFile`).</summary>
public sealed class Model : Component
{
    internal static readonly List<Model> All = [];

    Material[] materials = [new()];

    public Mesh? Mesh { get; set; }
    /// <summary>One material for each part of the mesh. Models do not share materials.</summary>
    public Material[] Materials { get => materials; set => materials = value.Length > 0 ? value : [new()]; }
    public Material Material { get => materials[0]; set => materials[0] = value; }

    /// <summary>Bones of a skinned mesh. They determine where it is drawn; the position of the model's own node is
    /// ignored.</summary>
    public Node[] Bones { get; set; } = [];

    /// <summary>Size on the screen in pixels below which the simplified mesh is drawn at normal `Quality`; 0: the default size.
    /// If it is set, the simplified mesh never casts a shadow.</summary>
    public float FarBelow { get; set; }
    /// <summary>Below this size in pixels, nothing is drawn: for names that would be illegible.</summary>
    public float Least { get; set; }

    /// <summary>Whether the model casts a shadow on the ground.</summary>
    public bool Casts { get; set; }

    Matrix4x4[]? frozenPose;

    /// <summary>Keeps the current pose, whatever the bones do from now on.</summary>
    public void FreezePose() => frozenPose = [.. Bones.Select(static bone => bone.World)];

    /// <summary>Makes the model follow its bones again.</summary>
    public void UnfreezePose() => frozenPose = null;

    internal Matrix4x4 GetBoneTransform(int bone) => frozenPose?[bone] ?? Bones[bone].World;

    /// <summary>Draws a mesh without a node, in the frame of this tick only.</summary>
    public static void Draw(Mesh mesh, Matrix4x4 transform, Material material, int layer = 0) =>
        RenderQueue.DrawOnce(mesh, transform, material, layer);

    // First row of the bones in the instance table, and the version of the table and the bind poses for which they were written.
    internal long BonesVersion = -1;
    internal Matrix4x4[]? BonesBindPoses;
    internal int BonesRow;

    protected override void OnEnable() => All.Add(this);
    protected override void OnDisable() => All.Remove(this);
}
