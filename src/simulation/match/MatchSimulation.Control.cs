namespace Simulation;

/// <summary>Which controller plays which team.</summary>
public sealed partial class MatchSimulation
{
    /// <summary>0: the user at this machine. 1 and 2: the teams, when both are controlled over the network.</summary>
    public InputController GetInputController(int index) => index == 0 ? localController : teamControllers[index - 1];

    public InputController GetLocalInputController() => GetInputController(netplayMode ? GetLocalTeam().GetIndex() + 1 : 0);

    public bool HasExtraLocalController() => netplayMode;

    /// <summary>Sets whether both teams are controlled over the network.</summary>
    public void SetOnlineMode(bool value) => netplayMode = value;

    public void BindInputControllers()
    {
        teams[0].ResetControlSlots(true);
        teams[1].ResetControlSlots(true);
        if (netplayMode)
        {
            BindInputController(0, 1);
            BindInputController(1, 2);
        }
        else if (GetUserSide() >= 0)
        {
            BindInputController(GetUserSide(), 0);
        }
    }

    public void BindInputController(int side, int index) =>
        teams[side].AddControlSlot(GetInputController(index), index == 2 ? SlotColour.Red : SlotColour.Blue);

    /// <summary>Lets the AI play this team from now on.</summary>
    public void ReleaseTeamControl(int side) => teams[side].ResetControlSlots(false);
}
