using Simulation;

namespace Game;

/// <summary>One part of the HUD over a match. Each part finds its own widgets, subscribes to the match itself, and is updated in
/// every tick of play.</summary>
public abstract class MatchPart : Component
{
    internal MatchPanelView hud = null!;

    /// <summary>Speed for `MoveTowards` that fades within a fifth of a second.</summary>
    protected const float QuickFadeSpeed = 5;

    protected Launch launch => hud.Launch;
    protected CameraFollow? matchCamera => launch.Scene?.Camera;
    /// <summary>The match that is shown. Available from `Begin` on.</summary>
    protected MatchSimulation match => hud.Match!;
    protected TeamLook[] looks => hud.Looks;
    protected Widget main => hud.Main;
    protected KeyGuide keyGuide => hud.KeyGuide;
    protected HudStyle style => hud.Style;

    /// <summary>Subscribes to signals of the match.</summary>
    internal virtual void Listen() { }

    protected void On(MatchSignalKind kind, Action<MatchSignal> call) => launch.Signals.On(kind, this, call);

    /// <summary>Prepares the widgets, when the match is loaded and its players are on the pitch.</summary>
    internal virtual void Begin() { }

    /// <summary>Updates the widgets in every tick, except during replays and pauses. `live`: the ball is in play.</summary>
    internal virtual void UpdateWidgets(bool live) { }

    /// <summary>Cancels pending calls, when the match has ended.</summary>
    internal virtual void End() => Cancel();

    // Widgets

    /// <summary>Creates a layout. Uses the copy that was preloaded for this match, if there is one.</summary>
    internal static Node MakePreloaded(string name, Node parent)
    {
        if (SceneBattleResManager.inst.Alive()?.GetObj(name) is not { } made) return Assets.Make("ui://Match/" + name, parent)!;
        made.Move(parent);
        return made;
    }

    /// <summary>Like `MakePreloaded`, in the size of the window, so that widgets anchored to an edge move there at
    /// once.</summary>
    internal static Widget MakePreloadedFullScreen(string name, Node parent)
    {
        Widget made = MakePreloaded(name, parent).Require<Widget>();
        made.Size = parent.Require<Widget>().Size;
        return made;
    }

    internal static void ShowCrest(Image image, TeamLook look)
    {
        image.Visible = look.Crest != null;
        if (look.Crest == null) return;
        // Don't repeat the texture, or filtering would show a thin line of the opposite edge.
        (image.Texture, look.Crest.Repeats) = (look.Crest, false);
    }

    /// <summary>Opens a panel over the match.</summary>
    protected Node Open(string layout)
    {
        Node canvas = new("panel", Node.Parent);
        canvas.Add<Canvas>().Sorting = 100;
        Node panel = Assets.Make(layout, canvas)!;
        panel.Play("in");
        return panel;
    }

    /// <summary>Connects a panel's buttons. The first one gets the focus, so it should be the most common choice.</summary>
    protected static void ConnectButtons(Node panel, params (string Name, Action Call)[] choices)
    {
        foreach (var (name, call) in choices) panel.Require<Widget>("list/" + name).Clicked = call;
        panel.Require<Widget>("list/" + choices[0].Name).Focused = true;
    }

    protected static float MoveTowards(float value, float goal, float speed) =>
        value + Math.Clamp(goal - value, -speed * App.Delta, speed * App.Delta);

    protected static void FadeIn(Widget widget)
    {
        widget.Visible = true;
        Tween.StopAll(widget);
        float from = widget.Alpha >= 1 ? 0 : widget.Alpha;
        Tween.Run(widget, 0.2f, t => widget.Alpha = from + (1 - from) * t);
    }

    internal static void FadeOut(Widget widget)
    {
        Tween.StopAll(widget);
        Tween.Run(widget, 0.25f, t => widget.Alpha = 1 - t).Ended = () => widget.Visible = false;
    }
}
