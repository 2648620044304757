/*
 * Maps the state of a match to one of several fixed arrays of buttons and label keys. `GetKeys`
 * chooses by control mode and passes the user's own restarts to `GetRestartKeys`, which looks at
 * the kind of restart and the ball's position. The arrays are shared and must not be modified:
 * `KeyGuide.Show` skips rebuilding when it gets the same array again. Their order is the order on
 * screen from left to right, and `KeyGuide.ShowAll` also splits `Always` by index.
 */
using Simulation;
using static Simulation.ButtonFunction;

namespace Game;

/// <summary>The buttons that help a user in each situation of a match, each with the key of its label in the texts.</summary>
static class MatchKeys
{
    // Functions for which no controller has a single button.
    public const ButtonFunction Stick = e_ButtonFunction_Up, Sideways = e_ButtonFunction_Right, Pause = e_ButtonFunction_Size;

    /// <summary>Keys that work in every situation.</summary>
    public static readonly (ButtonFunction Button, string Text)[] Always = [(Stick, "Move"), (e_ButtonFunction_Sprint, "Speed"),
        (Pause, "Pause")];

    /// <summary>
    /// `AllDefence` feeds the list of all keys; during play, `GetKeys` returns the shorter
    /// `defence` instead.
    /// </summary>
    public static readonly (ButtonFunction Button, string Text)[]
        Attack = [(e_ButtonFunction_ShortPass, "Pass"), (e_ButtonFunction_LongPass, "Through"),
            (e_ButtonFunction_HighPass, "Cross"), (e_ButtonFunction_Shot, "Shoot"), (e_ButtonFunction_Sprint, "Speed")],
        AllDefence = [(e_ButtonFunction_Pressure, "Defense"), (e_ButtonFunction_TeamPressure, "TeamDefense"),
            (e_ButtonFunction_Sliding, "Slide"), (e_ButtonFunction_Switch, "Switch")],
        Penalty = [(Sideways, "Aim"), (e_ButtonFunction_Shot, "Shoot")];

    /// <summary>
    /// `ownHalf` has the same buttons as `Attack` in the same order, with another label for the
    /// shot. `KeyGuide.IsShowing` compares only buttons, so a change between the two swaps the
    /// label without a fade.
    /// </summary>
    static readonly (ButtonFunction Button, string Text)[]
        ownHalf = [(e_ButtonFunction_ShortPass, "Pass"), (e_ButtonFunction_LongPass, "Through"),
            (e_ButtonFunction_HighPass, "Cross"), (e_ButtonFunction_Shot, "Save"), (e_ButtonFunction_Sprint, "Speed")],
        defence = [(e_ButtonFunction_Pressure, "Defense"), (e_ButtonFunction_Sliding, "Slide"),
            (e_ButtonFunction_Switch, "Switch"), (e_ButtonFunction_Sprint, "Speed")],
        kickOff = [(e_ButtonFunction_ShortPass, "KickOff")], goalKick = [(e_ButtonFunction_ShortPass, "GoalKick")],
        corner = [(Sideways, "Aim"), (e_ButtonFunction_ShortPass, "CornerKick")],
        freeKick = [(Sideways, "Aim"), (e_ButtonFunction_ShortPass, "Pass"), (e_ButtonFunction_Shot, "Shoot")],
        farFreeKick = [(Sideways, "Aim"), (e_ButtonFunction_ShortPass, "Pass")],
        throwIn = [(Sideways, "Aim"), (e_ButtonFunction_ShortPass, "Throw")];

    /// <summary>Returns the buttons that a user needs in this situation.</summary>
    public static (ButtonFunction Button, string Text)[] GetKeys(ControlMode mode, MatchSimulation match) => mode switch
    {
        ControlMode.OwnRestart => GetRestartKeys(match),
        // Between two penalties there is nothing to press.
        _ when match.GetPeriod() == MatchPeriod.Penalties => [],
        ControlMode.Attack => Attack,
        ControlMode.AttackFromOwnHalf => ownHalf,
        ControlMode.Defence => defence,
        _ => [],
    };

    /// <summary>
    /// `GetKeys` tests for an own restart before the penalties period, so the user's own penalty
    /// still gets its keys.
    /// </summary>
    static (ButtonFunction, string)[] GetRestartKeys(MatchSimulation match)
    {
        // Hides the array of the same name within this method.
        const float ownHalf = 1;
        SetPieceType kind = match.GetReferee().GetRestartState().kind;
        // Positive when the ball's X has the same sign as the defended side, so larger values are
        // deeper on that side. With side -1, X = 20 gives -20, which is below 1 and offers the
        // shot; X = -20 gives 20 and leaves it out.
        float ahead = match.GetBall().CurrentPos().ToSceneVector().X * match.GetLocalTeam().GetDefendedSide();
        return kind switch
        {
            SetPieceType.KickOff => kickOff,
            SetPieceType.GoalKick => goalKick,
            SetPieceType.FreeKick => ahead < ownHalf ? freeKick : farFreeKick,
            SetPieceType.Corner => corner,
            SetPieceType.ThrowIn => throwIn,
            SetPieceType.Penalty => Penalty,
            _ => [],
        };
    }
}
