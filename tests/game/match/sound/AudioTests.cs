using Content;
using Engine;

namespace Game.Tests;

public sealed class AudioTests : HeadlessGameTest
{
    /// <summary>A match can start with the sound off. Sounds that were requested meanwhile are not played later.</summary>
    [Fact]
    public void SoundCanBeSwitchedOnAndOff()
    {
        GameSettings settings = GameSettings.Instance;
        settings.SetMusic(false);
        Speaker[] speakers = new Speaker[13];
        for (int i = 0; i < speakers.Length; i++)
            speakers[i] = new Node($"{i}").Add<Speaker>(x => x.Sound = Sound.FromSamples(new float[44100]));
        AudioMgr audio = new Node("Audios").Add<AudioMgr>(x => x.audioSourceArray = speakers);
        audio.GameStart();
        audio.Request(AudioSlot.Shot);
        App.Tick();
        Assert.Equal(-80, Mixer.MasterVolume);

        settings.SetMusic(true);
        App.Tick();
        Assert.Equal(0, Mixer.MasterVolume);
        Assert.DoesNotContain(speakers, speaker => speaker.Playing);

        audio.Request(AudioSlot.Shot, 0.3f);
        audio.Request(AudioSlot.Shot, 0.9f);
        App.Tick();
        Assert.Equal((true, 0.9f), (speakers[(int)AudioSlot.Shot].Playing, speakers[(int)AudioSlot.Shot].Volume));
        Assert.Single(speakers, speaker => speaker.Playing);
    }

    /// <summary>Each of the three volumes is independent of the others, and is saved.</summary>
    [Fact]
    public void TheCrowdHasItsOwnVolume()
    {
        float loudest = 0;
        Mixer.Recorder = samples => loudest = samples.Aggregate(loudest, (max, sample) => MathF.Max(max, MathF.Abs(sample)));
        float MeasurePeak(string group)
        {
            Speaker speaker = new Node(group).Add<Speaker>(x =>
                (x.Group, x.Loop, x.Sound) = (group, true, Sound.FromSamples([.. Enumerable.Repeat(0.5f, 4410)])));
            speaker.Play();
            loudest = 0;
            for (int i = 0; i < 6; i++) App.Tick();
            speaker.Node.Destroy();
            for (int i = 0; i < 30; i++) App.Tick();
            return loudest;
        }
        GameSettings settings = GameSettings.Instance;
        settings.SetMusic(true);
        settings.SetBgMusic(true);
        Mixer.FadeTo("match", 0);
        try
        {
            float fullVolume = MeasurePeak("songs"), effects = MeasurePeak("effects");
            settings.SetVolume("Crowd", 5);
            Assert.Equal((5, 10), (new GameSettings().GetVolume("Crowd"), new GameSettings().GetVolume("Match")));
            Assert.InRange(MeasurePeak("songs") / fullVolume, 0.2f, 0.5f);
            Assert.Equal(effects, MeasurePeak("effects"), 0.001f);
            settings.SetVolume("Crowd", 0);
            Assert.Equal(0, MeasurePeak("songs"));
        }
        finally
        {
            Mixer.Recorder = null;
            settings.SetVolume("Crowd", 10);
        }
    }

    /// <summary>Analyses the generated files, since nobody listens to them when they are built: a kick thumps between 80 and 250
    /// Hz and clicks above 2.5 kHz, a whistle has two close tones, and loops have no audible seam.</summary>
    [Theory]
    [InlineData("pass", 0.5, 0.1)]
    [InlineData("shot", 0.5, 0.1)]
    [InlineData("kick", 0.4, 0.08)]
    public void KicksThumpAndClick(string name, double thump, double click)
    {
        double[] shares = Analyse(name).BandShares();
        Assert.True(shares[1] > thump && shares[4] + shares[5] > click, string.Join(' ', shares));
    }

    [Fact]
    public void WhistlesHaveTwoTonesAndLoopsAreSeamless()
    {
        double[] tones = Analyse("whistle_long").PeakFrequencies(3);
        Assert.All(tones, tone => Assert.InRange(tone, 3400, 4100));
        Assert.True(tones.Max() - tones.Min() > 150);
        foreach (string loop in (string[])["crowd_calm", "crowd_far", "crowd_excited"]) Assert.True(Analyse(loop).LoopSeam < 0.5);
        foreach (string sound in (string[])["goal_home", "chance_home", "foul_away", "song_1", "net", "post", "skill"])
        {
            SoundAnalysis ear = Analyse(sound);
            Assert.True(ear.EndAmplitude < 0.01 && ear.Peak < 0, sound);
        }
    }

    static SoundAnalysis Analyse(string name)
    {
        Sound sound = Sound.Read(File.ReadAllBytes(Path.Combine(GameContent.FindFolder(), "Audio", name + ".wav")));
        return new([.. sound.Samples.Select(sample => sample / 32768f)], sound.Channels, sound.Rate);
    }
}
