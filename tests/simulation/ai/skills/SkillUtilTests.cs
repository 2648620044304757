/*
 * Checks the calculations that skills share: areas, target selection, cooldowns, durations and
 * stamina losses. Some tests pass plain numbers to SkillUtil, the others build a Situation, place
 * the players that matter and compare what SkillUtil returns or changes. Results are compared
 * exactly, which the fixed-point type SFix allows. Each test creates its own data, so their order
 * does not matter.
 */
namespace Simulation.Tests;

public class SkillUtilTests
{
    [Theory]
    [InlineData(5, 0, true)]
    [InlineData(5, 0.79, true)]
    [InlineData(5, 0.81, false)]
    [InlineData(-0.1, 0, false)]
    [InlineData(10.1, 0, false)]
    [InlineData(0, 0, false)]
    public void RectangularAreasEndAtTheirEdges(double x, double y, bool inside)
    {
        // Rotated by 30 degrees, so that no edge is parallel to an axis.
        SFix turn = SFix.kPi / 6, halfWidth = 8000;
        // The half width of 8000 is 0.8 in the units of Situation.Point, so 0.79 beside the centre
        // line is inside and 0.81 outside. The start edge does not belong to the area: (0, 0) is
        // outside.
        var end = Situation.Point(10, 0).RotateXY(turn);
        Assert.Equal(inside, SkillUtil.IsInRectArea(Situation.Point(x, y).RotateXY(turn), default, end, halfWidth));
        Assert.False(SkillUtil.IsInRectArea(default, end, end, halfWidth));
    }

    /// <summary>`expected`: the indexes of players in their team. The skill's owner is number 5, on the centre spot, and runs
    /// towards +x.</summary>
    [Theory]
    [InlineData(2, 2, new[] { 10 }, new[] { 5, 6 })]
    [InlineData(2, 8, new int[0], new[] { 5, 6 })]
    [InlineData(2, 10, new int[0], new[] { 6 })]
    [InlineData(2, 12, new[] { 1, 1, 400, 3000 }, new[] { 6 })]
    [InlineData(2, 17, new[] { 10, 1, 1 }, new[] { 6 })]
    [InlineData(2, 17, new[] { 10, 9, 0 }, new[] { 5, 6 })]
    [InlineData(2, 9, new int[0], new[] { 0 })]
    [InlineData(3, 2, new[] { 10 }, new[] { 4 })]
    [InlineData(3, 11, new[] { 0, 50, 90 }, new[] { 4 })]
    [InlineData(3, 11, new[] { 1, 20, 90 }, new[] { 7 })]
    [InlineData(3, 9, new int[0], new[] { 0 })]
    [InlineData(1, 0, new int[0], new[] { 5 })]
    [InlineData(3, 99, new int[0], new int[0])]
    public void TargetsAreSelectedAsTheFileSpecifies(int side, int kind, int[] parameters, int[] expected)
    {
        var situation = new Situation();
        var owner = situation.Place(0, 5, 0, 0);
        // Player 6 is about 6.1 from the owner, opponent 4 about 8.1 and ahead of him, opponent 7
        // is 15 behind. A radius of 10 therefore yields 5 and 6 for side 2, but only 4 for side 3.
        situation.Place(0, 6, 6, 1);
        situation.Place(1, 4, 8, -1);
        situation.Place(1, 7, -15, 0);
        owner.GetPlayerData().FatigueFactorInv /= 2;
        var targets = new List<MatchPlayer>();
        SkillUtil.SelectTargets(owner, targets, side, kind, parameters);
        // Indexes run through both teams; the remainder by 11 is the number within a team.
        Assert.Equal(expected, targets.Select(target => target.GetPlayerIndex() % 11).Order());
    }

    /// <summary>If a player counted as his own teammate, a skill would draw an invisible chain from him to himself.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    public void PlayersAreNotTheirOwnTeammates(int mode)
    {
        var situation = new Situation();
        var owner = situation.Place(0, 5, 0, 0);
        situation.Place(1, 9, 1, 0);
        situation.Match.GetTeam(1)!.UpdateReachTime();
        var teammate = SkillUtil.FindTeammate(owner, mode);
        Assert.NotNull(teammate);
        Assert.True(teammate != owner && !teammate.IsGoalkeeper());
    }

    /// <summary>
    /// Mode 1 adds the amount itself, mode 2 a percentage of the full cooldown of 10000: 3000 + 50%
    /// gives 8000. 3000 - 5000 has to stop at 0, since an unsigned time would wrap to a huge value.
    /// </summary>
    [Theory]
    [InlineData(3000UL, 1, -5000, 0UL)]
    [InlineData(3000UL, 1, 500, 3500UL)]
    [InlineData(3000UL, 2, 50, 8000UL)]
    [InlineData(9000UL, 2, -50, 4000UL)]
    public void CooldownsNeverEndBeforeTheStartOfTheMatch(ulong end, int mode, int amount, ulong expected) =>
        Assert.Equal(expected, SkillUtil.ChangeCooldownEnd(end, 10000, mode, amount));

    [Fact]
    public void DurationsGrowWithTheirAttribute()
    {
        var player = new Situation().Player(0, 5);
        // Sets attribute 22 to `percent` and returns a base time of 3000 with an influence of 50%.
        // At 81 the factor is about 1.1609, and 3482.6 is cut to 3482.
        int Time(int percent)
        {
            player.GetPlayerData().SetStat(22, new SFix(percent, 100), true);
            return SkillUtil.GetKeepTime(player, [3000, 22, 50]);
        }
        // The factor is 1 + atan(10 / 30) / 2.
        Assert.Equal((3000, 3482), (Time(70), Time(81)));
        Assert.True(Time(60) < 3000);
        // The attribute is still at 60, which shortened the time above; an influence of 0 cancels
        // that.
        Assert.Equal(3000, SkillUtil.GetKeepTime(player, [3000, 22, 0]));
    }

    /// <summary>The slow motion ends at a match time. After a stoppage, that differs a lot from the match clock.</summary>
    [Fact]
    public void HitsThatExhaustAPlayerStartASlowMotion()
    {
        var situation = new Situation();
        situation.Match.ClearHoldFlag();
        situation.Step(100);
        var target = situation.Player(1, 5);
        // A loss of 1 does not exhaust the player, so no slow motion may be set.
        Assert.False(SkillUtil.ApplyFatigueHit(situation.Match, situation.Player(0, 5), -1, target));
        Assert.Equal(0UL, situation.Match.Pace.GetSlowMotionEndTime());
        Assert.True(SkillUtil.ApplyFatigueHit(situation.Match, situation.Player(0, 5), -10000, target));
        Assert.Equal(situation.Match.GetMatchTimeMs() + 150, situation.Match.Pace.GetSlowMotionEndTime());
    }

    [Fact]
    public void StaminaLossesStayWithinTheirLimits()
    {
        var situation = new Situation();
        var source = situation.Player(0, 5);
        var target = situation.Player(1, 5);
        source.GetPlayerData().SetGreenStat((int)PlayerGreenStat.CapacityAtk, SFix.kHalf);
        Assert.Equal(SFix.FromInt(-100) * new SFix(120, 100), SkillUtil.ApplyGreenStats(-100, source, target));
        // The source keeps its attack value, which raised the loss to the limit of 120%. The
        // defence value outweighs it and brings the loss down to the other limit, 80%.
        target.GetPlayerData().SetGreenStat((int)PlayerGreenStat.CapacityDef, 2);
        Assert.Equal(SFix.FromInt(-100) * new SFix(80, 100), SkillUtil.ApplyGreenStats(-100, source, target));
    }
}
