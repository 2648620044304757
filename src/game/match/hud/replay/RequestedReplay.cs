using Simulation;

namespace Game;

/// <summary>Replays that the user asks for, in the pause menu or with a click on the radar.</summary>
public sealed class RequestedReplay : MatchPart
{
    bool isRequested;

    internal override void Listen() => On(MatchSignalKind.ReplayEnds, _ => ReturnToMenu());

    internal override void Begin() => hud.Radar.Clicked = OnClickRadarBtn;

    void OnClickRadarBtn()
    {
        if (!hud.Menu.HasKeys) StartReplay();
    }

    /// <summary>Whether a replay can be shown now. Not before the first kick-off, nor online, where the opponent would have to
    /// wait, nor in lessons, which go on by themselves. A stopped camera means a time-out or a tutorial page.</summary>
    bool CanReplay => !match.Options.IsOnline && launch.Online == null && !hud.IsLesson && !match.IsPlayback()
        && matchCamera?.GetStop() != true && !match.GetReferee().IsMatchOver
        && match.GetMatchClock() > 0 && launch.Scene?.Replay?.GetReplayFrameCount() > 1;

    /// <summary>Sets up the row of the pause menu.</summary>
    internal void ShowRow(Widget row) => (row.Visible, row.Clicked) = (CanReplay, StartReplay);

    void StartReplay()
    {
        if (!CanReplay) return;
        isRequested = true;
        hud.Replay.Title = ("", null, looks[Math.Max(0, match.GetUserSide())].Color);
        hud.Menu.Continue();
        launch.Queue(match => match.EnterPlayback());
    }

    /// <summary>Returns to the pause menu after a requested replay, so that play does not go on before the user is
    /// ready.</summary>
    void ReturnToMenu()
    {
        if (isRequested) hud.Menu.Pause();
        isRequested = false;
    }
}
