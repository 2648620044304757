namespace Simulation.Tests;

public class MatchRunnerTests
{
    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void AMatchThatNobodyWatchesRunsToItsEnd(int rate)
    {
        var match = TestMatch.New(o => o with { TickRate = rate, MatchTime = 20, MatchTimeNormal = 20, Seed = 3 });
        match.GetTeam(1)!.GetTeamData().SetPauseApplyCount(1);
        new MatchRunner(match).RunUntil(200000);
        Assert.True(match.IsGameOver(), $"{match.GetPeriod()} after {match.GetMatchTimeMs()} ms");
        Assert.InRange(match.GetMatchClock(), 20000UL, 60000UL);
        Assert.NotEqual(-1, match.GetStatistics().WinTeamID);
    }

    [Fact]
    public void WhoeverWatchesHasToEndReplaysAndPauses()
    {
        var match = TestMatch.InPlay();
        var log = new SignalLog();
        var runner = new MatchRunner(match, view: log);
        runner.Tick();
        match.EnterPlayback();
        ulong time = match.GetMatchTimeMs();
        for (int i = 0; i < 10; i++) runner.Tick();
        Assert.Equal(time, match.GetMatchTimeMs());
        Assert.Contains(log.Signals, signal => signal.Kind == MatchSignalKind.ReplayBegins);
        runner.Queue(m => m.CloseReplay());
        runner.Tick();
        Assert.True(match.GetMatchTimeMs() > time);
    }

    sealed class Stick(int x, int y) : IMatchInput
    {
        public int Ready => 1;
        public void Take(FrameInput side0, FrameInput side1) => (side0.joystickX, side0.joystickY) = (x, y);
    }

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void TheUsersPlayerRunsWhereTheStickPoints(int rate)
    {
        var match = TestMatch.InPlay(o => o with { UserSide = 0, TickRate = rate });
        match.EnableInput();
        new MatchRunner(match, new Stick(0, 10000)).RunUntil(900);
        var player = match.GetTeam(0)!.GetActiveSlotPlayer()!;
        Assert.True(player.GetVelocity().y > 20000, $"{player.GetPlayerIndex()} runs {player.GetVelocity()}");
        Assert.Equal(900UL, match.GetMatchTimeMs());
    }

    /// Orders of both sides that come in bursts, as over a bad line. Without a line everything is there at once.
    sealed class Line(int pieces, bool late) : IMatchInput
    {
        readonly Random orders = new(1);
        readonly Random delays = new(2);
        int arrived = late ? 0 : pieces;
        int taken;

        public int Waits { get; private set; }

        public int Ready
        {
            get
            {
                if (!late) return arrived - taken;
                // Nothing for up to 5 pieces, then all of it.
                if (delays.Next(4) == 0) arrived = Math.Min(pieces, taken + delays.Next(1, 6));
                else Waits++;
                return Math.Max(0, arrived - taken);
            }
        }

        public void Take(FrameInput side0, FrameInput side1)
        {
            taken++;
            foreach (var side in (FrameInput[])[side0, side1])
            {
                if (taken % 40 < 25) side.joystickX = orders.Next(3) * 10000 - 10000;
                if (taken % 50 < 5) side.Press((ButtonFunction)orders.Next(4, 16));
            }
        }
    }

    [Fact]
    public void LateInputsChangeNothing()
    {
        MatchRunner Runner(bool late)
        {
            var match = TestMatch.New(o => o with { IsOnline = true, IsOnlineSync = true });
            return new MatchRunner(match, new Line(100000, late));
        }
        Same.Matches(UndoCheck.FindDifference(Runner(false), Runner(true), 20000));
    }
}
