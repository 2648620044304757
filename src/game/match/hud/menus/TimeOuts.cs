using Simulation;

namespace Game;

/// <summary>Time-outs: which team has one, how long it lasts, and a close-up of the team's captain.</summary>
public sealed class TimeOuts : MatchPart
{
    /// <summary>Type of the pause with which a granted time-out begins, and duration of a time-out.</summary>
    internal const int TimeOutPause = 3, TimeOutSeconds = GameDefines.kPauseTime;

    int secondsLeft;
    float usualNear;
    Widget? readyKey;
    (string Head, int Side) caption;
    /// <summary>The team that has asked for the next time-out, or -1.</summary>
    internal int AskedBy { get; set; } = -1;
    /// <summary>Whether the user has asked for another time-out since the last one.</summary>
    bool hasAsked;

    internal bool IsRunning { get; private set; }

    /// <summary>Remembers which team has asked, also for users who have reconnected to an online match and missed the
    /// request.</summary>
    internal override void Listen() => On(MatchSignalKind.PauseWindow, signal => AskedBy = signal.Side);

    /// <summary>Shows the time-out or, for other types of pause, the menu.</summary>
    internal void PauseWindow(int type)
    {
        if (IsRunning) return;
        if (type == TimeOutPause) BeginTimeOut();
        else hud.Menu.Pause();
    }

    /// <summary>Shows the time-out. The match itself has already stopped; rendering continues.</summary>
    void BeginTimeOut()
    {
        (IsRunning, secondsLeft, hasAsked) = (true, TimeOutSeconds, false);
        hud.Menu.UpdateTitle();
        // The team that asked last is remembered here: the match forgets it once it has granted the time-out.
        int side = AskedBy >= 0 ? AskedBy : Math.Max(0, match.GetUserSide());
        ShowCaptain(side);
        string head = string.Format(LTLocalization.GetText("TimeOutFor"), looks[side].Name);
        hud.Captions.ShowText(CaptionRank.TimeOut, TimeOutSeconds + 1, head, Clock(), LTLocalization.GetText("TimeOutEnds"),
            looks[side].Color, 72, looks[side]);
        caption = (head, side);
        Every(1, UpdatePauseTime, TimeOutSeconds);
        readyKey = new Node("ready", main.Node).Add<Widget>();
        float width = keyGuide.AddKey(readyKey.Node, Input.UsesPad ? "A" : "Enter", "Ready");
        (readyKey.Size, readyKey.At, readyKey.Clicked) =
            (new(width, 28), new(main.Size.X - 64 - width, main.Size.Y - 64), ReadyToPlay);
    }

    string Clock() => $"{secondsLeft / 60}:{secondsLeft % 60:00}";

    void UpdatePauseTime()
    {
        secondsLeft = Math.Max(0, secondsLeft - 1);
        TeamLook look = looks[caption.Side];
        if (hud.Captions.ShownRank == CaptionRank.TimeOut)
            hud.Captions.FillCaption(caption.Head, Clock(), LTLocalization.GetText("TimeOutEnds"), look.Color, 72, look);
        if (secondsLeft == 0) ReadyToPlay();
    }

    /// <summary>Shows the captain from the hips up, slightly from the side. If he has been sent off, another player takes his
    /// place.</summary>
    void ShowCaptain(int side)
    {
        MatchTeam team = match.GetTeam(side)!;
        MatchPlayer captain = team.GetPlayerByDatabaseId(team.GetTeamData().LeaderDatabaseID) is { } leader && leader.IsOnPitch()
            ? leader : team.GetControlledPlayer();
        if (launch.Scene!.Find(captain) is not { } view || matchCamera is not { } camera) return;
        const float distance = 4.4f, height = 1.45f, angle = 18, fov = 26;
        Node captainNode = view.GetHumanoidInfo().Node;
        Vector3 direction = Vector3.Transform(captain.GetStateVectorC().ToSceneVector(), Maths.FromAngles(new(0, angle, 0)));
        direction = Vector3.Normalize(direction with { Y = 0 });
        Vector3 at = captainNode.WorldPosition with { Y = 0 } + direction * distance + new Vector3(0, height, 0);
        camera.SetStop(true);
        // The captain is closer than the near plane of the usual view.
        if (usualNear == 0 && Camera.Main is { } lensed) (usualNear, lensed.Near) = (lensed.Near, 0.4f);
        camera.SetCameraProperty(at, new(3, MathF.Atan2(-direction.X, -direction.Z) * 180 / MathF.PI, 0), fov);
    }

    internal void UpdateTimeOut()
    {
        if (!IsRunning) return;
        // Follow the captain, who may still be walking.
        ShowCaptain(caption.Side);
        // In the first second, the key was still meant for play.
        if (hud.IsConfirmed && secondsLeft < TimeOutSeconds) ReadyToPlay();
    }

    /// <summary>Ends the time-out at once, or online when the opponent is ready, too.</summary>
    void ReadyToPlay()
    {
        readyKey?.Node.Destroy();
        readyKey = null;
        if (!hud.RunsBehindMenu)
        {
            MatchContinue();
            return;
        }
        AppFacade.Instance.SendMessageCommand(NotiConst.Pause_Panel_Close);
        Cancel(UpdatePauseTime);
        hud.Captions.Hide(CaptionRank.TimeOut);
        hud.News.ShowWaitRival(secondsLeft);
    }

    /// <summary>Ends the time-out or closes the menu, and continues the match.</summary>
    internal void MatchContinue()
    {
        if (!IsRunning)
        {
            hud.Menu.Continue();
            return;
        }
        (IsRunning, AskedBy) = (false, -1);
        hud.Menu.UpdateTitle();
        Cancel(UpdatePauseTime);
        readyKey?.Node.Destroy();
        readyKey = null;
        hud.News.ShowWaitRival(0);
        hud.Captions.Hide(CaptionRank.TimeOut);
        hud.Board.ShowTimeOutMarks(-1);
        if (matchCamera is { } camera)
        {
            camera.SetStop(false);
            if (usualNear > 0 && Camera.Main is { } lensed) lensed.Near = usualNear;
            usualNear = 0;
            camera.ChangeViewType(camera.CameraDefaultType, false);
        }
        // Against an online opponent, `MatchRunner` has already continued the match, at the same step on both machines.
        if (!hud.RunsBehindMenu) launch.Queue(match => match.ContinueAfterPause());
    }

    internal bool CanAskForTimeOut =>
        !IsRunning && !hasAsked && match.GetLocalTeam().GetTeamData().GetPauseApplyType() == 1;

    internal void AskForTimeOut()
    {
        if (CanAskForTimeOut) hud.Referee.MatchEventNotify(LTLocalization.GetText("TimeOutAsked"), 3, 2);
        hasAsked = true;
        launch.Queue(match => match.GetLocalTeam().RequestPause(0));
    }

    /// <summary>Grants a time-out that a script has requested: the match stops at the next opportunity after `time`.</summary>
    internal void MatchPauseApplySuc(int side, ulong time, int type)
    {
        AskedBy = side;
        launch.Queue(match => match.GetTeam(side)?.GetTeamData().SetPauseApplyData(time, type));
    }

    /// <summary>Shows the answer to a request for a time-out. `result` 1: it was granted.</summary>
    internal void MatchPauseInfoShow(int side, int result)
    {
        if (result == 1) hud.Board.ShowTimeOutMarks(AskedBy = side);
        else hud.Referee.MatchEventNotify(LTLocalization.GetText(result == 0 ? "TimeOut3" : "TimeOut4"), 1, 2);
    }
}
