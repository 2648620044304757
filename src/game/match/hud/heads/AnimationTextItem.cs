namespace Game;

/// <summary>A pooled item above a player's head, usually a floating text.</summary>
public class AnimationTextItem(Node node)
{
    public Node itemTransform { get; } = node;
    public Text? itemText { get; init; }

    public virtual void Clear()
    {
        if (itemText != null) itemText.Value = "";
        itemTransform.Stop();
    }
}

/// <summary>A text that fades in and out.</summary>
public class AnimatedTip(Node node) : AnimationTextItem(node)
{
    /// <summary>Starts the animation, or restarts it.</summary>
    public virtual void Play() => itemTransform.Play("in");
    public void Stop() => itemTransform.Stop();
}

/// <summary>The name of a tactic routine, with its power.</summary>
public sealed class TextTip(Node node) : AnimatedTip(node)
{
    public Text powerText { get; } = node.Require<Text>("Bg/Power");
}

/// <summary>A skill's name and its icon, which bursts into sparks, above a bar of the remaining time.</summary>
public sealed class SkillTip(Node node) : AnimatedTip(node)
{
    readonly Widget particles = node.Require<Widget>("particles");
    readonly Image icon = node.Require<Image>("Icon");

    public override void Play()
    {
        base.Play();
        foreach (Node particle in particles.Node.Children) particle.Play("in");
    }

    /// <summary>Places the icon to the left of the centred name.</summary>
    public void ShowIcon(string iconAddress)
    {
        const float gap = 6;
        icon.Source = iconAddress;
        icon.At = icon.At with { X = -KeyGuide.Measure(itemText!) / 2 - icon.Size.X - gap };
        particles.At = particles.At with { X = icon.At.X + icon.Size.X / 2 };
    }

    readonly Widget time = node.Require<Widget>("time");
    readonly Image bar = node.Require<Image>("time/bar");

    /// <summary>Colour of the bar, which stands for the skill's rarity.</summary>
    public Color Colour { set => bar.Color = value; }

    /// <summary>Shows the fraction of the time that is left. 0 hides the bar.</summary>
    public void ShowTime(float left)
    {
        time.Visible = left > 0;
        bar.Fill = left;
    }
}

/// <summary>A value that a player gains or loses. Values of the user's team stand out.</summary>
public sealed class ValueTip(Node node) : AnimatedTip(node)
{
    readonly Text selfText = node.Require<Text>("Self"), enemyText = node.Require<Text>("Enemy");

    public void ShowValue(bool own, string text, Color colour)
    {
        (selfText.Visible, enemyText.Visible) = (own, !own);
        (own ? selfText : enemyText).Value = text;
        selfText.Color = colour;
        Play();
    }
}
