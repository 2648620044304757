namespace Game;

/// <summary>The opening film of the login scene. The login panel waits until it is over.</summary>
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

    /// <summary>Nobody has to watch it to the end.</summary>
    protected override void OnUpdate()
    {
        if (mediaPlayer is { Enabled: true } && !playFinished && Input.AnyHeld) Close();
    }

    void Finish()
    {
        playFinished = true;
        mediaPlayer?.Close();
        LoginPanelView.Instance?.FilmIsOver();
    }

    /// <summary>The eye goes on to its place.</summary>
    public void Close() => Node.Destroy();

    protected override void OnDestroy()
    {
        if (Instance != this) return;
        Instance = null;
        LoginPanelView.Instance?.FilmIsOver();
    }
}

/// <summary>The film before a player is shown. Scripts put it on the screen, and it removes itself.</summary>
public sealed class DrawCardVideo : Component
{
    const string folder = "Video/";

    public Film? mediaPlayer { get; set; }
    public Node? videoBG { get; set; }
    public Action<Node>? finishCallback { get; set; }

    /// <summary>A name below the folder of films. One that cannot be shown is over at once.</summary>
    public void Play(string fileName, bool muted)
    {
        bool inside = fileName.IndexOfAny(['\\', ':']) < 0 && fileName.Split('/').All(part => part is not ("" or "." or ".."));
        if (!inside) Log.Error($"\"{fileName}\" names no film.");
        if (mediaPlayer is not { } film || !inside)
        {
            Finish();
            return;
        }
        if (videoBG != null) videoBG.Active = true;
        film.Items = [folder + fileName];
        film.Ended = Finish;
        film.Muted = muted;
        film.Enabled = true;
    }

    public void NextItem() => mediaPlayer?.Next();

    void Finish()
    {
        mediaPlayer?.Close();
        Action<Node>? tell = finishCallback;
        finishCallback = null;
        tell?.Invoke(Node);
        Close();
    }

    public void Close() => Node.Destroy();
}

/// <summary>A film that leads to what the scripts do next.</summary>
public sealed class IntroVideo : Component
{
    public Film? mediaPlayer { get; set; }

    bool released;

    protected override void OnStart()
    {
        if (mediaPlayer is { HasEnded: false } film) film.Ended += OnVideoEvent;
        else OnVideoEvent();
    }

    /// <summary>The key that led here may still be down.</summary>
    protected override void OnUpdate()
    {
        if (Input.AnyHeld && released) NextItem();
        released = !Input.AnyHeld;
    }

    public void NextItem() => mediaPlayer?.Next();

    /// <summary>The last film has ended.</summary>
    void OnVideoEvent()
    {
        mediaPlayer?.Close();
        Util.CallMethod("Game", "PlayVideoFinish");
        Log.Info("PlaylistFinished");
        Node.Destroy();
    }
}
