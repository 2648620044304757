using Simulation;

namespace Game;

/// <summary>Songs of the home end in random order, with pauses, and one soon after a home goal.</summary>
public sealed class CrowdSongs : MatchComponent
{
    const float minPause = 9, maxPause = 32, afterGoal = 8;

    Speaker[] songs = [];
    int last;
    float pause = minPause;
    readonly Random random = new(7);

    protected override void OnStart() => songs = [.. Node.Children.Select(child => child.Require<Speaker>())];

    protected override void Listen(MatchSignalHub signals) => signals.On(MatchSignalKind.Goal, this, signal =>
    {
        foreach (Speaker song in songs) song.Stop();
        pause = signal.Side == 0 ? afterGoal : maxPause;
    });

    protected override void OnUpdate()
    {
        if (songs.Length == 0 || Array.Exists(songs, song => song.Playing) || (pause -= App.Delta) > 0) return;
        pause = minPause + (maxPause - minPause) * random.NextSingle();
        last = (last + 1 + random.Next(Math.Max(1, songs.Length - 1))) % songs.Length;
        songs[last].Play();
    }
}
