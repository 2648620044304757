using System.Diagnostics;

namespace Game;

/// <summary>Developer keys; `./play help` lists them. Users have none, so there is no instance for them.</summary>
public sealed class DebugMgr : Component
{
    /// <summary>Path of the content tool. `null` unless the game runs in its source folder.</summary>
    static readonly string? contentTool = FindTool();

    bool isBuilding;
    HeadNotes? notes;
    MemoryProfile? memory;
    FGUITouchTarget? target;
    SceneBattleDebug? result;
    TreePanelView? tree;
    InputOPTTool? touchSettings;

    public static DebugMgr? Instance { get; private set; }

    protected override void OnCreate() => Instance = this;

    /// <summary>Once the game has loaded, shows the button that opens the package panel. Only in developer mode.</summary>
    protected override void OnStart()
    {
        if (AppConst.IsDeveloperMode) Run(ShowTreeButton());
    }

    IEnumerator<Wait> ShowTreeButton()
    {
        yield return Wait.Until(() => MainManager.Instance is { LoadEnd: true });
        _ = Tree;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    /// <summary>Returns the path of the content tool. Each operating system has a build folder of its own, so all of them are
    /// searched.</summary>
    internal static string? FindTool()
    {
        string game = Path.GetFullPath(Path.Combine(GameContent.FindFolder(), "..", ".."));
        DirectoryInfo built = new(Path.Combine(game, "src", "content", "bin", "Release"));
        FileInfo[] files = built.Exists ? built.GetFiles("Content.dll", SearchOption.AllDirectories) : [];
        return files.MaxBy(file => file.LastWriteTimeUtc)?.FullName;
    }

    protected override void OnUpdate()
    {
        if (Input.Pressed("key:F3") && Launch.Instance.Alive() is { SceneRecorder: { } recorder } launch)
            ToggleRecording(recorder, launch.Lesson?.Scene);
        if (Input.Pressed("key:F4")) SwitchNotes();
        if (Input.Pressed("key:F5") && contentTool != null && !isBuilding) Run(Reload());
        if (Input.Pressed("key:F6")) memory = Toggle(memory);
        if (Input.Pressed("key:F7")) target = Toggle(target);
        if (Input.Pressed("key:F8") && Launch.Instance.Alive()?.Match != null)
        {
            if (result.Alive() is { } open) open.Close();
            else result = SceneBattleDebug.Make();
        }
        if (Input.Pressed("key:F9")) Tree?.Toggle();
        if (Input.Pressed("key:F10"))
        {
            if (touchSettings.Alive() is { } open) open.Node.Destroy();
            else touchSettings = InputOPTTool.Make();
        }
    }

    public void SwitchNotes()
    {
        if (notes.Alive() is { } shown) shown.Node.Destroy();
        else notes = HeadNotes.Make();
    }

    /// <summary>The panel that lists the loaded packages. When first used, creates it and the button that opens it. `null` if
    /// there are no packages.</summary>
    internal TreePanelView? Tree => tree = tree.Alive() ?? TreePanelView.Make();

    /// <summary>Number of recordings written in this session.</summary>
    static int recordIndex;

    /// <summary>Starts recording the user's input, or stops and writes the file.</summary>
    static void ToggleRecording(SceneRecorder recorder, string? scene)
    {
        string file = Path.Combine(Path.GetTempPath(), $"record{recordIndex}.txt");
        if (!recorder.IsRecording)
        {
            if (recorder.StartRecord()) Log.Info("Recording starts when you move. Press F3 to stop.");
            return;
        }
        if (!recorder.StopRecord(file))
        {
            Log.Info("Nothing was recorded.");
            return;
        }
        recordIndex++;
        Log.Info($"Recording saved to {file}. To begin a scene of a lesson with it, copy it to "
            + $"content/lessons/{(string.IsNullOrEmpty(scene) ? "SCENE" : scene)}.txt.");
    }

    /// <summary>Opens or closes a window, which stays open when the scene changes.</summary>
    static T? Toggle<T>(T? window) where T : OverlayWindow, new()
    {
        if (window.Alive() is not { } open) return new Node(typeof(T).Name, App.Root).Add<T>();
        open.Node.Destroy();
        return null;
    }

    IEnumerator<Wait> Reload()
    {
        isBuilding = true;
        Task<string> making = Task.Run(BuildContent);
        yield return making;
        isBuilding = false;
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
        MatchSetup setup = launch.Setup;
        if (setup.Teams != null || setup.Connection != null)
        {
            Log.Info("Content reloaded for the next match. This one was not recorded, so it cannot be restarted.");
            yield break;
        }
        launch.FlushRecording();
        // A lesson starts again from the beginning. Any other match continues where it was.
        bool isLesson = launch.Lesson != null;
        RecordedMatch? recording = isLesson || match.GetUserSide() < 0
            ? setup.Recording : RecordedMatch.Read(MatchInputRecorder.LastFile);
        StadiumScene.Open(setup with { StartAt = isLesson ? 0 : match.GetMatchTimeMs(), Recording = recording });
        Log.Info("Content reloaded.");
    }

    /// <summary>Builds the content. Returns its errors, or an empty string.</summary>
    static string BuildContent()
    {
        using Process making = Process.Start(new ProcessStartInfo("dotnet", [contentTool!]) { RedirectStandardError = true })!;
        string faults = making.StandardError.ReadToEnd();
        making.WaitForExit();
        return making.ExitCode == 0 ? "" : faults.Trim() == "" ? "Building the content has failed." : faults.Trim();
    }
}
