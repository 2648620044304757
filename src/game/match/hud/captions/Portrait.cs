using Simulation;

namespace Game;

/// <summary>A player's small portrait: his head, in the colours of his team.</summary>
sealed class Portrait
{
    readonly Image back, shirt, face, hair;

    public Portrait(Node parent, float size)
    {
        Root = new Node("portrait", parent).Add<Widget>();
        (back, shirt, face, hair) = (Layer("faceback"), Layer("faceshirt"), Layer("face"), Layer("hair"));
        (back.Source, shirt.Source) = ("ui://Match/faceback", "ui://Match/faceshirt");

        Image Layer(string name)
        {
            Image layer = GImagePool.Dequeue(name, Root.Node);
            (layer.Size, layer.Touchable) = (new(size), false);
            return layer;
        }
    }

    /// <summary>Returns the images to their pool.</summary>
    public void Release()
    {
        foreach (Image layer in (Image[])[back, shirt, face, hair]) GImagePool.Enqueue(layer);
        Root.Node.Destroy();
    }

    public Widget Root { get; }

    public void Show(PlayerData player, Color teamColor)
    {
        LoadPortraitURL(PlayerKit.GetPortrait(player));
        back.Color = teamColor;
        shirt.Color = Vector4.Lerp(teamColor, Color.One, HudStyle.IsDark(teamColor) ? 0.25f : 0.12f) with { W = 1 };
        face.Color = PlayerKit.ToColor(player.Skincolor) with { W = 1 };
        hair.Color = new(PlayerKit.GetHairColour(player), 1);
    }

    /// <summary>Loads the images of a head and its hair. Players without a head of their own get the default one, as on the
    /// pitch.</summary>
    void LoadPortraitURL(string head)
    {
        if (!Assets.Has<Texture>(head.Replace("ui://", "ui/"))) head = "ui://PlayerPortrait/default";
        (face.Source, hair.Source) = (head, head + "_hair");
    }
}
