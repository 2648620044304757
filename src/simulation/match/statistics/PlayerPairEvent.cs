namespace Simulation;

/// <summary>A shot on target that waits for its outcome: if the goalkeeper stops it, he is credited with a save.</summary>
sealed class PlayerPairEvent
{
    const ulong maxWait = 3000;
    /// <summary>Time from the goalkeeper's touch until a parried shot counts as saved, in ms.</summary>
    const ulong parryDelay = 500;

    [Scratch] readonly MatchSimulation match;
    /// <summary>`null`: no shot is on its way.</summary>
    MatchPlayer? shooter;
    ulong shotTime;
    MatchPlayer? keeper;
    ulong keeperTime;

    internal PlayerPairEvent(MatchSimulation match) => this.match = match;

    public void Begin(MatchPlayer by)
    {
        shooter = by;
        shotTime = match.GetMatchTimeMs();
        keeper = null;
    }

    internal bool IsBy(MatchPlayer player) => shooter == player;

    /// <summary>Credits a save as soon as the outcome of the shot is clear. Called in each step, when `player` takes the ball,
    /// and when play stops for a restart of this `kind`.</summary>
    internal void UpdatePairEvent(MatchPlayer? player, SetPieceType kind)
    {
        if (shooter == null) return;
        ulong now = match.GetMatchTimeMs();
        // A kick-off means that the shot went in.
        if (kind == SetPieceType.KickOff) Reset();
        else if (kind != SetPieceType.None) Credit();
        else if (player == null)
        {
            if (shotTime + maxWait < now || keeper != null && keeperTime + parryDelay < now) Credit();
        }
        else if (player.GetTeam() == shooter.GetTeam()) Credit();
        else if (!player.IsGoalkeeper())
        {
            // A blocked shot does not count as one on target.
            if (keeper == null) shooter.RevokeShotOnTarget(shotTime);
            Credit();
        }
        else if (player == match.GetHolder())
        {
            keeper = player;
            Credit();
        }
        else if (keeper == null) (keeper, keeperTime) = (player, now);
    }

    /// <summary>Takes back a shot on target, because it has hit the goal frame.</summary>
    internal void OnGoalFrameHit()
    {
        if (keeper != null) return;
        shooter?.RevokeShotOnTarget(shotTime);
        Reset();
    }

    void Credit()
    {
        keeper?.CreditSave();
        Reset();
    }

    public void Reset() => shooter = keeper = null;
}
