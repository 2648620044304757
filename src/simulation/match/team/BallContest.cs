namespace Simulation;

/// <summary>The contest for the ball as one team sees it: how soon its players reach the ball, compared with the opponents. Times
/// in ms.</summary>
[PartOfOwner]
sealed class BallContest
{
    [Scratch] readonly MatchTeam team;

    public BallContest(MatchTeam team) => this.team = team;

    /// <summary>Whether any player of the team can play the ball now.</summary>
    public bool CanPlayBall { get; private set; }
    /// <summary>The shortest `BallReach.GetReachTime` and `BallReach.GetInterceptTime` of all players.</summary>
    public int MinReachTime { get; private set; } = 100;
    public int MinInterceptTime { get; private set; } = 100;
    /// <summary>How much sooner this team reaches the ball than its opponents: above 1 if it is first.</summary>
    public SFix RawControlRatio { get; private set; } = SFix.kOne;
    /// <summary>`RawControlRatio` smoothed over time, from 0.5 (the opponents reach the ball much sooner) to 1.5 (this team
    /// does).</summary>
    public SFix ControlRatio { get; private set; } = SFix.kOne;
    /// <summary>Whether the team considers itself attacking.</summary>
    public bool IsInControl { get; private set; }

    public void Reset()
    {
        CanPlayBall = IsInControl = false;
        MinReachTime = MinInterceptTime = 100;
        RawControlRatio = ControlRatio = SFix.kOne;
    }

    public void SetControlRatio(SFix value) => ControlRatio = SFix.Clamp(value, SFix.kHalf, SFix.kOneAndHalf);

    /// <summary>Compares how soon both teams can play the ball. Call after the reach of all players has been updated.</summary>
    public void Update()
    {
        const int never = 100000, headStart = 1500;
        CanPlayBall = false;
        MinReachTime = MinInterceptTime = never;
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch()) continue;
            CanPlayBall |= player.Reach.CanPlayBall;
            MinReachTime = Math.Min(MinReachTime, (int)player.Reach.GetReachTime());
            MinInterceptTime = Math.Min(MinInterceptTime, (int)player.Reach.GetInterceptTime());
        }

        var match = team.GetMatch();
        var holder = match.GetHolder();
        if (holder != null || !match.IsClockRunning())
        {
            int side = holder?.GetTeamIndex() ?? match.GetControlSide();
            RawControlRatio = ControlRatio = side == team.GetIndex() ? SFix.kOneAndHalf : SFix.kHalf;
            return;
        }
        RawControlRatio = (SFix)(team.GetOpponent().GetMinReachTime() + headStart) / (MinReachTime + headStart);
        SFix maxChange = new SFix(5, 1000);
        SFix target = ControlRatio * 995 / 1000 + SFix.Clamp(RawControlRatio, SFix.kHalf, SFix.kOneAndHalf) * 5 / 1000;
        ControlRatio += SFix.Clamp(target - ControlRatio, -maxChange, maxChange);
    }

    /// <summary>Updates `IsInControl`. Right after taking the ball, a ratio of 0.9 is enough instead of 1.</summary>
    public void UpdateInControl()
    {
        const int fresh = 1200;
        const long high = 15000;
        var match = team.GetMatch();
        SFix threshold = (SFix.kOne - team.GetBallHolderTimeDecay(fresh, true)) / 10 + SFix.kDotNine;
        bool isOpponentsAlone = team.GetOpponent().CanPlayBallAlone() && match.GetControlSide() != team.GetIndex();
        IsInControl = (ControlRatio >= threshold || match.GetBall().PredictL(0).z >= high) && !isOpponentsAlone;
    }
}
