namespace Game;

/// <summary>Post-processing effect that blurs a camera's image horizontally, then vertically, `rounds` times.</summary>
sealed class Blur
{
    readonly Material horizontal = new() { Shader = "Blur", TwoSided = true },
        vertical = new() { Shader = "Blur", TwoSided = true };

    public Blur(int rounds = 2) =>
        Effects = [.. Enumerable.Repeat((Material[])[horizontal, vertical], rounds).SelectMany(static both => both)];

    /// <summary>To be assigned to `Camera.Effects`.</summary>
    public Material[] Effects { get; }

    /// <summary>Fits the blur to the size of an image. `sampleDistance`: distance between samples in pixels of the
    /// image.</summary>
    public void SetSize(Texture target, float sampleDistance)
    {
        horizontal.Set("_BlurSize", new Vector2(sampleDistance / target.Width, 0));
        vertical.Set("_BlurSize", new Vector2(0, sampleDistance / target.Height));
    }
}
