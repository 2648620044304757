using System.Text.Json;
using Simulation;

namespace Game;

/// <summary>Writes the input of a match to a file, from which the match can be played again. The first line is the `MatchSetup`.
/// Each further line contains the number of times that it repeats, and the input for 30 ms.</summary>
sealed class MatchInputRecorder : IMatchInput, IDisposable
{
    /// <summary>File with the last match that was played on this computer.</summary>
    public static string LastFile => Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "last-match.txt");

    readonly IMatchInput source;
    readonly StreamWriter file;
    string line = "";
    int repeatCount;
    bool hasFailed;

    /// <summary>Starts a recording in `LastFile`. Returns `null` for matches that the file format does not support.</summary>
    public static MatchInputRecorder? Start(IMatchInput source, MatchSetup setup)
    {
        // The file contains neither the teams of clubs, nor the input of other machines, nor the progress of lessons.
        bool isLesson = GameContent.Instance.Tables.GetMatchDefineByID(setup.Define)?.RecorderProcess is { Length: > 0 };
        if (setup.UserSide < 0 || Settings.File == null || setup.Teams != null || setup.Connection != null || isLesson)
            return null;
        try { return new(source, setup, LastFile); }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Log.Warn($"This match is not being recorded: {fault.Message}");
            return null;
        }
    }

    public MatchInputRecorder(IMatchInput source, MatchSetup setup, string path)
    {
        this.source = source;
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
        // Delete instead of overwriting: another instance of the game may still be recording to the old file.
        File.Delete(path);
        file = new StreamWriter(path);
        file.WriteLine(JsonSerializer.Serialize(setup with { Recording = null, StartAt = 0 }));
    }

    public int AvailableInputs => source.AvailableInputs;
    public InputContext Context => source.Context;
    public bool TryContinue() => source.TryContinue();

    public void Take(FrameInput side0, FrameInput side1)
    {
        source.Take(side0, side1);
        string now = string.Join(' ', RecordedMatch.Write(side0), RecordedMatch.Write(side1), RecordedMatch.Write(Context));
        if (now == line) repeatCount++;
        else
        {
            WriteLine();
            (line, repeatCount) = (now, 1);
        }
    }

    /// <summary>Writes the last line with its number of repeats, so that the file is complete even after a crash.</summary>
    void WriteLine()
    {
        if (hasFailed) return;
        try
        {
            if (repeatCount > 0) file.WriteLine($"{repeatCount} {line}");
            file.Flush();
        }
        catch (IOException fault) { StopRecording(fault); }
    }

    /// <summary>Stops the recording after an error, such as a full disk. The match continues.</summary>
    void StopRecording(IOException fault)
    {
        if (!hasFailed) Log.Warn($"This match is no longer being recorded: {fault.Message}");
        hasFailed = true;
    }

    /// <summary>Writes all input so far to the file.</summary>
    public void Flush()
    {
        WriteLine();
        repeatCount = 0;
        line = "";
    }

    public void Dispose()
    {
        Flush();
        try { file.Dispose(); }
        catch (IOException fault) { StopRecording(fault); }
    }
}
