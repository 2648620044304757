namespace Simulation;

/// <summary>A skill of a whole side; a tactic routine fires it for the player who completed the routine.</summary>
public sealed class SkillActionSet : SkillSystem
{
    /// <summary>The other side may not exist yet.</summary>
    public SkillActionSet(int skillId, MatchTeam team) : base(skillId, team, null, EventFileKind.TeamStrategy)
    {
        if (skillId == 0 || !match.Options.IsStrategyEnabled || match.Tables.GetTeamStrategySkillByID(skillId) is not { } row)
            return;
        if (Configure(row.Name, row.Icon, row.Color, row.Trigger_type, row.Type, row.RageRequire,
            row.TacticEnergyFactor, row.InitCD, row.CD, row.ActiveTime))
            LoadEvents();
    }

    /// <summary>`value`: energy of the routine.</summary>
    public void Activate(MatchPlayer player, SFix value)
    {
        this.player = player;
        routinePower = value;
        OnActive();
    }

    /// <summary>Whom the side's person controls now, else who gets to the ball first.</summary>
    protected override MatchPlayer? GetPlayer() => team.GetActiveSlotPlayer() ?? team.GetFirstToBall();
}
