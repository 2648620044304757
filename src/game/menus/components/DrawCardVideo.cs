namespace Game;

/// <summary>The film shown before a new player is revealed. Opened by scripts; removes itself at the end.</summary>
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
