using System.Globalization;
using Simulation;

namespace Content.Tests;

public class ClipTests
{
    static readonly string root = Program.Root();
    static readonly string content = Path.Combine(root, "content"), build = Path.Combine(root, "build", "content");

    [Fact]
    public void BuildsAreIdenticalInAllLocales()
    {
        string[] first = [.. ClipBuild.Make(content).Select(c => c.Text())];
        CultureInfo before = CultureInfo.CurrentCulture;
        try
        {
            CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture =
                new CultureInfo("") { NumberFormat = { NumberDecimalSeparator = ",", NegativeSign = "~" } };
            Assert.Equal(first, ClipBuild.Make(content).Select(c => c.Text()));
        }
        finally
        {
            CultureInfo.CurrentCulture = before;
            CultureInfo.DefaultThreadCurrentCulture = null;
        }
    }

    /// <summary>When the model gets broader shoulders or longer legs, for example, the hitboxes have to be updated. Otherwise the
    /// ball could pass through the body.</summary>
    [Fact]
    public void HitboxesMatchTheVisibleBody()
    {
        const long maxDifference = 600;
        IReadOnlyList<HumanoidHitBox> expected = ContentFiles.ReadRig(content).GetColliders(),
            measured = HitBoxes.Measure(content, build).Colliders;
        Assert.All(expected.Zip(measured), pair =>
        {
            FixVector3 centre = pair.First.center - pair.Second.center, size = pair.First.size - pair.Second.size;
            Assert.True(Math.Max(Largest(centre), Largest(size) / 2) <= maxDifference, $"{pair.First.name}: {pair.Second}");
        });

        static long Largest(FixVector3 v) => Math.Max(Math.Abs(v.x), Math.Max(Math.Abs(v.y), Math.Abs(v.z)));
    }

    /// <summary>There are clips for every gait, facing and action, planted feet do not slide, and the limb that plays the ball is
    /// close to it.</summary>
    [Fact]
    public void ClipsPassAllChecks()
    {
        ClipCheck check = ClipBuild.Check(content, ClipBuild.Make(content), out Faults faults);
        Assert.Empty(faults.All);
        Assert.DoesNotContain(check.Slips, s => s.Slip > 0.09);
        double[] touches = [.. check.Touches.Select(t => t.Distance).Order()];
        Assert.InRange(touches[touches.Length / 2], 0, 0.2);
        Assert.InRange(touches[^1], 0, 0.5);
    }

    [Fact]
    public void FaultyKeyPosesAndStridesAreReportedWithTheirLine()
    {
        string file = Path.GetTempFileName();
        try
        {
            File.WriteAllText(file, "pose STAND 0,0,-2 4\nclip shot_new\n5 1,-2,x\n");
            var fault = Assert.Throws<FormatException>(() =>
                new KeyPoseAnimator(new(ContentFiles.ReadRig(content)), KeyPoseReader.Read([file])["shot_new"],
                    new(50, _ => 0, _ => 0), -1, (root, _) => root));
            Assert.Contains("shot_new, frame 5", fault.Message);
            File.WriteAllText(file, "clip shot_new sped=0:5\n");
            Assert.Contains("line 1", Assert.Throws<FormatException>(() => KeyPoseReader.Read([file])).Message);
            File.WriteAllText(file, "stride jog speed 3.5 contact 19\nhips 4 3s1\n");
            Assert.Contains("line 2", Assert.Throws<ContentException>(() => Stride.Read(file)).Message);
        }
        finally { File.Delete(file); }
    }

    /// <summary>Content authors should only see errors that they can fix.</summary>
    [Fact]
    public void BugsInTheBuildAreNotReportedAsContentErrors()
    {
        Assert.Throws<ContentException>(() => Faults.RunAll([() => throw new ContentException("line 5")]));
        Assert.Throws<AggregateException>(() => Faults.RunAll([() => throw new InvalidOperationException()]));
    }

    /// <summary>Plays a thousand balls in a real match: resting, rolling, dropping and shot. Players may miss at most one of
    /// them, and must play the others with a limb that is close to the ball.</summary>
    [Fact, Trait("Speed", "slow")]
    public void PlayersReachEveryKindOfBall()
    {
        ClipCheck check = ClipBuild.Check(content, ClipBuild.Make(content), out _);
        TouchTrials.Outcome outcome = TouchTrials.Run(build, check.Library,
            ContentFiles.ReadRig(content));
        // At a full sprint, a player may occasionally miss one of the highest balls.
        Assert.True(outcome.Missed.Count() <= 1, string.Join("\n", outcome.Missed));
        double[] distances = outcome.Distances;
        Assert.InRange(distances[distances.Length / 2], 0, 0.2);
        Assert.InRange(distances[^1], 0, 0.5);
        Assert.Empty(outcome.TooLate);
    }

    /// <summary>Users must not have to wait until their player has finished a touch.</summary>
    [Fact]
    public void DribblersTurnPromptly()
    {
        ClipCheck check = ClipBuild.Check(content, ClipBuild.Make(content), out _);
        foreach (TurnTrials.Turns turn in TurnTrials.Measure(build, check.Library,
            ContentFiles.ReadRig(content)))
        {
            if (turn.Speed > 5) continue;
            string description = $"turning {turn.Degrees} at {turn.Speed}";
            Assert.True(turn.Times.Length == turn.All.Length, $"{description}: the player lost the ball or ran straight on");
            Assert.True(turn.Times.Average() < (turn.Speed < 5 ? 0.68 : 0.57), $"{description}: {turn.Times.Average():0.00} s");
        }
    }
}
