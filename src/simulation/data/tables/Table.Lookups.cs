using System.Runtime.CompilerServices;

namespace Config;

// Lookups by key. If there is no such row, they return `def`; without a `def`, they log an error and return null.
public sealed partial class Table
{
    public AIConfigDefine? GetAIConfigByID(int ID, AIConfigDefine? def = null) => Find(AIConfig.byID, ID, def);
    public CDefine? GetCByID(int ID, CDefine? def = null) => Find(C.byID, ID, def);
    public CDefine? GetCByVariable(string Variable, CDefine? def = null) => Find(constants, Variable, def);
    public CertificateDefine? GetCertificateByID(int ID, CertificateDefine? def = null) => Find(Certificate.byID, ID, def);
    public ClubDefine? GetClubByID(int ID, ClubDefine? def = null) => Find(Club.byID, ID, def);
    public ClubHonourDefine? GetClubHonourByID(int ID, ClubHonourDefine? def = null) => Find(ClubHonour.byID, ID, def);
    public CoachTacticRoutineDefine? GetCoachTacticRoutineByID(int ID, CoachTacticRoutineDefine? def = null) =>
        Find(CoachTacticRoutine.byID, ID, def);
    public FirstMatchGuideDefine? GetFirstMatchGuideByID(int ID, FirstMatchGuideDefine? def = null) =>
        Find(FirstMatchGuide.byID, ID, def);
    public FirstMatchPlayerDefine? GetFirstMatchPlayerByID(int ID, FirstMatchPlayerDefine? def = null) =>
        Find(FirstMatchPlayer.byID, ID, def);
    public FirstMatchProcessDefine? GetFirstMatchProcessByID(int ID, FirstMatchProcessDefine? def = null) =>
        Find(FirstMatchProcess.byID, ID, def);
    public FirstMatchStatisticsDefine? GetFirstMatchStatisticsByID(int ID, FirstMatchStatisticsDefine? def = null) =>
        Find(FirstMatchStatistics.byID, ID, def);
    public MatchDefineDefine? GetMatchDefineByID(int ID, MatchDefineDefine? def = null) => Find(MatchDefine.byID, ID, def);
    public MatchStatisticsDefine? GetMatchStatisticsByID(int ID, MatchStatisticsDefine? def = null) =>
        Find(MatchStatistics.byID, ID, def);
    public PlayerBehaviourDefine? GetPlayerBehaviourByID(int ID, PlayerBehaviourDefine? def = null) =>
        Find(PlayerBehaviour.byID, ID, def);
    public PlayerBuffDefine? GetPlayerBuffByID(int ID, PlayerBuffDefine? def = null) => Find(PlayerBuff.byID, ID, def);
    public PlayerRoleDefine? GetPlayerRoleByID(int ID, PlayerRoleDefine? def = null) => Find(PlayerRole.byID, ID, def);
    public PlayerSkillListDefine? GetPlayerSkillListByID(int ID, PlayerSkillListDefine? def = null) =>
        Find(PlayerSkillList.byID, ID, def);
    public PlayerTalentListDefine? GetPlayerTalentListByID(int ID, PlayerTalentListDefine? def = null) =>
        Find(PlayerTalentList.byID, ID, def);
    public PlayerTechListDefine? GetPlayerTechListByID(int ID, PlayerTechListDefine? def = null) =>
        Find(PlayerTechList.byID, ID, def);
    public PlayerTrainingPhaseDefine? GetPlayerTrainingPhaseByID(int ID, PlayerTrainingPhaseDefine? def = null) =>
        Find(PlayerTrainingPhase.byID, ID, def);
    public PlayerTrainingTeamPhaseDefine? GetPlayerTrainingTeamPhaseByID(int ID, PlayerTrainingTeamPhaseDefine? def = null) =>
        Find(PlayerTrainingTeamPhase.byID, ID, def);
    public PlayfieldAreaDefine? GetPlayfieldAreaByID(int ID, PlayfieldAreaDefine? def = null) =>
        Find(PlayfieldArea.byID, ID, def);
    public PlayfieldAreaDefineDefine? GetPlayfieldAreaDefineByID(int ID, PlayfieldAreaDefineDefine? def = null) =>
        Find(PlayfieldAreaDefine.byID, ID, def);
    public PropertyListDefine? GetPropertyListByID(int ID, PropertyListDefine? def = null) => Find(PropertyList.byID, ID, def);
    public QualifyMatchStageDefine? GetQualifyMatchStageByID(int ID, QualifyMatchStageDefine? def = null) =>
        Find(QualifyMatchStage.byID, ID, def);
    public RPMatchTaskDefine? GetRPMatchTaskByID(int ID, RPMatchTaskDefine? def = null) => Find(RPMatchTask.byID, ID, def);
    public TeamBuffDefine? GetTeamBuffByID(int ID, TeamBuffDefine? def = null) => Find(TeamBuff.byID, ID, def);
    public TeamShirtDefine? GetTeamShirtByID(int ID, TeamShirtDefine? def = null) => Find(TeamShirt.byID, ID, def);
    public TeamStrategyDefine? GetTeamStrategyByID(int ID, TeamStrategyDefine? def = null) => Find(TeamStrategy.byID, ID, def);
    public TeamStrategyBuffDefine? GetTeamStrategyBuffByID(int ID, TeamStrategyBuffDefine? def = null) =>
        Find(TeamStrategyBuff.byID, ID, def);
    public TeamStrategySkillDefine? GetTeamStrategySkillByID(int ID, TeamStrategySkillDefine? def = null) =>
        Find(TeamStrategySkill.byID, ID, def);
    public TeamTacticDefine? GetTeamTacticByID(int ID, TeamTacticDefine? def = null) => Find(TeamTactic.byID, ID, def);
    public TeamTacticRoutineDefine? GetTeamTacticRoutineByID(int ID, TeamTacticRoutineDefine? def = null) =>
        Find(TeamTacticRoutine.byID, ID, def);
    public TeamTacticRoutineBuffDefine? GetTeamTacticRoutineBuffByID(int ID, TeamTacticRoutineBuffDefine? def = null) =>
        Find(TeamTacticRoutineBuff.byID, ID, def);
    public TeamTacticRoutineGroupDefine? GetTeamTacticRoutineGroupByID(int ID, TeamTacticRoutineGroupDefine? def = null) =>
        Find(TeamTacticRoutineGroup.byID, ID, def);
    public TeamTacticValueDefine? GetTeamTacticValueByID(int ID, TeamTacticValueDefine? def = null) =>
        Find(TeamTacticValue.byID, ID, def);
    public TeamTacticValueDefine? GetTeamTacticValueByValueName(string ValueName, TeamTacticValueDefine? def = null) =>
        Find(tacticValues, ValueName, def);
    public TutorialGuideDefine? GetTutorialGuideByID(int ID, TutorialGuideDefine? def = null) =>
        Find(TutorialGuide.byID, ID, def);
    public UserPicDefine? GetUserPicByID(int ID, UserPicDefine? def = null) => Find(UserPic.byID, ID, def);

    TRow? Find<TKey, TRow>(Dictionary<TKey, TRow> rows, TKey key, TRow? def,
        [CallerMemberName] string lookup = "", [CallerArgumentExpression(nameof(key))] string column = "")
        where TKey : notnull where TRow : class
    {
        if (rows.TryGetValue(key, out TRow? row)) return row;
        if (def == null) TableLogger.Error($"{lookup} failed, {column}: {key}");
        return def;
    }
}
