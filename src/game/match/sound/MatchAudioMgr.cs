using Simulation;

namespace Game;

/// <summary>Plays the sounds that belong to the match's signals. Silent without an `AudioMgr`.</summary>
public sealed class MatchAudioMgr : Component
{
    public static MatchAudioMgr? Instance { get; private set; }

    AudioMgr? audioMgr;

    AudioMgr? Audio => audioMgr.Alive();

    protected override void OnCreate()
    {
        if (Instance.Alive() == null) Instance = this;
    }

    protected override void OnDestroy() => Clear();

    /// <summary>Loads the sounds into the scene.</summary>
    public void InitAuido() => audioMgr = Assets.Make("Audio/Audios", App.Scene)?.Find<AudioMgr>();

    public void Clear()
    {
        if (Audio != null) audioMgr!.Node.Destroy();
        audioMgr = null;
        if (Instance == this) Instance = null;
    }

    internal void Listen(MatchSignalHub signals)
    {
        signals.On(MatchSignalKind.Whistle, this, signal =>
        {
            if (signal.A == 3) PlayWhistle3Short();
            else if (signal.A == 0) PlayWhistleLong();
            else PlayWhistleShort();
        });
        // Includes the kick-off after a goal.
        signals.On(MatchSignalKind.RestartBegins, this, signal =>
        {
            SetIsShoot(false);
            SetPossessionID(-1);
            if (signal.A == (long)SetPieceType.KickOff) PlayWhistleShort();
        });
        // Keeps track of the team that has the ball, and of shots that were only deflected.
        signals.On(MatchSignalKind.KickSound, this, signal =>
        {
            var how = (PlayerActionType)signal.B;
            if (signal.C == 1) PlayHeader(signal.A / 100f);
            else Ball?.Touch(how, signal.A / 100f);
            if (how == PlayerActionType.Deflect)
            {
                Audio?.ReactToTouch(signal.Side, signal.Player);
                return;
            }
            SetPossessionID(signal.Side);
            SetIsShoot(how is PlayerActionType.Shot or PlayerActionType.ChipShot);
        });
        signals.On(MatchSignalKind.PeriodEnds, this, signal => Audio?.EndPeriod((MatchPeriod)signal.A));
        signals.On(MatchSignalKind.BallSound, this, signal =>
        {
            if (signal.B == (long)BallObstacle.GoalFrame) PlayGoalPost(signal.A / 100f);
            else Ball?.PlayImpact((BallObstacle)signal.B, signal.A / 100f);
        });
        signals.On(MatchSignalKind.PassSound, this, signal => PlayPass(signal.A / 100f));
        signals.On(MatchSignalKind.ShotSound, this, signal => PlayShoot(signal.A / 100f));
        signals.On(MatchSignalKind.AttackFailedSound, this, signal =>
        {
            if (signal.Side == 0) PlayHomeAtkFail();
            else
            {
                PlayAwayAtkFail();
                Audio?.Request(AudioSlot.Applause, 0.35f);
            }
        });
        // Supporters of the fouled player's team protest, louder for a penalty.
        signals.On(MatchSignalKind.Foul, this, signal =>
        {
            float volume = signal.A == 1 ? 1 : 0.5f;
            if (signal.Side == 0) PlayAwayFoul(volume);
            else PlayHomeFoul(volume);
        });
        signals.On(MatchSignalKind.YellowCard, this, signal => Audio?.ReactToCard(signal.Side, false));
        signals.On(MatchSignalKind.RedCard, this, signal => Audio?.ReactToCard(signal.Side, true));
        signals.On(MatchSignalKind.CrowdPhase, this, signal => ChangeAudioPhase((AudioPhase)signal.A));
    }

    /// <summary>Repeats a sound in the slow motion of a replay.</summary>
    internal void PlaySlowed(string sound, float pace) => Ball?.PlaySlowed(sound, pace);

    BallSounds? Ball => Audio?.Node.Find<BallSounds>("ball");

    public void GameStart() => Audio?.GameStart();
    public void PlayWhistleShort() => Audio?.Request(AudioSlot.WhistleShort);
    public void PlayWhistleLong() => Audio?.Request(AudioSlot.WhistleLong);
    public void PlayWhistle3Short() => Audio?.Request(AudioSlot.Whistle3Short);
    public void PlayPass(float volume) => Audio?.Request(AudioSlot.Pass, volume);
    public void PlayShoot(float volume) => Audio?.Request(AudioSlot.Shot, volume);
    public void PlayHeader(float volume) => Ball?.Touch(PlayerActionType.Header, volume);

    /// <summary>Plays the sound of the ball on the goal frame, and the crowd's reaction.</summary>
    public void PlayGoalPost(float force)
    {
        Ball?.PlayImpact(BallObstacle.GoalFrame, force);
        Audio?.ReactToFrameHit();
    }

    public void SetIsShoot(bool shot)
    {
        if (Audio != null) audioMgr!.IsShoot = shot;
    }

    public void SetPossessionID(int side)
    {
        if (Audio != null) audioMgr!.PossessionID = side;
    }

    public void PlayHomeFoul(float volume) => Audio?.Request(AudioSlot.HomeFoul, volume);
    public void PlayAwayFoul(float volume) => Audio?.Request(AudioSlot.AwayFoul, volume);
    public void PlayHomeAtkFail() => Audio?.Request(AudioSlot.HomeAttackFailed);
    public void PlayAwayAtkFail() => Audio?.Request(AudioSlot.AwayAttackFailed);
    public void ChangeAudioPhase(AudioPhase phase) => Audio?.ChangeAudioPhase(phase);
}
