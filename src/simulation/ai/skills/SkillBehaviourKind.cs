namespace Simulation;

/// What an action of a skill event does. The numbers, and the odd spellings, stand in the skill files.
public enum SkillBehaviourKind
{
    None, EnableSkillButton, ShowTechName, ShowSkillName, ShowSpecialUI, ShowUseTips, ShowPerfectUI, ChangeColddown, ChanegeRage,
    ChoosedAnimation, CancelChoosedAnimation, EventFrameCount, ChangeBodyCollider, ChangeBallCollider, SpecialProperty,
    ImmuneDebuff, TriggerProbabilityChange, BallEffect, CancelChangeBodyCollider, CancelChangeBallCollider, SpecialPropertyFake,
    CancelShowSpecialUI, LockSkill, UnlockSkill, DispelBuff, TacticChangeRage, FindTeammate, GiveTargetRole, LinkTarget,
    ForcePressBtn, PressureTime, CancelForcePressBtn, Buff, PlayerEffect, DeletePlayerEffect, LockInput, UnlockInput,
    ChanegeRageAtk, ChanegeRageDef, EndStrategy, UseStrategyLevel, ShowStrategyUI, CalculateRage, ShowStrategyName,
    AddRageParamByBall, VoluationRoutine, RoutineBuff, PlayerChangeBodyCollider, ModifyRoutinePower, TripOpp, SuperArmor,
    WingEffect, TacticBuff,
}
