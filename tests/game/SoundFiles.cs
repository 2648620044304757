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
public sealed class SoundFiles : IDisposable
{
    static readonly string folder = Directory.CreateDirectory(ForPeople("sound-files")).FullName;

    public SoundFiles()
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
    public void EverySoundHasItsFigures()
    {
        string root = Path.Combine(Assets.Folders[0], "Audio");
        List<string> lines =
            [$"{"",-22} {"s",5} {"peak",6} {"LUFS",6} {"end",5} {"seam",5}  "
                + $"{string.Join(' ', Ear.Bands.Select(band => $"{band,5}"))}  loudest Hz"];
        foreach (string file in Directory.EnumerateFiles(root, "*.wav", SearchOption.AllDirectories).Order())
        {
            Sound sound = Sound.Read(File.ReadAllBytes(file));
            float[] samples = [.. sound.Samples.Select(one => one / 32768f)];
            Ear ear = new(samples, sound.Channels, sound.Rate);
            // A sound that ends loudly clicks, unless it loops.
            bool loops = new[] { "crowd", "main_screen", "evening", "projector" }
                .Any(name => file.Contains(name, StringComparison.Ordinal));
            Assert.True(ear.End < 0.01 || loops && ear.Seam < 0.5, file);
            lines.Add(string.Create(CultureInfo.InvariantCulture,
                $"{Path.GetRelativePath(root, file)[..^4],-22} {sound.Length,5:0.00} {ear.Peak,6:0.0} {ear.Loudness(),6:0.0} "
                + $"{ear.End,5:0.000} {ear.Seam,5:0.00}  {string.Join(' ', ear.Shares().Select(share => $"{share * 100,5:0}"))}  "
                + $"{string.Join(' ', ear.Tones(3).Select(tone => $"{tone,5:0}"))}"));
        }
        File.WriteAllLines(Path.Combine(folder, "sounds.txt"), lines);
    }

    [Fact]
    public void WhoStopsAMatchHasHisPeace()
    {
        GameSettings.Instance.SetMusic(true);
        float loudest = 0;
        Mixer.Recorder = heard => loudest = MathF.Max(loudest, heard.Length > 0 ? heard.Max(MathF.Abs) : 0);
        OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = 4 });
        float Listen(int ticks)
        {
            loudest = 0;
            Ticks(ticks);
            return loudest;
        }
        float playing = Listen(300);
        Launch.Instance!.IsPaused = true;
        Listen(60);
        Assert.InRange(Listen(60), 0.001f, playing / 10);
        Launch.Instance.IsPaused = false;
        Listen(60);
        Assert.True(Listen(60) > playing / 10);
    }

    [Fact]
    public void TheMenusCanBeListenedTo()
    {
        List<float> heard = [];
        Mixer.Recorder = heard.AddRange;
        SoundManager sounds = AppFacade.Instance.AddManager<SoundManager>("SoundManager");
        sounds.SwitchBacksound("Audio/UI/main_screen");
        Pass(30);
        foreach (string name in (string[])["click", "click", "begin", "invited", "won", "lost", "title", "key_player_show"])
        {
            sounds.PlaySoundEffect("Audio/UI/" + name, true);
            Pass(5);
        }
        using FileStream file = File.Create(Path.Combine(folder, "menus.wav"));
        Sound.From([.. heard], 44100, 2).Write(file);
        Assert.True(heard.Max(MathF.Abs) < 0.7f);
    }

    /// <summary>SOUND_SECONDS sets the length of the recording, SOUND_SEED selects the match.</summary>
    [Fact]
    public void AMatchCanBeListenedTo()
    {
        int seconds = int.Parse(Environment.GetEnvironmentVariable("SOUND_SECONDS") ?? "75", CultureInfo.InvariantCulture);
        uint seed = uint.Parse(Environment.GetEnvironmentVariable("SOUND_SEED") ?? "4", CultureInfo.InvariantCulture);
        GameSettings.Instance.SetMusic(true);
        List<float> heard = [];
        Mixer.Recorder = heard.AddRange;
        OpenMatch(new() { Home = "ironquay", Away = "saltmere", UserSide = -1, Seed = seed });
        StringBuilder told = new();
        int began = heard.Count;
        Component owner = new Node("listener").Add<Speaker>();
        foreach (MatchSignalKind kind in (MatchSignalKind[])[MatchSignalKind.Whistle, MatchSignalKind.PassSound,
            MatchSignalKind.ShotSound, MatchSignalKind.KickSound, MatchSignalKind.BallSound,
            MatchSignalKind.Goal, MatchSignalKind.CrowdPhase, MatchSignalKind.AttackFailedSound, MatchSignalKind.HeadBarText])
            Launch.Instance!.Signals.On(kind, owner,
                signal => told.AppendLine(CultureInfo.InvariantCulture,
                    $"{heard.Count / 2 / 44100.0,8:0.000}  {kind} {signal.A} {signal.B} {signal.Text}"));
        List<Vector3> way = [];
        List<int> kicks = [];
        foreach (MatchSignalKind kick in (MatchSignalKind[])[MatchSignalKind.PassSound, MatchSignalKind.ShotSound])
            Launch.Instance!.Signals.On(kick, owner, _ => kicks.Add(way.Count));
        AudioMgr crowd = App.Root.All<AudioMgr>().Single();
        Dictionary<string, List<float>> moods = [];
        string mood = "";
        int since = 0;
        for (int i = 0; i < seconds * App.Rate; i++)
        {
            int from = heard.Count;
            App.Tick();
            since = crowd.Mood == mood ? since + 1 : 0;
            mood = crowd.Mood;
            // The transition between two moods takes a moment.
            if (!moods.TryGetValue(mood, out List<float>? part)) moods[mood] = part = [];
            if (since > App.Rate * 0.7f) part.AddRange(heard[from..]);
            way.Add(Launch.Instance!.Scene!.Ball.WorldPosition);
        }
        StepSounds steps = App.Root.All<StepSounds>().Single();
        float[] all = [.. heard];
        double mixing = Mixer.Measure();
        using (FileStream file = File.Create(Path.Combine(folder, $"match{seed}.wav"))) Sound.From(all, 44100, 2).Write(file);
        Ear ear = new(all, 2);
        // A kick is visible in the frame in which the path of the ball changes most.
        int[] late =
            [.. kicks.Where(at => at > 20 && at < way.Count - 20)
            .Select(at => at - Enumerable.Range(at - 15, 30).MaxBy(i => (way[i + 1] - 2 * way[i] + way[i - 1]).Length()))
            .Order()];
        told.Insert(0, $"delay of sounds after the image, in ticks: {string.Join(' ', late)}\n");
        told.Insert(0,
            string.Concat(moods.Where(one => one.Value.Count > 88200).Select(one =>
            {
                Ear part = new([.. one.Value], 2);
                return $"{one.Key,8} {one.Value.Count / 88200.0,6:0.0} s {part.Loudness(),6:0.0} LUFS, "
                    + $"middle {part.Colour():0} Hz, "
                    + $"bands {string.Join(' ', part.Shares().Select(share => $"{share * 100:0}"))}\n";
            }))
            + $"{steps.Heard} footsteps, mixing takes {mixing:0.0} ms per second\n"
            + $"true peak {ear.TruePeak:0.0} dB, {ear.LoudnessOfAll():0.0} LUFS, compressed "
            + $"{all.Count(one => Math.Abs(one) > 0.7f) * 100.0 / all.Length:0.000} %, starts at {began / 2 / 44100.0:0.0} s\n"
            + $"bands {string.Join(' ', Ear.Bands)}: {string.Join(' ', ear.Shares().Select(share => $"{share * 100:0}"))}\n"
            + string.Concat(Enumerable.Range(0, all.Length / 88200).Select(second =>
            {
                Ear part = new(all[(second * 88200)..((second + 1) * 88200)], 2);
                return $"{second,4} s  peak {part.Peak,6:0.0}  {part.Loudness(),6:0.0} LUFS  left {part.Left,5:0.0}  "
                    + $"{new string('#', Math.Max(0, (int)(part.Loudness() + 50)))}\n";
            })));
        File.WriteAllText(Path.Combine(folder, $"match{seed}.txt"), told.ToString());
        Assert.InRange(late[late.Length / 2], -1, 1);
        Assert.True(all.Count(one => Math.Abs(one) > 0.7f) < all.Length / 500, "Too many samples are louder than 0.7.");
        Assert.True(ear.TruePeak < -0.5, $"The true peak is {ear.TruePeak:0.0} dB.");
        // In a short recording, a single goal raises the loudness too much.
        if (seconds >= 240) Assert.InRange(ear.LoudnessOfAll(), -22.5, -18.5);
    }
}
