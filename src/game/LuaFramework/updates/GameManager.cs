using System.Globalization;

namespace LuaFramework;

/// <summary>Makes sure that the game's files are complete and up to date: copies them at the first start, and installs
/// updates.</summary>
public sealed partial class GameManager : Manager
{
    public const string extractFinish = "ExtractFinish.txt";

    /// <summary>Whether the game's files are ready.</summary>
    public static bool Initialize { get; private set; }
    public static bool FontInitialize { get; private set; }

    /// <summary>The public key with which updates are verified.</summary>
    internal static string ReleaseKey { get; set; } = ShippedKey();

    static string ShippedKey()
    {
        using Stream key = typeof(GameManager).Assembly.GetManifestResourceStream("release-key.pem")!;
        return new StreamReader(key).ReadToEnd();
    }

    protected override void OnCreate()
    {
        Initialize = FontInitialize = false;
        Log.Written += CheckCopy;
    }

    protected override void OnDestroy() => Log.Written -= CheckCopy;

    public void Init()
    {
        if (AppConst.DebugMode || !AppConst.UpdateMode)
        {
            Skip(ResLoadStage.CheckVersion, ResLoadStage.Download);
            ResourceInited(false);
        }
        else VersionManager!.CompareVersion(CheckVersionCallBack);
    }

    public void CheckVersionCallBack() => CheckExtractResource();

    public void CheckExtractResource()
    {
        if (CopyIsCurrent()) CheckUpdate();
        else Run(Extract());
    }

    public void CheckUpdate()
    {
        if (VersionManager!.DiffVersionType == VersionDiffType.HotVersion && !IsUpdateGivenUp) GetUpdateResInfo();
        else
        {
            Skip(ResLoadStage.CheckVersion, ResLoadStage.Download);
            ResourceInited(false);
        }
    }

    void ResourceInited(bool isHotUpdate) => Run(Complete(isHotUpdate));

    IEnumerator<Wait> Complete(bool isHotUpdate)
    {
        Progress(3);
        if (!FontInitialize) LoadFontCallBack(1);
        yield return Wait.Until(() => FontInitialize);
        // The files are in place. If the disk is too full to save the version number, the next start does it.
        if (isHotUpdate && Try(VersionManager!.UpdateVersion) is { } fault)
            Log.Error($"Version {VersionManager!.RemoteVersion} could not be saved: {fault}");
        string folder = AppConst.DebugMode ? GameFolders.Packaged : GameFolders.Data;
        GameContent.UseFolder(folder);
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

    /// <summary>Resets everything when the user signs in again to install an update.</summary>
    public void Clear()
    {
        StopAll();
        UnloadStoryAsset();
        Initialize = FontInitialize = false;
        missingFiles.Clear();
        needHotUpdateFileSize = failedTries = 0;
    }

    /// <summary>Makes URLs unique, so that no cache on the way returns an old response.</summary>
    internal static string TimeStamp() => DateTime.Now.ToString("yyyyMMddHHmmss", CultureInfo.InvariantCulture);

    static void Progress(float percent) => LoginPanelView.Instance?.InitResProgress(percent);

    static void Skip(params ReadOnlySpan<ResLoadStage> stages)
    {
        foreach (ResLoadStage stage in stages) LoginPanelView.Instance?.SetLoadStageSkip((int)stage);
    }
}
