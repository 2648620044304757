namespace Simulation.Tests;

public class AnimationLibraryTests
{
    [Fact]
    public void TemplatesMakeEveryTransition()
    {
        AnimationLibrary library = TestClips.Load([.. TestClips.Templates()]);
        Assert.Empty(library.Problems);
        Assert.Equal(2 * 857 + 1, library.GetClips().Count);
    }
}
