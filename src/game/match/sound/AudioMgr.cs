using Simulation;

namespace Game;

/// <summary>Sounds of a match, in the order of the speakers in "Audio/Audios".</summary>
enum AudioSlot
{
    AwayAttackFailed, AwayFoul, Pass, Shot, HomeAttackFailed, HomeFoul, Whistle3Short, WhistleLong, WhistleShort,
    AwayGoal, HomeGoal, Applause, Jeers,
}

/// <summary>Plays the sounds requested since the last tick, and lets the crowd react to play.</summary>
public sealed partial class AudioMgr : MatchComponent
{
    /// <summary>Random variation of the pitch, so that no two sounds are alike.</summary>
    const float pitchVariation = 0.05f;

    // Set by the scene's template. `cheers` and `audianceArray` name mixer snapshots, which "mixer.txt" defines.
    public Speaker[] audioSourceArray { get; set; } = [];
    public string cheers { get; set; } = "cheers";
    public string[] audianceArray { get; set; } = ["match"];
    public float tranDur { get; set; } = 1;

    readonly float?[] playRequests = new float?[Enum.GetValues<AudioSlot>().Length];
    readonly Queue<AudioPhase> phaseQueue = new();
    AudioPhase currentPhase;
    readonly Random random = new(5);
    bool gameStarted, muted;

    public override int Order => 60;

    public void GameStart()
    {
        Blend(cheers, 3);
        gameStarted = true;
    }

    internal void Request(AudioSlot slot, float volume = 1) => playRequests[(int)slot] = volume;

    public void ChangeAudioPhase(AudioPhase phase) => phaseQueue.Enqueue(phase);

    /// <summary>Silences the crowd until it fades in.</summary>
    protected override void OnCreate() => Mixer.FadeTo("quiet", 0);

    protected override void OnStart() => ApplySwitch(!GameSettings.Instance.MusicMode);

    protected override void OnDestroy() => Mixer.MasterVolume = 0;

    void ApplySwitch(bool mute)
    {
        muted = mute;
        Mixer.MasterVolume = mute ? Mixer.Silence : 0;
    }

    protected override void OnLateUpdate()
    {
        if (muted == GameSettings.Instance.MusicMode) ApplySwitch(!muted);
        // While muted, requested sounds are dropped, but the crowd's mood still follows play.
        if (muted) Array.Clear(playRequests);
        if (!gameStarted) return;
        if (UpdatePause() || Match?.IsGameOver() == true) return;
        while (phaseQueue.TryDequeue(out AudioPhase phase)) Enter(phase);
        for (int i = 0; i < playRequests.Length; i++)
        {
            if (playRequests[i] is not { } volume) continue;
            playRequests[i] = null;
            Play((AudioSlot)i, volume);
        }
        if (currentPhase == AudioPhase.KickOff && Match is { } match) FollowPlay(match);
    }

    void Play(AudioSlot slot, float volume)
    {
        if ((int)slot >= audioSourceArray.Length) return;
        Speaker speaker = audioSourceArray[(int)slot];
        speaker.Volume = volume;
        speaker.Pitch = 1 + pitchVariation * (2 * random.NextSingle() - 1);
        if (slot is AudioSlot.Pass or AudioSlot.Shot)
            (speaker.Volume, speaker.Pan) = (volume * BallSounds.GetBallVolume(Scene), BallSounds.GetBallPan(Scene));
        speaker.Play();
    }

    void Enter(AudioPhase phase)
    {
        switch (phase)
        {
            case AudioPhase.KickOff when currentPhase != AudioPhase.KickOff:
                Blend(audianceArray[0], tranDur);
                currentPhase = phase;
                Play(AudioSlot.Applause, 0.8f);
                break;
            // The home crowd rises when its team gets close, and holds its breath when the visitors do.
            case AudioPhase.HomeCrit: Enter(chance, moods[chance].Rises); break;
            case AudioPhase.AwayCrit: Enter(fear, moods[fear].Rises); break;
            case AudioPhase.HomeGoal:
                (goalMood, goalMoodLeft) = (joy, afterGoal);
                Play(AudioSlot.HomeGoal, 1);
                break;
            // A few away supporters cheer, all others groan and fall silent.
            case AudioPhase.AwayGoal:
                (goalMood, goalMoodLeft) = (grief, afterAwayGoal);
                Play(AudioSlot.AwayGoal, 1);
                Play(AudioSlot.HomeAttackFailed, 1);
                break;
        }
    }
}
