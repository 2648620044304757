/*
 * Times the loading of animation clips, two typical clip queries and the posing of a whole
 * skeleton. `Measure` loads the library several times and keeps the last one for the other
 * measurements, which pass through `Print` to `Benchmark.Run`. The queries share one result list,
 * and the posing uses a clip that the last query left in it, so the order of these calls matters.
 */
using System.Diagnostics;
using Game;
using Simulation;

namespace Benchmarks;

/// <summary>Measures how long it takes to load the game's animation clips and to choose one of them. Needs
/// build/content.</summary>
static class Clips
{
    public static void Measure()
    {
        // All texts are read into memory first, so that the timed rounds contain parsing but no
        // disk access.
        var files = new List<(string, string)>();
        string folder = GameContent.FindFolder();
        foreach (string file in Directory.GetFiles(Path.Combine(folder, "Animations"), "*.txt").Order(StringComparer.Ordinal))
            files.Add((Path.GetFileNameWithoutExtension(file), File.ReadAllText(file)));
        Rig rig = Rig.Parse(File.ReadAllText(Path.Combine(folder, "PlayerModel", "NodeInfo", "Outfield_Low_Info.txt")));

        AnimationLibrary library = null!;
        for (int round = 0; round < 4; round++)
        {
            long start = Stopwatch.GetTimestamp();
            library = new AnimationLibrary();
            library.LoadClips(files, rig);
            Console.WriteLine(
                $"{library.GetClips().Count} clips loaded in {Stopwatch.GetElapsedTime(start).TotalMilliseconds:f0} ms"
                + (round == 0 ? " (first time in this process)" : ""));
        }
        foreach (ClipProblem problem in library.Problems) Console.WriteLine(problem);

        // Has room for every clip, so that the list need not grow and add to the bytes measured.
        var found = new List<int>(library.GetClips().Count);
        var run = new PlayerDecisionFlags
        {
            useActionType = true, actionType = PlayerActionType.Movement, useGait = true, gait = Gait.Walk,
            useDirection = true, direction = FixVector3.NegUnitY, checkTurnDirection = true,
            useTargetOffset = true, targetOffset = new(30000, -90000, 0),
        };
        var control = new PlayerDecisionFlags
        {
            useActionType = true, actionType = PlayerActionType.BallControl, useGait = true, gait = Gait.Walk,
            useDirection = true, direction = FixVector3.NegUnitY,
        };
        Print("choose a run", times => Query(library, found, run, times));
        Print("choose a ball control", times => Query(library, found, control, times));

        // `found` still holds the matches of the last ball control query; there must be at least
        // one.
        AnimClip clip = library.GetClip(found[0]);
        var matrices = new SFixMatrix[rig.Nodes.Count];
        Print("pose all bones", times =>
        {
            long sum = 0;
            for (int i = 0; i < times; i++)
            {
                BallBodyContact.FillNodeMatrixCache(matrices, rig, clip, i % clip.GetFrameCount(), SFix.kHalf, default,
                    FixVector3.One, true);
                // Reading a value from the last matrix makes the sum depend on the work, so that
                // it cannot be optimised away.
                sum += matrices[^1].m03.rawValue;
            }
            return sum;
        });
    }

    static long Query(AnimationLibrary library, List<int> found, PlayerDecisionFlags query, int times)
    {
        long sum = 0;
        for (int i = 0; i < times; i++)
        {
            found.Clear();
            library.QueryClips(found, query);
            sum += found.Count;
        }
        return sum;
    }

    static void Print(string name, Func<int, long> work)
    {
        // Nanoseconds are per operation, so 2500 prints as 2.5 µs. The bytes are the total of all
        // timed rounds of 1000 operations.
        Measurement measured = Benchmark.Run(work, 1000);
        Console.WriteLine($"{name,-22}{measured.Nanoseconds / 1000,7:f1} µs{measured.Bytes,8} bytes");
    }
}
