namespace Simulation;

/// <summary>Marker colour of the user who controls a player.</summary>
public enum SlotColour { Blue, Green, Red, Yellow, Purple, Default }

/// <summary>Kind of a text above a player's head. From `Yellow` on, a change of stamina also shows his stamina bar.</summary>
public enum HeadBarTextType
{
    None, Self, Yellow, YellowStrong, Green, GreenStrong, Special, Damage_Small,
    Perfect = 20, SkillText, TechText, MiniText, StrategyText,
}
