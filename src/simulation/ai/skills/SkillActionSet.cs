namespace Simulation;

/// <summary>A strategy skill of a team. A tactic routine activates it for the player who completed the routine.</summary>
public sealed class SkillActionSet : SkillSystem
{
    /// <summary>Loads the skill. Must not use the opposing team, which may not exist yet.</summary>
    public SkillActionSet(int skillId, MatchTeam team) : base(skillId, team, null, EventFileKind.TeamStrategy)
    {
        if (skillId == 0 || !match.Options.IsStrategyEnabled || match.Tables.GetTeamStrategySkillByID(skillId) is not { } row)
            return;
        if (Configure(row.Name, row.Icon, row.Color, row.Trigger_type, row.Type, row.RageRequire,
            row.TacticEnergyFactor, row.InitCD, row.CD, row.ActiveTime))
            LoadEvents();
    }

    /// <summary>Activates the skill for the player who completed a routine. `value`: the energy of the routine.</summary>
    public void Activate(MatchPlayer player, SFix value)
    {
        this.player = player;
        routinePower = value;
        OnActive();
    }

    /// <summary>Returns the player whom the team's user controls now, otherwise the one who gets to the ball first.</summary>
    protected override MatchPlayer? GetPlayer() => team.GetActiveSlotPlayer() ?? team.GetFirstToBall();
}
