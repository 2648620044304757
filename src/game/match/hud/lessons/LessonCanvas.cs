namespace Game;

/// <summary>The widgets of a lesson, in the layout `Canvas_Guide`.</summary>
sealed class LessonCanvas(Widget root)
{
    public Widget Root { get; } = root;
    /// <summary>Darkens the match behind choices and results.</summary>
    public Widget Background { get; } = root.Node.Require<Widget>("UIBg");
    /// <summary>Points from the edge of the screen to a target that is out of view.</summary>
    public Image TargetArrow { get; } = root.Node.Require<Image>("GuideArrow2");
    public Widget Tips { get; } = root.Node.Require<Widget>("GuideInfo");
    public Widget Countdown { get; } = root.Node.Require<Widget>("GuideCD");
    public Widget Skip { get; } = root.Node.Require<Widget>("GuideSkip");
    public ChoicePage Choice { get; } = new(root.Node.Require<Widget>("GuideChoice"));
    public Widget Finish { get; } = root.Node.Require<Widget>("GuideFinish");
}
