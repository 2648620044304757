namespace Simulation;

/// <summary>A shot on target that waits for its outcome: if the keeper deals with it, he is credited with a save.</summary>
public sealed class PlayerPairEvent
{
    const ulong window = 3000;
    /// <summary>Whether he parried it shows so long after his touch.</summary>
    const ulong parry = 500;

    [Scratch] readonly MatchSimulation match;
    /// <summary>None: no shot is on its way.</summary>
    MatchPlayer? shooter;
    ulong shotTime;
    MatchPlayer? keeper;
    ulong keeperTime;

    public PlayerPairEvent(MatchSimulation match) => this.match = match;

    public void Begin(MatchPlayer by)
    {
        shooter = by;
        shotTime = match.GetMatchTimeMs();
        keeper = null;
    }

    public bool IsBy(MatchPlayer player) => shooter == player;

    /// <summary>In each step, whenever `player` takes the ball, and when play stops for a restart of this kind.</summary>
    public void UpdatePairEvent(MatchPlayer? player, SetPieceType kind)
    {
        if (shooter == null) return;
        ulong now = match.GetMatchTimeMs();
        // A kick-off follows a goal.
        if (kind == SetPieceType.KickOff) Reset();
        else if (kind != SetPieceType.None) Credit();
        else if (player == null)
        {
            if (shotTime + window < now || keeper != null && keeperTime + parry < now) Credit();
        }
        else if (player.GetTeam() == shooter.GetTeam()) Credit();
        else if (!player.IsGoalkeeper())
        {
            // A blocked shot never was one on target.
            if (keeper == null) shooter.TakeBackShotOnTarget(shotTime);
            Credit();
        }
        else if (player == match.GetHolder())
        {
            keeper = player;
            Credit();
        }
        else if (keeper == null) (keeper, keeperTime) = (player, now);
    }

    /// <summary>Nor is one on target that only the frame has kept out.</summary>
    public void HitFrame()
    {
        if (keeper != null) return;
        shooter?.TakeBackShotOnTarget(shotTime);
        Reset();
    }

    void Credit()
    {
        keeper?.CreditSave();
        Reset();
    }

    public void Reset() => shooter = keeper = null;
}
