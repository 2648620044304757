namespace Engine;

/// <summary>Plays short films, one after another. A film is a layout that plays its motion "film". Missing layouts are
/// skipped.</summary>
public sealed class Film : Component
{
    int index = -1;
    Node? showing;
    Tween? playing;

    /// <summary>Names of the layouts.</summary>
    public string[] Items { get; set; } = [];
    public bool Muted { get; set; }
    /// <summary>Called once, after the last film.</summary>
    public Action? Ended { get; set; }
    public bool HasEnded { get; private set; }

    protected override void OnStart() => Next();

    /// <summary>Skips to the next film.</summary>
    public void Next()
    {
        Close();
        if (HasEnded) return;
        while (++index < Items.Length)
        {
            if (Assets.Make(Items[index], Node) is not { } film) continue;
            showing = film;
            if (Muted)
                foreach (Speaker speaker in film.All<Speaker>()) speaker.Volume = 0;
            playing = film.Play("film");
            return;
        }
        HasEnded = true;
        Ended?.Invoke();
    }

    /// <summary>Removes the current film and shows no other.</summary>
    public void Close()
    {
        playing = null;
        showing?.Destroy();
        showing = null;
    }

    protected override void OnUpdate()
    {
        if (playing is { Running: false }) Next();
    }
}
