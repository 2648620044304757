namespace Simulation;

/// <summary>Proves that steps can be taken back. Hang one on a `MatchRunner` and it plays some steps ahead again and again,
/// restores the match and compares every field with what it was: whoever adds a field and forgets his snapshot is
/// named.</summary>
public sealed class UndoCheck
{
    readonly StateImage before = new();
    readonly StateImage after = new();
    readonly HashSet<string> known = new();
    int untilNext;

    /// <summary>Steps that are played ahead.</summary>
    public int Depth { get; init; } = 3;
    /// <summary>Pieces of 30 ms from one time to the next.</summary>
    public int Every { get; init; } = 1;

    /// <summary>What else may happen to the match before it is restored.</summary>
    public Action<MatchSimulation>? BeforeRestore { get; init; }

    /// <summary>"Undone at 1200 ms: match.teams[0].players[3].pitchAreaId: 4 -&gt; 5": each field once.</summary>
    public List<string> Faults { get; } = new();
    public int TimesTakenBack { get; private set; }

    /// <summary>To be called where the first half of a step is due. True: the match stands between the halves of that
    /// step.</summary>
    public bool TakeBack(MatchSimulation match)
    {
        if (!match.IsPredictionAllowed() || --untilNext > 0) return false;
        untilNext = Every;

        var controllers = Enumerable.Range(0, 3).Select(match.GetInputController).ToArray();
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
            TimesTakenBack++;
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
        for (int i = 1; i < Depth && !match.IsPlayback(); i++)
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
            // A forgotten field differs for every player and every time: once is enough.
            if (known.Add(WithoutIndices(difference.Path))) Faults.Add($"Undone at {match.GetMatchTimeMs()} ms: {difference}");
        }
    }

    static string WithoutIndices(string path)
    {
        var text = new System.Text.StringBuilder();
        foreach (char letter in path)
            if (!char.IsDigit(letter)) text.Append(letter);
        return text.ToString();
    }

    /// <summary>Plays two matches side by side until `matchTime`: a straight one, and one that guesses or takes steps back. Null:
    /// they stay the same; else the time and the fields in which they first differ.</summary>
    public static string? FindDifference(MatchRunner straight, MatchRunner other, ulong matchTime)
    {
        straight.StepsPerTick = other.StepsPerTick = 1;
        straight.KeepsPace = other.KeepsPace = true;
        while (!other.Match.IsGameOver() && other.Match.GetMatchTimeMs() < matchTime)
        {
            other.Tick();
            if (!other.IsCertain) continue;
            ulong now = other.Match.GetMatchTimeMs();
            for (int i = 0; i < 1000 && straight.Match.GetMatchTimeMs() < now; i++) straight.Tick();
            // Replays and the end are answered between two steps.
            if (other.Match.IsGameOver() || straight.Match.IsPlayback() && !other.Match.IsPlayback()) straight.BeginTick();
            if (straight.Match.Checksum() == other.Match.Checksum()) continue;
            var differences = StateImage.Of(straight.Match).DifferencesTo(StateImage.Of(other.Match), "match");
            return $"At {now} ms:\n" + string.Join("\n", differences);
        }
        return null;
    }
}
