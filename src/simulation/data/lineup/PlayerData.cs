namespace Simulation;

/// <summary>One player of a line-up: who he is, what he can do, and what he did in this match.</summary>
public partial class PlayerData : PlayerDataSnapshot, ISnapshots, IComparable<PlayerData>
{
    /// <summary>The letters that a shirt can show, in the order in which they stand in their picture.</summary>
    public const string ShirtLetters = " ABCDEFGHIJKLMNOPQRSTUVWXYZ-0123456789";

    readonly SnapshotRing<PlayerDataSnapshot> snaps = new();
    [Scratch] readonly Config.Table tables;
    [Scratch] string? IconUrl;
    [Scratch] string IconUrlID = "";

    public int DatabaseID;
    public string LastName = "";
    public int ClubID;
    public int PlayerGroup;

    /// <summary>In centimetres.</summary>
    public SFix Height;
    public int Headnum;
    public string HeadMesh = "";

    /// <summary>Added to the width of his body: 0 is plain.</summary>
    public SFix BodyType;
    public FloatColor Skincolor;
    public int FormationOrder;
    public string HeadIcon = "";
    public string HeadIconAtlas = "";
    public List<int> RoleList = [];
    public int Level;
    public string Number = "1";
    public int[] PlayerDSP = new int[3];
    public int PlayerStyle;
    public int RPPlayerID;

    /// <summary>How well his place suits him, in percent.</summary>
    public int AdaptValue;
    public int Power;
    public int Currole;

    /// <summary>The club that he plays for, when that may make him stronger; 0: it does not count.</summary>
    int supportedClub;
    public TechSlotInfo?[] TechSlotInfos = new TechSlotInfo?[6];

    /// <summary>Null while he plays no match.</summary>
    [Scratch] public ILineUpMatch? Match { get; set; }

    public PlayerData(Config.Table tables, int id)
    {
        this.tables = tables;
        DatabaseID = id;
        RPPlayerID = -1;
    }

    /// <summary>With his white statistics from 1 on (at most 62) and his green ones from 1 on (at most 34).</summary>
    public PlayerData(Config.Table tables, ReadOnlySpan<SFix> whiteStats, ReadOnlySpan<SFix> greenStats,
        ReadOnlySpan<SFix> teamBuffStats = default)
    {
        this.tables = tables;
        whiteStats.CopyTo(this.whiteStats.AsSpan(1));
        greenStats.CopyTo(this.greenStats.AsSpan(1));
        teamBuffStats.CopyTo(this.teamBuffStats);
        CalculateFatigue();
    }

    /// <summary>Back to the start of a match. What he brought into it stays: yellow cards of earlier matches, form and injury
    /// too.</summary>
    public override void Reset()
    {
        base.Reset();
        ClearAddStat();
        Array.Clear(whiteAddFormationStats);
        Array.Clear(greenAddFormationStats);
        if (supportedClub != 0) ActiveAddSupportClubValue(supportedClub);
        CalculateFatigue();
        ExcitedAddValue = SFix.kZero;
        YellowCards = RedCards = SwitchState = FormationRole = 0;
        SendOff = MVP = false;
        GoalCount = OwnGoalCount = Passs = PassSuccess = PassFails = Dribble = DribbleSuccess = Shots = ShotsForGoal = 0;
        Fouls = Offsides = Corners = Freekicks = Assists = Steals = Saves = SaveFails = LoseGoalCount = LoseGoalCountGK = 0;
        LastGoalTime = ActiveMatchTimeStamp = Minutes = 0;
        Socre = 0;
    }

    // Cards, changes and marks

    /// <summary>The second yellow card becomes a red one and takes both away.</summary>
    public void GiveYellowCard()
    {
        YellowCards++;
        if (YellowCards < 2) return;
        YellowCards -= 2;
        RedCards++;
    }

    public void GiveRedCard() => RedCards++;
    public void SendOffPlayer() => SendOff = true;
    public void SetInjuryState(int value) => InjuryState = value;
    public void SetSwitchState(int value) => SwitchState = value;
    public void SetFormationRole(int value) => FormationRole = value;
    public void SetSkillID(int value) => SkillID = value;
    public void SetScore(float value) => Socre = value;
    public void SetMvp() => MVP = true;

    // What he did

    public void AddGoalCount(ulong time)
    {
        LastGoalTime = time;
        GoalCount++;
    }

    public void AddGoalCountEx(int time) => AddGoalCount((ulong)time);
    public void AddOwnGoalCount() => OwnGoalCount++;
    public void AddPass(int count = 1) => Passs += count;
    public void AddPassSuccess(int count = 1) => PassSuccess += count;
    public void AddPassFails() => PassFails++;
    public void AddDribble(int count = 1) => Dribble += count;
    public void AddDribbleSuccess(int count = 1) => DribbleSuccess += count;
    public void AddShot(int count = 1) => Shots += count;
    public void AddShotForGoal(int count = 1) => ShotsForGoal += count;
    public void AddFoul(int count = 1) => Fouls += count;
    public void AddCorners(int count = 1) => Corners += count;
    public void AddFreekicks(int count = 1) => Freekicks += count;
    public void AddAssists() => Assists++;
    public void AddSteals() => Steals++;
    public void AddSaves(int count = 1) => Saves += count;
    public void AddSaveFails() => SaveFails++;
    public void AddLoseGoal() => LoseGoalCount++;
    public void AddLoseGoalGK() => LoseGoalCountGK++;

    /// <summary>An offside counts as a foul too.</summary>
    public void AddOffSide(int count = 1)
    {
        Offsides += count;
        Fouls += count;
    }

    // Time on the pitch

    public void SetActiveMatchTimeStamp(ulong stamp) => ActiveMatchTimeStamp = stamp + 1;
    public bool HasPlayed => ActiveMatchTimeStamp != 0;
    public void SetMinutes(uint value) => Minutes = value;

    /// <summary>In football seconds, once: a later end changes nothing.</summary>
    public void CalculatePlayerMinutes(ulong matchEndTime)
    {
        if (Minutes != 0 || !HasPlayed || Match == null) return;
        Minutes = (uint)((matchEndTime + 1 - ActiveMatchTimeStamp) * (ulong)Match.MatchTimeSpeed / 1000);
    }

    // Stamina

    /// <summary>Takes the maximum from his capacity. In a running match he keeps what he has spent, else he is fresh.</summary>
    public void CalculateFatigue()
    {
        FatigueFactorInvMax = GetGreenStat((int)PlayerGreenStat.Capacity, true);
        FatigueFactorInvHalfMaxEx = FatigueFactorInvMax * 50;
        FatigueFactorInvOneFourthMaxEx = FatigueFactorInvMax * 25;
        FatigueFactorInvMaxEx = FatigueFactorInvMax * 100;
        bool running = Match != null && Match.GetMatchClock() != 0;
        FatigueFactorInv = running ? SFix.Min(FatigueFactorInv, FatigueFactorInvMax) : FatigueFactorInvMax;
    }

    public float GetFatigues() => (float)FatigueFactorInv;
#pragma warning disable RS0030 // Only panels ask.
    public int GetMaxStamina() => (int)MathF.Ceiling((float)FatigueFactorInvMaxEx);
#pragma warning restore RS0030

    // Who he is

    /// <summary>-1: he has no club.</summary>
    public int GetLeagueID() => ClubID == -1 ? -1 : tables.GetClubByID(ClubID)?.LeagueID ?? -1;

    /// <summary>The address of his portrait; null when he has none.</summary>
    public string? GetHeadIcon()
    {
        if (IconUrlID == HeadIcon) return IconUrl;
        IconUrlID = HeadIcon;
        return IconUrl = $"ui://{HeadIconAtlas}/{HeadIcon}";
    }

    /// <summary>In the order of the line-up; of two at one place the stronger first.</summary>
    public int CompareTo(PlayerData? other)
    {
        if (other == null) return 1;
        int order = FormationOrder.CompareTo(other.FormationOrder);
        return order != 0 ? order : other.Power.CompareTo(Power);
    }

    public void TakeSnapshot() => snaps.Push().CopyFrom(this);
    public void RestoreSnapshot(bool oldest) => CopyFrom(snaps.Peek(oldest));
    public void DiscardSnapshot(bool oldest) => snaps.Drop(oldest);
    public void ClearSnapshots() => snaps.Clear();
}
