using System.Globalization;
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

/// <summary>Returns the input of a recorded match and, when the recording ends, that of `NextInput`.</summary>
sealed class RecordedMatch : IMatchInput
{
    readonly List<int[]> pieces = [];
    int index, repeatsLeft;

    public MatchSetup Setup { get; }
    public IMatchInput NextInput { get; set; } = new NoMatchInput();
    public InputContext Context { get; private set; }

    public static RecordedMatch Read(string path)
    {
        // Ignore the text after the last line break: the program may have crashed while writing it.
        string[] lines = File.ReadAllText(path).ReplaceLineEndings("\n").Split('\n')[..^1];
        try
        {
            if (lines.Length == 0) throw new FormatException("the file is empty");
            MatchSetup setup = JsonSerializer.Deserialize<MatchSetup>(lines[0])
                ?? throw new FormatException("the first line is not a match setup");
            return new(setup, lines.Skip(1));
        }
        catch (Exception fault) when (fault is JsonException or FormatException or OverflowException)
        {
            throw new InvalidDataException($"{path} is not a recorded match: {fault.Message}");
        }
    }

    RecordedMatch(MatchSetup setup, IEnumerable<string> lines)
    {
        Setup = setup;
        foreach (string line in lines)
        {
            int[] numbers = Array.ConvertAll(line.Split(' '), number => int.Parse(number, CultureInfo.InvariantCulture));
            if (numbers.Length is < minNumbersPerLine or > numbersPerLine || numbers[0] <= 0)
                throw new FormatException($"invalid line \"{line}\"");
            pieces.Add(numbers);
        }
    }

    /// <summary>Numbers in each line: repeats, five for the input of each team, and five for the context. Files of older versions
    /// lack the last two.</summary>
    const int numbersPerLine = 1 + 5 + 5 + 5, minNumbersPerLine = numbersPerLine - 2;

    public int AvailableInputs => index < pieces.Count ? 1 : NextInput.AvailableInputs;

    public void Take(FrameInput side0, FrameInput side1)
    {
        if (index >= pieces.Count)
        {
            NextInput.Take(side0, side1);
            Context = NextInput.Context;
            return;
        }
        int[] piece = pieces[index];
        if (repeatsLeft == 0) repeatsLeft = piece[0];
        Read(piece.AsSpan(1), side0);
        Read(piece.AsSpan(6), side1);
        bool autoMode = piece.Length > 14 ? piece[14] != 0 : GameSettings.Instance.AutoMode;
        ControllerKind kind = piece.Length > 15 ? (ControllerKind)piece[15] : ControllerKind.Gamepad;
        Context = new((ECameraMove)piece[11], piece[12], piece[13] != 0, AutoMode: autoMode, Kind: kind);
        if (--repeatsLeft == 0) index++;
    }

    internal static string Write(FrameInput input) =>
        $"{input.buttons} {input.joystickX} {input.joystickY} {(int)input.swipe} {input.modeSwitch}";

    internal static string Write(in InputContext context) =>
        $"{(int)context.CameraMoveType} {context.CameraSide} {(context.PausesIdleTimer ? 1 : 0)} {(context.AutoMode ? 1 : 0)} "
        + $"{(int)context.Kind}";

    static void Read(ReadOnlySpan<int> numbers, FrameInput input)
    {
        (input.buttons, input.joystickX, input.joystickY) = (numbers[0], numbers[1], numbers[2]);
        (input.swipe, input.modeSwitch) = ((SwipeDirection)numbers[3], numbers[4]);
    }
}
