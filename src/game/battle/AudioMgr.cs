using Simulation;

namespace Game;

/// A match's sounds, in the order of the speakers in "Audio/Audios".
enum AudioSlot
{
    AwayAttackFailed, AwayFoul, Pass, Shot, HomeAttackFailed, HomeFoul, Whistle3Short, WhistleLong, WhistleShort,
    AwayGoal, HomeGoal,
}

/// Plays once in each tick what was asked for since the last one, and lets the crowd follow play.
public sealed class AudioMgr : Component
{
    const float silence = -80;
    /// The crowd rises when an attack comes so near to the goal line, in metres, it shouts when the ball is so near to the goal
    /// itself, and it calms down so many seconds later.
    const float danger = 27, chance = 19, breath = 1.8f;
    const string attack = "attack", shout = "chance";

    // As the template sets them; the snapshots are those of "mixer.txt".
    public Speaker[] audioSourceArray { get; set; } = [];
    public string cheers { get; set; } = "cheers";
    public string[] audianceArray { get; set; } = ["match"];
    public float tranDur { get; set; } = 1;

    readonly float?[] requests = new float?[Enum.GetValues<AudioSlot>().Length];
    readonly Queue<AudioPhase> phaseQueue = new();
    AudioPhase currentPhase;
    bool gameStarted, muted;
    int excited;
    float calm;

    public override int Order => 60;

    static MatchSimulation? Match => Launch.Instance.Alive()?.Match;

    public void GameStart()
    {
        Mixer.Blend(cheers, 3);
        gameStarted = true;
    }

    internal void Request(AudioSlot slot, float volume = 1) => requests[(int)slot] = volume;

    public void ChangeAudioPhase(AudioPhase phase) => phaseQueue.Enqueue(phase);

    /// Before the crowd begins: who opens the door hears little yet.
    protected override void OnCreate() => Mixer.Blend("quiet", 0);

    protected override void OnStart() => ApplySwitch(!GameSettings.Instance.MusicMode);

    protected override void OnDestroy() => Mixer.Master = 0;

    void ApplySwitch(bool mute)
    {
        muted = mute;
        Mixer.Master = mute ? silence : 0;
    }

    protected override void OnLateUpdate()
    {
        if (muted == GameSettings.Instance.MusicMode) ApplySwitch(!muted);
        // What nobody heard is not made up for; the crowd lives on in silence.
        if (muted) Array.Clear(requests);
        if (!gameStarted || Match?.IsGameOver() == true) return;
        while (phaseQueue.TryDequeue(out AudioPhase phase)) Enter(phase);
        for (int i = 0; i < requests.Length; i++)
        {
            if (requests[i] is not { } volume) continue;
            requests[i] = null;
            if (i >= audioSourceArray.Length) continue;
            audioSourceArray[i].Volume = volume;
            if ((AudioSlot)i is AudioSlot.Pass or AudioSlot.Shot) audioSourceArray[i].Pan = BallSounds.Side();
            audioSourceArray[i].Play();
        }
        if (currentPhase == AudioPhase.KickOff && Match is { } match) FollowPlay(match);
    }

    void Enter(AudioPhase phase)
    {
        switch (phase)
        {
            case AudioPhase.KickOff when currentPhase != AudioPhase.KickOff:
                Mixer.Blend(audianceArray[0], tranDur);
                currentPhase = phase;
                break;
            case AudioPhase.HomeGoal: Play(AudioSlot.HomeGoal); break;
            case AudioPhase.AwayGoal: Play(AudioSlot.AwayGoal); break;
        }

        void Play(AudioSlot slot)
        {
            if ((int)slot < audioSourceArray.Length) audioSourceArray[(int)slot].Play();
        }
    }

    void FollowPlay(MatchSimulation match)
    {
        Vector3 ball = match.GetBall().CurrentPos().ToSceneVector();
        int side = match.GetControlSide();
        float left = side < 0
            ? float.MaxValue : match.Defines.pitchHalfWL / 10000f + ball.X * match.GetTeam(side)!.GetDefendedSide();
        int wanted = !match.IsClockRunning() || left > danger ? 0 : new Vector2(left, ball.Z).Length() > chance ? 1 : 2;
        calm = wanted < excited ? calm + App.Delta : 0;
        if (wanted == excited || wanted < excited && calm < breath) return;
        Mixer.Blend(wanted switch { 2 => shout, 1 => attack, _ => audianceArray[0] }, wanted > excited ? 0.7f : 2.2f);
        (excited, calm) = (wanted, 0);
    }
}
