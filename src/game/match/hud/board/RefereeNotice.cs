using Simulation;

namespace Game;

/// <summary>The referee's decisions, on a plate at the upper edge.</summary>
public sealed class RefereeNotice : MatchPart
{
    const float arrowDelay = 2.5f;

    Widget plate = null!;

    protected override void OnCreate() => plate = main.Node.Require<Widget>("match/n13");

    internal override void Listen() => On(MatchSignalKind.Notice, signal =>
    {
        bool kicksOff = signal.Text2 == "1";
        MatchEventNotify(LTLocalization.GetText(signal.Text), signal.A, (int)signal.B, kicksOff);
        // Each half begins with arrows in the direction of attack. If the opponents kick off, show them at once, because play
        // starts sooner.
        if (!kicksOff && signal.Text is "Game1" or "Game2" && match.GetUserSide() >= 0) hud.Grass.ShowAttackDirection();
    });

    /// <summary>Plays the widget's "in" animation, and "out" after some seconds.</summary>
    void ShowFor(Widget widget, float seconds)
    {
        widget.Visible = true;
        widget.Node.Stop("out");
        widget.Node.Play("in");
        widget.Node.Play("out", 1, seconds).Ended = () => widget.Visible = false;
    }

    /// <summary>Shows a notice. `changesEnds`: also shows the new direction of attack.</summary>
    internal void MatchEventNotify(string text, float seconds, int icon, bool changesEnds = false)
    {
        const float margin = 26, right = 18;
        Text title = plate.Node.Require<Text>("title");
        title.Value = text;
        title.Size = default;
        float width = title.Extent.X + 1;
        plate.Size = new(margin + width + right, plate.Size.Y);
        title.Size = new(width, plate.Size.Y);
        Pages colour = plate.Node.Require<Image>("icon").Pages("icon");
        colour.Index = Math.Clamp(icon, 0, colour.Names.Count - 1);
        ShowFor(plate, Math.Max(1.5f, seconds));
        if (changesEnds && match is { } played && played.GetUserSide() >= 0) After(arrowDelay, hud.Grass.ShowAttackDirection);
    }
}
