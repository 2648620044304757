using System.Globalization;
using System.Numerics;
using System.Text;
using Content;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Writes the properties of each sound, and recordings of a match and the menus, to files: for computers and developers
/// without loudspeakers.</summary>
[Trait("Speed", "slow")]
public sealed class SoundReportTests : IDisposable
{
    static readonly string folder = Directory.CreateDirectory(GetOutputPath("sound-files")).FullName;

    public SoundReportTests()
    {
        if (Assets.Folders.Count == 0) Assets.AddFolder(GameContent.FindFolder());
        App.Start(false);
    }

    public void Dispose()
    {
        Mixer.Recorder = null;
        App.Stop();
    }

    [Fact]
    public void SoundsEndSilentlyOrLoopSeamlessly()
    {
        string root = Path.Combine(Assets.Folders[0], "Audio");
        List<string> lines =
            [$"{"",-22} {"s",5} {"peak",6} {"LUFS",6} {"end",5} {"seam",5}  "
                + $"{string.Join(' ', SoundAnalysis.Bands.Select(band => $"{band,5}"))}  loudest Hz"];
        foreach (string file in Directory.EnumerateFiles(root, "*.wav", SearchOption.AllDirectories).Order())
        {
            Sound sound = Sound.Read(File.ReadAllBytes(file));
            float[] samples = [.. sound.Samples.Select(sample => sample / 32768f)];
            SoundAnalysis ear = new(samples, sound.Channels, sound.Rate);
            // A sound that ends loudly clicks, unless it loops.
            bool loops = new[] { "crowd", "main_screen", "evening", "projector" }
                .Any(name => file.Contains(name, StringComparison.Ordinal));
            Assert.True(ear.EndAmplitude < 0.01 || loops && ear.LoopSeam < 0.5, file);
            lines.Add(string.Create(CultureInfo.InvariantCulture,
                $"{Path.GetRelativePath(root, file)[..^4],-22} {sound.Length,5:0.00} {ear.Peak,6:0.0} {ear.Loudness(),6:0.0} "
                + $"{ear.EndAmplitude,5:0.000} {ear.LoopSeam,5:0.00}  "
                + $"{string.Join(' ', ear.BandShares().Select(share => $"{share * 100,5:0}"))}  "
                + $"{string.Join(' ', ear.PeakFrequencies(3).Select(tone => $"{tone,5:0}"))}"));
        }
        File.WriteAllLines(Path.Combine(folder, "sounds.txt"), lines);
    }

    [Fact]
    public void PausingAMatchMakesItQuiet()
    {
        GameSettings.Instance.SetMusic(true);
        float loudest = 0;
        Mixer.Recorder = heard => loudest = MathF.Max(loudest, heard.Length > 0 ? heard.Max(MathF.Abs) : 0);
        OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = 4 });
        float MeasurePeak(int ticks)
        {
            loudest = 0;
            Ticks(ticks);
            return loudest;
        }
        float playing = MeasurePeak(300);
        Launch.Instance!.IsPaused = true;
        MeasurePeak(60);
        Assert.InRange(MeasurePeak(60), 0.001f, playing / 10);
        Launch.Instance.IsPaused = false;
        MeasurePeak(60);
        Assert.True(MeasurePeak(60) > playing / 10);
    }

    [Fact]
    public void MenuSoundsAreNotTooLoud()
    {
        List<float> samples = [];
        Mixer.Recorder = samples.AddRange;
        SoundManager sounds = AppFacade.Instance.AddManager<SoundManager>("SoundManager");
        sounds.SwitchBacksound("Audio/UI/main_screen");
        WaitSeconds(30);
        foreach (string name in (string[])["click", "click", "begin", "invited", "won", "lost", "title", "key_player_show"])
        {
            sounds.PlaySoundEffect("Audio/UI/" + name, true);
            WaitSeconds(5);
        }
        using FileStream file = File.Create(Path.Combine(folder, "menus.wav"));
        Sound.FromSamples([.. samples], 44100, 2).Write(file);
        Assert.True(samples.Max(MathF.Abs) < 0.7f);
    }

    /// <summary>SOUND_SECONDS sets the length of the recording, SOUND_SEED selects the match.</summary>
    [Fact]
    public void MatchSoundsAreInSyncAndNotTooLoud()
    {
        int seconds = int.Parse(Environment.GetEnvironmentVariable("SOUND_SECONDS") ?? "75", CultureInfo.InvariantCulture);
        uint seed = uint.Parse(Environment.GetEnvironmentVariable("SOUND_SEED") ?? "4", CultureInfo.InvariantCulture);
        GameSettings.Instance.SetMusic(true);
        List<float> samples = [];
        Mixer.Recorder = samples.AddRange;
        OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = seed });
        StringBuilder report = new();
        int start = samples.Count;
        Component owner = new Node("listener").Add<Speaker>();
        foreach (MatchSignalKind kind in (MatchSignalKind[])[MatchSignalKind.Whistle, MatchSignalKind.PassSound,
            MatchSignalKind.ShotSound, MatchSignalKind.KickSound, MatchSignalKind.BallSound,
            MatchSignalKind.Goal, MatchSignalKind.CrowdPhase, MatchSignalKind.AttackFailedSound, MatchSignalKind.HeadBarText])
            Launch.Instance!.Signals.On(kind, owner,
                signal => report.AppendLine(CultureInfo.InvariantCulture,
                    $"{samples.Count / 2 / 44100.0,8:0.000}  {kind} {signal.A} {signal.B} {signal.Text}"));
        Launch.Instance!.Signals.On(MatchSignalKind.RestartBegins, owner,
            signal => report.AppendLine(CultureInfo.InvariantCulture,
                $"{samples.Count / 2 / 44100.0,8:0.000}  {(SetPieceType)signal.A}"));
        List<Vector3> path = [];
        List<int> kicks = [];
        foreach (MatchSignalKind kick in (MatchSignalKind[])[MatchSignalKind.PassSound, MatchSignalKind.ShotSound])
            Launch.Instance!.Signals.On(kick, owner, _ => kicks.Add(path.Count));
        AudioMgr crowd = App.Root.All<AudioMgr>().Single();
        Dictionary<string, List<float>> moods = [];
        string mood = "";
        int ticksInMood = 0;
        for (int i = 0; i < seconds * App.Rate; i++)
        {
            int tickStart = samples.Count;
            App.Tick();
            ticksInMood = crowd.Mood == mood ? ticksInMood + 1 : 0;
            mood = crowd.Mood;
            // The transition between two moods takes a moment.
            if (!moods.TryGetValue(mood, out List<float>? part)) moods[mood] = part = [];
            if (ticksInMood > App.Rate * 0.7f) part.AddRange(samples[tickStart..]);
            path.Add(Launch.Instance!.Scene!.Ball.WorldPosition);
        }
        StepSounds steps = App.Root.All<StepSounds>().Single();
        float[] all = [.. samples];
        double mixing = Mixer.MeasureMixing();
        using (FileStream file = File.Create(Path.Combine(folder, $"match{seed}.wav")))
            Sound.FromSamples(all, 44100, 2).Write(file);
        SoundAnalysis ear = new(all, 2);
        // A kick is visible in the frame in which the path of the ball changes most.
        int[] delays =
            [.. kicks.Where(at => at > 20 && at < path.Count - 20)
            .Select(at => at - Enumerable.Range(at - 15, 30).MaxBy(i => (path[i + 1] - 2 * path[i] + path[i - 1]).Length()))
            .Order()];
        report.Insert(0, $"delay of sounds after the image, in ticks: {string.Join(' ', delays)}\n");
        report.Insert(0,
            string.Concat(moods.Where(entry => entry.Value.Count > 88200).Select(entry =>
            {
                SoundAnalysis part = new([.. entry.Value], 2);
                return $"{entry.Key,8} {entry.Value.Count / 88200.0,6:0.0} s {part.Loudness(),6:0.0} LUFS, "
                    + $"middle {part.SpectralCentroid():0} Hz, "
                    + $"bands {string.Join(' ', part.BandShares().Select(share => $"{share * 100:0}"))}\n";
            }))
            + $"{steps.StepCount} footsteps, mixing takes {mixing:0.0} ms per second\n"
            + $"true peak {ear.TruePeak:0.0} dB, {ear.GatedLoudness():0.0} LUFS, compressed "
            + $"{all.Count(sample => Math.Abs(sample) > 0.7f) * 100.0 / all.Length:0.000} %, "
            + $"starts at {start / 2 / 44100.0:0.0} s\n"
            + $"bands {string.Join(' ', SoundAnalysis.Bands)}: "
            + $"{string.Join(' ', ear.BandShares().Select(share => $"{share * 100:0}"))}\n"
            + string.Concat(Enumerable.Range(0, all.Length / 88200).Select(second =>
            {
                SoundAnalysis part = new(all[(second * 88200)..((second + 1) * 88200)], 2);
                return $"{second,4} s  peak {part.Peak,6:0.0}  {part.Loudness(),6:0.0} LUFS  left {part.Balance,5:0.0}  "
                    + $"{new string('#', Math.Max(0, (int)(part.Loudness() + 50)))}\n";
            })));
        File.WriteAllText(Path.Combine(folder, $"match{seed}.txt"), report.ToString());
        Assert.InRange(delays[delays.Length / 2], -1, 1);
        Assert.True(all.Count(sample => Math.Abs(sample) > 0.7f) < all.Length / 500, "Too many samples are louder than 0.7.");
        Assert.True(ear.TruePeak < -0.5, $"The true peak is {ear.TruePeak:0.0} dB.");
        // In a short recording, a single goal raises the loudness too much.
        if (seconds >= 240) Assert.InRange(ear.GatedLoudness(), -22.5, -18.5);
    }
}
