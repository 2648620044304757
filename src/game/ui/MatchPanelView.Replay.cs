/*
 * Lets the viewer pause, wind, skip and change the camera of a replay. InitReplay and LeaveReplay
 * answer the signals for its beginning and end, and between them OnLateUpdate calls ReplayProcess
 * instead of PutUI. The slider and the replay's position lead each other by turns: the slider
 * while paused, the position while it runs.
 */
namespace Game;

// The bar under a goal that is shown again.
public sealed partial class MatchPanelView
{
    GoalReplay? replay;
    Slider replaySlider = null!;
    Pages pauseBtnContrl = null!;
    Text replayCamera = null!;
    int cameraType = 1;
    /// <summary>
    /// Two separate reasons to pause, the button and a finger on the slider; letting go of the
    /// slider does not undo the button.
    /// </summary>
    bool isBtnPause, isPause;

    void InitReplayPanel()
    {
        Node bar = main.Node.Need<Node>("playBack/bar");
        replaySlider = bar.Need<Slider>("n2");
        replaySlider.Node.Touched += pointer =>
        {
            if (pointer.Step == Engine.PointerStep.Down) isPause = true;
            else if (pointer.Step == Engine.PointerStep.Up) isPause = false;
        };
        pauseBtnContrl = bar.Need<Widget>("n4").Pages("button");
        replayCamera = bar.Need<Text>("n0/title");
        bar.Need<Widget>("n0").Clicked = ExCameraBtn;
        bar.Need<Widget>("n3").Clicked = SkipBtn;
        bar.Need<Widget>("n4").Clicked = ReplayPauseBtn;
    }

    void InitReplay()
    {
        replay = launch.Scene?.Replay;
        isBtnPause = isPause = false;
        pauseBtnContrl.Index = 0;
        replayCamera.Value = (cameraType = 1).ToString();
        replaySlider.Value = 0;
        playerHubMgr?.HideUI();
        panelController.Name = "replay";
        if (match != null) Sweep(true);
    }

    void LeaveReplay()
    {
        panelController.Name = "live";
        goal.Node.Stop();
        // The goal panel's animation was stopped above, so its own hiding at the end cannot be
        // counted on.
        goal.Visible = false;
        replay = null;
    }

    void ReplayProcess()
    {
        if (Input.Pressed("key:Enter") | Input.Pressed("key:Space") | Input.Pressed("pad:A"))
        {
            SkipBtn();
            return;
        }
        replay!.IsPaused = isPause || isBtnPause;
        // At least 1, since it is divided by below. With First 100 and Last 300, a slider at 25
        // means position 150.
        int length = Math.Max(1, replay.Last - replay.First);
        if (replay.IsPaused) replay.Position = replay.First + length * replaySlider.Value / 100;
        else replaySlider.Value = (replay.Position - replay.First) / length * 100;
    }

    /// <summary>
    /// Only asks the replay to close; the field is cleared in LeaveReplay.
    /// </summary>
    void SkipBtn() => replay?.Close();

    void ReplayPauseBtn()
    {
        isBtnPause = !isBtnPause;
        pauseBtnContrl.Index = isBtnPause ? 1 : 0;
    }

    void ExCameraBtn()
    {
        // Goes round 1, 2, 3 and back to 1, as 3 % 3 + 1 is 1.
        replayCamera.Value = (cameraType = cameraType % 3 + 1).ToString();
        CameraFollow.Instance?.ExchangeViewType(false);
    }
}
