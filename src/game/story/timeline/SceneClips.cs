using LuaFramework;
using Simulation;

namespace Game;

// Clips that show something, and those that hold a timeline. Whoever they name may be missing: then that step is left out.

/// Brings a part of a panel in front of the others, with a mask behind it and a tip beside it.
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
            if (tip.All<Text>().FirstOrDefault(text => text.Node.ActiveInTree) is { } text) text.Value = clip.tipsString;
            tip.Index = int.MaxValue;
        }
        ToFront(focus);
        if (anim.Alive() is { } shown) shown.Active = true;
        ToFront(transparentMask);
        if (clip.clickToSkip && transparentMask.Alive()?.Find<ClickToSkip>() is { } skip)
            (skip.clickToSkip, skip.skipTo, skip.pd) = (true, clip.skipTo, pd);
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

/// A click on it moves a timeline to another picture of it, sixty a second, and lets it run.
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

/// Fades a picture in or out.
public sealed class FadeControlAsset : ClipAsset
{
    public string mask = "";
    public FadeType fadeType;
    /// 0 to 255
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

    /// At the end it has what it was to get, however many pictures a second there are.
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

/// Says how somebody runs; nobody reads it.
public sealed class StateControlAsset : ClipAsset
{
    public Vector3 direction;
    public int runFrames, sprintFrames;

    public override ClipBehaviour Create(Director director) => new StateControlBehaviour();
}

sealed class StateControlBehaviour : ClipBehaviour;

/// Moves the camera of an evening.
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
        (eye.Node.Position, eye.Node.Angles, eye.Fov) = (Vector3.Lerp(clip.from, clip.to, t), Vector3.Lerp(clip.turn, clip.turnTo,
            t), clip.fov);
    }
}

// Holding

/// Holds the timeline that it names, unless that may pass once.
public sealed class PauseControlAsset : ClipAsset
{
    public string pd = ".";

    public override ClipBehaviour Create(Director director) => new DirectorControlClipBehaviour(director.Resolve<Director>(pd));
}

sealed class DirectorControlClipBehaviour(Director? pd) : ClipBehaviour
{
    public override void OnStart()
    {
        if (pd.Alive() is { } director && director.Node.Find<TutorialTimeline>()?.disablePauseForOnce != true) director.Speed = 0;
    }
}

/// Beside the timeline of a lesson: its pauses may be passed. It rests with the match.
public sealed class TutorialTimeline : Component
{
    public static TutorialTimeline? Instance { get; private set; }
    public bool disablePauseForOnce;
    bool rests;

    protected override void OnCreate() => Instance = this;

    protected override void OnUpdate()
    {
        if (Launch.Instance is not { } launch || launch.IsPaused == rests || Node.Find<Director>() is not { } director) return;
        rests = launch.IsPaused;
        if (rests) director.Pause();
        else director.Resume();
    }

    /// The scripts end it, and remember that he knows it.
    public void Skip() => Util.CallMethod("Game", "EventBrocast", "Learnt", Node.Name);

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}

/// Holds its timeline whenever it is switched on.
public sealed class PauseTimeline : Component
{
    public Director? pd;

    protected override void OnEnable()
    {
        if (pd.Alive() is { } director) director.Speed = 0;
    }
}

/// Lets its timeline go on as soon as somebody steps onto its place.
public sealed class ResumeTimeline : Component
{
    public Director? pd;
    /// Who is waited for, and how near he has to come, in metres.
    public Node? who;
    public float reach = 1;
    bool inside;

    protected override void OnUpdate()
    {
        bool now = who.Alive() is { } body && Vector3.Distance(body.WorldPosition, Node.WorldPosition) < reach;
        if (now && !inside) OnEnter();
        inside = now;
    }

    public void OnEnter()
    {
        if (pd.Alive() is not { } director) return;
        director.Time += 1;
        director.Speed = 1;
    }
}

/// Plays the timeline of its own node.
public sealed class PlayTimeline : Component
{
    public void Play() => Node.Find<Director>()?.Play();
}

// In a match

/// An exercise: what the man with the ball does lets the timeline run on, or puts everybody back. `frame`: where it then begins
/// again, sixty a second; -1 holds the situation, -2 watches nothing.
public sealed class ResetPosControlAsset : ClipAsset
{
    public Vector3 pos;
    public int frame;
    public TutorialCheckType checkType;
    /// Its own timeline, unless they name others.
    public string fadeTrans = ".", pd = ".";

    public override ClipBehaviour Create(Director director)
    {
        if (director.Resolve<Director>(pd)?.Node is { } node && node.Find<TutorialTimeline>() == null)
            node.Add<TutorialTimeline>();
        if (fadeTrans == "." && director.Node.Find<MatchFade>() == null) director.Node.Add<MatchFade>();
        return new MatchCutsceneBehaviour(this, director.Resolve<Node>(fadeTrans), director.Resolve<Director>(pd));
    }
}

sealed class MatchCutsceneBehaviour(ResetPosControlAsset clip, Node? fadeTrans, Director? pd) : ClipBehaviour
{
    const int holds = -1, watchesNothing = -2;
    /// ms for which the others may have the ball.
    const ulong lostAfter = 900;
    /// Then the next step comes all the same.
    const int tries = 3;
    bool checkDone;
    int tried;
    MatchFade? matchFade;

    public override void OnStart()
    {
        checkDone = false;
        if (pd.Alive()?.Node.Find<TutorialTimeline>() is { } tutorial) tutorial.disablePauseForOnce = false;
        if (fadeTrans.Alive() is { } fader) matchFade = fader.Find<MatchFade>();
    }

    public override void OnFrame()
    {
        if (checkDone || clip.frame == watchesNothing || Launch.Instance is not { Match: { } match } launch) return;
        TutorialCheckType step = clip.checkType;
        if (clip.frame == holds)
        {
            // Put up once, and then nothing moves: put up again and again everybody would tremble.
            checkDone = true;
            launch.Queue(match => match.GetReferee().SetupTutorialRestart(step));
            launch.ProcessNum = 0;
            return;
        }
        if (step == TutorialCheckType.Position)
        {
            if (IsBallOutOfArea(match)) Fail();
            return;
        }
        if (IsLost(match))
        {
            Fail();
            return;
        }
        if (match.GetPossessionPlayer() is not { } man || man.GetTeam() != match.GetLocalTeam()) return;
        switch (Judge(step, man.GetCurrentActionType()))
        {
            case true: GoOn(); break;
            case false: Fail(); break;
        }
    }

    void GoOn()
    {
        checkDone = true;
        if (pd.Alive() is not { } director) return;
        director.Speed = 1;
        if (director.Node.Find<TutorialTimeline>() is { } tutorial) tutorial.disablePauseForOnce = true;
    }

    public override void OnStop()
    {
        if (clip.frame == holds && Launch.Instance is { } launch) launch.ProcessNum = 3;
    }

    void Fail()
    {
        if (matchFade.Alive() is not { } fader || pd.Alive() is not { } director) return;
        if (++tried >= tries)
        {
            GoOn();
            return;
        }
        checkDone = true;
        fader.StartFade(director, clip.frame, clip.checkType);
    }

    /// The others have taken the ball, or it is out. What they do with it is no answer of his.
    static bool IsLost(MatchSimulation match)
    {
        if (!match.IsBallInPlay()) return true;
        MatchTeam other = match.GetOpponentTeam();
        return match.GetPossessionTeamIndex() == other.GetIndex() && other.CanPlayBall()
            && other.GetBallHolderTime() + lostAfter < match.GetMatchTimeMs();
    }

    /// Null: he has not acted yet. Stopping the ball and going for it is no answer.
    internal static bool? Judge(TutorialCheckType step, PlayerActionType action) => action switch
    {
        PlayerActionType.None or PlayerActionType.Movement or PlayerActionType.BallControl or PlayerActionType.Trap
            or PlayerActionType.Interfere => null,
        _ => action == step switch
        {
            TutorialCheckType.ShortPass => PlayerActionType.ShortPass,
            TutorialCheckType.HighPass => PlayerActionType.HighPass,
            TutorialCheckType.LongPass => PlayerActionType.ThroughPass,
            TutorialCheckType.Shoot => PlayerActionType.Shot,
            _ => PlayerActionType.None,
        },
    };

    static bool IsBallOutOfArea(MatchSimulation match)
    {
        FixVector3 ball = match.GetBall().CurrentPos();
        return ball.x is < -300000 or > 400000 || Math.Abs(ball.y) > 300000;
    }
}

/// Puts everybody back for the step of a lesson that did not work, after a moment.
public sealed class MatchFade : Component
{
    const float resumeDelay = 1.5f;

    public void StartFade(Director director, int frame, TutorialCheckType step) => Run(StartFadeRoutine(director, frame, step));

    static IEnumerator<Wait> StartFadeRoutine(Director director, int frame, TutorialCheckType step)
    {
        yield return resumeDelay;
        Launch.Instance?.Queue(match => match.GetReferee().SetupTutorialRestart(step));
        if (director.Alive() is not { } timeline) yield break;
        timeline.Time = frame / 60.0;
        if (timeline.Node.Find<TutorialTimeline>() is { } tutorial) tutorial.disablePauseForOnce = true;
        timeline.Speed = 1;
    }
}

/// The coach asks for something, with its key over the man. Match and timeline wait until he does anything but run.
public sealed class AskControlAsset : ClipAsset
{
    public string text = "";
    /// As lessons name them; none: he is to run.
    public string button = "";

    public override ClipBehaviour Create(Director director) => new AskControlBehaviour(this);
}

sealed class AskControlBehaviour(AskControlAsset clip) : ClipBehaviour
{
    /// Seconds: who has touched anything is not waited for any longer.
    const float patience = 8;
    bool waits;
    float touched;

    public override void OnStart()
    {
        (waits, touched) = (true, 0);
        ButtonFunction key = LessonScript.BtnToFunction(clip.button);
        ((ILessonPanel?)MatchPanelView.Instance)?.Say(LTLocalization.Say(clip.text),
            key == ButtonFunction.e_ButtonFunction_Size ? ButtonFunction.e_ButtonFunction_Up : key);
    }

    public override void OnFrame()
    {
        if (!waits || Launch.Instance is not { IsPaused: false } launch) return;
        (launch.ProcessNum, Director.Speed) = (0, 0);
        launch.Controls.ForgetPresses();
        IHands hands = launch.Controls;
        bool runs = hands.IsSteering, kicks = (hands.Buttons & LocalController.Kicks) != 0;
        if (runs || hands.Buttons != 0) touched += App.Delta;
        if (kicks || clip.button == "" && runs || touched > patience) GoOn();
    }

    void GoOn()
    {
        waits = false;
        Director.Speed = 1;
        if (Launch.Instance is { } launch) launch.ProcessNum = 3;
    }

    public override void OnStop()
    {
        if (waits) GoOn();
        ((ILessonPanel?)MatchPanelView.Instance)?.SayNothing();
    }
}

/// The match is left, and the scripts hear by how many goals it was won.
public sealed class ExitControlAsset : ClipAsset
{
    public override ClipBehaviour Create(Director director) => new LuaTimelineBehaviour();
}

sealed class LuaTimelineBehaviour : ClipBehaviour
{
    public override void OnStart()
    {
        if (Launch.Instance?.Match is { } match) GameSettings.Instance.CallBack(match.GetTeamStat(0) - match.GetTeamStat(1));
        if (Launch.Instance is { } launch) launch.IsPaused = true;
        MainManager.Instance.Alive()?.BackToSceneMain();
    }
}
