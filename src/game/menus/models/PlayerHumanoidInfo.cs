namespace LuaFramework;

/// <summary>The parts of a player model in the menus: clothes and visible parts of the body.</summary>
public sealed class PlayerHumanoidInfo : Component
{
    public Animator? animator;
    public Node? body, number, shirt, leader, label01, label03, wrister, hand, glove;
    public Model? bodyMesh, handMesh, numberMesh, shirtMesh;

    public void Init()
    {
        animator = Node.Find<Animator>();
        body = Node.Find("body");
        number = Node.Find("number");
        shirt = Node.Find("shirt");
        leader = Node.Find("leader");
        label01 = Node.Find("label01");
        label03 = Node.Find("label03");
        wrister = Node.Find("wrister");
        hand = Node.Find("hand");
        glove = Node.Find("glove");
        bodyMesh = body?.Find<Model>();
        handMesh = hand?.Find<Model>();
        numberMesh = number?.Find<Model>();
        shirtMesh = shirt?.Find<Model>();
        Node.Find<SHumanoidInfo>("rig")?.Bind(Node);
        if (label01 != null) label01.Active = false;
        if (label03 != null) label03.Active = false;
        if (glove != null) glove.Active = false;
    }

    /// <summary>The kit of coaches and other people off the pitch, and the shoulder width of women and boys relative to
    /// men.</summary>
    const string staffKit = "staff";
    const float womanShoulders = 0.86f, boyShoulders = 0.86f;

    bool isKeeper;

    /// <summary>Shows the clothes of an outfield player or of a goalkeeper, who wears gloves and long sleeves.</summary>
    public void Show(bool isGK)
    {
        isKeeper = isGK;
        SetMeshes(isGK ? "Keeper" : "Outfield", isGK, 1);
    }

    /// <summary>Selects the meshes for a kit: coats have a cut for women and one for men, and boys have thinner arms.</summary>
    internal void SetKit(string kit, string? wearer)
    {
        bool isWoman = wearer == PlayerKit.WomanTag;
        if (kit == staffKit) SetMeshes(isWoman ? "HerCoat" : "Coat", false, isWoman ? womanShoulders : 1);
        else if (wearer == PlayerKit.BoyTag && !isKeeper) SetMeshes("Boy", false, boyShoulders);
        else Show(isKeeper);
    }

    void SetMeshes(string kind, bool gloves, float shoulders)
    {
        if (glove != null) glove.Active = gloves;
        if (hand != null) hand.Active = !gloves;
        if (wrister != null) wrister.Active = false;
        foreach (Model part in Node.Children.Select(child => child.Find<Model>()).OfType<Model>())
        {
            string cut = part.Node == glove ? "Keeper" : part.Node == hand && kind == "Keeper" ? "Outfield" : kind;
            // Coats have no number.
            string mesh = $"PlayerModel/Body/High/{cut}_{part.Node.Name}";
            if (part.Enabled = Assets.Has<Mesh>(mesh)) part.Mesh = Assets.Load<Mesh>(mesh);
        }
        if (Node.Find<SHumanoidInfo>("rig") is { } rig) rig.SecondaryMotion.ShoulderWidth = shoulders;
    }
}
