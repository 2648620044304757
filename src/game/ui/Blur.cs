namespace Game;

/// <summary>Post-processing effect that blurs a camera's image horizontally, then vertically, `rounds` times.</summary>
sealed class Blur
{
    readonly Material across = new() { Shader = "Blur", TwoSided = true }, down = new() { Shader = "Blur", TwoSided = true };

    public Blur(int rounds = 2) =>
        Effects = [.. Enumerable.Repeat((Material[])[across, down], rounds).SelectMany(static both => both)];

    /// <summary>To be assigned to `Camera.Effects`.</summary>
    public Material[] Effects { get; }

    /// <summary>`apart`: distance between samples in pixels of the image.</summary>
    public void Fit(Texture picture, float apart)
    {
        across.Set("_BlurSize", new Vector2(apart / picture.Width, 0));
        down.Set("_BlurSize", new Vector2(0, apart / picture.Height));
    }
}
