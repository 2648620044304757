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

/// <summary>The film before a new player is revealed. Scripts open it, and it removes itself.</summary>
public sealed class DrawCardVideo : Component
{
    const string folder = "Video/";

    public Film? mediaPlayer { get; set; }
    public Node? videoBG { get; set; }
    public Action<Node>? finishCallback { get; set; }

    /// <summary>Plays a film, or finishes at once if the name is invalid. `fileName`: relative to the folder of films.</summary>
    public void Play(string fileName, bool muted)
    {
        bool isValid = fileName.IndexOfAny(['\\', ':']) < 0 && fileName.Split('/').All(part => part is not ("" or "." or ".."));
        if (!isValid) Log.Error($"\"{fileName}\" is not a valid film name.");
        if (mediaPlayer is not { } film || !isValid)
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
        Action<Node>? callback = finishCallback;
        finishCallback = null;
        callback?.Invoke(Node);
        Close();
    }

    public void Close() => Node.Destroy();
}

/// <summary>An intro film, after which the scripts continue.</summary>
public sealed class IntroVideo : Component
{
    public Film? mediaPlayer { get; set; }

    bool isKeyReleased;

    protected override void OnStart()
    {
        if (mediaPlayer is { HasEnded: false } film) film.Ended += OnVideoEvent;
        else OnVideoEvent();
    }

    /// <summary>Skips to the next film when a key is pressed. The key that opened this film has to be released before
    /// that.</summary>
    protected override void OnUpdate()
    {
        if (Input.AnyHeld && isKeyReleased) NextItem();
        isKeyReleased = !Input.AnyHeld;
    }

    public void NextItem() => mediaPlayer?.Next();

    /// <summary>Called after the last film. Tells the scripts, and removes the film's screen.</summary>
    void OnVideoEvent()
    {
        mediaPlayer?.Close();
        Util.CallMethod("Game", "PlayVideoFinish");
        Log.Info("PlaylistFinished");
        Node.Destroy();
    }
}
