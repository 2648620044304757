namespace Game;

// Clips that show something. Whoever they name may be missing: then that step is left out.

public sealed class FocusControlTrack : Track<FocusControlAsset>;

/// <summary>Brings a part of a panel in front of the others, with a mask behind it and a tip beside it.</summary>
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
            // What it hangs on may come only now.
            if (tip.All<Text>().FirstOrDefault(text => text.Node.Active) is { } text) text.Value = clip.tipsString;
            tip.Index = int.MaxValue;
        }
        ToFront(focus);
        if (anim.Alive() is { } shown) shown.Active = true;
        ToFront(transparentMask);
        if (clip.clickToSkip && transparentMask.Alive() is { } way)
        {
            ClickToSkip skip = way.Find<ClickToSkip>() ?? way.Add<ClickToSkip>();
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
        if (node.Alive() is not { } one) return;
        one.Active = true;
        one.Index = int.MaxValue;
    }

    static void ToBack(Node? node)
    {
        if (node.Alive() is not { } one) return;
        one.Index = 0;
        one.Active = false;
    }
}

/// <summary>A click on it moves a timeline to another picture of it, sixty a second, and lets it run.</summary>
public sealed class ClickToSkip : Component
{
    public int skipTo;
    public bool clickToSkip;
    public Director? pd;

    protected override void OnCreate()
    {
        if (Node.Find<Widget>() is { } place) place.Clicked = OnClickToSkip;
    }

    public void OnClickToSkip()
    {
        if (!clickToSkip || pd.Alive() is not { } director) return;
        director.Time = skipTo / 60.0;
        director.Speed = 1;
    }
}

public enum FadeType { FadeIn, FadeOut }

/// <summary>Fades a picture in or out.</summary>
public sealed class FadeControlAsset : ClipAsset
{
    public string mask = "";
    public FadeType fadeType;
    /// <summary>0 to 255</summary>
    public int targetAlpha;

    public override ClipBehaviour Create(Director director) => new FadeClipBehaviour(this, director.Resolve<Image>(mask));
}

sealed class FadeClipBehaviour(FadeControlAsset clip, Image? image) : ClipBehaviour
{
    float from;

    public override void OnStart()
    {
        if (image.Alive() is not { } picture) return;
        from = clip.fadeType == FadeType.FadeIn ? 0 : picture.Color.W;
        picture.Color = picture.Color with { W = from };
    }

    /// <summary>At the end it has what it was to get, however many pictures a second there are.</summary>
    public override void OnFrame()
    {
        if (image.Alive() is not { } picture) return;
        float done = clip.Length <= 0 ? 1 : Math.Clamp((float)((Director.Time - clip.Start) / clip.Length), 0, 1);
        picture.Color = picture.Color with { W = Maths.Lerp(from, clip.targetAlpha / 255f, done) };
    }

    public override void OnStop()
    {
        if (image.Alive() is { } picture) picture.Color = picture.Color with { W = clip.targetAlpha / 255f };
    }
}

/// <summary>The track's actor does something: a word that the men of the menus know.</summary>
public sealed class ActionAsset : ClipAsset
{
    public string action = "";

    public override ClipBehaviour Create(Director director) => new ActionBehaviour(this, director);
}

sealed class ActionBehaviour(ActionAsset clip, Director director) : ClipBehaviour
{
    public override void OnStart() => director.Node.Find<DialogueHelper>()?.PlayAction(director.NodeOf(clip.Track), clip.action);
}

/// <summary>Says how somebody runs; nobody reads it.</summary>
public sealed class StateControlAsset : ClipAsset
{
    public Vector3 direction;
    public int runFrames, sprintFrames;

    public override ClipBehaviour Create(Director director) => new StateControlBehaviour(direction, runFrames, sprintFrames);
}

/// <summary>Keeps what its clip says, for whoever looks at the timeline; the match goes its own way.</summary>
sealed class StateControlBehaviour(Vector3 direction, int runFrames, int sprintFrames) : ClipBehaviour
{
    internal readonly Vector3 direction = direction;
    internal readonly int runFrames = runFrames, sprintFrames = sprintFrames;
}

/// <summary>Moves the camera of an evening.</summary>
public sealed class CameraAsset : ClipAsset
{
    public Vector3 from, to, turn, turnTo;
    public float fov = 24;

    public override ClipBehaviour Create(Director director) => new CameraBehaviour(this, director.NodeOf(Track)?.Find<Camera>());
}

sealed class CameraBehaviour(CameraAsset clip, Camera? camera) : ClipBehaviour
{
    public override void OnFrame()
    {
        if (camera.Alive() is not { } eye) return;
        float t = clip.Length <= 0 ? 1 : (float)Math.Clamp((Director.Time - clip.Start) / clip.Length, 0, 1);
        t = t * t * (3 - 2 * t);
        (eye.Node.Position, eye.Node.Angles, eye.Fov) =
            (Vector3.Lerp(clip.from, clip.to, t), Vector3.Lerp(clip.turn, clip.turnTo, t), clip.fov);
    }
}
