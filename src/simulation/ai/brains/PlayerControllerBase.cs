namespace Simulation;

/// <summary>Whatever drives a figure on the pitch: the computer, a person, or for officials the rules of where they
/// stand.</summary>
public abstract class PlayerControllerBase : Undoable
{
    protected MatchPlayerBase? owner;
    [Scratch] PlayerControllerBase? fallbackController;
    [Scratch] protected readonly MatchSimulation match;

    /// <summary>A pass asked for by a swipe up: -1 none, 0 a high pass, 1 a cross, because the player stands where crosses come
    /// from.</summary>
    protected int crossIntent = -1;

    /// <summary>Where the user steers in this step; the player's own heading while the stick rests.</summary>
    protected FixVector3 inputDirection;

    /// <summary>The keeper sees the ball go into his goal.</summary>
    public bool SaveAlert { get; set; }

    protected PlayerControllerBase(MatchSimulation match) => this.match = match;

    public MatchPlayerBase? GetOwner() => owner;
    public MatchSimulation GetMatch() => match;
    public int GetCrossIntent() => crossIntent;
    public FixVector3 GetInputDirection() => inputDirection;

    /// <summary>The body needs its next clip: offer it what to do, the most wanted first.</summary>
    public virtual void Step(PlayerCommandList commands) { }

    public virtual void Reset() => SaveAlert = false;

    public virtual void SetOwner(MatchPlayerBase player) => owner = player;

    /// <summary>In metres per second.</summary>
    public virtual SFix GetMoveSpeed() => default;

    public virtual void CancelUserCommand() { }

    /// <summary>A person has let go of a kick's button and waits for the ball to leave.</summary>
    public virtual bool IsKickDue => false;

    /// <summary>A person has pressed a kick's button, and the ball has not left yet.</summary>
    public virtual bool IsAboutToKick => false;

    /// <summary>Once per step, before the body moves.</summary>
    public virtual void ProcessInput() { }

    /// <summary>Who takes over again when this one lets go.</summary>
    public void SetFallbackController(PlayerControllerBase? controller) => fallbackController = controller;
    public PlayerControllerBase? GetFallbackController() => fallbackController;

    public virtual void Release()
    {
        owner = null;
        fallbackController = null;
    }

    /// <summary>How many ms late this player sees the world.</summary>
    public virtual int GetReactionDelay()
    {
        var player = (MatchPlayer)owner!;
        int practice, slowest;
        if (player.IsGoalkeeper())
        {
            SFix saving = player.GetStat(PlayerProperty.KeeperSave) * 100;
            practice = SFixMath.ClampInt((int)((saving - 80) / 5) * 5, 0, 30);
            slowest = 300;
        }
        else
        {
            int marking = (int)(player.GetStat(PlayerProperty.TechMarking) * 100) - 30;
            int agility = (int)(player.GetStat(PlayerProperty.PhyAgility) * 20);
            practice = SFixMath.ClampInt(agility + marking / 10 * (marking / 5), 0, 120);
            slowest = 400;
        }
        int reaction = (int)SFix.Round(slowest - player.GetStat(PlayerProperty.PhyReaction) * 100 * 2);
        return Math.Max(reaction - practice, 0);
    }
}
