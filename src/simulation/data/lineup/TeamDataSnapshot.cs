namespace Simulation;

/// <summary>All of a line-up that a match changes: the line-up carries it, and each of its snapshots is a copy.</summary>
public class TeamDataSnapshot
{
    public readonly List<string> GoalPlayName = [];
    public readonly List<string> GoalTime = [];
    public int Cards;

    // The free kicks and corners of the side that a player has been credited with.
    protected int freekicks;
    protected int corners;

    protected int pauseApply;
    protected int pauseApplysHistory;

    /// <summary>When a granted pause begins, in ms of match time, and what kind it is.</summary>
    public ulong PauseApplyEffectTimems;
    public int PauseApplyType;

    protected int winType;
    public float MvpScore;
    public int MvpPower;
    public int MvpType;
    public int MvpIndex;

    public void CopyFrom(TeamDataSnapshot other) => CopyPlan.CopyAll(other, this);
}
