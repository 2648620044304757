/*
 * Checks how buffs stack, replace each other, expire and survive a rollback. Each test puts its
 * own definitions into the tables through Buff and Create, adds them by ID and looks at the bonus,
 * the presence or the record of a buff. The helper AddBuff also steps the match and then the hub,
 * so that the bonus can be read afterwards; tests that call Hub.AddBuff directly control the steps
 * themselves. A step takes 10 ms, so the default duration of 1000 ms is 100 steps.
 */
using Config;

namespace Simulation.Tests;

public class BuffManagerTests
{
    /// <summary>
    /// Property 122 raises the same stat as 22, but by a share of it: 1250 means 12.5%, whereas 150
    /// on property 22 adds 1.5.
    /// </summary>
    const int velocity = 22, velocityShare = 122, buffGroup = 5;

    /// <summary>
    /// A group of 0 is replaced by the buff's own ID, so buffs compete for a place only if a test
    /// gives them a common group. Type 2 is a debuff. With `ms` and `matchTime` both 0, the buff
    /// has no time limit.
    /// </summary>
    static PlayerBuffDefine Buff(int id, int value = 150, int property = velocity, int stack = 0, int group = 0, int size = 1,
        int priority = 1, int type = 1, int ms = 1000, int matchTime = 0, int[]? turns = null) => new()
        {
            ID = id, BuffStack = stack, BuffTpye = type, BuffGroupID = group == 0 ? id : group, BuffGroupStack = size,
            BuffGroupPriority = priority, BuffPropID = [property], BuffPropVal = [value], PropTransform = [0], EffectPrefab = "0",
            BuffPropTime = [ms, 0, 0], MatchTime = matchTime, BuffPropTurn = [.. turns ?? [0]],
        };

    /// <summary>Creates a situation with these buffs in its tables. Their IDs begin at 500.</summary>
    static SkillSituation Create(params PlayerBuffDefine[] buffs) => new("", tables => tables.PlayerBuff.AddRange(buffs));

    static void AddBuff(SkillSituation s, int id, SFix value = default)
    {
        s.Hub.AddBuff(id, s.Owner, 0, "", value);
        s.Step();
        s.Hub.Step();
    }

    static SFix GetBonus(SkillSituation s, int stat = velocity) => s.Owner.GetPlayerData().GetWhiteAddStat(stat);

    [Fact]
    public void BuffsStackUpToTheirLimitAndEndWithTheLastOneAdded()
    {
        var s = Create(Buff(500, stack: 2), Buff(501, property: 23));
        AddBuff(s, 500);
        Assert.Equal(new SFix(150, 100), GetBonus(s));
        AddBuff(s, 500);
        AddBuff(s, 500);
        Assert.Equal(SFix.FromInt(3), GetBonus(s));

        // A buff that does not stack is not extended either.
        AddBuff(s, 501);
        // After 90 of their 100 steps, both are added again. 20 steps later the time of 501 is
        // over, while that of 500 has begun anew.
        s.Step(90);
        s.Hub.AddBuff(500, s.Owner, 0, "", default);
        s.Hub.AddBuff(501, s.Owner, 0, "", default);
        s.Step(20);
        s.Hub.Step();
        Assert.Equal((SFix.FromInt(3), default), (GetBonus(s), GetBonus(s, 23)));
        s.Step(90);
        s.Hub.Step();
        Assert.Equal(default, GetBonus(s));
        Assert.False(s.Hub.Buffs.HasBuff(500));
    }

    /// <summary>`members`: priorities of the buffs that fill the group, in the order in which they were added. `dropped`: which
    /// of them makes room for a new one of this `priority`; 0: none.</summary>
    [Theory]
    [InlineData(1, new[] { 5 }, 5, 0)]
    [InlineData(1, new[] { 5 }, 6, 1)]
    [InlineData(2, new[] { 3, 3 }, 3, 1)]
    [InlineData(2, new[] { 3, 3 }, 2, 0)]
    [InlineData(2, new[] { 4, 3 }, 3, 2)]
    [InlineData(0, new[] { 1 }, 9, 0)]
    public void AFullGroupDropsItsLeastImportantBuff(int size, int[] members, int priority, int dropped)
    {
        // The members get the IDs from 500 on, the new buff the next one. Priorities 4 and 3 with
        // a new 3 drop the second member, but in a group for one buff an equal priority is not
        // enough. A size of 0 still admits the first buff, but not the second.
        var s = Create([.. members.Append(priority).Select((p, i) => Buff(500 + i, group: buffGroup, size: size, priority: p))]);
        for (int i = 0; i <= members.Length; i++) AddBuff(s, 500 + i);
        for (int i = 0; i < members.Length; i++) Assert.Equal(dropped != i + 1, s.Hub.Buffs.HasBuff(500 + i));
        Assert.Equal(dropped != 0, s.Hub.Buffs.HasBuff(500 + members.Length));
    }

    [Fact]
    public void PercentageBuffsCompound()
    {
        var s = Create(Buff(500, 1250, velocityShare), Buff(501, 1250, velocityShare));
        SFix own = s.Owner.GetPlayerData().GetStat(velocity), share = new SFix(1250, 10000);
        AddBuff(s, 500);
        AddBuff(s, 501);
        // The second buff takes its share of the stat including the first bonus: a stat of 100
        // would gain 12.5 and then 14.0625.
        Assert.Equal(own * share + (own + own * share) * share, GetBonus(s));
    }

    [Fact]
    public void BuffsCanEndWithThePeriodOrAfterANumberOfAttacks()
    {
        // The second one has an empty list of turns.
        var s = Create(Buff(500, matchTime: 45), Buff(501, ms: 0, turns: []), Buff(502, ms: 0, turns: [2, 1]),
            Buff(503, ms: 0, turns: [3, 1]));
        for (int id = 500; id <= 503; id++) AddBuff(s, id);
        s.Match.SetPeriod(MatchPeriod.SecondHalf);
        // Only the first of the private counters grows. That ends the buff with the turns [2, 1],
        // but not the one with [3, 1].
        s.Match.GetStatistics().GetPrivate<int[]>("attackRounds")[0]++;
        s.Hub.Step();
        Assert.Equal([false, true, false, true], Enumerable.Range(500, 4).Select(s.Hub.Buffs.HasBuff));
    }

    /// <summary>`matchTime` is in seconds of the displayed match time, which has 90 minutes.</summary>
    [Fact]
    public void BuffDurationsCanBeGivenInDisplayedMatchTime()
    {
        var s = Create(Buff(500, matchTime: 90));
        var record = new BuffRecord();
        s.Hub.Buffs.SetupBuffTiming(record, s.Match.Tables.GetPlayerBuffByID(500)!);
        // 90 of 5400 displayed seconds are one sixtieth of the match.
        Assert.Equal((int)s.Match.Defines.kSecondHalfTime / 60, record.duration);
    }

    [Fact]
    public void ProtectionPreventsDebuffsForItsDuration()
    {
        var s = Create(Buff(500, type: 2, ms: 0), Buff(501, ms: 0));
        AddBuff(s, 500);
        AddBuff(s, 501);
        s.Hub.TakeSnapshot();
        s.Hub.CleanseAndProtect(100);
        // After 90 of the 100 ms a debuff is still refused. The single step further down completes
        // them, and the same call succeeds.
        s.Step(9);
        s.Hub.AddBuff(500, s.Owner, 0, "", default);
        Assert.False(s.Hub.Buffs.HasBuff(500));
        Assert.True(s.Hub.Buffs.HasBuff(501));
        s.Step();
        s.Hub.AddBuff(500, s.Owner, 0, "", default);
        Assert.True(s.Hub.Buffs.HasBuff(500));

        s.Hub.RemoveBuff(501);
        s.Hub.RestoreSnapshot(true);
        Assert.True(s.Hub.Buffs.HasBuff(500) && s.Hub.Buffs.HasBuff(501));
    }

    [Fact]
    public void TheSourceOfADebuffIsRestoredByARollback()
    {
        var s = Create(Buff(500, type: 2, ms: 0));
        var other = s.Situation.Player(1, 9);
        s.Hub.AddBuff(500, other, 1004, "SkillHunter", default);
        s.Hub.TakeSnapshot();
        s.Hub.RemoveBuff(500);
        // With the record gone, the source found below can only come from the snapshot.
        Assert.Null(s.Hub.Buffs.LatestDebuff);
        s.Hub.RestoreSnapshot(true);
        var buff = s.Hub.Buffs.LatestDebuff!;
        Assert.Equal((other.GetLastName(), 1004, "SkillHunter", 1),
            (buff.sourcePlayerName, buff.sourceSkillId, buff.sourceTag, buff.sourceTeamIndex));
    }
}
