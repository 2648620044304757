using System.Diagnostics;

namespace Engine;

/// <summary>Keeps the files of some folders in memory until it is closed, so that showing them does not wait for the
/// disk.</summary>
public sealed class Bundle
{
    readonly string[] folders;
    readonly Queue<string> pending;
    readonly List<object> assets = [];

    Bundle(string[] folders, string[] files) => (this.folders, pending) = (folders, new(files));

    /// <summary>Creates a bundle of all files in these folders; `Load` then reads them. Returns `null` if there are
    /// none.</summary>
    public static Bundle? Open(params string[] folders)
    {
        string[] files = [.. folders.SelectMany(Assets.List)];
        return files.Length == 0 ? null : new([.. folders.Select(folder => folder.TrimEnd('/'))], files);
    }

    /// <summary>Loads for up to `seconds`. Returns true once everything is loaded.</summary>
    public bool Load(double seconds = double.MaxValue)
    {
        long begin = Stopwatch.GetTimestamp();
        while (pending.TryDequeue(out string? address))
        {
            if (Assets.LoadAny(address) is { } loaded) assets.Add(loaded);
            if (Stopwatch.GetElapsedTime(begin).TotalSeconds >= seconds) break;
        }
        return pending.Count == 0;
    }

    /// <summary>Finds an asset by its name, in the first folder that has it.</summary>
    public T? Find<T>(string name) where T : class =>
        folders.Select(folder => $"{folder}/{name}").FirstOrDefault(Assets.Has<T>) is { } address
            ? Assets.Load<T>(address) : null;

    public object? Find(string name) =>
        folders.Select(folder => $"{folder}/{name}").FirstOrDefault(Assets.Has<object>) is { } address
            ? Assets.LoadAny(address) : null;

    public void Close()
    {
        pending.Clear();
        assets.Clear();
    }
}
