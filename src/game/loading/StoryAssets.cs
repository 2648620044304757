namespace LuaFramework;

/// <summary>Loads the files of a story episode behind the loading panel, and releases them when the user leaves the
/// menus.</summary>
sealed class StoryAssets(GameManager manager)
{
    /// <summary>Percent of the progress bar reserved for the moment when everything is loaded.</summary>
    const int lastStep = 5;

    readonly List<string> storyAssetList = [];
    int storyResLoadededCount, storyResLoadedProgress, storyProgressPer;
    Routine? loading;

    internal bool IsLoading => loading is { IsDone: false };

    /// <summary>Loads the files that the scripts name. `startProgress` and `endProgress`: percent on the loading panel.</summary>
    internal Routine Load(int startProgress, int endProgress, bool noticeProgress) =>
        loading = manager.Run(OnLoadStoryAsset(startProgress, endProgress, noticeProgress));

    IEnumerator<Wait> OnLoadStoryAsset(int start, int end, bool notice)
    {
        storyAssetList.Clear();
        if (Util.CallMethod("Game", "GetStoryAssetList") is [ScriptTable names, ..])
            for (int i = 1; i <= names.Count; i++) storyAssetList.Add(names.Get<string>(i) ?? "");
        (storyResLoadededCount, storyResLoadedProgress) = (0, start);
        storyProgressPer = storyAssetList.Count == 0 ? 0 : (end - start - lastStep) / storyAssetList.Count;
        for (int i = 0; i < storyAssetList.Count; i++)
        {
            manager.ResManager!.LoadAssetBundleASync(storyAssetList[i], LoadStoryAssetCallBack, true, true);
            yield return Wait.Until(() => storyResLoadededCount > i);
            storyResLoadedProgress = Math.Min(storyResLoadedProgress + storyProgressPer, end - lastStep);
            if (notice) manager.LevelManager?.ExLoadResourceValue(storyResLoadedProgress);
        }
        yield return Wait.NextTick;
        if (notice) manager.LevelManager?.ExLoadResourceValue(end);
    }

    void LoadStoryAssetCallBack(float loadPercent)
    {
        if (loadPercent < 1) manager.LevelManager?.ExLoadResourceValue(storyProgressPer * loadPercent + storyResLoadedProgress);
        else storyResLoadededCount++;
    }

    internal void Unload()
    {
        foreach (string name in storyAssetList) manager.ResManager?.UnloadAssetBundle(name);
        storyAssetList.Clear();
    }
}
