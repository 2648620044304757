namespace Simulation;

/// <summary>The colour that marks whose hands a player is in.</summary>
public enum SlotColour { Blue, Green, Red, Yellow, Purple, Default }

/// <summary>What a text over a player's head reports. From `Yellow` on, a change of stamina shows his bar.</summary>
public enum HeadBarTextType
{
    None, Self, Yellow, YellowStrong, Green, GreenStrong, Special, Damage_Small,
    Perfect = 20, SkillText, TechText, MiniText, StrategyText,
}
