namespace Game;

// Clips that display something. If an object they refer to is missing, that step is skipped.

public sealed class FocusControlTrack : Track<FocusControlAsset>;

/// <summary>Brings a part of a panel to the front, with a mask behind it and a tip beside it.</summary>
public sealed class FocusControlAsset : ClipAsset
{
    public string focus = "", mask = "", transparentMask = "", tips = "", tipsString = "", tipsRoot = "", anim = "", pd = "";
    public Vector3 tipsPos, tipsScale = Vector3.One;
    public bool clickToSkip;
    public int skipTo;

    public override ClipBehaviour Create(Director director) => new FocusControlBehaviour(this, director);
}

sealed class FocusControlBehaviour(FocusControlAsset clip, Director director) : ClipBehaviour
{
    readonly Node? focus = director.Resolve<Node>(clip.focus), mask = director.Resolve<Node>(clip.mask),
        transparentMask = director.Resolve<Node>(clip.transparentMask), tips = director.Resolve<Node>(clip.tips),
        tipsRoot = director.Resolve<Node>(clip.tipsRoot), anim = director.Resolve<Node>(clip.anim);
    readonly Director? pd = director.Resolve<Director>(clip.pd);
    bool played, closed;

    public override void OnStart()
    {
        ToFront(mask);
        if (tips.Alive() is { } tip)
        {
            tip.Active = true;
            if ((tipsRoot.Alive() ?? focus.Alive()) is { } root) tip.Move(root, true);
            (tip.Position, tip.Scale) = (clip.tipsPos, clip.tipsScale);
            // Search for the text only now, since it may not have existed before.
            if (tip.All<Text>().FirstOrDefault(text => text.Node.Active) is { } text) text.Value = clip.tipsString;
            tip.Index = int.MaxValue;
        }
        ToFront(focus);
        if (anim.Alive() is { } shown) shown.Active = true;
        ToFront(transparentMask);
        if (clip.clickToSkip && transparentMask.Alive() is { } maskNode)
        {
            ClickToSkip skip = maskNode.Find<ClickToSkip>() ?? maskNode.Add<ClickToSkip>();
            (skip.clickToSkip, skip.skipTo, skip.pd) = (true, clip.skipTo, pd);
        }
        (played, closed) = (true, false);
    }

    public override void OnStop()
    {
        if (!played || closed) return;
        ToBack(mask);
        ToBack(transparentMask);
        if (focus.Alive() is { } front) front.Index = int.MaxValue;
        ToBack(anim);
        ToBack(tips);
        closed = true;
    }

    static void ToFront(Node? node)
    {
        if (node.Alive() is not { } target) return;
        target.Active = true;
        target.Index = int.MaxValue;
    }

    static void ToBack(Node? node)
    {
        if (node.Alive() is not { } target) return;
        target.Index = 0;
        target.Active = false;
    }
}

/// <summary>Makes a widget clickable: a click jumps to frame `skipTo` of a timeline, at 60 frames per second, and resumes
/// it.</summary>
public sealed class ClickToSkip : Component
{
    public int skipTo;
    public bool clickToSkip;
    public Director? pd;

    protected override void OnCreate()
    {
        if (Node.Find<Widget>() is { } widget) widget.Clicked = OnClickToSkip;
    }

    public void OnClickToSkip()
    {
        if (!clickToSkip || pd.Alive() is not { } director) return;
        director.Time = skipTo / 60.0;
        director.Speed = 1;
    }
}

public enum FadeType { FadeIn, FadeOut }

/// <summary>Fades an image in or out.</summary>
public sealed class FadeControlAsset : ClipAsset
{
    public string mask = "";
    public FadeType fadeType;
    /// <summary>From 0 (invisible) to 255 (opaque).</summary>
    public int targetAlpha;

    public override ClipBehaviour Create(Director director) => new FadeClipBehaviour(this, director.Resolve<Image>(mask));
}

sealed class FadeClipBehaviour(FadeControlAsset clip, Image? image) : ClipBehaviour
{
    float from;

    public override void OnStart()
    {
        if (image.Alive() is not { } target) return;
        from = clip.fadeType == FadeType.FadeIn ? 0 : target.Color.W;
        target.Color = target.Color with { W = from };
    }

    /// <summary>Moves the alpha value towards its target, at a speed that does not depend on the frame rate.</summary>
    public override void OnTick()
    {
        if (image.Alive() is not { } target) return;
        float done = clip.Length <= 0 ? 1 : Math.Clamp((float)((Director.Time - clip.Start) / clip.Length), 0, 1);
        target.Color = target.Color with { W = Maths.Lerp(from, clip.targetAlpha / 255f, done) };
    }

    public override void OnStop()
    {
        if (image.Alive() is { } target) target.Color = target.Color with { W = clip.targetAlpha / 255f };
    }
}

/// <summary>Lets the track's actor perform an action. `action`: a name that `PlayerModelManager.PlayAction` knows.</summary>
public sealed class ActionAsset : ClipAsset
{
    public string action = "";

    public override ClipBehaviour Create(Director director) => new ActionBehaviour(this, director);
}

sealed class ActionBehaviour(ActionAsset clip, Director director) : ClipBehaviour
{
    public override void OnStart() => director.Node.Find<DialogueHelper>()?.PlayAction(director.NodeOf(clip.Track), clip.action);
}

/// <summary>Describes how a player runs in an exercise. It has no effect.</summary>
public sealed class StateControlAsset : ClipAsset
{
    public Vector3 direction;
    public int runFrames, sprintFrames;

    public override ClipBehaviour Create(Director director) => new StateControlBehaviour(direction, runFrames, sprintFrames);
}

/// <summary>Keeps the values of its clip for debugging; the match ignores them.</summary>
sealed class StateControlBehaviour(Vector3 direction, int runFrames, int sprintFrames) : ClipBehaviour
{
    internal readonly Vector3 direction = direction;
    internal readonly int runFrames = runFrames, sprintFrames = sprintFrames;
}

/// <summary>Moves the camera of an episode of the story.</summary>
public sealed class CameraAsset : ClipAsset
{
    public Vector3 from, to, turn, turnTo;
    public float fov = 24;

    public override ClipBehaviour Create(Director director) => new CameraBehaviour(this, director.NodeOf(Track)?.Find<Camera>());
}

sealed class CameraBehaviour(CameraAsset clip, Camera? camera) : ClipBehaviour
{
    public override void OnTick()
    {
        if (camera.Alive() is not { } eye) return;
        float t = clip.Length <= 0 ? 1 : (float)Math.Clamp((Director.Time - clip.Start) / clip.Length, 0, 1);
        t = t * t * (3 - 2 * t);
        (eye.Node.Position, eye.Node.Angles, eye.Fov) =
            (Vector3.Lerp(clip.from, clip.to, t), Vector3.Lerp(clip.turn, clip.turnTo, t), clip.fov);
    }
}
