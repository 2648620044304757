using System.Globalization;

namespace LuaFramework;

/// <summary>Makes sure that the game's files are complete and up to date: copies them at the first start, and installs
/// updates.</summary>
public sealed class GameManager : Manager
{
    public const string extractFinish = "ExtractFinish.txt";

    /// <summary>Whether the game's files are ready.</summary>
    public static bool Initialize { get; private set; }
    public static bool FontInitialize { get; private set; }

    /// <summary>The folder of the game's files, for scripts.</summary>
    public static string Files => GameCopy.Folder;

    GameUpdate update;
    readonly StoryAssets story;

    /// <summary>A newer version of the program itself.</summary>
    public ProgramUpdate Program { get; }

    public GameManager() => (update, story, Program) = (new(this), new(this), new(this));

    protected override void OnCreate()
    {
        Initialize = FontInitialize = false;
        Log.Written += CheckCopy;
    }

    protected override void OnDestroy() => Log.Written -= CheckCopy;

    /// <summary>Copies and updates the game's files, as far as necessary. The routine ends when they can be used.</summary>
    public Routine Init() => Run(PrepareFiles());

    IEnumerator<Wait> PrepareFiles()
    {
        if (!AppConst.DebugMode && AppConst.UpdateMode)
        {
            yield return VersionManager!.CompareVersion();
            yield return CheckExtractResource();
        }
        yield return CheckUpdate();
    }

    /// <summary>Copies the files that were shipped with the program, unless the copy is complete.</summary>
    public Routine CheckExtractResource() => Run(Extract());

    IEnumerator<Wait> Extract()
    {
        if (GameCopy.IsCurrent()) yield break;
        LoadResource? view = LoadResource.Instance;
        view?.StartExtractResource();
        while (!GameCopy.IsCurrent()) yield return Run(GameCopy.Create(view));
        view?.ExtractResource(100);
        string before = VersionManager!.Version;
        VersionManager.ReadLocalVersion();
        // If the old copy was newer, because it contained an update, look for that update again.
        if (VersionManager.Version != before) yield return VersionManager.CompareVersion();
    }

    /// <summary>Installs newer files, if the server has any. The routine ends when the game can use its files.</summary>
    public Routine CheckUpdate() => Run(InstallUpdate());

    IEnumerator<Wait> InstallUpdate()
    {
        if (VersionManager!.DiffVersionType == VersionDiffType.HotVersion) yield return Run(update.Install());
        if (!update.IsInstalled)
            foreach (ResLoadStage stage in (ReadOnlySpan<ResLoadStage>)[ResLoadStage.CheckVersion, ResLoadStage.Download])
                LoginPanelView.Instance?.SetLoadStageSkip((int)stage);
        ResourceInited(update.IsInstalled);
    }

    /// <summary>Makes the complete and updated files available to the game. `isHotUpdate`: an update has just changed
    /// them.</summary>
    void ResourceInited(bool isHotUpdate)
    {
        Progress(3);
        if (!FontInitialize) LoadFontCallBack(1);
        // The files are in place. If the disk is too full to save the version number, the next start does it.
        if (isHotUpdate && GameFolders.TryFileWork(VersionManager!.UpdateVersion) is { } fault)
            Log.Error($"Version {VersionManager!.RemoteVersion} could not be saved: {fault}");
        string folder = AppConst.DebugMode ? GameFolders.Packaged : GameFolders.Data;
        if (isHotUpdate) Assets.RemoveFolder(folder);
        Assets.AddFolder(folder);
        // The update may contain new bundles.
        ResManager?.Initialize();
        Progress(40);
        Initialize = true;
    }

    public void InitFont()
    {
        Progress(33);
        FontInitialize = true;
    }

    public void LoadFontCallBack(float loadPercent)
    {
        if (loadPercent < 1) Progress(3 + loadPercent * 30);
        else InitFont();
    }

    /// <summary>Handles the first error in the log: checks whether damaged files are the cause, and if so, offers to restart.
    /// Does not interrupt a match.</summary>
    void CheckCopy(LogEntry entry)
    {
        if (entry.Kind == LogKind.Info) return;
        Log.Written -= CheckCopy;
        Task.Run(() =>
        {
            if (GameCopy.InvalidateIfDamaged()) App.Post(() =>
            {
                // The user may have quit meanwhile.
                if (this.Alive() != null && GameSettings.Instance.MatchTag != GameFlowState.Gameing)
                    LoadTipsView.Tell("BootDamaged", () => GameSDKManager!.OnRestartAndroid());
            });
        });
    }

    // Steps of an update, for scripts. Each function also performs the remaining steps.
    public Routine CheckVersionCallBack() => CheckExtractResource();
    public Routine GetUpdateResInfo() => CheckUpdate();
    public Routine UpdateResource() => CheckUpdate();
    public void DownLoadApk() => Program.Download();
    public bool CheckApkInstallPermission() => Program.CheckApkInstallPermission();
    public void SetInstallPermission() => Program.SetInstallPermission();

    /// <summary>Loads the files of a story episode. `startProgress` and `endProgress`: percent on the loading panel.</summary>
    public Routine LoadStoryAsset(int startProgress, int endProgress, bool noticeProgress) =>
        story.Load(startProgress, endProgress, noticeProgress);
    public void UnloadStoryAsset() => story.Unload();
    internal bool IsLoadingStory => story.IsLoading;

    /// <summary>Resets everything when the user signs in again to install an update.</summary>
    public void Clear()
    {
        StopAll();
        story.Unload();
        Initialize = FontInitialize = false;
        update = new(this);
    }

    /// <summary>Returns the current time, which makes URLs unique, so that no cache on the way returns an old response.</summary>
    internal static string TimeStamp() => DateTime.Now.ToString("yyyyMMddHHmmss", CultureInfo.InvariantCulture);

    static void Progress(float percent) => LoginPanelView.Instance?.InitResProgress(percent);
}
