using Simulation;

namespace Game;

// Time-outs: whose, how long, and his captain in the picture.
public sealed partial class MatchPanelView
{
    /// <summary>What the match says when a granted time-out begins.</summary>
    const int timeOut = 3, timeOutSeconds = 60;

    int pauseType, pauseLeftTime;
    float usualNear;
    Widget? readyKey;

    void PauseWindow(int type)
    {
        if (match == null || pauseType != 0) return;
        if (type == timeOut) BeginTimeOut();
        else Pause();
    }

    /// <summary>The match stands by itself; pictures go on.</summary>
    void BeginTimeOut()
    {
        (pauseType, pauseLeftTime, timeOutAsked) = (timeOut, timeOutSeconds, false);
        TitlePause();
        // Whoever asked last; the match forgets it when it grants one.
        int side = pauseAskedBy >= 0 ? pauseAskedBy : Math.Max(0, match!.GetUserSide());
        ShowCaptain(side);
        string head = string.Format(LTLocalization.GetText("TimeOutFor"), looks[side].Name);
        Caption(CaptionRank.TimeOut, timeOutSeconds + 1, head, Clock(), LTLocalization.GetText("TimeOutEnds"), looks[side].Color,
            72, looks[side]);
        timeOutWords = (head, side);
        Every(1, UpdatePauseTime, timeOutSeconds);
        readyKey = new Node("ready", main.Node).Add<Widget>();
        float width = keyGuide.PutKey(readyKey.Node, Input.UsesPad ? "A" : "Enter", "Ready");
        (readyKey.Size, readyKey.At, readyKey.Clicked) =
            (new(width, 28), new(main.Size.X - 64 - width, main.Size.Y - 64), ReadyToPlay);
    }

    (string Head, int Side) timeOutWords;
    int pauseAskedBy = -1;

    string Clock() => $"{pauseLeftTime / 60}:{pauseLeftTime % 60:00}";

    void UpdatePauseTime()
    {
        pauseLeftTime = Math.Max(0, pauseLeftTime - 1);
        TeamLook look = looks[timeOutWords.Side];
        if (captions.ShownRank == CaptionRank.TimeOut)
            FillCaption(timeOutWords.Head, Clock(), LTLocalization.GetText("TimeOutEnds"), look.Color, 72, look);
        if (pauseLeftTime == 0) ReadyToPlay();
    }

    /// <summary>From the hips up, a little from the side. When he has been sent off somebody else speaks for them.</summary>
    void ShowCaptain(int side)
    {
        MatchTeam team = match!.GetTeam(side)!;
        MatchPlayer captain = team.GetPlayerByDatabaseId(team.GetTeamData().LeaderDatabaseID) is { } leader && leader.IsOnPitch()
            ? leader : team.GetControlledPlayer();
        if (launch.Scene!.Find(captain) is not { } view || CameraFollow.Instance is not { } camera) return;
        const float away = 4.4f, height = 1.45f, aside = 18, lens = 26;
        Node man = view.Rig.Node;
        Vector3 way = Vector3.Transform(captain.GetLookDirection().ToSceneVector(), Maths.FromAngles(new(0, aside, 0)));
        way = Vector3.Normalize(way with { Y = 0 });
        Vector3 at = man.WorldPosition with { Y = 0 } + way * away + new Vector3(0, height, 0);
        camera.SetStop(true);
        // He stands nearer than the usual view ever looks.
        if (usualNear == 0 && Camera.Main is { } lensed) (usualNear, lensed.Near) = (lensed.Near, 0.4f);
        camera.SetCameraProperty(at, new(3, MathF.Atan2(-way.X, -way.Z) * 180 / MathF.PI, 0), lens);
    }

    void UpdateTimeOut()
    {
        if (pauseType != timeOut) return;
        // He breathes, and he may still be on his way.
        ShowCaptain(timeOutWords.Side);
        // In the first second the press was still meant for the ball.
        if (IsConfirmed && pauseLeftTime < timeOutSeconds) ReadyToPlay();
    }

    /// <summary>Alone play goes on at once; online when the other side is ready, too.</summary>
    void ReadyToPlay()
    {
        readyKey?.Node.Destroy();
        readyKey = null;
        if (GoesOnWithoutHim) LuaFramework.AppFacade.Instance.SendMessageCommand(LuaFramework.NotiConst.Pause_Panel_Close);
        else MatchContinue();
    }

    void MatchContinue()
    {
        if (pauseType == 0)
        {
            Continue();
            return;
        }
        (pauseType, pauseAskedBy) = (0, -1);
        TitlePause();
        Cancel(UpdatePauseTime);
        readyKey?.Node.Destroy();
        readyKey = null;
        captions.Hide(caption);
        ShowTimeOutMarks(-1);
        if (CameraFollow.Instance is { } camera)
        {
            camera.SetStop(false);
            if (usualNear > 0 && Camera.Main is { } lensed) lensed.Near = usualNear;
            usualNear = 0;
            camera.ChangeViewType(camera.CameraDefaultType, false);
        }
        // Online it goes on already, for both at the same step.
        if (!GoesOnWithoutHim) launch.Queue(match => match.ContinueAfterPause());
    }

    // Asking for one

    /// <summary>Since the last one.</summary>
    bool timeOutAsked;

    bool MayAskForTimeOut => pauseType == 0 && !timeOutAsked && match!.GetLocalTeam().GetTeamData().GetPauseApplyType() == 1;

    void AskForTimeOut()
    {
        if (MayAskForTimeOut) MatchEventNotify(LTLocalization.GetText("TimeOutAsked"), 3, 2);
        timeOutAsked = true;
        launch.Queue(match => match.GetLocalTeam().RequestPause(0));
    }

    /// <summary>A script grants one: the match stops at the next chance after that time.</summary>
    void MatchPauseApplySuc(int side, ulong time, int type)
    {
        pauseAskedBy = side;
        launch.Queue(match => match.GetTeam(side)?.GetTeamData().SetPauseApplyData(time, type));
    }

    void MatchPauseInfoShow(int side, int result)
    {
        if (result == 1) ShowTimeOutMarks(pauseAskedBy = side);
        else MatchEventNotify(LTLocalization.GetText(result == 0 ? "TimeOut3" : "TimeOut4"), 1, 2);
    }

    /// <summary>A dot beside the side that has asked; below 0 none.</summary>
    void ShowTimeOutMarks(int side)
    {
        for (int i = 0; i < 2; i++)
        {
            Image mark = scoreboard.Node.Need<Image>($"n43/n4{3 + i}");
            mark.Visible = side >= 0 && (mark.Visible || i == side);
            mark.Color = looks[i].Color;
        }
    }
}
