using Simulation;

namespace Game;

/// <summary>Stick and buttons for who plays with fingers, while there is something to steer.</summary>
public sealed class FingerControls : MatchPart
{
    internal TouchLayer? Layer { get; private set; }

    internal bool AreShown => Layer?.IsShown == true;

    internal override void Listen() => On(MatchSignalKind.ReplayBegins, _ => Layer?.Hide());

    internal override void Begin()
    {
        if (match.GetUserSide() >= 0) Layer = new(main.Node, chalk.Colour, hud.Menu.PauseOrAsk, launch.Controls.SwitchMode);
    }

    internal override void Put(bool live)
    {
        keyGuide.ForFingers = Layer?.IsUsed == true;
        bool steers = live && !hud.TimeOuts.IsPaused && hud.Tutorial.ActiveLayers != TutorialLayers.Page;
        if (!steers) Layer?.Hide();
        // Thumbs lie where captions stand.
        hud.Captions.MakeRoom(AreShown);
        if (steers)
            Layer?.Update(KeyGuide.For(hud.Keys.Mode, match), match.GetLocalInputController().IsManualControl(),
                hud.Tutorial.SkillNow(),
                match.IsPlayStopped() && match.GetSetPieceType() == SetPieceType.Corner);
    }
}
