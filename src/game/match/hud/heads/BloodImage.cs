namespace Game;

/// <summary>Fills a bar by cropping its image at the bar's value, without squeezing it.</summary>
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
