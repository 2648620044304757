using Engine;

namespace Game.Tests;

public sealed class AudioTests
{
    /// A match may begin in silence; what was asked for meanwhile is not made up for.
    [Fact]
    public void The_switch_holds_from_the_start_and_both_ways()
    {
        GameSettings settings = GameSettings.Instance;
        if (Assets.Folders.Count == 0) Assets.AddFolder(GameContent.FindFolder());
        App.Start(false);
        try
        {
            settings.SetMusic(false);
            Speaker[] speakers = new Speaker[13];
            for (int i = 0; i < speakers.Length; i++) speakers[i] = new Node($"{i}").Add<Speaker>(one => one.Sound = Sound.From(new float[44100]));
            AudioMgr audio = new Node("Audios").Add<AudioMgr>(one => one.audioSourceArray = speakers);
            audio.GameStart();
            audio.Request(AudioSlot.Shot);
            App.Tick();
            Assert.Equal(-80, Mixer.Master);

            settings.SetMusic(true);
            App.Tick();
            Assert.Equal(0, Mixer.Master);
            Assert.DoesNotContain(speakers, one => one.Playing);

            audio.Request(AudioSlot.Shot, 0.3f);
            audio.Request(AudioSlot.Shot, 0.9f);
            App.Tick();
            Assert.Equal((true, 0.9f), (speakers[(int)AudioSlot.Shot].Playing, speakers[(int)AudioSlot.Shot].Volume));
            Assert.Single(speakers, one => one.Playing);
        }
        finally
        {
            settings.SetMusic(true);
            App.Stop();
        }
    }
}
