namespace Simulation;

/// <summary>The origin of a skill, which determines the type of its event file.</summary>
public enum EventFileKind { None, Skill, Technich, TeamStrategy }

/// <summary>Child elements of an event in a skill file. The names match those of the elements.</summary>
public enum EventNodeKind { None, PreEvent, OutEvent, PreCondition, OutCondition, Action, EventParam, Condition }

/// <summary>Conditions of skill events. Skill files refer to them by number.</summary>
public enum SkillConditionType
{
    None = 0, IsRageEnough = 1, IsReady = 2, InArea = 3, ButtonActive = 4, IsActive = 5, AtkDefState = 6, OwnBehavior = 7,
    OtherBehavior = 8, InDistance = 9, IsBallOwner = 10, PitchArea = 11, PassTargetIsArea = 12, BeforeActiveTime = 13,
    AfterActiveTime = 14, EventDoCount = 15, TouchBallRole = 16, AnimModifyID = 17, PlayerInFront = 18, MoveDirection = 19,
    ActiveStartTiming = 20, IsGoal = 21, PlayerInArea = 22, TriggerProbability = 23, HeaderPosition = 24, SilentCheck = 25,
    PlayerInRectangle = 26, PlayerInBuff = 27, SpeciaScene = 28, EventFrameCount = 29, Controler = 30, StartStrategy = 31,
    StrategyLevel = 32, GoalTeam = 33, PlayerPosition = 34, BallDistance = 35, BallSpeed = 36, MatchTime = 37, HalfTime = 38,
    IsBuff = 39, GetPlayerInFrontOrBehind = 40, CheckRoutineType = 41, IsRoutineComboPlayer = 42, IsRoutineFinishPlayer = 43,
    CheckRoutineBehavior = 44, CheckFatigue = 45, CheckEquipedRoutine = 46, CheckRageChange = 47, SeesPass = 48,
}

/// <summary>The group in which a skill looks for its targets. Skill files and buffs refer to it by number.</summary>
public enum SkillTargetSide { None, own, teamMate, Opponent }

/// <summary>A set of pitch areas. Bit n - 1 stands for area n.</summary>
[Flags]
public enum PitchZoneFlags : long
{
    None = 0,
    One = 1L << 0, Two = 1L << 1, Three = 1L << 2, Four = 1L << 3, Five = 1L << 4, Six = 1L << 5,
    Seven = 1L << 6, Eight = 1L << 7, Nine = 1L << 8, Ten = 1L << 9, Eleven = 1L << 10, Twelve = 1L << 11,
    Thirteen = 1L << 12, Fourteen = 1L << 13, Fifteen = 1L << 14, Sixteen = 1L << 15, Seventeen = 1L << 16,
    Eighteen = 1L << 17, Ninteen = 1L << 18, Twenty = 1L << 19, TwentyOne = 1L << 20, TwentyTwo = 1L << 21,
    TwentyThree = 1L << 22, TwentyFour = 1L << 23, TwentyFive = 1L << 24, TwentySix = 1L << 25,
    TwentySeven = 1L << 26, TwentyEight = 1L << 27, TwentyNine = 1L << 28, Thirty = 1L << 29, ThirtyOne = 1L << 30,
    ThirtyTwo = 1L << 31, ThirtyThree = 1L << 32, ThirtyFour = 1L << 33, ThirtyFive = 1L << 34, ThirtySix = 1L << 35,
    ThirtySeven = 1L << 36, ThirtyEight = 1L << 37, ThirtyNine = 1L << 38, Forty = 1L << 39, FortyOne = 1L << 40,
    FortyTwo = 1L << 41, FortyThree = 1L << 42, FortyFour = 1L << 43, FortyFive = 1L << 44, FortySix = 1L << 45,
    FortySeven = 1L << 46, FortyEight = 1L << 47, FortyNine = 1L << 48, Fifty = 1L << 49, FiftyOne = 1L << 50,
    FiftyTwo = 1L << 51, FiftyThree = 1L << 52, FiftyFour = 1L << 53,
}
