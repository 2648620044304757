namespace Simulation;

/// <summary>The part of `PlayerData` that a match changes. Its snapshots are copies of this part.</summary>
public class PlayerDataSnapshot : ResettableItem
{
    public const int PlayerStatNum = (int)PlayerProperty.Num;
    public const int PlayerGreenStatNum = (int)PlayerGreenStat.Num;

    // Stats: the player's own, then the bonuses from buffs, then those from his formation slot and club.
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

    /// <summary>Remaining stamina: 1 is full for a player of capacity 1.</summary>
    public SFix FatigueFactorInv = SFix.kOne;
    public SFix FatigueFactorInvMax = SFix.kOne;
    public SFix FatigueFactorInvHalfMaxEx = SFix.FromInt(50);
    public SFix FatigueFactorInvOneFourthMaxEx = SFix.FromInt(25);
    public SFix FatigueFactorInvMaxEx = SFix.FromInt(100);

    public int PreYellowCards;
    public int YellowCards;
    public int RedCards;
    public bool SendOff;

    /// <summary>1: injured, which weakens the effect of buffs.</summary>
    public int InjuryState;

    /// <summary>2: substituted during the match.</summary>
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

    /// <summary>Match time at which he came on, plus 1; 0: he has not played.</summary>
    public ulong ActiveMatchTimeStamp;
    public uint Minutes;

    public void CopyFrom(PlayerDataSnapshot other) => CopyPlan.CopyAll(other, this);
}
