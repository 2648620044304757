namespace Simulation;

// Which controller plays which team.
public sealed partial class MatchSimulation
{
    /// <summary>Controller of the user's own device. Online it only samples the input for the server.</summary>
    [Scratch] public InputController DeviceController { get; } = new();

    /// <summary>Returns the controller for a team's input from the server, or from a recording.</summary>
    public RemoteInputController GetTeamController(int side) => teamControllers[side];

    /// <summary>Returns all controllers: that of the user's device, and one per team.</summary>
    public InputController[] GetControllers() => [DeviceController, .. teamControllers];

    /// <summary>Returns the controller that plays the user's team.</summary>
    public InputController GetLocalInputController() =>
        HasExtraLocalController() ? teamControllers[GetLocalTeam().GetIndex()] : DeviceController;

    /// <summary>Whether the match runs on both teams' inputs from the server. Unlike `Options.IsOnline`, false again after
    /// `MatchRunner.ContinueAlone`.</summary>
    internal bool IsNetplay => netplayMode;

    /// <summary>Whether the user has two controllers, as in every online match: one samples the device, the other plays the team
    /// with the input that the server has returned.</summary>
    internal bool HasExtraLocalController() => netplayMode;

    /// <summary>Sets `IsNetplay`. Call `BindInputControllers` afterwards.</summary>
    internal void SetOnlineMode(bool value) => netplayMode = value;

    /// <summary>Assigns a controller to each team that a user plays.</summary>
    internal void BindInputControllers()
    {
        teams[0].ResetControlSlots(true);
        teams[1].ResetControlSlots(true);
        if (netplayMode)
        {
            BindInputController(0, teamControllers[0]);
            BindInputController(1, teamControllers[1]);
        }
        else if (GetUserSide() >= 0)
        {
            BindInputController(GetUserSide(), DeviceController);
        }
    }

    /// <summary>Lets a controller play this team, in addition to those that already do.</summary>
    public void BindInputController(int side, InputController controller) =>
        teams[side].AddControlSlot(controller, controller == teamControllers[1] ? SlotColour.Red : SlotColour.Blue);

    /// <summary>Lets the AI play this team from now on.</summary>
    internal void ReleaseTeamControl(int side) => teams[side].ResetControlSlots(false);
}
