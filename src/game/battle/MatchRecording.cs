using System.Globalization;
using System.Text.Json;
using Simulation;

namespace Game;

/// <summary>Keeps what a person did in a match, so that the same match can be played again: first what was played, then a line
/// for each piece of 30 ms, or for several that are alike.</summary>
sealed class MatchTape : IMatchInput, IDisposable
{
    /// <summary>Of the last match that somebody played on this computer.</summary>
    public static string LastFile => Path.Combine(Path.GetDirectoryName(GameSettings.File)!, "last-match.txt");

    readonly IMatchInput source;
    readonly StreamWriter file;
    string line = "";
    int times;
    bool isLost;

    public MatchTape(IMatchInput source, MatchSetup setup, string path)
    {
        this.source = source;
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(path))!);
        // Another window may still write down its own match: what it has of the file stays its own.
        File.Delete(path);
        file = new StreamWriter(path);
        file.WriteLine(JsonSerializer.Serialize(setup with { Again = null, StartAt = 0 }));
    }

    public int Ready => source.Ready;
    public InputContext Context => source.Context;
    public bool GoesOn() => source.GoesOn();

    public void Take(FrameInput side0, FrameInput side1)
    {
        source.Take(side0, side1);
        string now = string.Join(' ', RecordedMatch.Write(side0), RecordedMatch.Write(side1), RecordedMatch.Write(Context));
        if (now == line) times++;
        else
        {
            WriteLine();
            (line, times) = (now, 1);
        }
    }

    /// <summary>At once: what came before a crash is what one wants to see.</summary>
    void WriteLine()
    {
        if (isLost) return;
        try
        {
            if (times > 0) file.WriteLine($"{times} {line}");
            file.Flush();
        }
        catch (IOException fault) { Lose(fault); }
    }

    /// <summary>The disk is full. The match goes on without a record.</summary>
    void Lose(IOException fault)
    {
        if (!isLost) Log.Warn($"This match can't be played again later: {fault.Message}");
        isLost = true;
    }

    /// <summary>All that was played so far stands in the file.</summary>
    public void Flush()
    {
        WriteLine();
        times = 0;
        line = "";
    }

    public void Dispose()
    {
        Flush();
        try { file.Dispose(); }
        catch (IOException fault) { Lose(fault); }
    }
}

/// <summary>A match that was played before, with its person's hands. When it has no more to tell, `then` goes on.</summary>
sealed class RecordedMatch : IMatchInput
{
    readonly List<int[]> pieces = [];
    int place, left;

    public MatchSetup Setup { get; }
    public IMatchInput Then { get; set; } = new NoMatchInput();
    public InputContext Context { get; private set; }

    public static RecordedMatch Read(string path)
    {
        // The program may have ended in the middle of the last line: what is behind the last end of a line does not count.
        string[] lines = File.ReadAllText(path).ReplaceLineEndings("\n").Split('\n')[..^1];
        try
        {
            if (lines.Length == 0) throw new FormatException("it is empty");
            MatchSetup setup = JsonSerializer.Deserialize<MatchSetup>(lines[0]) ?? throw new FormatException("it names no match");
            return new(setup, lines.Skip(1));
        }
        catch (Exception fault) when (fault is JsonException or FormatException or OverflowException)
        {
            throw new InvalidDataException($"{path} is no recorded match: {fault.Message}");
        }
    }

    RecordedMatch(MatchSetup setup, IEnumerable<string> lines)
    {
        Setup = setup;
        foreach (string line in lines)
        {
            int[] numbers = Array.ConvertAll(line.Split(' '), one => int.Parse(one, CultureInfo.InvariantCulture));
            if (numbers.Length is < numbersAtFirst or > numbersALine || numbers[0] <= 0)
                throw new FormatException($"\"{line}\" is nothing that somebody played");
            pieces.Add(numbers);
        }
    }

    /// <summary>Older files do not say whether the computer was to help, nor what was in the player's hands.</summary>
    const int numbersALine = 1 + 5 + 5 + 5, numbersAtFirst = numbersALine - 2;

    public int Ready => place < pieces.Count ? 1 : Then.Ready;

    public void Take(FrameInput side0, FrameInput side1)
    {
        if (place >= pieces.Count)
        {
            Then.Take(side0, side1);
            Context = Then.Context;
            return;
        }
        int[] piece = pieces[place];
        if (left == 0) left = piece[0];
        Read(piece.AsSpan(1), side0);
        Read(piece.AsSpan(6), side1);
        bool helps = piece.Length > 14 ? piece[14] != 0 : GameSettings.Instance.AutoMode;
        ControllerKind kind = piece.Length > 15 ? (ControllerKind)piece[15] : ControllerKind.Gamepad;
        Context = new((ECameraMove)piece[11], piece[12], piece[13] != 0, HelpsIdle: helps, Kind: kind);
        if (--left == 0) place++;
    }

    internal static string Write(FrameInput input) =>
        $"{input.buttons} {input.joystickX} {input.joystickY} {(int)input.swipe} {input.modeSwitch}";

    internal static string Write(in InputContext context) =>
        $"{(int)context.CameraMoveType} {context.CameraSide} {(context.IsPageOpen ? 1 : 0)} {(context.HelpsIdle ? 1 : 0)} "
        + $"{(int)context.Kind}";

    static void Read(ReadOnlySpan<int> numbers, FrameInput input)
    {
        (input.buttons, input.joystickX, input.joystickY) = (numbers[0], numbers[1], numbers[2]);
        (input.swipe, input.modeSwitch) = ((SwipeDirection)numbers[3], numbers[4]);
    }
}
