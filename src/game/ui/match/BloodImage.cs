namespace Game;

/// <summary>The picture that fills a bar: it is cut off where the bar ends, not squeezed.</summary>
public sealed class BloodImage : Component
{
    Slider? slider;
    Image? image;

    protected override void OnLateUpdate()
    {
        image ??= Node.Find<Image>();
        slider ??= Node.Parent?.Find<Slider>() ?? Node.Parent?.Parent?.Find<Slider>();
        if (image != null && slider != null) image.Fill = slider.Value / slider.Max;
    }
}
