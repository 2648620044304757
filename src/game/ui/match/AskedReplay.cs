using Simulation;

namespace Game;

/// <summary>Somebody wants to see the last moments again: from the pause, or with a click on the radar.</summary>
public sealed class AskedReplay : MatchPart
{
    bool isAsked;

    internal override void Listen() => On(MatchSignalKind.ReplayEnds, _ => End(isAsked));

    internal override void Begin() => main.Node.Need<Widget>("match/Radar").Clicked = OnClickRadarBtn;

    /// <summary>A friend would have to wait, and a lesson goes on by itself. In a time-out and below a page of the guide the
    /// camera stands still.</summary>
    bool MayAsk => !match.Options.IsOnline && launch.Online == null && !IsLesson && !match.IsPlayback()
        && CameraFollow.Instance?.GetStop() != true && !match.GetReferee().IsOver
        && launch.Scene?.Replay?.GetReplayFrameCount() > 1;

    /// <summary>A row of the pause.</summary>
    internal void Offer(Widget row) => (row.Visible, row.Clicked) = (MayAsk, Ask);

    void OnClickRadarBtn()
    {
        if (!hud.Menu.HasKeys) Ask();
    }

    void Ask()
    {
        if (!MayAsk) return;
        isAsked = true;
        hud.Captions.lastGoal = ("", null!, looks[Math.Max(0, match.GetUserSide())].Color);
        hud.Menu.Continue();
        launch.Queue(match => match.EnterPlayback());
    }

    /// <summary>Play does not go on before he has his hands on the keys again.</summary>
    void End(bool wasAsked)
    {
        isAsked = false;
        if (wasAsked) hud.Menu.Pause();
    }
}
