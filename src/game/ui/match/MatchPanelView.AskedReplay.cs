using Simulation;

namespace Game;

// Somebody wants to see the last moments again: from the pause, or with a click on the radar.
public sealed partial class MatchPanelView
{
    bool replayAsked;

    /// <summary>A friend would have to wait, and a lesson goes on by itself.</summary>
    bool MayAskForReplay => match is { Options.IsOnline: false } && launch.Online == null && !IsLesson && !match.IsPlayback()
        && !match.GetReferee().IsOver && launch.Scene?.Replay is { FrameCount: > 1 };

    void OfferReplay(Node list)
    {
        Widget row = list.Need<Widget>("Replay");
        (row.Visible, row.Clicked) = (MayAskForReplay, AskForReplay);
    }

    void OnClickRadarBtn()
    {
        if (replay == null && !MenuHasKeys) AskForReplay();
    }

    void AskForReplay()
    {
        if (!MayAskForReplay) return;
        replayAsked = true;
        lastGoal = default;
        Continue();
        launch.Queue(match => match.EnterPlayback());
    }

    /// <summary>Play does not go on before he has his hands on the keys again.</summary>
    void EndAskedReplay()
    {
        if (!replayAsked) return;
        replayAsked = false;
        Pause();
    }
}
