using System.Globalization;
using System.Numerics;
using System.Text;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>For machines and people without loudspeakers: writes every sound's figures, and what a match sounds like, to
/// files.</summary>
[Trait("Speed", "slow")]
public sealed class SoundFiles : IDisposable
{
    static readonly string folder = Directory.CreateDirectory(Path.Combine(Path.GetTempPath(), "sound-files")).FullName;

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
            Ear ear = new(samples, sound.Channels);
            // What ends loudly clicks, unless it begins anew.
            bool loops = new[] { "crowd", "main_screen" }.Any(name => file.Contains(name, StringComparison.Ordinal));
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
        foreach (string name in (string[])["click", "click", "invited", "won", "title", "key_player_show"])
        {
            sounds.PlaySoundEffect("Audio/UI/" + name);
            Pass(5);
        }
        using FileStream file = File.Create(Path.Combine(folder, "menus.wav"));
        Sound.From([.. heard], 44100, 2).Write(file);
        Assert.True(heard.Max(MathF.Abs) < 0.7f);
    }

    /// <summary>SOUND_SECONDS: how long it listens, SOUND_SEED: to which match.</summary>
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
        for (int i = 0; i < seconds * App.Rate; i++)
        {
            App.Tick();
            way.Add(Launch.Instance!.Scene!.Ball.WorldPosition);
        }
        float[] all = [.. heard];
        using (FileStream file = File.Create(Path.Combine(folder, "match.wav"))) Sound.From(all, 44100, 2).Write(file);
        Ear ear = new(all, 2);
        // The picture of a kick is the one in which the ball's way changes most.
        int[] late =
            [.. kicks.Where(at => at > 20 && at < way.Count - 20)
            .Select(at => at - Enumerable.Range(at - 15, 30).MaxBy(i => (way[i + 1] - 2 * way[i] + way[i - 1]).Length()))
            .Order()];
        told.Insert(0, $"sound after picture, in ticks: {string.Join(' ', late)}\n");
        told.Insert(0,
            $"peak {ear.Peak:0.0} dB, {ear.Loudness():0.0} LUFS, pressed together "
            + $"{all.Count(one => Math.Abs(one) > 0.7f) * 100.0 / all.Length:0.000} %, begins at {began / 2 / 44100.0:0.0} s\n"
            + $"bands {string.Join(' ', Ear.Bands)}: {string.Join(' ', ear.Shares().Select(share => $"{share * 100:0}"))}\n"
            + string.Concat(Enumerable.Range(0, all.Length / 88200).Select(second =>
            {
                Ear part = new(all[(second * 88200)..((second + 1) * 88200)], 2);
                return $"{second,4} s  peak {part.Peak,6:0.0}  {part.Loudness(),6:0.0} LUFS  left {part.Left,5:0.0}  "
                    + $"{new string('#', Math.Max(0, (int)(part.Loudness() + 50)))}\n";
            })));
        File.WriteAllText(Path.Combine(folder, "match.txt"), told.ToString());
        Assert.InRange(late[late.Length / 2], -1, 1);
        Assert.True(all.Count(one => Math.Abs(one) > 0.7f) < all.Length / 500, "Too much at once is too loud.");
    }
}

/// <summary>What can be said about a sound without hearing it. Levels are in dB below the loudest that a file can hold.</summary>
sealed class Ear(float[] samples, int channels)
{
    const int rate = 44100, window = 4096;
    static readonly int[] edges = [20, 80, 250, 1000, 2500, 5000, 20000];

    internal static readonly string[] Bands = ["80", "250", "1k", "2.5k", "5k", "20k"];

    static double Db(double value) => value <= 0 ? -99 : 20 * Math.Log10(value);

    internal double Peak => Db(samples.Max(Math.Abs));
    /// <summary>What is left at its end: more than a hundredth clicks.</summary>
    internal float End => samples[^channels..].Max(Math.Abs);
    /// <summary>The step from its end to its beginning, as a part of the largest inside.</summary>
    internal float Seam
    {
        get
        {
            float inside = 0;
            for (int i = channels; i < samples.Length; i++)
                inside = Math.Max(inside, Math.Abs(samples[i] - samples[i - channels]));
            return Math.Abs(samples[0] - samples[^channels]) / Math.Max(inside, 1e-6f);
        }
    }

    /// <summary>How much louder the left side is.</summary>
    internal double Left => Db(Power(0)) - Db(Power(1));

    double Power(int channel)
    {
        double sum = 0;
        for (int i = channel; i < samples.Length; i += channels) sum += samples[i] * samples[i];
        return Math.Sqrt(sum / (samples.Length / channels));
    }

    /// <summary>As broadcasters measure it, without gates.</summary>
    internal double Loudness()
    {
        double sum = 0;
        for (int channel = 0; channel < channels; channel++)
        {
            double k = Math.Tan(Math.PI * 1681.97445 / rate), q = 0.70717524, high = Math.Pow(10, 3.99984385 / 20),
                band = Math.Pow(high, 0.49966677), a = 1 + k / q + k * k;
            var shelf = (B0: (high + band * k / q + k * k) / a, B1: 2 * (k * k - high) / a, B2: (high - band * k / q + k * k) / a,
                A1: 2 * (k * k - 1) / a, A2: (1 - k / q + k * k) / a);
            (k, q) = (Math.Tan(Math.PI * 38.1354709 / rate), 0.50032704);
            a = 1 + k / q + k * k;
            var pass = (A1: 2 * (k * k - 1) / a, A2: (1 - k / q + k * k) / a);
            double x1 = 0, x2 = 0, y1 = 0, y2 = 0, z1 = 0, z2 = 0;
            for (int i = channel; i < samples.Length; i += channels)
            {
                double x = samples[i], y = shelf.B0 * x + shelf.B1 * x1 + shelf.B2 * x2 - shelf.A1 * y1 - shelf.A2 * y2;
                double z = y - 2 * y1 + y2 - pass.A1 * z1 - pass.A2 * z2;
                (x2, x1, y2, y1, z2, z1) = (x1, x, y1, y, z1, z);
                sum += z * z;
            }
        }
        // One loudspeaker's sound comes out of two.
        return -0.691 + 10 * Math.Log10(Math.Max(1e-10, sum * (channels == 1 ? 2 : 1) / (samples.Length / channels)));
    }

    double[]? spectrum;

    /// <summary>Power by frequency, over the whole length.</summary>
    double[] Spectrum()
    {
        if (spectrum != null) return spectrum;
        spectrum = new double[window / 2];
        int frames = samples.Length / channels;
        for (int start = 0; start < Math.Max(1, frames - window / 2); start += window / 2)
        {
            System.Numerics.Complex[] part = new System.Numerics.Complex[window];
            // Short ones begin suddenly: that is their sound.
            for (int i = 0; i < window && start + i < frames; i++)
                part[i] = samples[(start + i) * channels] * (frames < 4 * window
                    ? 1 : 0.5 - 0.5 * Math.Cos(2 * Math.PI * i / window));
            Transform(part);
            for (int i = 0; i < spectrum.Length; i++)
                spectrum[i] += part[i].Real * part[i].Real + part[i].Imaginary * part[i].Imaginary;
        }
        return spectrum;
    }

    /// <summary>Of its power, how much lies in each band.</summary>
    internal double[] Shares()
    {
        double[] power = Spectrum(), shares = new double[edges.Length - 1];
        for (int i = 1; i < power.Length; i++)
        {
            int band = Array.FindIndex(edges, edge => i * (double)rate / window < edge) - 1;
            if (band >= 0) shares[band] += power[i];
        }
        double all = Math.Max(shares.Sum(), 1e-20);
        return [.. shares.Select(share => share / all)];
    }

    /// <summary>The strongest frequencies, apart from their neighbours.</summary>
    internal double[] Tones(int count)
    {
        double[] power = Spectrum();
        return [.. Enumerable.Range(2, power.Length - 4).Where(i => power[i] > power[i - 1] && power[i] >= power[i + 1])
            .OrderByDescending(i => power[i]).Take(count).Select(i => i * (double)rate / window)];
    }

    static void Transform(System.Numerics.Complex[] data)
    {
        for (int i = 1, k = 0; i < data.Length; i++)
        {
            int bit = data.Length >> 1;
            for (; (k & bit) != 0; bit >>= 1) k ^= bit;
            k ^= bit;
            if (i < k) (data[i], data[k]) = (data[k], data[i]);
        }
        for (int size = 2; size <= data.Length; size *= 2)
            for (int i = 0; i < data.Length; i += size)
                for (int k = 0; k < size / 2; k++)
                {
                    System.Numerics.Complex turn = System.Numerics.Complex.FromPolarCoordinates(1,
                        -2 * Math.PI * k / size) * data[i + k + size / 2];
                    (data[i + k], data[i + k + size / 2]) = (data[i + k] + turn, data[i + k] - turn);
                }
    }
}
