using System.Diagnostics;

namespace Game;

/// <summary>Keys for whoever changes the game while it runs; `./play help` lists them. Players have none: then there is no
/// instance.</summary>
public sealed class DebugMgr : Component
{
    /// <summary>Only where the game stands beside its sources.</summary>
    static readonly string? tool = FindTool();

    bool isMaking;
    HeadNotes? notes;
    MemoryProfile? memory;
    FGUITouchTarget? target;
    SceneBattleDebug? result;
    TreePanelView? tree;
    InputOPTTool? fingers;

    public static DebugMgr? Instance { get; private set; }

    protected override void OnCreate() => Instance = this;

    /// <summary>In the whole game its button shows from the login panel on.</summary>
    protected override void OnStart()
    {
        if (AppConst.IsDeveloped) Run(OfferTree());
    }

    IEnumerator<Wait> OfferTree()
    {
        yield return Wait.Until(() => MainManager.Instance is { LoadEnd: true });
        _ = Tree;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Each system has a folder of its own.</summary>
    internal static string? FindTool()
    {
        string game = Path.GetFullPath(Path.Combine(GameContent.FindFolder(), "..", ".."));
        DirectoryInfo built = new(Path.Combine(game, "src", "content", "bin", "Release"));
        FileInfo[] files = built.Exists ? built.GetFiles("Content.dll", SearchOption.AllDirectories) : [];
        return files.MaxBy(file => file.LastWriteTimeUtc)?.FullName;
    }

    protected override void OnUpdate()
    {
        if (Input.Pressed("key:F3") && Launch.Instance.Alive() is { Recorder: { } hands, Match: { } played })
            RecordHands(hands, played);
        if (Input.Pressed("key:F4")) SwitchNotes();
        if (Input.Pressed("key:F5") && tool != null && !isMaking) Run(Reload());
        if (Input.Pressed("key:F6")) memory = Switch(memory);
        if (Input.Pressed("key:F7")) target = Switch(target);
        if (Input.Pressed("key:F8") && Launch.Instance.Alive()?.Match != null)
        {
            if (result.Alive() is { } open) open.Close();
            else result = SceneBattleDebug.Make();
        }
        if (Input.Pressed("key:F9")) Tree?.Toggle();
        if (Input.Pressed("key:F10"))
        {
            if (fingers.Alive() is { } open) open.Node.Destroy();
            else fingers = InputOPTTool.Make();
        }
    }

    public void SwitchNotes()
    {
        if (notes.Alive() is { } shown) shown.Node.Destroy();
        else notes = HeadNotes.Make();
    }

    /// <summary>With it comes a button that opens it. Null where there are no packages.</summary>
    internal TreePanelView? Tree => tree = tree.Alive() ?? TreePanelView.Make();

    /// <summary>Of the files in this session.</summary>
    static int recordIndex;

    /// <summary>What is played from here on, until the key is pressed again.</summary>
    static void RecordHands(MatchRecorder hands, Simulation.MatchSimulation match)
    {
        string file = Path.Combine(Path.GetTempPath(), $"record{recordIndex}.txt");
        if (!hands.IsRecording)
        {
            if (hands.StartRecord(match)) Log.Info("Run, and your hands are recorded; F3 ends it.");
            return;
        }
        if (!hands.StopRecord(file))
        {
            Log.Info("Nothing was played, so nothing was written.");
            return;
        }
        recordIndex++;
        Log.Info($"What you did stands in {file}. As content/lessons/{(hands.Scene == "" ? "SCENE" : hands.Scene)}.txt it leads "
            + "into that scene.");
    }

    /// <summary>They stay when the scene changes.</summary>
    static T? Switch<T>(T? window) where T : OverlayWindow, new()
    {
        if (window.Alive() is not { } open) return new Node(typeof(T).Name, App.Root).Add<T>();
        open.Node.Destroy();
        return null;
    }

    IEnumerator<Wait> Reload()
    {
        isMaking = true;
        Task<string> making = Task.Run(MakeContent);
        yield return making;
        isMaking = false;
        if (making.Result != "")
        {
            Log.Error(making.Result);
            yield break;
        }
        GameContent.Reload();
        Assets.Reload();
        LTLocalization.Init();
        if (Launch.Instance.Alive() is not { Match: { } match } launch)
        {
            PanelManager.CallFunc("ContentChanged");
            yield break;
        }
        MatchSetup setup = MatchSetup.Next;
        if (setup.Teams != null || setup.Line != null)
        {
            Log.Info("The content is new from the next match on: there is no record by which this one could begin again.");
            yield break;
        }
        launch.KeepRecord();
        // A lesson begins anew.
        bool isLesson = launch.Lesson != null;
        RecordedMatch? soFar = isLesson || match.GetUserSide() < 0 ? setup.Again : RecordedMatch.Read(MatchTape.LastFile);
        MatchSetup.Next = setup with { StartAt = isLesson ? 0 : match.GetMatchTimeMs(), Again = soFar };
        BattleScene.Open();
        Log.Info("The content is new.");
    }

    /// <summary>What is wrong with the content; nothing if it is good.</summary>
    static string MakeContent()
    {
        using Process making = Process.Start(new ProcessStartInfo("dotnet", [tool!]) { RedirectStandardError = true })!;
        string faults = making.StandardError.ReadToEnd();
        making.WaitForExit();
        return making.ExitCode == 0 ? "" : faults.Trim() == "" ? "The content could not be made." : faults.Trim();
    }
}
