/*
 * Lets one user steer at most one player of a team at a time, by installing the slot's human
 * controller as that player's override. Bind ends an earlier binding through Release before it
 * takes a new player, so the override, the HeldBySlot flag and the `player` field change together.
 * The human controller is created once and reused across bindings until Teardown.
 */
namespace Simulation;

/// <summary>Marker colour of the user who controls a player.</summary>
enum SlotColour { Blue, Green, Red, Yellow, Purple, Default }

/// <summary>Connects a user's controller to one player of a team at a time.</summary>
sealed class TeamControlSlot : Undoable
{
    [Scratch] readonly MatchTeam team;
    [Scratch] readonly InputController inputController;
    readonly HumanPlayerController humanController;
    readonly SlotColour colour;
    MatchPlayer? player;

    internal TeamControlSlot(MatchTeam team, InputController inputController, SlotColour colour)
    {
        this.team = team;
        this.inputController = inputController;
        this.colour = colour;
        humanController = new HumanPlayerController(team.GetMatch(), inputController);
    }

    internal MatchPlayer? GetPlayer() => player;
    public int GetPlayerIndex() => player?.GetPlayerIndex() ?? -1;
    public InputController GetInputController() => inputController;
    public HumanPlayerController GetHumanController() => humanController;
    public SlotColour GetColour() => colour;

    /// <summary>Gives the controller the player with this index; -1: none.</summary>
    public void Bind(int index)
    {
        if (player != null)
        {
            // For a user team, binding the same player again leaves the override in place. Other
            // teams go through a full release and rebind.
            if (index == player.GetPlayerIndex() && team.IsUserTeam()) return;
            Release();
        }
        // During a shoot-out the defending team gets no player, whatever the index, so the slot
        // stays empty after the release above.
        player = team.IsDefendingInShootOut ? null : team.GetPlayerByIndex(index);
        if (player == null) return;
        player.SetOverrideController(humanController);
        player.HeldBySlot = true;
    }

    public void Release()
    {
        if (player == null) return;
        player.SetOverrideController(null);
        player.HeldBySlot = false;
        player = null;
    }

    /// <summary>
    /// Unlike Release, this leaves the player's override and HeldBySlot untouched, and it also
    /// releases the human controller, which Release keeps for the next Bind.
    /// </summary>
    internal void Teardown()
    {
        player = null;
        humanController.Release();
    }
}
