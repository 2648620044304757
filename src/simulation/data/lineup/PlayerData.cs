namespace Simulation;

/// <summary>A player of a line-up: his identity, his abilities and his statistics in this match.</summary>
public partial class PlayerData : PlayerDataSnapshot, ISnapshots, IComparable<PlayerData>
{
    /// <summary>Characters that can be printed on a shirt, in the order of the texture that holds them.</summary>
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

    /// <summary>Added to the width of his body: 0 is average.</summary>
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

    /// <summary>How well he suits his position, in percent.</summary>
    public int AdaptValue;
    public int Power;
    public int Currole;

    /// <summary>The club that the user supports, whose players get a bonus (see `ActiveAddSupportClubValue`); 0: none.</summary>
    int supportedClub;
    public TechSlotInfo?[] TechSlotInfos = new TechSlotInfo?[6];

    /// <summary>The match that he plays in; `null` outside a match.</summary>
    [Scratch] public ILineUpMatch? Match { get; set; }

    public PlayerData(Config.Table tables, int id)
    {
        this.tables = tables;
        DatabaseID = id;
        RPPlayerID = -1;
    }

    /// <summary>Creates a player with up to 62 white and 34 green stats, which are stored from index 1 on.</summary>
    public PlayerData(Config.Table tables, ReadOnlySpan<SFix> whiteStats, ReadOnlySpan<SFix> greenStats,
        ReadOnlySpan<SFix> teamBuffStats = default)
    {
        this.tables = tables;
        whiteStats.CopyTo(this.whiteStats.AsSpan(1));
        greenStats.CopyTo(this.greenStats.AsSpan(1));
        teamBuffStats.CopyTo(this.teamBuffStats);
        CalculateFatigue();
    }

    /// <summary>Resets everything that happened in the match, but not what he brought into it, such as earlier yellow cards, his
    /// form and an injury.</summary>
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

    // Cards, substitutions and awards

    /// <summary>Adds a yellow card. Two of them are replaced by a red one.</summary>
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

    // Match statistics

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

    /// <summary>Counts an offside, which also counts as a foul.</summary>
    public void AddOffSide(int count = 1)
    {
        Offsides += count;
        Fouls += count;
    }

    // Time on the pitch

    public void SetActiveMatchTimeStamp(ulong stamp) => ActiveMatchTimeStamp = stamp + 1;
    public bool HasPlayed => ActiveMatchTimeStamp != 0;
    public void SetMinutes(uint value) => Minutes = value;

    /// <summary>Calculates `Minutes`, which, despite its name, holds displayed seconds. Later calls change nothing.</summary>
    public void CalculatePlayerMinutes(ulong matchEndTime)
    {
        if (Minutes != 0 || !HasPlayed || Match == null) return;
        Minutes = (uint)((matchEndTime + 1 - ActiveMatchTimeStamp) * (ulong)Match.MatchTimeSpeed / 1000);
    }

    // Stamina

    /// <summary>Updates the maximum stamina from the stat `Capacity`. Before a match, the current stamina is set to the maximum.
    /// During a match, it is only lowered if it exceeds the maximum.</summary>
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
#pragma warning disable RS0030 // Only used by the UI.
    public int GetMaxStamina() => (int)MathF.Ceiling((float)FatigueFactorInvMaxEx);
#pragma warning restore RS0030

    // Identity

    /// <summary>Returns the league of his club; -1: none.</summary>
    public int GetLeagueID() => ClubID == -1 ? -1 : tables.GetClubByID(ClubID)?.LeagueID ?? -1;

    /// <summary>Returns the URL of his portrait, or null if he has none.</summary>
    public string? GetHeadIcon()
    {
        if (IconUrlID == HeadIcon) return IconUrl;
        IconUrlID = HeadIcon;
        return IconUrl = $"ui://{HeadIconAtlas}/{HeadIcon}";
    }

    /// <summary>Sorts by position in the line-up, then by power, strongest first.</summary>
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
