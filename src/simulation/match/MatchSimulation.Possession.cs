namespace Simulation;

/// Who has the ball, who had it, who is close to it.
public sealed partial class MatchSimulation
{
    /// The dribbler; kept while the ball is loose.
    public MatchPlayer? GetPossessionPlayer() => ballOwner;
    /// Has the ball in his hands.
    public MatchPlayer? GetHolder() => ballHolder;
    /// Was SetBallHolder.
    public void SetHolder(MatchPlayer? player) => ballHolder = player;
    public void SetLastPasser(MatchPlayer? player) => lastPasser = player;
    public int GetPossessionTeamIndex() => possessionSide;
    public int GetControlSide() => controlSide;
    public int GetEventSide() => scoringSide;
    public int GetPreviousOwnerId() => previousOwnerId;
    public MatchPlayer? GetPreviousOwner() => FindPlayerById(previousOwnerId);
    public int GetLastTouchSide(BallTouchKind kind) => lastTouchSide[(int)kind];

    /// Side 0 while nobody has the ball.
    public MatchTeam GetPossessionTeam() => teams[possessionSide < 0 ? 0 : possessionSide];
    /// The last of the side in possession who took the ball.
    public MatchPlayer? GetPossessionTeamLeadPlayer() => GetPossessionTeam().GetBallHolder();

    public SFix GetPossessionHolderTimeDecay(int duration, bool useSecond, ulong now) =>
        GetPossessionTeam().GetBallHolderTimeDecay(duration, useSecond, now);

    /// A side touched the ball.
    public void RecordTouch(int side, BallTouchKind kind)
    {
        lastTouchSide[(int)kind] = side;
        possessionSide = side;
        if (Options.HasRule(MatchRuleFlags.Offside)) referee.CheckOffside();
    }

    /// `receiver` took the ball: from an opponent it was a steal, unless that was a shot.
    public void RecordPassIntercepted(MatchPlayer receiver)
    {
        var loser = GetPossessionTeamLeadPlayer();
        if (loser == null || loser.GetTeamIndex() == receiver.GetTeamIndex()) return;
        if (pairEvent?.shooter == loser) return;
        statistics.AddSteals(receiver.GetTeamIndex(), receiver);
        statistics.AddPassFails(loser.GetTeamIndex(), loser.GetPlayerData());
    }

    /// How play leaned over the last seconds: below 0 towards the goal at negative x.
    public SFix GetAverageBalance() => balanceWindow.Count() == 0 ? default : balanceSum / balanceWindow.Count();

    // The shot that waits for the keeper

    /// For whoever counts a shot on target.
    public PlayerPairEvent OpenPairEvent() => pairEvent ??= new PlayerPairEvent();

    /// A player took the ball, play stopped, or time passed.
    public void UpdatePairEvent(MatchPlayer? player, SetPieceType kind)
    {
        if (pairEvent is not { isFree: false } shot) return;
        if (kind != SetPieceType.None)
        {
            Close(credited: kind != SetPieceType.KickOff);
        }
        else if (player != null && player.GetTeamIndex() != shot.side && player.IsGoalkeeper())
        {
            if (player == ballHolder)
            {
                shot.keeper = player;
                Close(credited: true);
            }
            else if (shot.keeper == null)
            {
                shot.keeper = player;
                shot.keeperTime = stepClock;
            }
        }
        else if (player != null || shot.shotTime + shot.window < stepClock || shot.keeper != null && shot.keeperTime + 500 < stepClock)
        {
            Close(credited: true);
        }

        void Close(bool credited)
        {
            if (credited) shot.keeper?.CreditSave();
            shot.Reset();
        }
    }
}
