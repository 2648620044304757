namespace Engine;

/// <summary>Shows one short film after another. A film is a layout that plays its motion "film"; one that is missing has
/// ended.</summary>
public sealed class Film : Component
{
    int place = -1;
    Node? showing;
    Tween? playing;

    /// <summary>The addresses of the layouts.</summary>
    public string[] Items { get; set; } = [];
    public bool Muted { get; set; }
    /// <summary>Once, after the last one.</summary>
    public Action? Ended { get; set; }
    public bool HasEnded { get; private set; }

    protected override void OnStart() => Next();

    /// <summary>Cuts the one that runs short.</summary>
    public void Next()
    {
        Close();
        if (HasEnded) return;
        if (++place < Items.Length && Assets.Make(Items[place], Node) is { } film)
        {
            showing = film;
            if (Muted)
                foreach (Speaker speaker in film.All<Speaker>()) speaker.Volume = 0;
            playing = film.Play("film");
            return;
        }
        HasEnded = true;
        Ended?.Invoke();
    }

    /// <summary>Takes the picture away; what comes next is not shown.</summary>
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
