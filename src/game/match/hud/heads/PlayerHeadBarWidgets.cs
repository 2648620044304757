/*
 * Finds the parts of one head bar by their paths below the given node when it is constructed, so
 * users of the bar need no lookups of their own.
 */
namespace Game;

/// <summary>Marker, stamina bar, name and key hint above a player's head.</summary>
public sealed class PlayerHeadBarWidgets(Node node) : AnimationTextItem(node)
{
    public Widget Root { get; } = node.Require<Widget>();
    public Image tagImage { get; } = node.Require<Image>("Tag");
    public Widget barGroup { get; } = node.Require<Widget>("SliderGroup");
    public Slider mainSlider { get; } = node.Require<Slider>("SliderGroup/Slider");
    public Image fillImage { get; } = CropFill(node.Require<Image>("SliderGroup/Slider/Fill Area/Fill"));
    public Image slowSlider { get; } = node.Require<Image>("SliderGroup/SliderSlow");
    public Widget tip { get; } = node.Require<Widget>("Tip");

    /// <summary>
    /// Returns the image it was given, so the extra component is added while `fillImage` is
    /// initialised, once per instance.
    /// </summary>
    static Image CropFill(Image fill)
    {
        fill.Node.Add<BloodImage>();
        return fill;
    }
}
