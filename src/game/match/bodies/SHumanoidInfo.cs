using Simulation;

namespace Game;

/// <summary>The skeleton of a player's model: bones by name, attachment points for effects, and foot IK, which runs after the
/// clip has posed the bones.</summary>
public sealed partial class SHumanoidInfo : Component
{
    internal const int BoneCount = 15, Body = (int)HumanoidNode.body, Middle = (int)HumanoidNode.middle,
        Spine = (int)HumanoidNode.spine, Neck = (int)HumanoidNode.neck, LeftShoulder = (int)HumanoidNode.left_shoulder,
        RightShoulder = (int)HumanoidNode.right_shoulder, LeftElbow = (int)HumanoidNode.left_elbow,
        RightElbow = (int)HumanoidNode.right_elbow, LeftThigh = (int)HumanoidNode.left_thigh,
        RightThigh = (int)HumanoidNode.right_thigh, LeftKnee = (int)HumanoidNode.left_knee,
        RightKnee = (int)HumanoidNode.right_knee, LeftAnkle = (int)HumanoidNode.left_ankle,
        RightAnkle = (int)HumanoidNode.right_ankle;

    static readonly string[] names = Enum.GetNames<HumanoidNode>();

    /// <summary>Indexed by `HumanoidNode`; the first is the model itself.</summary>
    internal Node[] Bones { get; private set; } = [];
    internal SecondaryMotion SecondaryMotion { get; private set; } = null!;

    CachedTransform? effectRootRef, talentRootRef, wingsRootRef;
    HeadLookController? headLook;

    public int DataBaseID { get; set; }
    public int TeamID { get; set; }
    /// <summary>Node on the ground below the player, to which replays attach his effects.</summary>
    public Node ReplayEffectRoot { get; private set; } = null!;

    public override int Order => 30;

    internal static int IndexOf(string bone)
    {
        int index = Array.IndexOf(names, bone);
        return index is > 0 and < BoneCount ? index : throw new KeyNotFoundException($"Unknown bone \"{bone}\".");
    }

    protected override void OnCreate()
    {
        Bones = new Node[BoneCount];
        Bones[0] = Node;
        SecondaryMotion = new(Bones);
        foreach (HumanoidNodeRef bone in GameContent.Instance.Rig.Nodes.Skip(1)) MakeBone(bone);
        Bind(Node);
        headLook = Node.Find<HeadLookController>() ?? Node.Add<HeadLookController>(look =>
        {
            look.segments = [new() { firstTransform = Bones[Neck], lastTransform = Bones[Neck], maxBendingAngle = 65 }];
            look.effect = 0;
        });
        ReplayEffectRoot = new("ReplayRoot", Node);
        ReplayEffectRoot.Add<ReplayEffectPosRotHold>().Init(new(0, 0.05f, 0));
    }

    /// <summary>Finds a bone in the model. If the model lacks it, creates it from the rig.</summary>
    void MakeBone(HumanoidNodeRef bone)
    {
        int index = IndexOf(bone.name);
        Node parent = bone.parentName == "player" ? Node : Bones[IndexOf(bone.parentName)];
        Bones[index] = parent.Find<Node>(bone.name) ?? new Node(bone.name, parent) { Position = bone.offset.ToSceneVector() };
    }

    /// <summary>Binds the skinned parts below a node to the bones of this model. Searches only the bones for a name, since a part
    /// of the model is also called "body".</summary>
    internal void Bind(Node parts)
    {
        foreach (Model part in parts.All<Model>())
            if (part.Mesh is { BoneNames.Length: > 0 } mesh)
                part.Bones = [.. mesh.BoneNames.Select((name, i) => SecondaryMotion.FindBone(mesh, i) ?? Bones[IndexOf(name)])];
    }

    /// <summary>Binds a head to the bones. Returns false and removes the head if it refers to unknown bones, as a head from an
    /// update may.</summary>
    internal bool TryBindHead(Node head, string name)
    {
        try
        {
            Bind(head);
            return true;
        }
        catch (KeyNotFoundException)
        {
            Log.Error("头模骨骼层级错误" + name); // the head uses bones that the model does not have
            head.Destroy();
            return false;
        }
    }

    // Attachment points

    public void AddEffectRoot(Node node) => effectRootRef = new(node);
    public void AddTalentRoot(Node node) => talentRootRef = new(node);
    public void AddWingsRoot(Node node) => wingsRootRef = new(node);

    /// <summary>Returns the node on the ground below the player to which the effect of an active skill is attached.</summary>
    public Node? GetTalentRoot() => talentRootRef?.GetTransform();

    /// <summary>Shows or hides the player's effects. Hidden ones keep running.</summary>
    public void ShowEffectAndTalenRoot(bool show)
    {
        foreach (CachedTransform? root in (ReadOnlySpan<CachedTransform?>)[effectRootRef, talentRootRef, wingsRootRef])
            if (show) root?.Show();
            else root?.Hide();
    }

    public Node? GetNode(HumanoidNode node) => node switch
    {
        HumanoidNode.root => effectRootRef?.GetTransform(),
        HumanoidNode.wings_root => wingsRootRef?.GetTransform(),
        _ => (int)node is > 0 and < BoneCount ? Bones[(int)node] : null,
    };

    public Node? GetEffectRoot(HumanoidNode node = HumanoidNode.root) => GetNode(node);

    /// <summary>Appends to `nodes` those that replays record.</summary>
    public void GetTransforms(List<Node> nodes) => nodes.AddRange(Bones);

    /// <summary>Makes the head look at a point, in the current pose only.</summary>
    public void SetLookTarget(Vector3 target, float effect)
    {
        if (headLook.Alive() is not { } look) return;
        look.target = target;
        look.effect = effect;
    }
}
