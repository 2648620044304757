namespace Simulation;

/// <summary>Actions of skill events. The numbers and the misspelt names are those of the skill files.</summary>
public enum SkillBehaviourKind
{
    None = 0, EnableSkillButton = 1, ShowTechName = 2, ShowSkillName = 3, ShowSpecialUI = 4, ShowUseTips = 5, ShowPerfectUI = 6,
    ChangeColddown = 7, ChanegeRage = 8, ChoosedAnimation = 9, CancelChoosedAnimation = 10, EventFrameCount = 11,
    ChangeBodyCollider = 12, ChangeBallCollider = 13, SpecialProperty = 14, ImmuneDebuff = 15, TriggerProbabilityChange = 16,
    BallEffect = 17, CancelChangeBodyCollider = 18, CancelChangeBallCollider = 19, SpecialPropertyFake = 20,
    CancelShowSpecialUI = 21, LockSkill = 22, UnlockSkill = 23, DispelBuff = 24, TacticChangeRage = 25, FindTeammate = 26,
    GiveTargetRole = 27, LinkTarget = 28, ForcePressBtn = 29, PressureTime = 30, CancelForcePressBtn = 31, Buff = 32,
    PlayerEffect = 33, DeletePlayerEffect = 34, LockInput = 35, UnlockInput = 36, ChanegeRageAtk = 37, ChanegeRageDef = 38,
    EndStrategy = 39, UseStrategyLevel = 40, ShowStrategyUI = 41, CalculateRage = 42, ShowStrategyName = 43,
    AddRageParamByBall = 44, VoluationRoutine = 45, RoutineBuff = 46, PlayerChangeBodyCollider = 47, ModifyRoutinePower = 48,
    TripOpp = 49, SuperArmor = 50, WingEffect = 51, TacticBuff = 52, ActivateTechnique = 53,
}
