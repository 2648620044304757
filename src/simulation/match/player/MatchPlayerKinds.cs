namespace Simulation;

/// How a body moves over the pitch.
public enum Gait { Idle, Dribble, Walk, Sprint }

public enum FootSide { Left, Right }

/// The colour that marks whose hands a player is in.
public enum SlotColour { Blue, Green, Red, Yellow, Purple, Default }

/// What a text over a player's head reports. From `Yellow` on, a change of stamina shows his bar.
public enum HeadBarTextType
{
    None, Self, Yellow, YellowStrong, Green, GreenStrong, Special, Damage_Small,
    Perfect = 20, SkillText, TechText, MiniText, StrategyText,
}
