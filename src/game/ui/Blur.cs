namespace Game;

/// <summary>Puts a camera's picture out of focus: across, then down, as often as its effects say.</summary>
sealed class Blur
{
    readonly Material across = new() { Shader = "Blur", TwoSided = true }, down = new() { Shader = "Blur", TwoSided = true };

    public Blur(int rounds = 2) =>
        Effects = [.. Enumerable.Repeat((Material[])[across, down], rounds).SelectMany(static both => both)];

    /// <summary>For the camera.</summary>
    public Material[] Effects { get; }

    /// <summary>`apart`: from sample to sample, in points of the picture.</summary>
    public void Fit(Texture picture, float apart)
    {
        across.Set("_BlurSize", new Vector2(apart / picture.Width, 0));
        down.Set("_BlurSize", new Vector2(0, apart / picture.Height));
    }
}
