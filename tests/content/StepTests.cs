namespace Content.Tests;

public sealed class StepTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("step").FullName;
    public void Dispose() => Directory.Delete(folder, true);

    /// <summary>A panel that was moved once stayed where it had been, too: nobody who had built the game before could play who
    /// had not.</summary>
    [Fact]
    public void AStepWorksAgainWhenAFileIsChangedOrMovedAndNotOtherwise()
    {
        string old = Path.Combine(folder, "old", "Main.txt"), moved = Path.Combine(folder, "moved", "Main.txt");
        foreach (string file in (string[])[old, moved]) Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        int times = 0;
        File.WriteAllText(old, "panel");
        Assert.Equal((true, false), (Build(old), Build(old)));
        File.Move(old, moved);
        Assert.Equal((true, false), (Build(moved), Build(moved)));
        File.WriteAllText(moved, "other panel");
        Assert.True(Build(moved));
        Assert.Equal(3, times);

        bool Build(string source) => Step.Run(Path.Combine(folder, "build"), "ui", [source], () => times++);
    }
}
