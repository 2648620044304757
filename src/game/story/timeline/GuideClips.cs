namespace Game;

// Clips of guides. The scripts decide what they show.

abstract class GuideStepBehaviour : ClipBehaviour
{
    protected abstract GuideDataInfo Step { get; }

    protected static GuideManager? Manager => AppFacade.Instance.GetManager<GuideManager>("GuideManager");

    public override void OnStart() => Manager?.TryDoGuide(Step);
}

public sealed class ClickControlTrack : Track<ClickTrackControlAsset>;

/// <summary>Points at a button.</summary>
public sealed class ClickTrackControlAsset : ClipAsset
{
    public int btnIndex, needFinger;
    public bool transparentMask, block, noClick;
    public string? desc;
    public Vector2 skew;

    public override ClipBehaviour Create(Director director) => new GuideMaskClipBehaviour(this);
}

sealed class GuideMaskClipBehaviour(ClickTrackControlAsset clip) : GuideStepBehaviour
{
    protected override GuideDataInfo Step => new()
    {
        GuideType = 1, BtnIndex = clip.btnIndex, TransparentMask = clip.transparentMask, Desc = clip.desc,
        NeedFinger = clip.needFinger, Block = clip.block, NoClick = clip.noClick, Skew = clip.skew,
    };
}

public sealed class TalkControlTrack : Track<TalkTrackControlAsset>;

/// <summary>Shows what a character says.</summary>
public sealed class TalkTrackControlAsset : ClipAsset
{
    public string? role, image, roleName, talkText;
    public int direction;
    public bool hideOnEnd;

    public override ClipBehaviour Create(Director director) => new GuideTalkClipBehaviour(this);
}

sealed class GuideTalkClipBehaviour(TalkTrackControlAsset clip) : GuideStepBehaviour
{
    protected override GuideDataInfo Step => new()
    {
        GuideType = 4, Role = clip.role, Image = clip.image, RoleName = clip.roleName, TalkText = clip.talkText,
        Direction = clip.direction, HideOnEnd = clip.hideOnEnd,
    };
}

public sealed class PlotControlTrack : Track<PlotTrackControlAsset>;

/// <summary>Starts an episode of the story.</summary>
public sealed class PlotTrackControlAsset : ClipAsset
{
    public int storyId;

    public override ClipBehaviour Create(Director director) => new GuideTriggerClipBehaviour(this);
}

sealed class GuideTriggerClipBehaviour(PlotTrackControlAsset clip) : GuideStepBehaviour
{
    protected override GuideDataInfo Step => new() { GuideType = 3, StoryId = clip.storyId };
}

public sealed class PauseControlTrack : Track<PauseTrackControlAsset>;

/// <summary>Pauses the guide until the scripts continue it.</summary>
public sealed class PauseTrackControlAsset : ClipAsset
{
    public bool isFinish, finishNow;
    public int node, setup;

    public override ClipBehaviour Create(Director director) => new GuidePauseBehaviour(this);
}

sealed class GuidePauseBehaviour(PauseTrackControlAsset clip) : ClipBehaviour
{
    public override void OnStart() => AppFacade.Instance.GetManager<GuideManager>("GuideManager")
        ?.GuidePause(this, clip.isFinish, clip.node, clip.setup, clip.finishNow);
}

public sealed class LuaFunctionTrack : Track<LuaFunctionAsset>;

/// <summary>Sends an event with one argument to the scripts.</summary>
public sealed class LuaFunctionAsset : ClipAsset
{
    public string? eventName, args;

    public override ClipBehaviour Create(Director director) => new LuaEventClipBehaviour(this);
}

sealed class LuaEventClipBehaviour(LuaFunctionAsset clip) : ClipBehaviour
{
    public override void OnStart() => Util.CallMethod("Game", "EventBrocast", clip.eventName, clip.args);
}
