namespace Simulation;

/// All of a player's record that a match changes: the player carries it, and each of his snapshots is a copy.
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

    /// Stamina left: 1 is fresh for a player of capacity 1.
    public SFix FatigueFactorInv = SFix.kOne;
    public SFix FatigueFactorInvMax = SFix.kOne;
    public SFix FatigueFactorInvHalfMaxEx = SFix.FromInt(50);
    public SFix FatigueFactorInvOneFourthMaxEx = SFix.FromInt(25);
    public SFix FatigueFactorInvMaxEx = SFix.FromInt(100);

    public int PreYellowCards;
    public int YellowCards;
    public int RedCards;
    public bool SendOff;

    /// 1: hurt, buffs help him less.
    public int InjuryState;

    /// 2: left the line-up during the match.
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

    /// When he entered the match, plus 1; 0: he didn't.
    public ulong ActiveMatchTimeStamp;
    public uint Minutes;

    /// Copies everything but the base's free flag.
    public void CopyFrom(PlayerDataSnapshot other)
    {
        other.whiteStats.CopyTo(whiteStats, 0);
        other.greenStats.CopyTo(greenStats, 0);
        other.whiteAddStats.CopyTo(whiteAddStats, 0);
        other.greenAddStats.CopyTo(greenAddStats, 0);
        other.whiteAddFormationStats.CopyTo(whiteAddFormationStats, 0);
        other.greenAddFormationStats.CopyTo(greenAddFormationStats, 0);
        other.teamBuffStats.CopyTo(teamBuffStats, 0);
        SkillID = other.SkillID;
        PlayerState = other.PlayerState;
        ExcitedAddValue = other.ExcitedAddValue;
        FatigueFactorInv = other.FatigueFactorInv;
        FatigueFactorInvMax = other.FatigueFactorInvMax;
        FatigueFactorInvHalfMaxEx = other.FatigueFactorInvHalfMaxEx;
        FatigueFactorInvOneFourthMaxEx = other.FatigueFactorInvOneFourthMaxEx;
        FatigueFactorInvMaxEx = other.FatigueFactorInvMaxEx;
        PreYellowCards = other.PreYellowCards;
        YellowCards = other.YellowCards;
        RedCards = other.RedCards;
        SendOff = other.SendOff;
        InjuryState = other.InjuryState;
        SwitchState = other.SwitchState;
        FormationRole = other.FormationRole;
        GoalCount = other.GoalCount;
        LastGoalTime = other.LastGoalTime;
        OwnGoalCount = other.OwnGoalCount;
        Passs = other.Passs;
        PassSuccess = other.PassSuccess;
        PassFails = other.PassFails;
        Dribble = other.Dribble;
        DribbleSuccess = other.DribbleSuccess;
        Shots = other.Shots;
        ShotsForGoal = other.ShotsForGoal;
        Fouls = other.Fouls;
        Offsides = other.Offsides;
        Corners = other.Corners;
        Freekicks = other.Freekicks;
        Assists = other.Assists;
        Steals = other.Steals;
        Saves = other.Saves;
        SaveFails = other.SaveFails;
        LoseGoalCount = other.LoseGoalCount;
        LoseGoalCountGK = other.LoseGoalCountGK;
        Socre = other.Socre;
        MVP = other.MVP;
        ActiveMatchTimeStamp = other.ActiveMatchTimeStamp;
        Minutes = other.Minutes;
    }
}
