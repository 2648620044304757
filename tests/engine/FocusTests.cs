namespace Engine.Tests;

public class FocusTests
{
    const string panel = """
        screen        Canvas
          back        Image size=1280,720
          tab         Widget at=64,20 size=100,30 focusable=false
          play        Widget at=64,100 size=250,60
            title     Text size=250,60 value=Play
          lineup      Widget at=340,100 size=120,60
          table       ListView at=64,200 size=400,120
            row       Widget size=400,40
              title   Text size=200,40
          name        Text at=64,400 size=300,40 editable=true longest=5
        """;

    static Node Open(string text = panel)
    {
        Node screen = Layout.Parse(text).Make();
        foreach (string name in new[] { "tab", "play", "lineup" })
            if (screen.Find<Widget>(name) is { } widget) widget.Clicked = () => { };
        if (screen.Find<ListView>("table") is { } table) table.Count = 5;
        App.Tick();
        App.Tick();
        return screen;
    }

    static void Press(string key, int ticks = 1)
    {
        Input.Set(key, 1);
        for (int i = 0; i < ticks; i++) App.Tick();
        Input.Set(key, 0);
        App.Tick();
    }

    static string FocusedName => Focus.Now is { } now ? now.Node.Name == "row" ? $"row {now.Node.Index}" : now.Node.Name : "";

    [Fact]
    public void ArrowKeysReachAllClickableWidgetsAndNoOthers()
    {
        using Stage stage = new();
        Node screen = Open();
        List<string> visited = [FocusedName];
        foreach (string key in new[] { "Right", "Left", "Down", "Down", "Down", "Down", "Down", "Down", "Up" })
        {
            Press("key:" + key);
            visited.Add(FocusedName);
        }
        // Two of the rows are below the visible part of the list.
        Assert.Equal(["play", "lineup", "play", "row 0", "row 1", "row 2", "row 3", "row 4", "name", "row 4"], visited);
        Assert.Equal(4, screen.Find<ListView>("table")!.Selected);
        stage.Tick(30);
        Assert.Equal(80, screen.Find<ListView>("table")!.Scroll.Y);
    }

    /// <summary>Regression: in the pause menu, a hidden row had the same position as the first one, so that the down key did
    /// nothing on the last row.</summary>
    [Fact]
    public void DownOnTheLastRowWrapsToTheFirstVisibleOne()
    {
        using Stage stage = new();
        Node menu = Layout.Parse("""
            menu      Canvas
              first   Widget size=300,50
              hidden  Widget size=300,50 visible=false
              last    Widget at=0,60 size=300,50
            """).Make();
        foreach (string row in new[] { "first", "hidden", "last" }) menu.Find<Widget>(row)!.Clicked = () => { };
        menu.Find<Widget>("last")!.Focused = true;
        stage.Tick(2);
        Press("key:Down");
        Assert.Equal("first", FocusedName);
        Press("key:Up");
        Assert.Equal("last", FocusedName);
    }

    /// <summary>Regression: users who were still running at the final whistle moved the focus on the result panel.</summary>
    [Fact]
    public void KeysHeldSinceTheMatchDoNotMoveTheFocus()
    {
        using Stage stage = new();
        Input.Set("key:Right", 1);
        stage.Tick(30);
        Open();
        stage.Tick(60);
        Assert.Equal("play", FocusedName);
        Input.Set("key:Right", 0);
        App.Tick();
        Press("key:Right");
        Assert.Equal("lineup", FocusedName);
    }

    /// <summary>Regression: skipping the opening film with Enter or Escape also closed the news before they appeared.</summary>
    [Fact]
    public void KeysHeldBeforeTheirFirstQueryDoNotCountAsPressed()
    {
        using Stage stage = new();
        Input.Set("key:Pause", 1);
        stage.Tick(3);
        Assert.Equal((true, false), (Input.Held("key:Pause"), Input.Pressed("key:Pause")));
        Input.Set("key:Pause", 0);
        stage.Tick();
        Input.Set("key:Pause", 1);
        stage.Tick();
        Assert.True(Input.Pressed("key:Pause"));
        Input.Set("key:Pause", 0);
        // Queried for the first time in the tick in which it is pressed.
        Input.Set("key:Insert", 1);
        stage.Tick();
        Assert.True(Input.Pressed("key:Insert"));
        Input.Set("key:Insert", 0);
        stage.Tick();
    }

    [Fact]
    public void EnterClicksAndHeldKeysRepeat()
    {
        using Stage stage = new();
        Node screen = Open();
        string clicked = "";
        screen.Find<Widget>("play")!.Clicked = () => clicked += "play ";
        ListView table = screen.Find<ListView>("table")!;
        table.Chosen = row => clicked += row.Node.Index + " " + table.Selected;
        Press("key:Enter", 5);
        Press("key:Down", 20);
        Assert.Equal("row 3", FocusedName);
        Press("pad:A");
        Assert.Equal("play 3 3", clicked);
    }

    /// <summary>A dialog on top of a panel takes the focus, and returns it when it closes.</summary>
    [Fact]
    public void DialogsHaveTheFocusUntilTheyClose()
    {
        using Stage stage = new();
        Node screen = Open();
        Press("key:Right");
        Node dialog = Layout.Parse("""
            question Canvas sorting=9
              mask   Image size=1280,720
              yes    Widget at=500,400 size=90,40
              no     Widget at=600,400 size=90,40
            """).Make();
        foreach (string name in new[] { "yes", "no" }) dialog.Find<Widget>(name)!.Clicked = () => { };
        dialog.Find<Widget>("no")!.Focused = true;
        stage.Tick();
        Assert.Equal("no", FocusedName);
        foreach (string key in new[] { "Up", "Left", "Down" }) Press("key:" + key);
        Assert.Equal("yes", FocusedName);
        dialog.Destroy();
        stage.Tick();
        Assert.Equal("lineup", FocusedName);
        screen.Find<Widget>("lineup")!.Visible = false;
        stage.Tick();
        Assert.Equal("play", FocusedName);
    }

    [Fact]
    public void TheMouseMovesTheFocusAndDragsListsWithoutClicking()
    {
        using Stage stage = new();
        Node screen = Open();
        ListView table = screen.Find<ListView>("table")!;
        int chosen = 0;
        table.Chosen = _ => chosen++;
        Pointer mouse = Input.Pointers[0];
        // Widgets that the pointer only passes do not get the focus.
        string before = FocusedName;
        Engine.PointerEvents.Move(mouse, new(100, 250), false);
        Engine.PointerEvents.Move(mouse, new(100, 290), false);
        Assert.Equal(before, FocusedName);
        for (int i = 0; i < 2; i++) Engine.PointerEvents.Move(mouse, new(100, 290), false);
        Assert.Equal("row 2", FocusedName);
        Engine.PointerEvents.Move(mouse, new(100, 290), true);
        Engine.PointerEvents.Move(mouse, new(100, 270), true);
        Engine.PointerEvents.Move(mouse, new(100, 250), true);
        Engine.PointerEvents.Move(mouse, new(100, 250), false);
        Assert.Equal((40, 0), (table.Scroll.Y, chosen));
        Engine.PointerEvents.Move(mouse, new(100, 250), true);
        Engine.PointerEvents.Move(mouse, new(100, 250), false);
        Assert.Equal((1, 2), (chosen, table.Selected));
        Input.Set("mouse:wheel", -1);
        stage.Tick(2);
        Input.Set("mouse:wheel", 0);
        stage.Tick(30);
        Assert.Equal(80, table.Scroll.Y);
    }

    /// <summary>Regression: a user who wanted to train one footballer released another, whose row the mouse had crossed on its
    /// way to the button.</summary>
    [Fact]
    public void ClickedRowsKeepTheFocusUntilTheNextClickOrKey()
    {
        using Stage stage = new();
        ListView table = Open().Find<ListView>("table")!;
        table.Chosen = Focus.Hold;
        MovePointer(0, true);
        MovePointer(0, false);
        MovePointer(1, false);
        Assert.Equal("row 0", FocusedName);
        MovePointer(1, true);
        Assert.Equal("row 1", FocusedName);
        MovePointer(1, false);
        Press("key:Up");
        MovePointer(2, false);
        Assert.Equal("row 2", FocusedName);
        Input.Point(default, false);

        void MovePointer(int row, bool held)
        {
            for (int i = 0; i < 3; i++)
            {
                Input.Point(table.ToScreen(new(50, 40 * row + 20)), held);
                App.Tick();
            }
        }
    }

    [Fact]
    public void ListsUpdateTheirRowsAtOnce()
    {
        using Stage stage = new();
        ListView table = Open().Find<ListView>("table")!;
        table.Render = (row, widget) => widget.Title = "player " + row;
        table.Count = 200;
        Assert.Equal("player 199", table.RowAt(199)!.Title);
        table.Scroll = new(0, float.MaxValue);
        Assert.Equal(200 * 40 - 120, table.Scroll.Y);
        table.RowAt(199)!.Focused = true;
        stage.Tick();
        Assert.Equal("player 199", Focus.Now?.Title);
        table.Count = 2;
        Assert.Equal((2, 0, 0), (table.Node.Children.Count, table.Scroll.Y, table.RowAt(0)!.At.Y));
        Assert.Equal(1, table.Selected);
    }

    [Fact]
    public void TextIsTypedAtTheCaret()
    {
        using Stage stage = new();
        Text name = Open().Find<Text>("name")!;
        int changes = 0;
        name.Changed = () => changes++;
        name.Focused = true;
        Write("Ada^");
        Assert.Equal(("Ada^", 1), (name.Value, changes));
        Press("key:Left");
        Write("\b[xyz");
        Assert.Equal("Ad[x^", name.Value);
        Press("key:Home");
        Write("\x7f\x7f\b");
        Assert.Equal("[x^", name.Value);
        Write("\u0001Ben");
        Assert.Equal("Ben", name.Value);
    }

    [Fact]
    public void TypingReplacesSelectedText()
    {
        using Stage stage = new();
        Text name = Open().Find<Text>("name")!;
        name.Value = "Ben";
        name.Focused = true;
        stage.Tick();
        name.Marked = true;
        Press("key:Left");
        Write("A ");
        Assert.Equal("A Ben", name.Value);
        // The first click into a selected proposal leaves it selected, so that typing replaces it. A second click places the
        // caret for editing it.
        name.Marked = true;
        name.MoveCaret(new(340, 420));
        // The space bar that activated the field may still be held.
        Write("  ");
        Assert.Equal("A Ben", name.Value);
        Write("Cid");
        Assert.Equal("Cid", name.Value);
        name.Marked = true;
        for (int i = 0; i < 2; i++) name.MoveCaret(new(340, 420));
        Write("!");
        Assert.Equal("Cid!", name.Value);
        Press("key:Up");
        Write("no");
        Assert.Equal("Cid!", name.Value);
    }

    static void Write(string letters)
    {
        InputDevices.TypedText = letters;
        App.Tick();
        InputDevices.TypedText = "";
    }

    /// <summary>An emoji takes two UTF-16 code units, and half of one cannot be drawn.</summary>
    [Fact]
    public void TypingNeverSplitsACharacter()
    {
        using Stage stage = new();
        Text name = Open().Require<Text>("name");
        name.Focused = true;
        stage.Tick(2);
        SimulateTyping("abcd");
        Press("key:Home");
        SimulateTyping("🦊");
        Assert.Equal("abcd", name.Value);
        SimulateTyping("\x7f🦊");
        Assert.Equal("🦊bcd", name.Value);
        Assert.True(name.Extent.X > 0);

        name.Value = "\ud83eabc";
        Assert.True(name.Extent.X > 0);

        void SimulateTyping(string letters)
        {
            Input.Type(letters);
            stage.Tick(3);
        }
    }

    /// <summary>Regression: clicking on the club's name to edit it led on to the next question.</summary>
    [Fact]
    public void ClicksPlaceTheCaretAndOnlyEnterConfirmsTheText()
    {
        using Stage stage = new();
        Text name = Open().Require<Text>("name");
        bool isConfirmed = false;
        (name.Value, name.Clicked) = ("abc", () => isConfirmed = true);
        float end = name.Extent.X;
        foreach (var (at, letter) in new[] { (1, "x"), (end * 2, "y") })
        {
            foreach (bool held in (bool[])[false, true, false])
            {
                Input.Point(name.ToScreen(new(at, 20)), held);
                stage.Tick();
            }
            Input.Type(letter);
            stage.Tick(3);
        }
        Assert.Equal(("xabcy", false), (name.Value, isConfirmed));
        Press("key:Enter");
        Assert.True(isConfirmed);
        Input.Point(default, false);
    }
}
