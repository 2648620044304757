namespace LuaFramework;

/// <summary>Plays guides of the menus, one at a time. A guide is a timeline whose clips tell the scripts what to show, and which
/// pauses until the scripts continue it.</summary>
public sealed class GuideManager : Manager
{
    const string folder = "guideprefab/", panels = "ui/Guide/", module = "Game";
    /// <summary>Sorting order: above the panels, below the loading screen.</summary>
    const int sorting = 600;
    const string luaFunc = "guideCallBack", luaFinishFunc = "finishCallBack", luaNodeFunc = "nodeCallBack";
    /// <summary>Seconds to skip when the guide continues, to get past the clip that has paused it.</summary>
    const double secondsToSkip = 0.5;

    string guideIndex = "", curGuideName = "";
    Director? curGuide;
    Node? TLObj;
    ClipBehaviour? curPlayable;

    public string GuideIndex => guideIndex;

    /// <summary>Starts a guide, `startTime` seconds after its beginning. Returns false if there is no such guide.</summary>
    public bool StartTimeLineByName(string name, double startTime = 0)
    {
        if (GetGuide(name) is not { } guide) return false;
        SetCurGuideName(name);
        GuideBeginTime(startTime);
        guide.Speed = 1;
        guide.Play();
        return true;
    }

    /// <summary>Returns the timeline of a guide. If it is not the current guide, loads it and removes the current one.</summary>
    public Director? GetGuide(string name)
    {
        if (name == curGuideName && curGuide.Alive() is { } known) return known;
        if (name == "" || !Assets.Has<string>(folder + name))
        {
            Log.Error($"There is no guide \"{name}\".");
            return null;
        }
        Track timeline;
        try { timeline = Track.Parse(Assets.Load<string>(folder + name)!, folder + name); }
        catch (InvalidDataException fault)
        {
            Log.Error($"Cannot load the guide \"{name}\": {fault.Message}");
            return null;
        }
        DestroyGuide();
        // A guide may have a layout of its own.
        TLObj = Assets.Has<Layout>(panels + name) ? Assets.Load<Layout>(panels + name)!.MakeCanvas(Node) : new Node(name, Node);
        TLObj.Name = name;
        if (TLObj.Find<Canvas>() is { } canvas) canvas.Sorting = sorting;
        curGuide = TLObj.Add<Director>(director => director.Timeline = timeline);
        return curGuide;
    }

    public void GuideBeginTime(double seconds)
    {
        if (curGuide.Alive() is { } guide) guide.StartTime = seconds;
    }

    public void GuideTime(double seconds)
    {
        if (curGuide.Alive() is { } guide) guide.Time += seconds;
    }

    internal void GuidePause(ClipBehaviour playable, bool isFinish, int node, int step, bool finishNow)
    {
        curPlayable = playable;
        playable.Director.Speed = 0;
        if (isFinish) Util.CallMethod(module, luaFinishFunc, finishNow);
        Util.CallMethod(module, luaNodeFunc, node, step);
    }

    /// <summary>Continues the paused guide. Returns false if there is none.</summary>
    public bool GuideContinue()
    {
        if (curGuideName == "") return false;
        Log.Info("timeline时间 " + curGuide.Alive()?.Time); // timeline position
        if (curPlayable?.Director.Alive() is not { } director)
        {
            Log.Error("引导Playable不存在"); // no guide is paused
            return false;
        }
        if (director.Speed != 0) return true;
        director.Speed = 1;
        GuideTime(secondsToSkip);
        return true;
    }

    internal void TryDoGuide(GuideDataInfo step) => Util.CallMethod(module, luaFunc, step);

    public void TryOpenTheMask(string type) { }

    public void SetGuideIndex(string? index) => guideIndex = index ?? guideIndex;
    public void SetCurGuideName(string? name) => curGuideName = name ?? curGuideName;

    public void DestroyGuide()
    {
        Log.Info("=============DestroyGuide===========");
        TLObj.Alive()?.Destroy();
        (TLObj, curGuide, curPlayable, curGuideName) = (null, null, null, "");
    }

    public void CloseGuide()
    {
        Util.CallMethod(module, "CloseGameGuide");
        DestroyGuide();
        guideIndex = "";
    }
}

/// <summary>A step of a guide, for the scripts. `GuideType`: 1 a button, 3 an episode of the story, 4 a character who
/// speaks.</summary>
public sealed class GuideDataInfo
{
    public int GuideType { get; set; }
    public int BtnIndex { get; set; }
    public bool TransparentMask { get; set; }
    public bool Block { get; set; }
    public string? Desc { get; set; }
    public int NeedFinger { get; set; }
    public int StoryId { get; set; }
    public string? DragId { get; set; }
    public string? EndId { get; set; }
    public bool NoClick { get; set; }
    public string? Role { get; set; }
    public string? RoleName { get; set; }
    public string? TalkText { get; set; }
    public int Direction { get; set; }
    public bool HideOnEnd { get; set; }
    public string? Image { get; set; }
    public Vector2 Skew { get; set; }
}
