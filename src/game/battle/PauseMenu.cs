using Simulation;

namespace Game;

/// Escape stops the match and offers to go on, to begin again or to leave. The keys are shown there, and for a while at the start.
public sealed class PauseMenu : Component
{
    const float helpSeconds = 12;
    static readonly Color shade = new(0.02f, 0.05f, 0.08f, 0.72f), plain = new(0.1f, 0.16f, 0.22f, 0.9f), chosen = new(0.95f, 0.72f, 0.15f, 1);

    readonly List<(Image Back, Text Label, Action Call)> buttons = [];
    Widget menu = null!, help = null!;
    Text title = null!;
    int place;
    bool isOver;

    public bool IsOpen => menu.Visible;

    public static PauseMenu Make()
    {
        Node node = new("pause");
        node.Add<Canvas>().Sorting = 100;
        return node.Add<PauseMenu>();
    }

    protected override void OnCreate()
    {
        help = MakeHelp();
        menu = Box(Node, "menu", default, new(1280, 720), shade, 0);
        menu.Stretch = Vector2.One;
        menu.Visible = false;
        title = Label(menu.Node, "title", new(340, 150), new(600, 70), 48, Align.Center, "Paused");
        title.Bold = true;
        AddButton("Continue", Close);
        AddButton("Restart", Restart);
        AddButton("Quit", App.Quit);
        After(helpSeconds, () => Tween.Run(this, 1, t => help.Alpha = 1 - t).Ended = () => help.Visible = false);
    }

    protected override void OnStart()
    {
        if (Launch.Instance.Alive() is not { } launch) return;
        launch.Signals.On(MatchSignalKind.PauseWindow, this, _ => launch.Queue(match => match.ContinueAfterPause()));
        launch.Signals.On(MatchSignalKind.MatchEnds, this, signal =>
        {
            launch.Queue(match => match.GameOver((MatchEndType)signal.A));
            MatchStatistics score = launch.Match!.GetStatistics();
            title.Value = $"Full time   {score.GetGoalCount(0)} : {score.GetGoalCount(1)}";
            isOver = true;
            Open();
        });
    }

    protected override void OnUpdate()
    {
        if (Input.Pressed("Pause"))
        {
            if (!IsOpen) Open();
            else if (!isOver) Close();
            return;
        }
        if (!IsOpen) return;
        int step = (Input.Pressed("key:Down") || Input.Pressed("pad:Down") ? 1 : 0) - (Input.Pressed("key:Up") || Input.Pressed("pad:Up") ? 1 : 0);
        if (step != 0) Choose((place + step + buttons.Count) % buttons.Count);
        if (Input.Pressed("key:Enter") || Input.Pressed("pad:A")) buttons[place].Call();
    }

    public void Open()
    {
        menu.Visible = help.Visible = true;
        help.Alpha = 1;
        Cancel();
        Tween.StopAll(this);
        buttons[0].Back.Visible = !isOver;
        Choose(isOver ? 1 : 0);
        if (Launch.Instance.Alive() is { } launch) launch.IsPaused = true;
    }

    void Close()
    {
        menu.Visible = help.Visible = false;
        if (Launch.Instance.Alive() is { } launch) launch.IsPaused = false;
    }

    static void Restart()
    {
        MatchSetup.Next = MatchSetup.Next with { Seed = MatchSetup.Next.Seed + 1, StartAt = 0 };
        App.Post(BattleScene.Open);
    }

    void Choose(int next)
    {
        if (!buttons[next].Back.Visible) next = next == 0 && place == 1 ? buttons.Count - 1 : 1;
        place = next;
        for (int i = 0; i < buttons.Count; i++)
        {
            buttons[i].Back.Color = i == place ? chosen : plain;
            buttons[i].Label.Color = i == place ? new(0.08f, 0.08f, 0.08f, 1) : Color.One;
        }
    }

    void AddButton(string name, Action call)
    {
        Image back = Box(menu.Node, name, new(490, 250 + buttons.Count * 76), new(300, 60), plain, 8);
        back.Clicked = call;
        buttons.Add((back, Label(back.Node, "label", default, new(300, 60), 28, Align.Center, name), call));
    }

    // Which key does what

    Widget MakeHelp()
    {
        var keys = new KeyboardInputController();
        Image box = Box(Node, "keys", new(240, 560), new(800, 136), shade, 12);
        box.Anchor = new(0.5f, 1);
        string[] columns =
        [
            Column("Always", ("Arrows", "run"), (Key(ButtonFunction.e_ButtonFunction_Sprint), "sprint"), ("Esc", "pause")),
            Column("With the ball", (Key(ButtonFunction.e_ButtonFunction_ShortPass), "pass"), (Key(ButtonFunction.e_ButtonFunction_LongPass), "through ball"),
                (Key(ButtonFunction.e_ButtonFunction_HighPass), "long pass, cross"), (Key(ButtonFunction.e_ButtonFunction_Shot), "shoot")),
            Column("Without it", (Key(ButtonFunction.e_ButtonFunction_Pressure), "press"), (Key(ButtonFunction.e_ButtonFunction_TeamPressure), "press together"),
                (Key(ButtonFunction.e_ButtonFunction_Sliding), "slide"), (Key(ButtonFunction.e_ButtonFunction_Switch), "other player")),
        ];
        for (int i = 0; i < columns.Length; i++)
            Label(box.Node, "column", new(28 + i * 262, 12), new(250, 116), 18, Align.Left | Align.Top, columns[i]);
        return box;

        string Key(ButtonFunction button) => keys.KeyFor(button);
        static string Column(string title, params (string Key, string What)[] rows) =>
            $"[color=#f2b826]{title}[/color]\n" + string.Join('\n', rows.Select(row => $"{row.Key}   {row.What}"));
    }

    static Image Box(Node parent, string name, Vector2 at, Vector2 size, Color color, float corner)
    {
        Image box = new Node(name, parent).Add<Image>();
        (box.At, box.Size, box.Color, box.Corner) = (at, size, color, corner);
        return box;
    }

    static Text Label(Node parent, string name, Vector2 at, Vector2 size, float fontSize, Align align, string value)
    {
        Text text = new Node(name, parent).Add<Text>();
        (text.At, text.Size, text.FontSize, text.Align, text.Value, text.Touchable) = (at, size, fontSize, align, value, false);
        return text;
    }
}
