/*
 * Plain data classes, each describing one row of a table and holding no logic. On loading,
 * TableSchema creates a row and its columns store the values that the file has for it; on writing,
 * the same columns hand the values back. Text starts as "" and lists start empty, so a column
 * without a stored value does not leave null behind. The fields can be assigned, yet loaded rows
 * are shared between matches and scripts, so code that uses them must not change them.
 */
namespace Config;

// One class per table. Its public fields, in this order, are the table's columns: add new ones at the end.

/// <summary>Zones that crosses come from and points they go to, in metres from the centre spot towards the attacked
/// goal.</summary>
public sealed class AIConfigDefine
{
    /// <summary>
    /// Table.Index reads the key from the first column, so ID has to stay the first field and an
    /// int, here and in the classes below. Two rows of one table with the same ID make the load
    /// fail.
    /// </summary>
    public int ID;
    /// <summary>
    /// Whole metres, since the elements are ints. Neither Deserialize nor Index checks how many
    /// numbers a list holds, so code that takes elements by position depends on the content being
    /// complete.
    /// </summary>
    public List<int> CrossZoneA1 = [];
    public List<int> CrossZoneA2 = [];
    public List<int> CrossPointM1 = [];
    public List<int> CrossPointM2 = [];
    public List<int> CrossPointM3 = [];
    public int CrossTimeT1;
    public int CrossTimeT2;
    public List<int> CrossZoneE = [];
    public int CrossLineF;
    public List<int> CrossZoneP = [];
    public int CrossHeight;
}

/// <summary>Named constants.</summary>
public sealed class CDefine
{
    public int ID;
    /// <summary>
    /// Second key of the table: Index puts it in a dictionary and throws if two rows share it. Case
    /// counts, so "Speed" and "speed" are two constants.
    /// </summary>
    public string Variable = "";
    /// <summary>
    /// Text for each constant, so code that needs a number has to parse it.
    /// </summary>
    public string Value = "";
}

/// <summary>Certificates that players earn, with their bonuses.</summary>
public sealed class CertificateDefine
{
    public int ID;
    public int Type;
    public int Level;
    public List<int> NormalPropType = [];
    public List<int> GoalKeeperPropType = [];
    /// <summary>
    /// One list of values stands beside two lists of types, NormalPropType and GoalKeeperPropType.
    /// Loading does not compare their lengths.
    /// </summary>
    public List<int> PropValue = [];
    public string NormalDesc = "";
    public string GoalKeeperDesc = "";
    public int Number;
    public string Tips = "";
}

/// <summary>Clubs and their leagues.</summary>
public sealed class ClubDefine
{
    public int ID;
    public string LeagueName = "";
    /// <summary>
    /// Table has no collection for leagues, so a league's name and ID are repeated in the row of
    /// each of its clubs and have to be changed in all of them together.
    /// </summary>
    public int LeagueID;
    public string ClubName = "";
    public string Pic = "";
}

/// <summary>Titles that a club can display, with their bonuses.</summary>
public sealed class ClubHonourDefine
{
    public int ID;
    public string HonourName = "";
    public string HonourIcon = "";
    public int Quality;
    public int PageID;
    public int SortType;
    public string Desc = "";
    public string Source = "";
    /// <summary>
    /// Types and values are separate columns, here and in the Minor pair, so they can be matched
    /// only by position. When a type is inserted, its value belongs at the same position of the
    /// other list.
    /// </summary>
    public List<int> MainPropType = [];
    public List<int> MainPropValue = [];
    public List<int> MinorPropType = [];
    public List<int> MinorPropValue = [];
    public int Time;
    public int PreHonour;
    public List<int> RequireRes1 = [];
    public List<int> RequireRes2 = [];
    public string FXName = "";
    public string FXDesc = "";
}

/// <summary>Tactic routines that a coach can train, with their bonuses.</summary>
public sealed class CoachTacticRoutineDefine
{
    public int ID;
    public List<int> CoachTacticRoutine = [];
    public int PerfectBuff;
    public string RoutineDesc = "";
    public string PerfectDesc = "";
    public int StepNum;
    /// <summary>
    /// From here on a group of nine columns occurs four times, numbered 1 to 4. The group cannot
    /// become a nested class: a column holds ints, floats, bools or text, singly or in a list, and
    /// ReadValue throws on a structure. With the six columns above that makes 6 + 4 × 9 = 42. A
    /// fifth group would go after PowerSkillBuff4.
    /// </summary>
    public string Name1 = "";
    public int FocusValue1;
    public List<int> RoleRequire1 = [];
    public int SkillRequire1;
    public int KeyProperty1;
    public List<int> StausBuff1 = [];
    public List<int> StausSkillBuff1 = [];
    public int PowerBuff1;
    public int PowerSkillBuff1;
    public string Name2 = "";
    public int FocusValue2;
    public List<int> RoleRequire2 = [];
    public int SkillRequire2;
    public int KeyProperty2;
    public List<int> StausBuff2 = [];
    public List<int> StausSkillBuff2 = [];
    public int PowerBuff2;
    public int PowerSkillBuff2;
    public string Name3 = "";
    public int FocusValue3;
    public List<int> RoleRequire3 = [];
    public int SkillRequire3;
    public int KeyProperty3;
    public List<int> StausBuff3 = [];
    public List<int> StausSkillBuff3 = [];
    public int PowerBuff3;
    public int PowerSkillBuff3;
    public string Name4 = "";
    public int FocusValue4;
    public List<int> RoleRequire4 = [];
    public int SkillRequire4;
    public int KeyProperty4;
    public List<int> StausBuff4 = [];
    public List<int> StausSkillBuff4 = [];
    public int PowerBuff4;
    public int PowerSkillBuff4;
}

/// <summary>Dialogues of the first match.</summary>
public sealed class FirstMatchGuideDefine
{
    public int ID;
    public string Name = "";
    public string Image = "";
    public string Text = "";
    /// <summary>
    /// Stored as one byte after the tag, five bytes in all; ReadBool takes any value but zero as
    /// true.
    /// </summary>
    public bool Continue;
    public int Perk;
}

/// <summary>Players introduced in the first match.</summary>
public sealed class FirstMatchPlayerDefine
{
    public int ID;
    /// <summary>
    /// Not the key of the row: only ID is indexed, so two rows with the same PlayerID load without
    /// an error.
    /// </summary>
    public int PlayerID;
    public int BaseStat;
    public string NameImage = "";
    public string RoleImage = "";
    public string SkillName = "";
    public int SkillCost;
    public string SkillDesc = "";
}

/// <summary>Scripted events of the first match.</summary>
public sealed class FirstMatchProcessDefine
{
    public int ID;
    /// <summary>
    /// Rows are added in the order of the file and not sorted by Time, so code that plays them in
    /// sequence depends on the order in the content.
    /// </summary>
    public int Time;
    public int RecordIndex;
    public int DialogID;
    public int Event;
    public int Param;
    public int Param2;
    public int Param3;
    public int Player;
    public int Button;
    public string Desc = "";
}

/// <summary>Statistics shown in the first match.</summary>
public sealed class FirstMatchStatisticsDefine
{
    public int ID;
    /// <summary>
    /// Text, like Shot, Foul and PassPercent, while Corner and Freekick are ints. A tag carries the
    /// type of its value, so table files must be written again after a field changes its type.
    /// </summary>
    public string Possession = "";
    public string Shot = "";
    public string Foul = "";
    public int Corner;
    public int Freekick;
    public string PassPercent = "";
}

/// <summary>Pitch and rules of each type of match.</summary>
public sealed class MatchDefineDefine
{
    public int ID;
    public string Name = "";
    public int MatchType;
    public string RecorderProcess = "";
    public bool IsTutorial;
    public List<int> CentrePoint = [];
    public int GroundType;
    public int FieldWidth;
    public int FieldHeight;
    /// <summary>
    /// The goal's sizes are floats, while those of the field and the penalty area are ints: a goal
    /// can be 2.5 wide, a field cannot be 60.5.
    /// </summary>
    public float GoalWidth;
    public float GoalHeight;
    public float GoalDepth;
    public int PenaltyAreaWidth;
    public int PenaltyAreaHeight;
    public List<int> PenaltyPoint = [];
    public int CriticalWidth;
    public List<int> Player_1P = [];
    public List<int> Player_2P = [];
    public int TimeType;
    public int MatchTime;
    public int MatchTimeNormal;
    public int MatchShowtime;
    public bool Offside;
    public bool Corner;
    public bool HalfCourt;
    public bool FoulCard;
    public bool Penalty;
    public int ThrowIn;
    public bool Hurt;
    public bool Stamina;
    public bool Tired;
    public bool Overtime;
    public bool Shoot_out;
    public int PauseRule;
    public bool ShowRadar;
    public bool ShowPlayerInfo;
    public bool SkillRule;
    public int ScoreUI;
    public int EndUI;
    public bool Referee;
    /// <summary>
    /// A flag, not the ID of a row in the TeamStrategy table, whose name it shares.
    /// </summary>
    public bool TeamStrategy;
}

/// <summary>Weights of the statistics that make up a player's rating.</summary>
public sealed class MatchStatisticsDefine
{
    public int ID;
    /// <summary>
    /// Unlike CDefine.Variable, this name is not indexed: finding a row by it means searching the
    /// rows, and a repeated name is not reported.
    /// </summary>
    public string Variable = "";
    public float Win;
    public float Draw;
    public float Lose;
    /// <summary>
    /// Loading does not check that Min is at most Max.
    /// </summary>
    public float Min;
    public float Max;
    public string Ref = "";
}

/// <summary>Energy that a player's actions add to a tactic routine.</summary>
public sealed class PlayerBehaviourDefine
{
    public int ID;
    public string Name = "";
    public string BehaviourType = "";
    public List<int> TacticEnergyFactor = [];
}

/// <summary>Buffs: temporary changes to players' properties.</summary>
public sealed class PlayerBuffDefine
{
    public int ID;
    public int BuffStack;
    public int BuffTpye;
    public string BuffName = "";
    public int BuffGroupID;
    public int BuffGroupStack;
    public int BuffGroupPriority;
    public string BuffColor = "";
    public List<int> TargetType = [];
    public List<int> TargetVal = [];
    public List<int> TargetBuffZone = [];
    /// <summary>
    /// BuffPropID and BuffPropVal can be matched only by position. With IDs 5, 6, 7 and values 10,
    /// 30, the 30 stands beside 6 and nothing beside 7, and loading does not report it.
    /// </summary>
    public List<int> BuffPropID = [];
    public List<int> BuffPropVal = [];
    public int BuffPropType;
    public List<int> PropTransform = [];
    public List<int> RageValue = [];
    public string EffectPrefab = "";
    public List<int> BuffPropTime = [];
    public List<int> BuffPropTurn = [];
    public int MatchTime;
}

/// <summary>Player roles in a formation.</summary>
public sealed class PlayerRoleDefine
{
    public int ID;
    public string Role = "";
    public int RoleDefine;
    public int PicID;
    public int RoleType;
    public string TypeName = "";
    public string RoleColor = "";
    public string RoleAbbr = "";
    public List<int> RoleAdapt = [];
    /// <summary>
    /// Six single columns instead of a list, so each has its own tag. A seventh would have to
    /// follow TacticValue at the end of the class, not StatValue_6, to keep the order of the
    /// existing columns.
    /// </summary>
    public int StatValue_1;
    public int StatValue_2;
    public int StatValue_3;
    public int StatValue_4;
    public int StatValue_5;
    public int StatValue_6;
    public int AttackValue;
    public int OrganizeValue;
    public int DefendValue;
    public List<int> TacticValue = [];
}

/// <summary>
/// Skills of players. TeamStrategySkillDefine has the same columns in the same order except
/// SkillType, and PlayerTechListDefine has nearly the same ones in another order, but the three
/// classes share no base type. Code for one does not accept rows of another, and a new common
/// column has to be added to each.
/// </summary>
public sealed class PlayerSkillListDefine
{
    public int ID;
    public string Name = "";
    public string Icon = "";
    public string Color = "";
    public int ButtonType;
    public int Trigger_type;
    public int SkillType;
    public List<int> Type = [];
    public int RoutineType;
    public int InitCD;
    public int CD;
    public List<int> RageRequire = [];
    public List<int> TacticEnergyFactor = [];
    public int ActiveTime;
    public string ShowUI = "";
    /// <summary>
    /// Each string is stored with its own tag and length: "a" and "bc" take (4 + 4 + 1) + (4 + 4 +
    /// 2) = 19 bytes.
    /// </summary>
    public List<string> Effect = [];
    public List<int> BuffID = [];
}

public sealed class PlayerTalentListDefine
{
    public int ID;
    /// <summary>
    /// Only ID has to be unique. Two rows with the same Group and Level load without an error.
    /// </summary>
    public int Group;
    public int Level;
    public int MaxLevel;
    public int Quality;
    public string Name = "";
    public string Color = "";
    public int Type;
    public int RageRequire;
    public int InitCD;
    public int CD;
    public int Odds;
    public int TriggerRole;
    public int TriggerBehaviour;
    public List<int> TriggerID = [];
    public List<int> TriggerVal1 = [];
    public List<int> TriggerVal2 = [];
    public List<int> TriggerVal3 = [];
    public int ButtonType;
    public int ButtonBehaviour;
    public int TriggerBehaviourOwn;
    public int TriggerBehaviourOther;
    public int PowerValue;
    /// <summary>
    /// Three single ints, where PlayerSkillListDefine has one list. A slot without a stored value
    /// reads 0, so code that goes through the slots has to allow for that, while an empty list
    /// simply has no elements.
    /// </summary>
    public int BuffID1;
    public int BuffID2;
    public int BuffID3;
    public int EffectLua;
    public int ActiveTime;
    public int AnimID;
    public int BodyEffect;
    public int BallEffect;
}

/// <summary>Techniques.</summary>
public sealed class PlayerTechListDefine
{
    public int ID;
    public int Quality;
    public string Name = "";
    public string Icon = "";
    public string Color = "";
    /// <summary>
    /// Spelled without an underscore here, but Trigger_type in PlayerSkillListDefine and
    /// TeamStrategySkillDefine.
    /// </summary>
    public int TriggerType;
    public List<int> Type = [];
    public int RoutineType;
    public int ButtonType;
    public List<int> RageRequire = [];
    public List<int> TacticEnergyFactor = [];
    public int InitCD;
    public int CD;
    public string ShowUI = "";
    public int ActiveTime;
    public List<string> Effect = [];
    public List<int> BuffID = [];
}

public sealed class PlayerTrainingPhaseDefine
{
    public int ID;
    /// <summary>
    /// Not a key: loading neither sorts the rows by this level nor checks that it occurs once.
    /// </summary>
    public int AverageLevel;
    public List<int> PropType = [];
    public List<int> PropValue = [];
}

/// <summary>
/// Holds a single PropValue and no type, unlike PlayerTrainingPhaseDefine, where a list of values
/// stands beside a list of types.
/// </summary>
public sealed class PlayerTrainingTeamPhaseDefine
{
    public int ID;
    public int AverageLevel;
    public int PropValue;
}

/// <summary>Tiles of the pitch, in whole metres.</summary>
public sealed class PlayfieldAreaDefine
{
    public int ID;
    public string Name = "";
    /// <summary>
    /// Position and size are ints, so the edges of a tile lie on whole metres. Loading does not
    /// check for tiles that overlap or leave gaps.
    /// </summary>
    public int StartX;
    public int StartY;
    public int Width;
    public int Height;
}

/// <summary>Groups of tiles, as seen by the team that defends the goal at -x.</summary>
public sealed class PlayfieldAreaDefineDefine
{
    public int ID;
    public string Name = "";
    /// <summary>
    /// Since the groups are laid out for the team with its goal at -x, positions of the other team
    /// have to be turned to that side before they are compared with them.
    /// </summary>
    public List<int> Area = [];
    public List<int> RoleID = [];
    public string Icon = "";
}

/// <summary>Player properties that buffs, roles and titles can change.</summary>
public sealed class PropertyListDefine
{
    public int ID;
    public string PropertyName = "";
    /// <summary>
    /// A separate number from ID. The index by ID does not cover it, and repeated values are
    /// accepted.
    /// </summary>
    public int PropertyNum;
    public string NameText = "";
    public int PropertyType;
    public int StatType;
    public int PropertyValue;
    public int StatFactor;
    public int RoleType;
}

/// <summary>Story matches.</summary>
public sealed class QualifyMatchStageDefine
{
    public int ID;
    /// <summary>
    /// An int, although it bears the name of a table. Loading checks for duplicate keys, not for
    /// references between tables, so an ID without a row shows up only when it is looked up.
    /// </summary>
    public int MatchDefine;
    // PC: the user's team. NPC: the opponents.
    public int PCTeam;
    public int NPCTeam;
    public int Host;
    public List<int> InitScore = [];
    /// <summary>
    /// Scorers and times are separate lists, matched only by position, here and in the NPC pair
    /// below. A goal added to one list needs an entry at the same position of the other.
    /// </summary>
    public List<int> PCGoalScorer = [];
    public List<int> PCGoalTime = [];
    public List<int> NPCGoalScorer = [];
    public List<int> NPCGoalTime = [];
    public List<int> StartTime = [];
    /// <summary>
    /// The one number in these classes that does not start at 0. A row for which the file has no
    /// EndTime keeps -1 and so differs from a row that stores 0.
    /// </summary>
    public int EndTime = -1;
    public int Difficult;
    public int Task_1;
    public int Task_2;
    public int Task_3;
    public int EventType;
    public List<int> TimeTrigger = [];
    public List<int> EventTriggerValue = [];
    public int StoryID;
    public int PlayerType;
    public bool IsGold;
    /// <summary>
    /// A list of ints despite its name; IsGold and IsReady are real flags.
    /// </summary>
    public List<int> IsFinish = [];
    public bool IsReady;
    public int GuestStarter;
    /// <summary>
    /// The Finish, Back and Skip conditions are each one int with a list of parameters beside it,
    /// so a condition can have several parameters or none.
    /// </summary>
    public int FinishCondition;
    public List<int> FinishParameter = [];
    public int BackCondition;
    public List<int> BackParameter = [];
    public int SkipCondition;
    public List<int> SkipParameter = [];
    public int SkipType;
    public bool TeamStrategy;
}

/// <summary>Tasks in story matches.</summary>
public sealed class RPMatchTaskDefine
{
    public int ID;
    public string Name = "";
    public string Text = "";
    public int Type;
    public int Parameter;
    public int Value;
    public int Key;
    public int TaskChangeParameter;
    public int WinValue;
    public int LoseValue;
}

/// <summary>Bonuses that a coach gives to the team.</summary>
public sealed class TeamBuffDefine
{
    public int ID;
    public string Name = "";
    public string Icon = "";
    public string Desc = "";
    public List<int> TeamTacticRoutineGroupID = [];
    public List<int> ChangeTeamTacticRoutineGroupID = [];
    public List<int> TeamTacticRoutineEnergyFactor = [];
    public List<int> AddTeamTacticRoutineEnergyFactor = [];
    public List<int> RoleID = [];
    public List<int> ChangeSkillID = [];
    public List<int> PropType = [];
    public List<int> PropValue = [];
    public List<int> TeamBuffID = [];
    public string FXName = "";
    public List<int> AddTechRoleID = [];
    /// <summary>
    /// Strings, while AddTechRoleID and ChangeSkillID hold ints: the elements cannot be used as IDs
    /// without being parsed.
    /// </summary>
    public List<string> AddTech = [];
}

public sealed class TeamShirtDefine
{
    public int ID;
    public int ShirtColorType;
    public List<int> BaseColor = [];
    /// <summary>
    /// Text, like KeeperType, whereas ShirtColorType is an int and SelectType a flag.
    /// </summary>
    public string ShirtType = "";
    public List<int> ShirtNoColor = [];
    public string KeeperType = "";
    public List<int> KeeperNoColor = [];
    public bool SelectType;
    public int ClubItemID;
}

public sealed class TeamStrategyDefine
{
    public int ID;
    public int Type;
    public int SubType;
    public int MaxLevel;
    public int InitTime;
    public int ReduceFactor;
    public string Pic = "";
    public string Text = "";
    public int BgColor;
    /// <summary>
    /// Loading does not check that these IDs exist in another table.
    /// </summary>
    public List<int> BuffID = [];
    public List<string> BallEffect = [];
}

/// <summary>Property changes of team strategies.</summary>
public sealed class TeamStrategyBuffDefine
{
    public int ID;
    public List<int> BuffPropID = [];
    public List<int> BuffPropVal = [];
}

/// <summary>
/// Has the columns of PlayerSkillListDefine without SkillType, but is a table of its own: the same
/// ID may occur in both, so an ID alone does not tell which table it belongs to.
/// </summary>
public sealed class TeamStrategySkillDefine
{
    public int ID;
    public string Name = "";
    public string Icon = "";
    public string Color = "";
    public int ButtonType;
    public int Trigger_type;
    public List<int> Type = [];
    public int RoutineType;
    public int InitCD;
    public int CD;
    public List<int> RageRequire = [];
    public List<int> TacticEnergyFactor = [];
    public int ActiveTime;
    public string ShowUI = "";
    public List<string> Effect = [];
    public List<int> BuffID = [];
}

/// <summary>Tactics that a team can choose.</summary>
public sealed class TeamTacticDefine
{
    public int ID;
    public string FormationName = "";
    public string Pic = "";
    public string Desc = "";
    public List<int> AIConfig = [];
    public int StrategyID;
    /// <summary>
    /// A list here, but a single int in TeamTacticRoutineGroupDefine, so comparing the two means
    /// searching this list.
    /// </summary>
    public List<int> RoutinePool = [];
}

/// <summary>Tactic routines: their steps and effects.</summary>
public sealed class TeamTacticRoutineDefine
{
    public int ID;
    public int Type;
    /// <summary>
    /// Written in lower case, unlike Name in the other classes; C# tells the two apart.
    /// </summary>
    public string name = "";
    public string Color = "";
    public string Pic = "";
    public string EffectPrefab = "";
    public List<int> BuffPropTime = [];
    public List<int> StrategyID = [];
    public int EnergyFactor;
    public List<int> SlowMotion = [];
    public int ShotFactor;
    public List<int> TimeLimit = [];
    public bool Reuse;
    public int StepForceCount;
    public int StepConsumeCount;
    public List<int> Step = [];
}

public sealed class TeamTacticRoutineBuffDefine
{
    public int ID;
    public string Icon = "";
    public string BuffName = "";
    public int TeamTacticRoutineStep;
    /// <summary>
    /// StepForceCount and StepConsumeCount also occur in TeamTacticRoutineDefine. They are separate
    /// columns, and loading does not compare them.
    /// </summary>
    public int StepForceCount;
    public int StepConsumeCount;
    public int AddMax;
}

/// <summary>Groups of tactic routines, which is how a team learns them.</summary>
public sealed class TeamTacticRoutineGroupDefine
{
    public int ID;
    public int RoutinePool;
    public int Group;
    public string GroupName = "";
    public string GroupPic = "";
    public string GroupDesc = "";
    public int GroupOrder;
    public string Name = "";
    public string Desc = "";
    public string Pic = "";
    public string TacticPic = "";
    public int Difficult;
    public int Power;
    /// <summary>
    /// Buff, Penetrate, Health, Damage and Shoot are text, while Power is an int, so they cannot be
    /// added or compared as numbers without parsing.
    /// </summary>
    public string Buff = "";
    public string Penetrate = "";
    public string Health = "";
    public string Damage = "";
    public string Shoot = "";
    public List<int> RoutineID = [];
    public List<int> TeamTacticRoutineStep = [];
    public List<int> RoleID = [];
    public List<string> RoleDesc = [];
    public int PropType;
    /// <summary>Bonus on the property `PropType`.</summary>
    public int PropValue;
}

/// <summary>The sixteen parameters of a team's shape (see `TeamTacticParam`), in ten-thousandths.</summary>
public sealed class TeamTacticValueDefine
{
    public int ID;
    /// <summary>
    /// Second key of the table: Index throws if two rows share a name, even when their IDs differ.
    /// </summary>
    public string ValueName = "";
    /// <summary>
    /// 2500 stands for 0.25. Divide by 10000 in floating point: int division turns each value below
    /// 10000 into 0.
    /// </summary>
    public int BaseValue;
    public int FactorValue;
}

/// <summary>Pages and hints of the tutorials.</summary>
public sealed class TutorialGuideDefine
{
    public int ID;
    public int GuideType;
    public int TriggerEvent;
    /// <summary>
    /// Text, although TriggerEvent is an int; code that expects a number has to parse it.
    /// </summary>
    public string TriggerValue = "";
    public string TextTitle = "";
    public string TextDetail = "";
    public string Image = "";
    public int ButtonShowTime;
}

/// <summary>Club crests.</summary>
public sealed class UserPicDefine
{
    /// <summary>
    /// A row with ID 7, Name "AB" and Pic "x" takes 8 + 10 + 9 = 27 bytes. The writer puts the
    /// table's tag and the length 27 in front, 35 bytes in all.
    /// </summary>
    public int ID;
    public string Name = "";
    public string Pic = "";
}
