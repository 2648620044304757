namespace LuaFramework;

/// <summary>The parts of a man in the menus: what he wears and what of him can be seen.</summary>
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

    /// <summary>Keepers wear gloves and long sleeves.</summary>
    public void Show(bool isGK)
    {
        if (glove != null) glove.Active = isGK;
        if (hand != null) hand.Active = !isGK;
        if (wrister != null) wrister.Active = false;
        string kind = isGK ? "Keeper" : "Outfield";
        foreach (Model part in Node.Children.Select(child => child.Find<Model>()).OfType<Model>())
            if (part.Node != hand && part.Node != glove
                && Assets.Load<Mesh>($"PlayerModel/Body/High/{kind}_{part.Node.Name}") is { } mesh)
                part.Mesh = mesh;
    }
}
