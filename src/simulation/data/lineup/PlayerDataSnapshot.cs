namespace Simulation;

/// <summary>All of a player's record that a match changes: the player carries it, and each of his snapshots is a copy.</summary>
public class PlayerDataSnapshot : ResettableItem
{
    public const int PlayerStatNum = (int)PlayerProperty.Num;
    public const int PlayerGreenStatNum = (int)PlayerGreenStat.Num;

    // Statistics: what the player brings, what buffs add, what his slot and his club add.
    protected readonly SFix[] whiteStats = new SFix[PlayerStatNum];
    protected readonly SFix[] greenStats = new SFix[PlayerGreenStatNum];
    protected readonly SFix[] whiteAddStats = new SFix[PlayerStatNum];
    protected readonly SFix[] greenAddStats = new SFix[PlayerGreenStatNum];
    protected readonly SFix[] whiteAddFormationStats = new SFix[PlayerStatNum];
    protected readonly SFix[] greenAddFormationStats = new SFix[PlayerGreenStatNum];
    protected readonly SFix[] teamBuffStats = new SFix[PlayerGreenStatNum];

    public int SkillID;
    public PlayerCondition PlayerState;
    public SFix ExcitedAddValue;

    /// <summary>Stamina left: 1 is fresh for a player of capacity 1.</summary>
    public SFix FatigueFactorInv = SFix.kOne;
    public SFix FatigueFactorInvMax = SFix.kOne;
    public SFix FatigueFactorInvHalfMaxEx = SFix.FromInt(50);
    public SFix FatigueFactorInvOneFourthMaxEx = SFix.FromInt(25);
    public SFix FatigueFactorInvMaxEx = SFix.FromInt(100);

    public int PreYellowCards;
    public int YellowCards;
    public int RedCards;
    public bool SendOff;

    /// <summary>1: hurt, buffs help him less.</summary>
    public int InjuryState;

    /// <summary>2: left the line-up during the match.</summary>
    public int SwitchState;
    public int FormationRole;

    public int GoalCount;
    public ulong LastGoalTime;
    public int OwnGoalCount;
    public int Passs;
    public int PassSuccess;
    public int PassFails;
    public int Dribble;
    public int DribbleSuccess;
    public int Shots;
    public int ShotsForGoal;
    public int Fouls;
    public int Offsides;
    public int Corners;
    public int Freekicks;
    public int Assists;
    public int Steals;
    public int Saves;
    public int SaveFails;
    public int LoseGoalCount;
    public int LoseGoalCountGK;

    public float Socre;
    public bool MVP;

    /// <summary>When he entered the match, plus 1; 0: he didn't.</summary>
    public ulong ActiveMatchTimeStamp;
    public uint Minutes;

    public void CopyFrom(PlayerDataSnapshot other) => CopyPlan.CopyAll(other, this);
}
