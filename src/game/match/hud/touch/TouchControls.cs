using Simulation;

namespace Game;

/// <summary>Shows the `TouchLayer` while there is something to control, and tells it which buttons are useful.</summary>
public sealed class TouchControls : MatchPart
{
    internal TouchLayer? Layer { get; private set; }

    internal bool AreShown => Layer?.IsShown == true;

    bool isDisabled;

    internal override void Listen()
    {
        On(MatchSignalKind.ReplayBegins, _ =>
        {
            Cancel(EnableButtonRaycastEx);
            isDisabled = true;
        });
        // The touch that ended the replay is not meant for play.
        On(MatchSignalKind.ReplayEnds, _ => DelayEnableButtonRaycast());
    }

    void DelayEnableButtonRaycast() => After(0.1f, EnableButtonRaycastEx);

    /// <summary>Shows the controls again, so that they can be touched.</summary>
    void EnableButtonRaycastEx() => isDisabled = false;

    internal override void Begin()
    {
        if (match.GetUserSide() < 0) return;
        Layer = new(main.Node, style.Colour, hud.Menu.OnClickPauseBtn, launch.Controls.ModeSwitched);
    }

    internal override void UpdateWidgets(bool live)
    {
        keyGuide.UsesTouch = Layer?.IsUsed == true;
        bool hasControl = live && !isDisabled && !hud.TimeOuts.IsRunning && !hud.TutorialPages.IsOpen;
        if (!hasControl) Layer?.Hide();
        // Captions make room for the thumbs.
        hud.Captions.MakeRoom(AreShown);
        if (hasControl)
            Layer?.Update(MatchKeys.GetKeys(hud.Keys.ContrlType, match), match.GetLocalInputController().IsManualControl(),
                match.GetSkillState(),
                match.IsPlayStopped() && match.GetSetPieceType() == SetPieceType.Corner);
        Layer?.HighLight(hud.Lesson.highLightBtn);
    }
}
