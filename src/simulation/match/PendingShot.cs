namespace Simulation;

/// <summary>A shot on target that waits for its outcome: if the keeper deals with it, he is credited with a save.</summary>
public sealed class PendingShot
{
    const ulong kFlight = 3000;
    /// <summary>Whether he parried it shows so long after his touch.</summary>
    const ulong kParry = 500;

    [Scratch] readonly MatchSimulation match;
    /// <summary>None: no shot is on its way.</summary>
    MatchPlayer? shooter;
    ulong shotTime;
    MatchPlayer? keeper;
    ulong keeperTime;

    public PendingShot(MatchSimulation match) => this.match = match;

    public void Begin(MatchPlayer by)
    {
        shooter = by;
        shotTime = match.GetMatchTimeMs();
        keeper = null;
    }

    public bool IsBy(MatchPlayer player) => shooter == player;

    public void Step()
    {
        ulong now = match.GetMatchTimeMs();
        if (shotTime + kFlight < now || keeper != null && keeperTime + kParry < now) Credit();
    }

    public void OnBallTaken(MatchPlayer player)
    {
        if (shooter == null) return;
        if (player.GetTeam() == shooter.GetTeam() || !player.IsGoalkeeper())
        {
            Credit();
        }
        else if (player == match.GetHolder())
        {
            keeper = player;
            Credit();
        }
        else if (keeper == null)
        {
            keeper = player;
            keeperTime = match.GetMatchTimeMs();
        }
    }

    public void OnPlayStopped(SetPieceType next)
    {
        // A kick-off follows a goal.
        if (next == SetPieceType.KickOff) Clear();
        else Credit();
    }

    void Credit()
    {
        keeper?.CreditSave();
        Clear();
    }

    public void Clear() => shooter = keeper = null;
}
