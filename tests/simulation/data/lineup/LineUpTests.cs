namespace Simulation.Tests;

public class LineUpTests
{
    sealed class Match(ulong clock) : ILineUpMatch
    {
        public ulong GetMatchClock() => clock;
        public int MatchTimeSpeed => 24;
        public int MatchSeconds => 600;
    }

    static SFix Raw(long value) => SFix.FromRaw(value);

    static PlayerData Player(int stat = 0, int white = 0, int green = 0)
    {
        var player = new PlayerData(TestContent.Tables, 1);
        player.SetStat(stat, white, true);
        player.SetGreenStat(stat, green, true);
        return player;
    }

    [Fact]
    public void BuffsHelpInjuredPlayersLess()
    {
        PlayerData player = Player((int)PlayerProperty.TechShot, white: 80);
        player.SetStat((int)PlayerProperty.TechShot, 10);
        player.ActiveAddFormationValue(new FormationEntry { addPropID = [(int)PlayerProperty.TechShot], addPropValue = [500] });
        Assert.Equal(95, player.GetStat((int)PlayerProperty.TechShot));
        player.SetInjuryState(1);
        Assert.Equal(Raw(6094840), player.GetStat((int)PlayerProperty.TechShot));
    }

    [Theory]
    [InlineData(PlayerGreenStat.Pass, 12345, 8090419)]
    [InlineData(PlayerGreenStat.PassMulti, 2500, 16384)]
    [InlineData(PlayerGreenStat.CapacityDef, 2500, 16384)]
    [InlineData(PlayerGreenStat.AtkEXValue, 2500, 25 << 16)]
    [InlineData(PlayerGreenStat.HealMulti_combat, 2500, 16384)]
    [InlineData(PlayerGreenStat.PlayerAllMulti, 2500, 16384)]
    public void GreenStatsAreScaledDownWhenRead(PlayerGreenStat stat, int stored, long raw) =>
        Assert.Equal(Raw(raw), Player((int)stat, green: stored).GetGreenStat((int)stat));

    /// <summary>Absolute and percentage bonuses to white and green stats all have their own scale. With a wrong one, values are
    /// off by a factor of 100.</summary>
    [Theory]
    [InlineData(6, 1500, 15 << 16, 0)]
    [InlineData(106, 1500, 786400, 0)]
    [InlineData(206, 1500, 0, 15 << 16)]
    [InlineData(227, 1500, 0, 9830)]
    [InlineData(306, 1500, 0, 294900)]
    public void FormationSlotsAddAbsoluteOrPercentageBonuses(int property, int value, long white, long green)
    {
        PlayerData player = Player(6, white: 80, green: 3000);
        int stat = property % 100;
        player.ActiveAddFormationValue(new FormationEntry { addPropID = [999, property], addPropValue = [1, value] });
        Assert.Equal((Raw(white), Raw(green)), (player.GetFormationAddWhiteStat(stat), player.GetFormationAddGreenStat(stat)));
    }

    /// <summary>Players of the supported club get 5 %, others of its league 2 %.</summary>
    [Theory]
    [InlineData(1, 5)]
    [InlineData(2, 2)]
    [InlineData(9, 0)]
    [InlineData(99, 0)]
    public void PlayersOfTheSupportedClubAreStronger(int supported, int percent)
    {
        PlayerData player = Player((int)PlayerGreenStat.Pass, green: 10000);
        player.ClubID = 1;
        player.ActiveAddSupportClubValue(supported);
        Assert.Equal(100 + percent, player.GetGreenStat((int)PlayerGreenStat.Pass));
    }

    [Fact]
    public void StaminaIsOnlyUsedUpInARunningMatch()
    {
        PlayerData player = Player((int)PlayerGreenStat.Capacity, green: 80);
        foreach ((Match? match, int left, int capacity, int expected) in new[]
            { (null, 60, 80, 80), (new Match(0), 60, 80, 80), (new Match(10), 60, 80, 60), (new Match(10), 60, 50, 50) })
        {
            player.Match = match;
            player.FatigueFactorInv = new SFix(left, 100);
            player.SetGreenStat((int)PlayerGreenStat.Capacity, capacity, true);
            player.CalculateFatigue();
            Assert.Equal(new SFix(expected, 100), player.FatigueFactorInv);
        }
        player.FatigueFactorInvMaxEx = Raw(6553700);
        Assert.Equal(101, player.GetMaxStamina());
    }

    [Fact]
    public void TechniquesAreSortedByID()
    {
        List<TechInfo> techs = [.. new[] { 7, 2, 9, 4, 1 }.Select(id => new TechInfo { ID = id })];
        techs.Sort();
        Assert.Equal([1, 2, 4, 7, 9], techs.Select(tech => tech.ID));
    }

    [Fact]
    public void MinutesPlayedCountFromTheEntryAndOnlyOnce()
    {
        PlayerData player = Player();
        player.Match = new Match(226000);
        player.CalculatePlayerMinutes(226000);
        Assert.Equal(0u, player.Minutes);
        player.SetActiveMatchTimeStamp(1000);
        player.CalculatePlayerMinutes(226000);
        player.CalculatePlayerMinutes(300000);
        Assert.Equal(5400u, player.Minutes);
    }

    [Fact]
    public void ASecondYellowCardBecomesARedOne()
    {
        PlayerData player = Player();
        List<(int, int)> cards = [];
        for (int i = 0; i < 3; i++)
        {
            player.GiveYellowCard();
            cards.Add((player.YellowCards, player.RedCards));
        }
        Assert.Equal([(1, 0), (0, 1), (1, 1)], cards);
    }

    static TeamData CreatePlayedTeam()
    {
        TeamData team = TestContent.LineUp();
        team.Match = new Match(1000);
        PlayerData player = team.GetPlayerData(9);
        player.AddGoalCount(5000);
        player.AddOwnGoalCount();
        player.AddDribble(2);
        player.AddDribbleSuccess();
        player.GiveYellowCard();
        player.GiveRedCard();
        player.SetActiveMatchTimeStamp(3);
        player.SetMinutes(7);
        player.SetStat(5, 1);
        player.SetSpecialStat((int)PlayerProperty.SpecialCurve, 3);
        team.AddGoal(player.LastName, 12);
        team.AddCards();
        team.AddFreeKickOrCorner(player, 1, 1);
        team.SetPauseApplyCount(1);
        team.GetPauseApplyCount();
        return team;
    }

    /// <summary>Anything that the snapshots missed would count twice when the steps are repeated.</summary>
    [Fact]
    public void RolledBackStepsLeaveNoTrace()
    {
        TeamData team = CreatePlayedTeam();
        StateImage before = StateImage.Of(team);
        team.TakeSnapshot();
        foreach (PlayerData player in team.playerData) player.TakeSnapshot();

        foreach (PlayerData player in team.playerData)
        {
            player.AddOffSide();
            player.AddSaves(2);
            player.GiveYellowCard();
            player.SetGreenStat(3, 9);
            player.SetSkillID(1002);
            player.SetSpecialStat((int)PlayerProperty.SpecialCurve, 4);
            player.FatigueFactorInv = SFix.kHalf;
        }
        team.AddGoal("x", 13, true);
        team.AddLoseGoal();
        team.AddCards();
        team.AddFreeKickOrCorner(team.GetPlayerData(1), 2, 1);
        team.AddFreeKickOrCorner(team.GetPlayerData(1), 2, 2);
        team.SetPauseApplyCount(3);
        team.SetPauseApplyData(9, 1);
        Assert.NotEmpty(before.DifferencesTo(StateImage.Of(team), "team"));

        team.RestoreSnapshot(false);
        foreach (PlayerData player in team.playerData) player.RestoreSnapshot(false);
        team.ClearSnapshots();
        foreach (PlayerData player in team.playerData) player.ClearSnapshots();
        Assert.Empty(before.DifferencesTo(StateImage.Of(team), "team"));
    }

    /// <summary>What happened before the restart must not affect the match, but everything from the line-up must stay.</summary>
    [Fact]
    public void RestartingResetsTheMatch()
    {
        TeamData team = CreatePlayedTeam(), fresh = TestContent.LineUp();
        foreach (TeamData side in new[] { team, fresh })
        {
            side.perks[0] = 4;
            side.ActivateClubTitle.Add(8);
            side.CoachTacticRoutine.Add(4, new CoachTacticRoutineInfo());
        }
        team.Match = null;
        team.Reset();
        team.GetPlayerData(9).SetSpecialStat((int)PlayerProperty.SpecialCurve, 0);
        fresh.TeamPowerServerInGame = -1;
        Assert.Empty(StateImage.Of(fresh).DifferencesTo(StateImage.Of(team), "team"));
    }

    [Fact]
    public void ThreeTimeOutsAreGranted()
    {
        var team = new TeamData(TestContent.Tables);
        for (int i = 0; i < 3; i++)
        {
            Assert.Equal((1, 0), (team.GetPauseApplyType(), team.GetPauseApplyCount()));
            team.SetPauseApplyCount(5);
            Assert.Equal((2, 1), (team.GetPauseApplyType(), team.GetPauseApplyCount()));
        }
        Assert.Equal((0, 1), (team.GetPauseApplyType(), team.GetPauseApplyType(true)));
    }

    [Fact]
    public void EachFreeKickAndCornerIsCreditedOnce()
    {
        TeamData team = TestContent.LineUp();
        PlayerData taker = team.GetPlayerData(7);
        List<(int, int)> credited = [];
        for (int i = 0; i < 3; i++)
        {
            team.AddFreeKickOrCorner(taker, 3, 5);
            credited.Add((taker.Freekicks, taker.Corners));
        }
        Assert.Equal([(1, 0), (1, 1), (1, 1)], credited);
    }

    [Fact]
    public void FindsTheStrongestPlayerOnThePitch()
    {
        var team = new TeamData(TestContent.Tables);
        foreach ((int id, int power) in new[] { (1, 70), (2, 90), (3, 90), (4, 95) })
            team.playerData.Add(new PlayerData(TestContent.Tables, id) { Power = power, Currole = id });
        team.GetPlayerData(3).SendOffPlayer();
        Assert.Equal((2, 3), (team.GetMaxPowerPlayer(0).DatabaseID, team.GetMaxPowerPlayer(2).DatabaseID));
        Assert.Equal((2, 3), (team.GetMaxPowerPlayer(PlayerRole.GK), team.GetMaxPowerPlayer(PlayerRole.GK, 2)));
    }

    [Fact]
    public void GoalsCrestAndShirtsAreFormattedForTheScoreboard()
    {
        TeamData team = TestContent.LineUp();
        team.AddGoal("Zantos", 45, true);
        Assert.Equal(("Zantos(OwnGoal)", "45\""), (team.GoalPlayName[0], team.GoalTime[0]));
        Assert.Equal("ui://CrestAtlasAl/crest_01", team.GetTeamLogo());
        team.SetTeamIconId("99");
        Assert.Equal("ui://CrestAtlasAl/club_2113", team.GetTeamLogo());
        team.SetTeamShirtPool([5, 6]);
        Assert.Equal((2, "shirt_red"), (team.ShirtID, team.Shirt));
        team.SetTeamShirtPool([5, 6, 1]);
        Assert.Equal((5, "shirt_green"), (team.ShirtID, team.Shirt));
    }

    /// <summary>In a match twice as long, each goal counts half. Of two players with equal ratings, the stronger one is
    /// chosen.</summary>
    [Fact]
    public void TheBestPlayerBecomesManOfTheMatch()
    {
        TeamData team = TestContent.LineUp();
        team.Match = new Match(600000);
        foreach (PlayerData player in team.playerData) player.SetActiveMatchTimeStamp(0);
        foreach (int i in new[] { 9, 10 }) team.GetPlayerData(i).AddGoalCount(1);
        team.GetPlayerData(10).Power = team.GetPlayerData(9).Power + 1;
        team.GameOver(0, 600000);
        team.GiveMvp();
        Assert.Equal((1, 10, 7.4f), (team.MvpType, team.MvpIndex, team.MvpScore));
        Assert.True(team.GetPlayerData(10).MVP);
    }

    /// <summary>With three players a side, a defender who did not play has conceded no goals either, but cannot be the man of the
    /// match.</summary>
    [Fact]
    public void PlayersWhoDidNotPlayCannotBeManOfTheMatch()
    {
        TeamData team = TestContent.LineUp();
        team.Match = new Match(600000);
        team.GetPlayerData(8).SetActiveMatchTimeStamp(0);
        team.GameOver(0, 600000);
        Assert.Equal((8, 0f), (team.MvpIndex, team.GetPlayerData(2).Socre));
    }

    /// <summary>Regression: three players a side do as much as eleven, and most of them got the best possible rating. The match
    /// in this test is also twice as long.</summary>
    [Fact]
    public void InSmallTeamsEachActionCountsLess()
    {
        TeamData team = TestContent.LineUp();
        team.Match = new Match(300000);
        foreach (int i in new[] { 0, 5, 8 }) team.GetPlayerData(i).SetActiveMatchTimeStamp(0);
        for (ulong minute = 1; minute <= 2; minute++) team.GetPlayerData(8).AddGoalCount(minute);
        team.GameOver(1, 300000);
        Assert.Equal(6 + 1.2 * 3 / 11, team.GetPlayerData(8).Socre, 3);
    }

    [Fact]
    public void PlayersInTheSamePositionAreMovedApart()
    {
        var team = new TeamData(TestContent.Tables);
        for (int i = 0; i < TeamData.SlotCount; i++)
            team.SetFormationEntry(i, new FormationEntry { role = i < 9 ? PlayerRole.GK : PlayerRole.CB });
        team.Match = new Match(0);
        SVector3 first = team.GetFormationEntry(9).position, second = team.GetFormationEntry(10).position;
        Assert.Equal((0, 0), (first.x, second.x));
        Assert.Equal(SFix.kHalf, first.y - second.y);
        Assert.Equal(default, team.GetFormationEntry(0).position);
    }
}
