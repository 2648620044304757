using System.Globalization;
using System.Text.Json;
using Simulation;

namespace Game;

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

    /// <summary>Numbers in each line: repeats, five for the input of each team, and five for the `InputContext`. Files of older
    /// versions lack the last two.</summary>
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
