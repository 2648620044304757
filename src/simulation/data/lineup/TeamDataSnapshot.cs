namespace Simulation;

/// <summary>The part of `TeamData` that a match changes. Its snapshots are copies of this part.</summary>
public class TeamDataSnapshot
{
    public readonly List<string> GoalPlayName = [];
    public readonly List<string> GoalTime = [];
    public int Cards;

    // The team's free kicks and corners that have already been credited to a player.
    protected int freekicks;
    protected int corners;

    protected int pauseApply;
    protected int pauseApplysHistory;

    /// <summary>Match time in milliseconds at which a granted pause begins. `PauseApplyType` is its kind.</summary>
    public ulong PauseApplyEffectTimems;
    public int PauseApplyType;

    protected int winType;
    public float MvpScore;
    public int MvpPower;
    public int MvpType;
    public int MvpIndex;

    public void CopyFrom(TeamDataSnapshot other) => CopyPlan.CopyAll(other, this);
}
