namespace Simulation;

/// <summary>Checks that steps can be rolled back. If set as `MatchRunner.UndoCheck`, it repeatedly plays some steps ahead,
/// restores the match and compares every field with its previous value. A field that the snapshots miss is reported by
/// name.</summary>
public sealed class UndoCheck
{
    readonly StateImage before = new();
    readonly StateImage after = new();
    readonly HashSet<string> known = new();
    int inputsUntilCheck;

    /// <summary>Number of steps to play ahead.</summary>
    public int StepsAhead { get; init; } = 3;
    /// <summary>Interval between two checks, in inputs of 30 ms.</summary>
    public int Interval { get; init; } = 1;

    /// <summary>Called before the match is restored. Lets tests change it further.</summary>
    internal Action<MatchSimulation>? BeforeRestore { get; init; }

    /// <summary>Fields that were not restored, each of them once, like "Not restored at 1200 ms:
    /// match.teams[0].players[3].pitchAreaId: 4 -&gt; 5".</summary>
    public List<string> Faults { get; } = new();
    internal int CheckCount { get; private set; }

    /// <summary>Plays some steps ahead, rolls them back and compares the match. Call where the first half of a step is due.
    /// Returns true if that half has already run, so that only the second half remains.</summary>
    public bool Check(MatchSimulation match)
    {
        if (!match.IsPredictionAllowed() || --inputsUntilCheck > 0) return false;
        inputsUntilCheck = Interval;

        var controllers = match.GetControllers();
        match.SetPredicting(true);
        match.TakeSnapshot();
        foreach (var controller in controllers) controller.TakeSnapshot();
        match.ApplyFrameInput();
        bool began = match.IsPredictionAllowed();
        if (began)
        {
            match.DiscardSnapshot(false);
            match.TakeSnapshot();
            before.Capture(match);
            match.Step();
            PlayAhead(match);
        }
        BeforeRestore?.Invoke(match);
        match.RestoreSnapshot(true);
        foreach (var controller in controllers) controller.RestoreSnapshot(true);
        if (began)
        {
            after.Capture(match);
            Compare(match);
            CheckCount++;
        }
        match.ClearSnapshots();
        foreach (var controller in controllers) controller.ClearSnapshots();
        match.SetPredicting(false);
        match.SetPredictionAllowed(true);
        match.Pace.AdvanceTimeBudget();
        return began;
    }

    void PlayAhead(MatchSimulation match)
    {
        for (int i = 1; i < StepsAhead && !match.IsPlayback(); i++)
        {
            while (!match.Pace.AdvanceTimeBudget())
                if (match.Pace.GetSlowMotionEndTime() != 0) return;
            match.ApplyFrameInput();
            if (!match.IsPredictionAllowed()) return;
            match.TakeSnapshot();
            match.Step();
        }
    }

    void Compare(MatchSimulation match)
    {
        foreach (var difference in before.DifferencesTo(after, "match", limit: 200))
        {
            // A missing field differs for every player and in every check, so report it only once.
            if (known.Add(WithoutIndices(difference.Path)))
                Faults.Add($"Not restored at {match.GetMatchTimeMs()} ms: {difference}");
        }
    }

    static string WithoutIndices(string path)
    {
        var text = new System.Text.StringBuilder();
        foreach (char letter in path)
            if (!char.IsDigit(letter)) text.Append(letter);
        return text.ToString();
    }

    /// <summary>Plays two matches side by side until `matchTime`: `straight` without rollbacks, `other` with predictions or
    /// rollbacks. Returns `null` if they stay equal, otherwise the time and the fields in which they first differ.</summary>
    internal static string? FindDifference(MatchRunner straight, MatchRunner other, ulong matchTime)
    {
        straight.StepsPerTick = other.StepsPerTick = 1;
        straight.HasFixedPace = other.HasFixedPace = true;
        while (!other.Match.IsGameOver() && other.Match.GetMatchTimeMs() < matchTime)
        {
            other.Tick();
            if (!other.IsConfirmed) continue;
            ulong now = other.Match.GetMatchTimeMs();
            for (int i = 0; i < 1000 && straight.Match.GetMatchTimeMs() < now; i++) straight.Tick();
            // `BeginTick` handles replays and the end of the match, between two steps.
            if (other.Match.IsGameOver() || straight.Match.IsPlayback() && !other.Match.IsPlayback()) straight.BeginTick();
            if (straight.Match.Checksum() == other.Match.Checksum()) continue;
            var differences = StateImage.Of(straight.Match).DifferencesTo(StateImage.Of(other.Match), "match");
            return $"At {now} ms:\n" + string.Join("\n", differences);
        }
        return null;
    }
}
