namespace Game;

/// <summary>Plays the intro films, then lets the scripts continue.</summary>
public sealed class IntroVideo : Component
{
    public Film? mediaPlayer { get; set; }

    bool isKeyReleased;

    protected override void OnStart()
    {
        if (mediaPlayer is { HasEnded: false } film) film.Ended += OnVideoEvent;
        else OnVideoEvent();
    }

    /// <summary>Skips to the next film when a key is pressed, but not while the key that opened this film is still
    /// held.</summary>
    protected override void OnUpdate()
    {
        if (Input.AnyHeld && isKeyReleased) NextItem();
        isKeyReleased = !Input.AnyHeld;
    }

    public void NextItem() => mediaPlayer?.Next();

    /// <summary>Tells the scripts that the last film has ended, and removes its screen.</summary>
    void OnVideoEvent()
    {
        mediaPlayer?.Close();
        Util.CallMethod("Game", "PlayVideoFinish");
        Log.Info("PlaylistFinished");
        Node.Destroy();
    }
}
