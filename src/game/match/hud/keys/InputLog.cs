/*
 * Compares the local team's control mode with the last one logged on each update, checks two
 * buttons for new presses, and adds a line with the time for each.
 */
using Simulation;

namespace Game;

/// <summary>Writes control modes and key presses to the developers' overlay, if there is one.</summary>
public sealed class InputLog : MatchPart
{
    /// <summary>
    /// Starts at the enum's zero value, so a match that begins in that mode logs nothing until it
    /// changes.
    /// </summary>
    ControlMode loggedMode;

    internal override void UpdateWidgets(bool live)
    {
        if (FGUIEmoji.Instance is not { } overlay || match.GetUserSide() < 0) return;
        ShowControlType(overlay);
        ShowButtonMsg(overlay, ButtonFunction.e_ButtonFunction_Shot, "Shoot");
        ShowButtonMsg(overlay, ButtonFunction.e_ButtonFunction_Switch, "Substitution");
    }

    void ShowControlType(FGUIEmoji overlay)
    {
        ControlMode mode = match.GetLocalTeam().ControlMode;
        // The assignment inside the text stores the new mode, so a lasting mode is logged once.
        if (mode != loggedMode) overlay.AddMsg($"contrlType=={(int)(loggedMode = mode)}，Time={App.Now:0.00}");
    }

    void ShowButtonMsg(FGUIEmoji overlay, ButtonFunction button, string text)
    {
        if (match.GetLocalInputController().IsNewlyPressed(button))
            overlay.AddMsg($"{LTLocalization.GetText(text)} Time:{App.Now:0.00}");
    }
}
