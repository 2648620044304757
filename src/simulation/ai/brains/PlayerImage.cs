namespace Simulation;

/// A player as he was at one moment, for those who weigh options while he moves on.
public sealed partial class PlayerImage
{
    public int teamIndex;

    /// Sign of x at the goal that his side defends.
    public int defendedSide;
    public int playerIndex;
    public MatchPlayer? player;
    public FixVector3 position;

    /// Where he is going, of length 1.
    public FixVector3 facing;

    /// Where his body looks.
    public FixVector3 motionVector;

    /// Of his gait, not of his legs.
    public SFix speed;
    public FixVector3 velocity;

    /// The slot at his index, and the one he fills at the moment.
    public readonly FormationEntry formationEntry = new();
    public readonly FormationEntry assignedFormationEntry = new();

    public void CopyFrom(PlayerImage source)
    {
        teamIndex = source.teamIndex;
        defendedSide = source.defendedSide;
        playerIndex = source.playerIndex;
        player = source.player;
        position = source.position;
        facing = source.facing;
        motionVector = source.motionVector;
        speed = source.speed;
        velocity = source.velocity;
        formationEntry.Clone(source.formationEntry);
        assignedFormationEntry.Clone(source.assignedFormationEntry);
    }

    /// Lets go of the live player.
    public void Release() => player = null;
}

/// Where a player will be, as far as it can be told.
public sealed partial class PlayerImageSummary
{
    public int playerIndex;
    public FixVector3 position;
    public FixVector3 velocity;
    public PlayerRole role;

    public void SetFrom(PlayerImage image)
    {
        playerIndex = image.playerIndex;
        position = image.position;
        velocity = image.velocity;
        role = image.assignedFormationEntry.role;
    }
}
