using System.Globalization;
using System.Xml;
using Simulation;

namespace Game;

public enum GuideEventType
{
    None, Joystick, FreeControl, ClickButton, SwipeUp, SwipeDown, MoveTo, Stop, HoldButton, ShowPlayerInfo, SlowMotion, Dialog,
    TeamChoice, ShowSkip, Goal, CountDown,
}

/// <summary>A lesson from content/lessons: a list of scenes, each with events in their order.</summary>
sealed class LessonScript
{
    static readonly Dictionary<string, (ButtonFunction Button, int Slot)> buttons = new()
    {
        ["Pass"] = (ButtonFunction.e_ButtonFunction_ShortPass, 1), ["LongPass"] = (ButtonFunction.e_ButtonFunction_LongPass, 3),
        ["HighPass"] = (ButtonFunction.e_ButtonFunction_HighPass, 3), ["Shot"] = (ButtonFunction.e_ButtonFunction_Shot, 2),
        ["Sprint"] = (ButtonFunction.e_ButtonFunction_Sprint, 0), ["Switch"] = (ButtonFunction.e_ButtonFunction_Switch, 5),
        ["Pressure"] = (ButtonFunction.e_ButtonFunction_Pressure, 0),
        ["TeamPressure"] = (ButtonFunction.e_ButtonFunction_TeamPressure, 4),
        ["Sliding"] = (ButtonFunction.e_ButtonFunction_Sliding, 6), ["Skill"] = (ButtonFunction.e_ButtonFunction_Skill, 8),
    };

    readonly XmlElement root;

    LessonScript(XmlElement root) => this.root = root;

    /// <summary>Parses a lesson. Throws an `XmlException` if the file is not one.</summary>
    public static LessonScript Parse(byte[] file)
    {
        XmlDocument document = new() { XmlResolver = null };
        document.LoadXml(System.Text.Encoding.UTF8.GetString(file).TrimStart('\uFEFF'));
        LessonScript script = new(document.DocumentElement!);
        return script.FirstScene != "" ? script : throw new XmlException("the lesson has no scene");
    }

    /// <summary>Returns the name of a match's lesson. `isMoment`: the match is one of the moments on the cup screen, in which the
    /// user takes over a match near its end. Lessons for moments have variants, depending on who is in the team.</summary>
    public static string GetLessonName(string process, bool isMoment, Config.Table tables, IReadOnlyList<PlayerData> own)
    {
        if (process == "" || !isMoment) return process;
        string[] groups = (tables.GetCByVariable("BranchPlayerID")?.Value ?? "").Split('|');
        return process + (Array.Find(groups, group => own.Any(player => group == $"{player.PlayerGroup}")) ?? groups[0]);
    }

    /// <summary>A club whose players replace the user's own team; 0: none.</summary>
    public int TeamID => LessonEvent.ReadNumber(root, "TeamID", 0);
    /// <summary>Whether the camera's flight before kick-off is skipped.</summary>
    public bool SkipKickOff => root.HasAttribute("SkipKickOff");
    public string FirstScene => Records.FirstOrDefault()?.GetAttribute("ID") ?? "";
    /// <summary>Scenes to choose from; `null`: the scenes are played in their order.</summary>
    public XmlElement? Choice => root.GetElementsByTagName("Choice").OfType<XmlElement>().FirstOrDefault();

    IEnumerable<XmlElement> Records => root.GetElementsByTagName("Record").OfType<XmlElement>();

    public LessonScene? Find(string id) =>
        Records.FirstOrDefault(record => record.GetAttribute("ID") == id) is { } found ? new(found) : null;

    public static GuideEventType NameToEvent(string name)
    {
        if (Enum.TryParse(name, out GuideEventType type) && !char.IsAsciiDigit(name[0])) return type;
        if (name != "") Log.Warn($"Lessons have no event \"{name}\".");
        return GuideEventType.None;
    }

    public static ButtonFunction BtnToFunction(string name) =>
        buttons.TryGetValue(name, out var entry) ? entry.Button : ButtonFunction.e_ButtonFunction_Size;
    /// <summary>Returns a button's slot on the screen by the name that lessons use. 8: there is no such button.</summary>
    public static int BtnToIndex(string name) => buttons.TryGetValue(name, out var entry) ? entry.Slot : 8;
}

sealed class LessonScene(XmlElement node)
{
    public string ID => node.GetAttribute("ID");
    public string NextID => node.GetAttribute("NextID");
    public bool HidesControls => node.GetAttribute("HideCtrl") == "1";
    /// <summary>Whether the minute at which the scene begins is not announced.</summary>
    public bool HidesTime => node.GetAttribute("HideTime") == "1";
    public bool NoPass => node.GetAttribute("NoPass") == "1";
    public bool ShotsGoIn => node.GetAttribute("ShotsGoIn") == "1";
    public bool NoPerk => node.GetAttribute("NoPerk") == "1";
    /// <summary>Whether the opponents have the ball, so that the match does not wait for the user.</summary>
    public bool OpponentsHaveBall => (node["Place"]?.GetAttribute("Theirs") ?? "") == "1";
    /// <summary>The first task. Instructions repeated after a failure refer to it.</summary>
    public LessonEvent? Task => Array.Find(Events, lessonEvent => lessonEvent.IsTask);
    public LessonEvent[] Events { get; } =
        [.. node.GetElementsByTagName("Event").OfType<XmlElement>().Select(element => new LessonEvent(element))];

    /// <summary>Returns the text to show after a success or a failure.</summary>
    public string GetResultText(bool success) =>
        node.GetAttribute("Performance").Split('|') is var parts && (success ? 0 : 1) is var part && part < parts.Length
            ? parts[part] : "";

    public (int, int)? Goals => node.GetAttribute("Goals").Split('|') is [var own, var other]
        && int.TryParse(own, CultureInfo.InvariantCulture, out int first)
        && int.TryParse(other, CultureInfo.InvariantCulture, out int second) ? (first, second) : null;
}

/// <summary>A task or another event of a scene. Times are in seconds on the scoreboard or, with a leading plus, in seconds of
/// play since the scene began (for `TimeOut`: since this event began).</summary>
sealed class LessonEvent(XmlElement node)
{
    public GuideEventType Type { get; } = LessonScript.NameToEvent(node.GetAttribute("Name"));
    public string Name => node.GetAttribute("Name");
    public bool IsTask => Type is GuideEventType.Joystick or GuideEventType.ClickButton or GuideEventType.SwipeUp
        or GuideEventType.SwipeDown or GuideEventType.HoldButton or GuideEventType.MoveTo or GuideEventType.Goal;
    public string ButtonName => node.GetAttribute("Button");
    public ButtonFunction Button => LessonScript.BtnToFunction(ButtonName);
    public int Slot => node.HasAttribute("Button") ? LessonScript.BtnToIndex(ButtonName) : -1;
    public string Text => node.GetAttribute("Text").Replace("\\n", "\n");
    public SwipeDirection Stroke => Type switch
    {
        GuideEventType.SwipeUp => SwipeDirection.Up,
        GuideEventType.SwipeDown => SwipeDirection.Down,
        _ => SwipeDirection.None,
    };
    /// <summary>Text that replaces `Text` as soon as the player is near the goal.</summary>
    public string TextNearGoal => node.GetAttribute("Near");
    /// <summary>Direction in which to push the stick, in quarter turns from the right; negative: any.</summary>
    public float Direction => ReadFraction("Dir", -1);
    /// <summary>Slot of the player to introduce first, while the match is stopped; 0: none.</summary>
    public int IntroducedPlayer => ReadNumber(node, "Player", 0);
    /// <summary>Slot of the player to point at; 0: none.</summary>
    public int PointedPlayer => ReadNumber(node, "Mate", 0);
    public int ID => ReadNumber(node, "ID", 0);
    public int Second => ReadNumber(node, "Second", 3);
    public SFix PlayRate => node.HasAttribute("PlayRate") ? SFix.Parse(node.GetAttribute("PlayRate")) : SFix.kDotTwo;
    public string[] Choice => node.GetAttribute("Choice").Split('|');
    public string[] Dialog => node.GetAttribute("Dialog").Split('|');
    public FixVector3 Target => new(ReadNumber(node, "PosX", 0) * 10000L, ReadNumber(node, "PosY", 0) * 10000L, 0);
    /// <summary>Distance from the target at which it counts as reached, in metres * 10000.</summary>
    public long TargetRadius => (long)(ReadFraction("Reach", 1.5f) * 10000);
    public LessonEvent[] Tips => [.. node.ChildNodes.OfType<XmlElement>().Select(element => new LessonEvent(element))];
    public string GetTip(int number) => node.GetAttribute("Text" + number);
    /// <summary>Slot of the player at whom the tips point from now on; 0: no change.</summary>
    public int TipTarget => ReadNumber(node, "Target", 0);

    /// <summary>Returns the time in ms that is left until a time given in the file; 0: it has come. `since`: match time at which
    /// the scene or event began.</summary>
    public ulong GetRemainingTime(string name, MatchSimulation match, ulong since, ulong fallback)
    {
        string text = node.GetAttribute(name);
        if (!double.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out double seconds) || seconds < 0)
            return fallback;
        bool isShown = text[0] != '+';
        ulong speed = (ulong)Math.Max(1, match.Defines.kMatchTimeSpeed);
        var (then, now) = isShown ? ((ulong)(seconds * 1000) / speed, match.GetMatchClock())
            : (since + (ulong)(seconds * 1000), match.GetMatchTimeMs());
        // When the ball goes out of play, the scoreboard clock stops until the next scene.
        if (isShown && now > 0 && !match.IsHoldFlagSet()) return 0;
        return then > now ? then - now : 0;
    }

    internal static int ReadNumber(XmlElement node, string name, int fallback) =>
        int.TryParse(node.GetAttribute(name), CultureInfo.InvariantCulture, out int value) ? value : fallback;

    float ReadFraction(string name, float fallback) =>
        float.TryParse(node.GetAttribute(name), CultureInfo.InvariantCulture, out float value) ? value : fallback;
}
