using Simulation;

namespace Game.Tests;

/// <summary>Replaying matches from recorded input.</summary>
public sealed class RecordingTests
{
    /// <summary>Presses random buttons and runs in random directions.</summary>
    sealed class RandomInput : IMatchInput
    {
        readonly Random random = new(7);
        public int AvailableInputs => 1;
        public InputContext Context => new(ECameraMove.TV);

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.buttons = random.Next(4) == 0 ? 1 << random.Next(4, 13) : 0;
            (side0.joystickX, side0.joystickY) = (random.Next(-10000, 10001), random.Next(-10000, 10001));
        }
    }

    [Fact]
    public void RecordedInputReproducesTheMatch()
    {
        const ulong startAt = 20000, end = 40000;
        string file = Path.Combine(Path.GetTempPath(), $"match-{Guid.NewGuid()}.txt");
        MatchSetup setup = new() { Seed = 5, Home = "redmoor", Away = "bluehaven" };
        ulong played;
        using (MatchInputRecorder recorder = new(new RandomInput(), setup, file))
        {
            MatchRunner runner = new(setup.CreateMatch(), recorder);
            runner.RunUntil(end);
            played = runner.Match.Checksum();
        }

        MatchRunner replayed = new(setup.CreateMatch(), RecordedMatch.Read(file));
        replayed.RunUntil(end);
        Assert.Equal(played, replayed.Match.Checksum());

        // The result is also the same when the first half of the time is simulated at once, without drawing.
        RecordedMatch record = RecordedMatch.Read(file);
        MatchRunner resumed = new((record.Setup with { StartAt = startAt, Recording = record }).CreateMatch(record), record);
        resumed.RunUntil(end);
        Assert.Equal(played, resumed.Match.Checksum());
        File.Delete(file);
    }

    /// <summary>If the AI took over from the user during a recorded match, it takes over at the same moment when the recording is
    /// played, whatever the settings are by then.</summary>
    [Fact]
    public void AutoPlayStartsAgainAtTheRecordedMoment()
    {
        const ulong startAt = 20000, end = 30000;
        string file = Path.Combine(Path.GetTempPath(), $"match-{Guid.NewGuid()}.txt");
        MatchSetup setup = new() { Seed = 5, UserSide = 0 };
        ulong played;
        using (MatchInputRecorder recorder = new(new IdleInput(), setup, file))
        {
            MatchRunner runner = new(setup.CreateMatch(), recorder);
            runner.RunUntil(startAt / 2);
            Assert.True(runner.Match.GetLocalInputController().IsManualControl());
            runner.RunUntil(end);
            Assert.False(runner.Match.GetLocalInputController().IsManualControl());
            played = runner.Match.Checksum();
        }
        RecordedMatch record = RecordedMatch.Read(file);
        MatchRunner resumed = new((record.Setup with { StartAt = startAt, Recording = record }).CreateMatch(record), record);
        resumed.RunUntil(end);
        Assert.Equal(played, resumed.Match.Checksum());
        File.Delete(file);
    }

    sealed class IdleInput : IMatchInput
    {
        int taken;
        public int AvailableInputs => 1;
        public InputContext Context => new(ECameraMove.TV, AutoMode: taken > 400);
        public void Take(FrameInput side0, FrameInput side1) => taken++;
    }

    /// <summary>Older files do not say whether the AI helps, so the current setting applies. After a crash, the last line can be
    /// incomplete.</summary>
    [Fact]
    public void OldAndIncompleteRecordingsCanBePlayed()
    {
        string file = Path.Combine(Path.GetTempPath(), $"match-{Guid.NewGuid()}.txt");
        File.WriteAllText(file, "{}\n2 16 0 0 0 -1 0 0 0 0 -1 4 0 0\n1 32 0 0 0 -1 0 0 0 0 -1 4 0 0 0\n3 16 0 ");
        GameSettings.Instance.SetAutoMode(true);
        RecordedMatch record = RecordedMatch.Read(file);
        List<(int, bool)> played = [];
        for (int i = 0; i < 4; i++)
        {
            FrameInput side = new();
            record.Take(side, new());
            played.Add((side.buttons, record.Context.AutoMode));
        }
        Assert.Equal([(16, true), (16, true), (32, false), (0, false)], played);
        File.Delete(file);
    }

    /// <summary>Recording is optional: its errors must not affect the match, not even its end.</summary>
    [Fact]
    public void AFullDiskDoesNotDisturbTheMatch()
    {
        const string full = "/dev/full";
        if (!File.Exists(full)) return;
        MatchInputRecorder recorder = new(new RandomInput(), new(), full);
        for (int i = 0; i < 5000; i++) recorder.Take(new(), new());
        recorder.Flush();
        recorder.Dispose();
    }

    [Theory]
    [InlineData("null")]
    [InlineData("")]
    [InlineData("{}\n1 2 x 4 5 6 7 8 9 10 11 12 13 14\n")]
    [InlineData("{}\n1 2 3\n")]
    [InlineData("no match")]
    public void AnInvalidRecordingIsRejectedWithItsFileName(string text)
    {
        string file = Path.Combine(Path.GetTempPath(), $"match-{Guid.NewGuid()}.txt");
        File.WriteAllText(file, text);
        Assert.Contains(file, Assert.Throws<InvalidDataException>(() => RecordedMatch.Read(file)).Message);
        File.Delete(file);
    }
}
