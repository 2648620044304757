namespace Engine;

/// Shows one short film after another. A film is a layout that plays its motion "film"; one that is missing has ended.
public sealed class Film : Component
{
    int place = -1;
    Node? showing;
    Tween? playing;

    /// The addresses of the layouts.
    public string[] Items { get; set; } = [];
    public bool Muted { get; set; }
    /// Once, after the last one.
    public Action? Ended { get; set; }
    public bool HasEnded { get; private set; }

    protected override void OnStart() => Next();

    /// Cuts the one that runs short.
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

    /// Takes the picture away; what comes next is not shown.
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
