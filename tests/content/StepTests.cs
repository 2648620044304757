namespace Content.Tests;

public sealed class StepTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("step").FullName;
    public void Dispose() => Directory.Delete(folder, true);

    /// <summary>Regression: a panel that had been moved also remained at its old path. Players who had built the game before then
    /// had different files from those who had not, and could not play against them.</summary>
    [Fact]
    public void StepsRunAgainOnlyWhenASourceIsChangedOrMoved()
    {
        string old = Path.Combine(folder, "old", "Main.txt"), moved = Path.Combine(folder, "moved", "Main.txt");
        foreach (string file in (string[])[old, moved]) Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        int runCount = 0;
        File.WriteAllText(old, "panel");
        Assert.Equal((true, false), (Build(old), Build(old)));
        File.Move(old, moved);
        Assert.Equal((true, false), (Build(moved), Build(moved)));
        File.WriteAllText(moved, "other panel");
        Assert.True(Build(moved));
        Assert.Equal(3, runCount);

        bool Build(string source) => BuildStep.Run(Path.Combine(folder, "build"), "ui", [source], () => runCount++);
    }

    /// <summary>Bodies take longest to build, so a change to the stadium must not build them again.</summary>
    [Fact]
    public void StepsDependOnTheCodeThatTheyUseAndOnNoOther()
    {
        SourceCode code = new(Path.Combine(Program.Root(), "src"));
        string[] people = [.. code.UsedBy(typeof(PeopleBuild)).Select(Path.GetFileName)!];
        Assert.Contains("SurfaceNets.cs", people);
        Assert.DoesNotContain("Stadium.cs", people);
    }
}
