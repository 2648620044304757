namespace Engine;

/// <summary>A conversation: a sequence of lines, each with a speaker, a sentence and commands that run meanwhile. Types the
/// sentences into its text widgets, waits for a key, and offers answers.
///
///     TheKey
///       5  Juno     says="I was the ladder."  do="PlayAction(Mika, nod)@0.6"
///       6  Halvard  says="Who gets it?"
///          a  says="Mika."  next=7
///
/// Without `next` the line below follows; next=0 ends the conversation. [UserName] is replaced by the variable of that
/// name.</summary>
public sealed class Dialogue : Component
{
    const float charactersPerSecond = 45;

    sealed record Entry(int ID, string Speaker, string Sentence, string Commands, int? Next, Entry[] Answers);

    readonly Dictionary<string, List<Entry>> conversations = [];
    readonly List<(float After, string Command, string[] Args)> scheduled = [];
    List<Entry>? conversation;
    Entry? entry;
    float typedCharacters;
    double answerSeconds;
    bool isAsking;

    public Text? Speaker { get; set; }
    /// <summary>Called with the speaker's name before the commands of a line run.</summary>
    public Action<string>? LineStarting { get; set; }
    public Text? Subtitle { get; set; }
    public ListView? Answers { get; set; }
    public Dictionary<string, string> Variables { get; } = [];
    /// <summary>Translates a sentence into the user's language.</summary>
    public Func<string, string> Translate { get; set; } = sentence => sentence;
    /// <summary>Seconds until the first answer is chosen automatically; 0: never.</summary>
    public float TimeOut { get; set; }
    /// <summary>If set, called instead of showing the next line, once the sentence is complete.</summary>
    public Action? Continue { get; set; }
    public Action? Ended { get; set; }
    public bool CanContinue { get; set; } = true;
    /// <summary>Whether something in front of the conversation needs an answer first: then neither keys nor skipping continue
    /// it.</summary>
    public Func<bool>? Covered { get; set; }

    /// <summary>ID of the current line; 0: none.</summary>
    public int Line => entry?.ID ?? 0;
    public bool IsTyping => entry != null && typedCharacters < CurrentSentence.Length;
    /// <summary>Whether the sentence is complete and a key shows the next line.</summary>
    public bool IsWaiting => entry != null && !IsTyping && !isAsking && CanContinue && !IsCovered;
    public bool IsAsking => isAsking;
    /// <summary>Fraction of the time to answer that is left; 0: nothing is asked, or there is no time limit.</summary>
    public float RemainingAnswerTime => isAsking && TimeOut > 0 ? MathF.Max(0, 1 - (float)answerSeconds / TimeOut) : 0;
    string CurrentSentence => entry == null ? "" : ReplaceVariables(Translate(entry.Sentence));

    /// <summary>Adds the conversations of a text. Throws an InvalidDataException that names the faulty line.</summary>
    public void Read(string text, string address)
    {
        foreach (Layout.Line top in Layout.Parse(text, address).Lines)
        {
            HashSet<string> ends = [.. top.Children.Select(line => line.Name), "0"];
            conversations[top.Name] = [.. top.Children.Select(line => Read(line, ends, address))];
        }
    }

    /// <summary>Reads a line of a conversation, with its answers. `targets`: the IDs that `next` may refer to.</summary>
    static Entry Read(Layout.Line line, HashSet<string> targets, string address)
    {
        Dictionary<string, string> settings = line.Parts.SelectMany(part => part.Settings).ToDictionary();
        if (settings.Keys.FirstOrDefault(key => key is not ("says" or "do" or "next")) is { } unknown)
            throw new InvalidDataException($"{address}, line {line.Number}: there is no setting \"{unknown}\".");
        int? next = null;
        if (settings.TryGetValue("next", out string? wanted))
        {
            if (!targets.Contains(wanted) || !int.TryParse(wanted, out int number))
                throw new InvalidDataException($"{address}, line {line.Number}: next={wanted} refers to no line.");
            next = number;
        }
        int.TryParse(line.Name, out int id);
        return new(id, line.Parts.Count > 1 ? line.Parts[1].Component! : "", settings.GetValueOrDefault("says", ""),
            settings.GetValueOrDefault("do", ""), next,
            [.. line.Children.Select(child => Read(child, targets, address))]);
    }

    public void Begin(string title)
    {
        if (!conversations.TryGetValue(title, out conversation) || conversation.Count == 0)
        {
            Log.Error($"There is no conversation \"{title}\".");
            End();
            return;
        }
        Show(conversation[0]);
    }

    public void End()
    {
        bool wasRunning = conversation != null || entry != null;
        conversation = null;
        entry = null;
        isAsking = false;
        scheduled.Clear();
        if (Answers is { } answers) answers.Visible = false;
        if (Ended is { } ended)
        {
            Ended = null;
            ended();
        }
        else if (wasRunning && Subtitle is { } subtitle) subtitle.Value = "";
    }

    public void GoTo(int id)
    {
        if (conversation?.Find(line => line.ID == id) is { } found) Show(found);
        else End();
    }

    void Show(Entry next)
    {
        entry = next;
        typedCharacters = 0;
        answerSeconds = 0;
        isAsking = false;
        scheduled.Clear();
        if (Answers is { } answers) answers.Visible = false;
        string speakerName = ReplaceVariables(next.Speaker);
        if (Speaker is { } speaker) speaker.Value = ReplaceVariables(Translate(speakerName));
        LineStarting?.Invoke(speakerName);
        if (Subtitle is { } subtitle) subtitle.Value = "";
        Play(next.Commands);
    }

    bool IsCovered => Covered?.Invoke() == true;

    /// <summary>Handles a key or click: completes the sentence, or shows the next line if it is complete.</summary>
    public void Next()
    {
        if (entry == null || !CanContinue || isAsking || IsCovered) return;
        if (IsTyping) typedCharacters = float.MaxValue;
        else if (Continue is { } instead) instead();
        else ShowFollowing();
    }

    void ShowFollowing()
    {
        int index = conversation!.IndexOf(entry!);
        if (entry!.Next is { } next) GoTo(next);
        else if (index + 1 < conversation.Count) Show(conversation[index + 1]);
        else End();
    }

    public void Choose(int answer)
    {
        if (!isAsking || entry == null || (uint)answer >= entry.Answers.Length) return;
        Entry chosen = entry.Answers[answer];
        isAsking = false;
        Chosen?.Invoke(chosen.Sentence);
        if (chosen.Next is { } next) GoTo(next);
        else ShowFollowing();
        Play(chosen.Commands);
    }

    public Action<string>? Chosen { get; set; }

    /// <summary>Skips to the next choice or to the end.</summary>
    public void Skip()
    {
        if (conversation == null || isAsking) return;
        for (int steps = 0; entry is { Answers.Length: 0 } && conversation != null && !IsCovered
            && steps <= conversation.Count; steps++)
        {
            RunScheduled();
            ShowFollowing();
        }
        typedCharacters = float.MaxValue;
        // Ends a conversation that is an endless loop without a choice.
        if (entry is { Answers.Length: 0 } && !IsCovered) End();
    }

    protected override void OnUpdate()
    {
        for (int i = 0; i < scheduled.Count; i++)
        {
            var (after, command, args) = scheduled[i];
            scheduled[i] = (after - App.Delta, command, args);
            if (after > App.Delta) continue;
            scheduled.RemoveAt(i--);
            RunCommand(command, args);
        }
        if (entry == null) return;
        string sentence = CurrentSentence;
        typedCharacters += App.Delta * charactersPerSecond;
        if (Subtitle is { } subtitle)
            subtitle.Value = typedCharacters >= sentence.Length ? sentence : sentence[..(int)typedCharacters];
        if (typedCharacters < sentence.Length || entry.Answers.Length == 0) return;
        if (!isAsking) ShowAnswers(entry.Answers);
        else if (TimeOut > 0 && !IsCovered && (answerSeconds += App.Delta) > TimeOut) Choose(0);
    }

    void ShowAnswers(Entry[] offered)
    {
        isAsking = true;
        if (Answers is not { } answers) return;
        answers.Visible = true;
        answers.Render = (row, widget) => widget.Title = ReplaceVariables(Translate(offered[row].Sentence));
        answers.Chosen = _ => Choose(answers.Selected);
        answers.Count = offered.Length;
        if (answers.RowAt(0) is { } first) first.Focused = true;
    }

    string ReplaceVariables(string text)
    {
        foreach (var (name, value) in Variables) text = text.Replace($"[{name}]", value);
        return text;
    }

    /// <summary>Runs commands such as "PlayAction(Mika, nod)@0.6; ShowTips(2, Mika, Trust, 2)", after `@` seconds if
    /// given.</summary>
    public void Play(string commands)
    {
        foreach (string command in Split(ReplaceVariables(commands), ';'))
        {
            int open = command.IndexOf('('), close = command.LastIndexOf(')');
            if (open < 1 || close < open)
            {
                Log.Error($"\"{command}\" is not a valid command in a conversation.");
                continue;
            }
            float.TryParse(command[(close + 1)..].TrimStart('@'), System.Globalization.CultureInfo.InvariantCulture,
                out float after);
            string[] args = [.. Split(command[(open + 1)..close], ',')];
            if (after > 0) scheduled.Add((after, command[..open], args));
            else RunCommand(command[..open], args);
        }
    }

    /// <summary>Splits a text at a separator, but not within brackets: commands may contain others.</summary>
    static IEnumerable<string> Split(string text, char separator)
    {
        int begin = 0, depth = 0;
        for (int i = 0; i <= text.Length; i++)
        {
            if (i < text.Length)
            {
                depth += text[i] switch { '(' => 1, ')' => -1, _ => 0 };
                if (text[i] != separator || depth > 0) continue;
            }
            string part = text[begin..i].Trim();
            begin = i + 1;
            // Empty arguments count, empty commands do not.
            if (part != "" || separator == ',' && text.Trim() != "") yield return part;
        }
    }

    /// <summary>Runs the commands that a skipped line still had scheduled.</summary>
    void RunScheduled()
    {
        foreach (var (_, command, args) in scheduled.ToArray()) RunCommand(command, args);
        scheduled.Clear();
    }

    void RunCommand(string name, string[] args)
    {
        if (PropertyAccessor.FindType<SequenceCommand>("SequencerCommand" + name) is not { } type)
        {
            Log.Error($"Conversations have no command \"{name}\".");
            return;
        }
        var command = (SequenceCommand)Activator.CreateInstance(type, true)!;
        command.Args = args;
        Node.Attach(command);
        command.Create();
    }
}

/// <summary>A command of conversations: the class SequencerCommandX runs the command X. It destroys itself when it is
/// done.</summary>
public abstract class SequenceCommand : Component
{
    public string[] Args { get; internal set; } = [];

    protected string? Word(int index) => index < Args.Length && Args[index] != "" ? Args[index] : null;
    protected int Integer(int index, int fallback = 0) => int.TryParse(Word(index), out int value) ? value : fallback;
    protected bool Flag(int index) => bool.TryParse(Word(index), out bool value) && value;
    protected float Number(int index, float fallback = 0) =>
        float.TryParse(Word(index), System.Globalization.CultureInfo.InvariantCulture, out float value) ? value : fallback;

    protected abstract void Execute();

    protected override void OnCreate()
    {
        try { Execute(); }
        finally { if (!IsLasting) Destroy(); }
    }

    /// <summary>Whether the command goes on after `Execute` and destroys itself later.</summary>
    protected virtual bool IsLasting => false;
}
