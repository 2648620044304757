using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>Compares the server's copies of a few numbers with the game. The server has no access to the game's code.</summary>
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
        GameContent content = GameContent.Instance;
        MatchSimulation match = OnlineMatch.CreateMatch(3, 1, 0, [true, true],
            [content.LineUp("redmoor"), content.LineUp("bluehaven")], false);
        OnlineMatch online = new(null, match, false);
        online.Receive(MessageId.KickOff, new());
        int inputCount = 0;
        for (; inputCount < 2000 && !(match.IsPredictionAllowed() && match.SyncReports.Reports.Count > 0); inputCount++)
        {
            online.Receive(MessageId.Inputs, new(new byte[12]));
            online.Runner.Tick();
        }
        // From now on the match has to predict the input, and waits after a few steps.
        for (int i = 0; i < 20; i++) online.Runner.Tick();
        Assert.Equal((inputCount + MatchProtocol.MaxPredictedInputs) * MatchProtocol.StepsPerInput, match.GetStepCount());
        Assert.Equal((ulong)(match.GetStepCount() * MatchProtocol.StepDuration), match.GetMatchTimeMs());
        Assert.Equal(MatchProtocol.ChecksumsInReport, match.SyncReports.Reports.First().Checksums.Length);
    }
}
