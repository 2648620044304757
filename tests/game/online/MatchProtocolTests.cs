using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>The server has no access to the game's code, so it has its own copies of a few numbers.</summary>
public sealed class MatchProtocolTests
{
    [Fact]
    public void TheServerHasTheSameCodesAsTheGame()
    {
        Assert.Equal([(int)MatchEventCode.PauseBegins, (int)MatchEventCode.GivenUp, (int)MatchEventCode.ReplayBegins],
            [MatchProtocol.TimeOutBegins, MatchProtocol.GivenUp, MatchProtocol.ReplayBegins]);
        Assert.Equal([(int)MatchEndType.MatchEnd, (int)MatchEndType.MatchForceEnd, (int)MatchEndType.MatchOppoForceEnd],
            [MatchProtocol.Played, MatchProtocol.GaveUp, MatchProtocol.OpponentGaveUp]);
    }

    [Fact]
    public void AMatchUsesItsInputAsTheServerExpects()
    {
        const int inputCount = 60;
        GameContent content = GameContent.Instance;
        MatchSimulation match = OnlineMatch.CreateMatch(3, 1, 0, [true, true],
            [content.LineUp("redmoor"), content.LineUp("bluehaven")], false);
        OnlineMatch online = new(null, match, false);
        online.Receive(MessageId.KickOff, new());
        for (int i = 0; i < inputCount; i++)
        {
            online.Receive(MessageId.Inputs, new(new byte[12]));
            online.Runner.Tick();
        }
        int steps = match.GetStepCount();
        // From now on the match has to predict the input, and waits after a few steps.
        for (int i = 0; i < 20; i++) online.Runner.Tick();
        Assert.Equal((inputCount + MatchProtocol.MaxPredictedInputs) * MatchProtocol.StepsPerInput, match.GetStepCount());
        Assert.Equal((ulong)(match.GetStepCount() * MatchProtocol.StepDuration), match.GetMatchTimeMs());
        Assert.InRange(steps, 1, inputCount * MatchProtocol.StepsPerInput);
        Assert.All(match.SyncReports.Reports, report => Assert.Equal(MatchProtocol.ChecksumsInReport, report.Checksums.Length));
    }
}
