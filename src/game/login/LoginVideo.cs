namespace Game;

/// <summary>The opening film of the login scene. The login panel appears when it is over.</summary>
public sealed class LoginVideo : Component
{
    public static LoginVideo? Instance { get; private set; }

    public Film? mediaPlayer { get; set; }
    public Node? videoBG { get; set; }
    public bool playFinished { get; private set; }

    protected override void OnCreate() => Instance = this;

    public void Play(bool muted)
    {
        if (mediaPlayer is not { } film)
        {
            Finish();
            return;
        }
        if (videoBG != null)
        {
            videoBG.Active = true;
            videoBG.Play("film");
        }
        film.Ended = Finish;
        film.Muted = muted;
        film.Enabled = true;
    }

    public void NextItem() => mediaPlayer?.Next();

    /// <summary>Closes the film when a key is pressed.</summary>
    protected override void OnUpdate()
    {
        if (mediaPlayer is { Enabled: true } && !playFinished && Input.AnyHeld) Close();
    }

    void Finish()
    {
        playFinished = true;
        mediaPlayer?.Close();
        LoginPanelView.Instance?.OnFilmEnded();
    }

    /// <summary>Ends the film. The camera behind it still moves to its final position.</summary>
    public void Close() => Node.Destroy();

    protected override void OnDestroy()
    {
        if (Instance != this) return;
        Instance = null;
        LoginPanelView.Instance?.OnFilmEnded();
    }
}
