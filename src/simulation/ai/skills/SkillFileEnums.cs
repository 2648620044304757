namespace Simulation;

/// The child elements of an event in a skill file; the names are those of the elements.
public enum EventNodeKind { None, PreEvent, OutEvent, PreCondition, OutCondition, Action, EventParam, Condition }

/// Conditions of skill events. Skill files carry the numbers.
public enum SkillConditionType
{
    None, IsRageEnough, IsReady, InArea, ButtonActive, IsActive, AtkDefState, OwnBehavior, OtherBehavior, InDistance,
    IsBallOwner, PitchArea, PassTargetIsArea, BeforeActiveTime, AfterActiveTime, EventDoCount, TouchBallRole,
    AnimModifyID, PlayerInFront, MoveDirection, ActiveStartTiming, IsGoal, PlayerInArea, TriggerProbability,
    HeaderPosition, SilentCheck, PlayerInRectangle, PlayerInBuff, SpeciaScene, EventFrameCount, Controler,
    StartStrategy, StrategyLevel, GoalTeam, PlayerPosition, BallDistance, BallSpeed, MatchTime, HalfTime, IsBuff,
    GetPlayerInFrontOrBehind, CheckRoutineType, IsRoutineComboPlayer, IsRoutineFinishPlayer, CheckRoutineBehavior,
    CheckFatigue, CheckEquipedRoutine, CheckRageChange,
}

/// A set of pitch areas: area n is bit n - 1.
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
