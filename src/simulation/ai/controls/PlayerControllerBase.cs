namespace Simulation;

/// <summary>Base of everything that controls somebody on the pitch: the AI, a user's input, or the positioning rules of match
/// officials.</summary>
public abstract class PlayerControllerBase : Undoable
{
    protected MatchPlayerBase? owner;
    [Scratch] PlayerControllerBase? fallbackController;
    [Scratch] protected readonly MatchSimulation match;

    /// <summary>What the user has requested by swiping up: -1 nothing, 0 a high pass, 1 a cross, because the player is in a
    /// crossing zone.</summary>
    protected int crossIntent = -1;

    /// <summary>The direction that the user steers in this step; the player's own heading while the stick is centred.</summary>
    protected FixVector3 inputDirection;

    /// <summary>Whether the goalkeeper sees a shot that is heading into his goal.</summary>
    public bool SaveAlert { get; set; }

    protected PlayerControllerBase(MatchSimulation match) => this.match = match;

    public MatchPlayerBase? GetOwner() => owner;
    public MatchSimulation GetMatch() => match;
    public int GetCrossIntent() => crossIntent;
    public FixVector3 GetInputDirection() => inputDirection;

    /// <summary>Adds the commands that the player would carry out, in order of preference. Called when his body needs its next
    /// clip.</summary>
    public virtual void Step(PlayerCommandList commands) { }

    public virtual void Reset() => SaveAlert = false;

    public virtual void SetOwner(MatchPlayerBase player) => owner = player;

    /// <summary>Returns how fast the player wants to run, in m/s.</summary>
    public virtual SFix GetMoveSpeed() => default;

    public virtual void CancelUserCommand() { }

    /// <summary>Whether a user has released a kick button and the ball has not been kicked yet.</summary>
    public virtual bool IsKickDue => false;

    /// <summary>Whether a user has pressed a kick button and the ball has not been kicked yet.</summary>
    public virtual bool IsAboutToKick => false;

    /// <summary>Reads the input or the situation once per step, before the body moves.</summary>
    public virtual void ProcessInput() { }

    /// <summary>Sets the controller that takes over when this one is removed.</summary>
    public void SetFallbackController(PlayerControllerBase? controller) => fallbackController = controller;
    public PlayerControllerBase? GetFallbackController() => fallbackController;

    public virtual void Release()
    {
        owner = null;
        fallbackController = null;
    }

    /// <summary>Returns how far the player's perception lags behind the match, in ms.</summary>
    public virtual int GetReactionDelay()
    {
        var player = (MatchPlayer)owner!;
        int skillBonus, maxReaction;
        if (player.IsGoalkeeper())
        {
            SFix saving = player.GetStat(PlayerProperty.KeeperSave) * 100;
            skillBonus = SFixMath.ClampInt((int)((saving - 80) / 5) * 5, 0, 30);
            maxReaction = 300;
        }
        else
        {
            int marking = (int)(player.GetStat(PlayerProperty.TechMarking) * 100) - 30;
            int agility = (int)(player.GetStat(PlayerProperty.PhyAgility) * 20);
            skillBonus = SFixMath.ClampInt(agility + marking / 10 * (marking / 5), 0, 120);
            maxReaction = 400;
        }
        int reaction = (int)SFix.Round(maxReaction - player.GetStat(PlayerProperty.PhyReaction) * 100 * 2);
        return Math.Max(reaction - skillBonus, 0);
    }
}
