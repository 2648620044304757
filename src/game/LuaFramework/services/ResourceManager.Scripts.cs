namespace LuaFramework;

partial class ResourceManager
{
    /// <summary>Several at once; the script hears the names of all that were wanted, with what they need.</summary>
    public void LoadUGUIAssetBundleSync(List<string> names, Action<List<string>>? callback = null, bool loadDependencies = true,
        bool isStory = false) =>
        Run(LoadAll(names, callback, isStory));
}
