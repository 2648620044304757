namespace Engine;

/// <summary>A node tree as text. Each line is a node: its name, its settings, then each component with its settings. Indented
/// lines are children; lines that start with a colon add something to the node above. Every public member is a setting.
///
///     playBack      Widget at=0,620 size=1280,100             # the bar under a replay
///       pause       Image  at=1000,20 size=56,56 source=ui://Match/pause clicked=ReplayBar.OnPause
///         :pages button playing paused                        # a switch named "button" with two pages, see `Pages`
///         :when button=paused source=ui://Match/play          # settings that apply while a page is active
///       :motion in                                            # an animation named "in", see `Motions`
///         at   0,720 &gt; 0,620   0.25 OutBack after 0.1
///
/// make=Effect/Ring creates another layout below the node. Values with spaces need quotes. The only line below a ListView is the
/// template for its rows.</summary>
public sealed class Layout
{
    internal sealed class Line
    {
        internal string Name = "";
        internal int Number;
        internal readonly List<(string? Component, List<(string Key, string Value)> Settings)> Parts = [(null, [])];
        internal readonly List<Line> Children = [];
        internal readonly List<string[]> Pages = [];
        internal readonly List<(string Pages, string[] Names, List<(string Key, string Value)> Settings)> PageRules = [];
        internal Motions? Motions;
    }

    readonly string address;
    readonly List<Line> lines = [];

    internal IReadOnlyList<Line> Lines => lines;

    Layout(string address) => this.address = address;

    public static Layout Parse(string text, string address = "layout")
    {
        Layout layout = new(address);
        Stack<(int Depth, Line Line)> parents = new();
        (int Depth, List<string[]> Steps)? motion = null;
        int number = 0;
        foreach (string row in text.Split('\n'))
        {
            number++;
            List<string> words = SplitWords(row, address, number);
            if (words.Count == 0) continue;
            int depth = row.TakeWhile(char.IsWhiteSpace).Sum(c => c == '\t' ? 4 : 1);
            if (motion is { } open)
            {
                if (depth > open.Depth) { open.Steps.Add([.. words]); continue; }
                motion = null;
            }
            while (parents.Count > 0 && parents.Peek().Depth >= depth) parents.Pop();
            if (words[0][0] == ':')
            {
                if (parents.Count == 0) throw Error($"\"{words[0]}\" has no node above it");
                if (ParseDirective(parents.Peek().Line, words) is { } steps) motion = (depth, steps);
                continue;
            }
            Line line = new() { Name = words[0], Number = number };
            foreach (string word in words.Skip(1))
                if (word.Contains('=')) line.Parts[^1].Settings.Add(Setting(word));
                else line.Parts.Add((word, []));
            (parents.Count == 0 ? layout.lines : parents.Peek().Line.Children).Add(line);
            parents.Push((depth, line));
        }
        return layout;

        // Parses a line that starts with a colon. For a motion, returns the list for its steps, which are on the lines below.
        List<string[]>? ParseDirective(Line node, List<string> words)
        {
            switch (words[0])
            {
                case ":pages" when words.Count > 2:
                    node.Pages.Add([.. words.Skip(1)]);
                    return null;
                case ":when" when words.Count > 2 && words[1].Split('=') is [var pages, var names]:
                    node.PageRules.Add((pages, names.Split(','), [.. words.Skip(2).Select(Setting)]));
                    return null;
                case ":motion":
                    List<string[]> steps = [];
                    node.Motions ??= new() { Name = address };
                    node.Motions.Add(words.Count > 1 ? words[1] : "", steps);
                    return steps;
                default: throw Error($"\"{string.Join(' ', words)}\" is not a valid line");
            }
        }

        (string, string) Setting(string word)
        {
            int at = word.IndexOf('=');
            return at > 0 ? (word[..at], word[(at + 1)..]) : throw Error($"\"{word}\" is not a setting");
        }

        InvalidDataException Error(string what) => new($"{address}, line {number}: {what}.");
    }

    /// <summary>Parses a value as it is written in layouts: "#fff", "0,620", "OutBack". Returns false for types that refer to
    /// other nodes.</summary>
    public static bool TryParseValue(Type type, string text, out object? value)
    {
        value = null;
        if (PropertyAccessor.IsReferenceType(type)) return false;
        try
        {
            value = PropertyAccessor.Parse(type, text, App.Detached);
            return true;
        }
        catch (Exception fault) when (fault is FormatException or OverflowException or ArgumentException) { return false; }
    }

    static List<string> SplitWords(string row, string address, int number)
    {
        List<string> words = [];
        System.Text.StringBuilder word = new();
        bool quoted = false, hasWord = false;
        foreach (char c in row)
        {
            if (c == '"') { quoted = !quoted; hasWord = true; }
            else if (quoted || !char.IsWhiteSpace(c)) { word.Append(c); hasWord = true; }
            else if (hasWord) { if (EndWord()) return words; }
        }
        if (quoted) throw new InvalidDataException($"{address}, line {number}: a quotation mark is missing.");
        if (hasWord) EndWord();
        return words;

        // Adds the word to the list. Returns true if it begins a comment: "#ccc" is a colour, "# ccc" a comment.
        bool EndWord()
        {
            string text = word.ToString();
            word.Clear();
            hasWord = false;
            if (text == "#") return true;
            words.Add(text);
            return false;
        }
    }

    /// <summary>Creates the tree. Its components are created once all nodes exist, with their settings.</summary>
    public Node Make(Node? parent = null) => Make(parent, false);

    /// <summary>Creates the tree with its top widget as a canvas.</summary>
    public Node MakeCanvas(Node? parent = null) => Make(parent, true);

    Node Make(Node? parent, bool isCanvas)
    {
        List<Action> deferred = [];
        List<Component> components = [];
        Node top;
        if (lines.Count == 1) top = Build(lines[0], parent, deferred, components, isCanvas);
        else
        {
            top = new(address[(address.LastIndexOf('/') + 1)..], parent);
            if (isCanvas) top.Add<Canvas>();
            foreach (Line line in lines) Build(line, top, deferred, components);
        }
        foreach (Action set in deferred) set();
        // Fits the top widgets to this canvas, which may be wider than the 1280 x 720 for which layouts are designed.
        if (top.Parent?.Find<Canvas>() is { } canvas)
            foreach (Widget topWidget in top.Find<Widget>() is { } widget
                ? [widget] : top.Children.Select(child => child.Find<Widget>()).OfType<Widget>())
                topWidget.FollowGrowth(canvas.Size - Canvas.MinSize);
        foreach (Component component in components) component.Create();
        return top;
    }

    Node Build(Line line, Node? parent, List<Action> deferred, List<Component> components, bool isCanvas = false)
    {
        Node node = new(line.Name, parent) { Motions = line.Motions };
        foreach (var (type, settings) in line.Parts)
        {
            object? target = type == null ? node : Attach(type, node, line, isCanvas);
            if (target == null) continue;
            if (target is Component component) components.Add(component);
            foreach (var (key, value) in settings)
            {
                if (target == node && key == "make") { Assets.Make(value, node); continue; }
                if ((PropertyAccessor.Find(target, key) ?? PropertyAccessor.Find(node, key)) is not { } member)
                {
                    Log.WarnOnce($"{address}, line {line.Number}: a {target.GetType().Name} has no setting \"{key}\".");
                    continue;
                }
                // References to other nodes are set once those exist.
                if (member.IsReference) deferred.Add(() => Set(member, value, node, line));
                else Set(member, value, node, line);
            }
        }
        foreach (string[] pages in line.Pages)
        {
            if (node.Find<Widget>() is { } widget) widget.AddPages(new(pages[0], pages[1..]));
            else Log.WarnOnce($"{address}, line {line.Number}: only widgets have pages.");
        }
        if (node.Find<ListView>() is { } list && line.Children.Count > 0)
        {
            if (line.Children.Count > 1) Log.WarnOnce($"{address}, line {line.Number}: a list can only have one row template.");
            list.RowLayout = new(address);
            list.RowLayout.lines.Add(line.Children[0]);
        }
        else foreach (Line child in line.Children) Build(child, node, deferred, components);
        foreach (var (name, names, settings) in line.PageRules)
            deferred.Add(() => AddPageRule(name, names, settings, node, line));
        return node;
    }

    Component? Attach(string type, Node node, Line line, bool isCanvas)
    {
        if ((isCanvas && type == nameof(Widget) ? typeof(Canvas) : PropertyAccessor.FindType<Component>(type)) is not { } found)
        {
            Log.WarnOnce($"{address}, line {line.Number}: there is no component \"{type}\".");
            return null;
        }
        var component = (Component)Activator.CreateInstance(found, true)!;
        node.Attach(component);
        // A widget without a position goes to the parent's top left corner, even if the parent's pivot is elsewhere.
        if (component is Widget widget && node.Position == default) widget.At = default;
        return component;
    }

    /// <summary>Adds settings that apply while one of the named pages is active. The pages belong to this node or to one above
    /// it.</summary>
    void AddPageRule(string name, string[] names, List<(string Key, string Value)> settings, Node node, Line line)
    {
        if (node.FindUpwards<Widget>(widget => widget.FindPages(name) != null)?.FindPages(name) is not { } pages)
        {
            Log.WarnOnce($"{address}, line {line.Number}: there are no pages \"{name}\" here or above.");
            return;
        }
        if (names.Except(pages.Names).FirstOrDefault() is { } unknown)
            Log.WarnOnce($"{address}, line {line.Number}: the pages \"{name}\" have no \"{unknown}\".");
        foreach (var (key, value) in settings)
            if (PropertyAccessor.Find(node, key) is { } member) pages.AddRule(names, member, value, node);
            else Log.WarnOnce($"{address}, line {line.Number}: {node.Name} has no setting \"{key}\".");
    }

    void Set(PropertyAccessor member, string value, Node node, Line line)
    {
        try { member.Set(member.Parse(value, node)); }
        catch (Exception fault) when (fault is FormatException or OverflowException or ArgumentException or InvalidCastException)
        {
            Log.WarnOnce($"{address}, line {line.Number}: \"{value}\" is not a valid value for \"{member.Name}\".");
        }
    }
}
