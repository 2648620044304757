using Simulation;

namespace Game;

// Clips of timelines that run during a match.

/// <summary>An exercise. If the ball carrier does what it asks for, the timeline continues; otherwise, the players are reset, and
/// the timeline jumps to `frame` (at 60 frames per second). `frame` -1 freezes the situation, -2 checks nothing.</summary>
public sealed class ResetPosControlAsset : ClipAsset
{
    public Vector3 pos;
    public int frame;
    public TutorialCheckType checkType;
    /// <summary>Paths of the node that fades the screen and of the timeline that is controlled. By default both belong to the
    /// clip's own timeline.</summary>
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
    const int freeze = -1, noCheck = -2;
    bool checkDone;
    int failures;
    MatchFade? matchFade;

    public override void OnStart()
    {
        checkDone = false;
        if (pd.Alive()?.Node.Find<TutorialTimeline>() is { } tutorial) tutorial.disablePauseForOnce = false;
        if (fadeTrans.Alive() is { } fader) matchFade = fader.Find<MatchFade>();
    }

    public override void OnTick()
    {
        if (checkDone || clip.frame == noCheck || Launch.Instance is not { Match: { } match } launch) return;
        TutorialCheckType step = clip.checkType;
        if (clip.frame == freeze)
        {
            // Only once: repositioning the players again and again would make them jitter.
            checkDone = true;
            launch.Queue(match => match.GetReferee().SetupTutorialRestart(step));
            launch.ProcessNum = 0;
            return;
        }
        bool mustKeepBall = step == TutorialCheckType.Position;
        if (IsLost(match) || mustKeepBall && IsBallOutOfArea(match))
        {
            Fail();
            return;
        }
        if (mustKeepBall || match.GetPossessionPlayer() is not { } man || man.GetTeam() != match.GetLocalTeam()) return;
        switch (Judge(step, man.GetCurrentActionType()))
        {
            case true: Continue(); break;
            case false: Fail(); break;
        }
    }

    void Continue()
    {
        checkDone = true;
        if (pd.Alive() is not { } director) return;
        director.Speed = 1;
        if (director.Node.Find<TutorialTimeline>() is { } tutorial) tutorial.disablePauseForOnce = true;
    }

    public override void OnStop()
    {
        if (clip.frame == freeze && Launch.Instance is { } launch) launch.ProcessNum = 3;
    }

    void Fail()
    {
        if (matchFade.Alive() is not { } fader || pd.Alive() is not { } director) return;
        if (++failures >= LessonRules.MaxFailures)
        {
            Continue();
            return;
        }
        checkDone = true;
        fader.StartFade(director, clip.frame, clip.checkType);
    }

    /// <summary>Whether the opponents have won the ball, or it is out of play. The exercise has then failed.</summary>
    static bool IsLost(MatchSimulation match) =>
        !match.IsHoldFlagSet() || LessonRules.HasTakenBall(match, match.GetOpponentTeam().GetIndex());

    /// <summary>Whether the ball carrier has done what the step asks for. `null`: not decided yet, because he has only controlled
    /// the ball or moved.</summary>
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

/// <summary>Resets the players after a failed step of a lesson, with a short delay.</summary>
public sealed class MatchFade : Component
{
    const float resumeDelay = 1.5f;

    /// <summary>Pauses the timeline, then fades the screen and resets the players. If the user pauses during the delay, the step
    /// fails again afterwards, but the players are reset only once.</summary>
    public void StartFade(Director director, int frame, TutorialCheckType step)
    {
        StopAll();
        // Pause the timeline, so that the next step does not begin before this one is reset.
        director.Speed = 0;
        Run(StartFadeRoutine(director, frame, step));
    }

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

/// <summary>An instruction of the coach, with its key above the player. Match and timeline wait until the user kicks the ball or,
/// without a button, starts to run.</summary>
public sealed class AskControlAsset : ClipAsset
{
    public string text = "";
    /// <summary>Name of the button as in lessons; empty: the task is to run.</summary>
    public string button = "";
    /// <summary>Where to run, in metres from the centre spot; 0,0,0: anywhere. The timeline waits until the player is
    /// there.</summary>
    public Vector3 ring;

    public override ClipBehaviour Create(Director director) => new AskControlBehaviour(this);
}

sealed class AskControlBehaviour(AskControlAsset clip) : ClipBehaviour
{
    /// <summary>Radius in metres within which the player has reached the ring.</summary>
    const float ringRadius = 2;

    bool isWaiting;
    float inputTime;
    ResumeTimeline? arrivalTrigger;

    public override void OnStart()
    {
        (isWaiting, inputTime) = (true, 0);
        if (clip.ring != default) MatchPanelView.Instance?.Lesson.ShowTargetArrow(clip.ring.X, 0, clip.ring.Z);
        ButtonFunction key = LessonScript.BtnToFunction(clip.button);
        MatchPanelView.Instance?.Lesson.Say(LTLocalization.Say(clip.text),
            key == ButtonFunction.e_ButtonFunction_Size ? ButtonFunction.e_ButtonFunction_Up : key);
    }

    public override void OnTick()
    {
        if (Launch.Instance is not { IsPaused: false } launch) return;
        if (arrivalTrigger.Alive() != null) WaitForRing(launch);
        if (!isWaiting) return;
        (launch.ProcessNum, Director.Speed) = (0, 0);
        launch.Controls.ClearPresses();
        IUserInput hands = launch.Controls;
        bool runs = hands.IsSteering, kicks = (hands.Buttons & LocalController.KickButtons) != 0;
        if (runs || hands.Buttons != 0) inputTime += App.Delta;
        if (kicks || clip.button == "" && runs || inputTime > LessonRules.Patience) Continue();
    }

    void Continue()
    {
        isWaiting = false;
        Director.Speed = 1;
        if (Launch.Instance is { } launch) launch.ProcessNum = 3;
        if (clip.ring == default) return;
        inputTime = 0;
        Node ring = new("ring", Director.Node) { Position = clip.ring };
        arrivalTrigger = ring.Add<ResumeTimeline>(trigger => (trigger.pd, trigger.reach) = (Director, ringRadius));
        ring.Add<PauseTimeline>(pause => pause.pd = Director);
    }

    /// <summary>Waits until the controlled player has reached the ring, but at most `LessonRules.Patience` seconds.</summary>
    void WaitForRing(Launch launch)
    {
        if (launch is { Match: { } match, Scene: { } scene })
            arrivalTrigger!.who = scene.Find(match.GetUserPlayer())?.GetHumanoidInfo().Node;
        if ((inputTime += App.Delta) > LessonRules.Patience) Director.Speed = 1;
        if (Director.Speed != 0) LeaveRing();
    }

    void LeaveRing()
    {
        arrivalTrigger.Alive()?.Node.Destroy();
        arrivalTrigger = null;
        MatchPanelView.Instance?.Lesson.HideTargetArrow();
    }

    public override void OnStop()
    {
        if (isWaiting) Continue();
        LeaveRing();
        MatchPanelView.Instance?.Lesson.ClearSentence();
    }
}

/// <summary>Leaves the match and tells the scripts the goal difference.</summary>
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
