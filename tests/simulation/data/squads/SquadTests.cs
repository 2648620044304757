namespace Simulation.Tests;

public class SquadTests
{
    [Theory]
    [InlineData("redmoor", "4-4-2")]
    [InlineData("redmoor", "4-3-3")]
    [InlineData("bluehaven", "4-2-3-1")]
    [InlineData("bluehaven", "3-5-2")]
    public void EverySlotGetsAPlayerWhoCanPlayThere(string squad, string formation)
    {
        TeamData team = TestContent.LineUp(squad, formation);
        Assert.Equal(11, team.playerData.Select(player => player.DatabaseID).Distinct().Count());
        for (int i = 0; i < 11; i++)
        {
            PlayerData player = team.GetPlayerData(i);
            Assert.Equal((team.GetFormationEntry(i).roleId, i), (player.Currole, player.FormationOrder));
            Assert.Equal(i == 0, player.RoleList[0] == (int)PlayerRole.GK);
            Assert.True(player.AdaptValue == 100 || formation != "4-4-2", player.LastName);
        }
    }

    /// <summary>Some stats are factors: players with a value of 0 would never tire, or always shoot at the goalkeeper.</summary>
    [Fact]
    public void NoPlayerLacksAStatThatIsUsedAsAFactor()
    {
        foreach (PlayerData player in TestContent.LineUp().playerData)
        {
            foreach (PlayerProperty stat in new[] { PlayerProperty.SpecialRageExpend, PlayerProperty.SpecialShotAngle,
                PlayerProperty.TechShot, PlayerProperty.KeeperCatch, PlayerProperty.PhyVelocity })
                Assert.True(player.GetStat((int)stat) > 0, $"{player.LastName} {stat}");
            Assert.Equal(SFix.kOne, player.FatigueFactorInv);
        }
    }
}
