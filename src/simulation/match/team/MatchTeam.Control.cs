namespace Simulation;

// The player who goes for the ball, and the players that users control.
public sealed partial class MatchTeam
{
    readonly List<TeamControlSlot> controlSlots = new(2);
    /// <summary>Indexes of `controlSlots`. The first one is the next to get another player.</summary>
    readonly List<int> slotOrder = new(2);
    /// <summary>The player who goes for the ball, whether a user or the AI plays him. Always a player on the pitch, unless the
    /// team has none left.</summary>
    MatchPlayer controlledPlayer = null!;
    MatchPlayer? switchCandidate;
    int switchCooldown = kSwitchCooldown;
    /// <summary>Whether to switch players because the user held the pressure button when the opponents passed.</summary>
    bool pressureSwitchPending;
    bool reselectPending;

    internal bool HasHumanControl { get; private set; }

    protected override void AddParts(List<ISnapshots> parts)
    {
        parts.AddRange(players);
        parts.AddRange(controlSlots);
    }

    /// <summary>The player who goes for the ball, whether a user or the AI plays him. For the user's player see
    /// `GetActiveSlotPlayer`.</summary>
    public MatchPlayer GetControlledPlayer() => controlledPlayer;
    /// <summary>The player whom the user gets by pressing the switch button.</summary>
    public MatchPlayer? GetSwitchCandidate() => switchCandidate;
    internal int GetControlSlotCount() => controlSlots.Count;
    /// <summary>Number of controllers that play this team; 0 while the AI plays for the user.</summary>
    internal int GetSlotOrderCount() => slotOrder.Count;
    /// <summary>The player whom the user controls; `null`: none.</summary>
    public MatchPlayer? GetActiveSlotPlayer() => controlSlots.Count > 0 ? controlSlots[0].GetPlayer() : null;
    /// <summary>Makes the team choose its controlled player from scratch.</summary>
    internal void RequestReselect() => reselectPending = true;
    /// <summary>Reserves the ball for the receiver of a pass, unless he has left the pitch.</summary>
    internal void SetFirstToBallOverride(MatchPlayer? player) =>
        firstToBallOverride = player?.IsOnPitch() == true ? player : null;

    /// <summary>Whether a user of this team is about to kick the ball or has just kicked it. Opponents can then no longer take
    /// it.</summary>
    internal bool IsKickProtected()
    {
        if (!HasHumanControl) return false;
        foreach (var slot in controlSlots)
        {
            if (slot.GetPlayer() is { } player && player.GetActiveController().IsKickDue
                && FixVector3.Distance(player.GetPosition(), match.GetBall().CurrentPos()) < GameDefines.kKickGuardReachL)
                return true;
        }
        // Shots may be blocked.
        return match.GetPossessionTeamIndex() == teamIndex && lastTouchAction.IsKick() && lastTouchAction != PlayerActionType.Shot
            && match.GetMatchTimeMs() <= GetBallHolderTime() + GameDefines.kKickGuard;
    }

    internal bool IsPlayerControlled(int index)
    {
        foreach (var slot in controlSlots)
            if (slot.GetPlayerIndex() == index) return true;
        return false;
    }

    /// <summary>Whether the opponents are taking their penalty in a shoot-out. The AI then plays the goalkeeper.</summary>
    internal bool IsDefendingInShootOut =>
        match.GetStatistics().ShootOut is { IsOn: true } shootOut && shootOut.Side != teamIndex;

    internal bool IsButtonHeld(ButtonFunction button)
    {
        foreach (var slot in controlSlots)
            if (slot.GetInputController().GetButton(button)) return true;
        return false;
    }

    internal SlotColour GetSlotColour(int index)
    {
        foreach (var slot in controlSlots)
            if (slot.GetPlayerIndex() == index) return slot.GetColour();
        return SlotColour.Default;
    }

    /// <summary>Lets a controller play this team, with the player who goes for the ball or a free teammate near it. If there is a
    /// slot without a player, that slot is used with its old controller and colour.</summary>
    internal void AddControlSlot(InputController controller, SlotColour colour)
    {
        int index = 0;
        while (index < controlSlots.Count && controlSlots[index].GetPlayer() != null) index++;
        if (index == controlSlots.Count) controlSlots.Add(new TeamControlSlot(this, controller, colour));

        var target = IsPlayerControlled(controlledPlayer.GetPlayerIndex()) ? FindFreePlayerNearBall() : controlledPlayer;
        controlSlots[index].Bind(target?.GetPlayerIndex() ?? -1);
        if (!slotOrder.Contains(index)) slotOrder.Add(index);
        HasHumanControl = true;
    }

    public void ResetControlSlots(bool clearList)
    {
        HasHumanControl = false;
        foreach (var slot in controlSlots) slot.Release();
        if (clearList) controlSlots.Clear();
        slotOrder.Clear();
    }

    MatchPlayer? FindFreePlayerNearBall()
    {
        var keeper = FindGoalkeeper();
        return DribbleEvaluator.FindNearestTeamPlayer(this, match.GetBall().PredictL(0).FlattenZ(), true,
            keeper != null && IsAiGoalkeeper(keeper) ? keeper : null);
    }

    /// <summary>Whether the player is the goalkeeper and the AI must play him. Users only control him while their team has the
    /// ball: nobody could time a save with stick and buttons.</summary>
    bool IsAiGoalkeeper(MatchPlayer player)
    {
        if (!player.IsGoalkeeper()) return false;
        if (match.IsPlayStopped()) return positioning.GetSetPieceTaker() != player;
        if (match.GetHolder() is { } holder) return holder != player;
        // After a rebound off the goalkeeper or a teammate, the opponents' attack is not over.
        return match.GetPossessionTeamIndex() != teamIndex || ballHolder?.GetTouchKind() == BallTouchKind.Accidental;
    }

    void AssignIdleSlots()
    {
        if (!match.IsHoldFlagSet()) return;
        foreach (var slot in controlSlots)
            if (slot.GetPlayer() == null && slot.GetInputController().IsManualControl())
                slot.Bind(FindFreePlayerNearBall()?.GetPlayerIndex() ?? -1);
    }

    /// <summary>Gives a user control of the player who can play the ball. If the next slot already controls the player on the
    /// ball, the one after it is used. Called before the team's own `Step`.</summary>
    internal void RotateSlots()
    {
        if (!match.IsHoldFlagSet() || slotOrder.Count == 0) return;
        if (slotOrder.Count > 1)
        {
            var first = controlSlots[slotOrder[0]].GetPlayer();
            if (first != null && first == match.GetPossessionPlayer()) MoveFirstSlotBack();
        }
        if (IsPlayerControlled(controlledPlayer.GetPlayerIndex()) || IsAiGoalkeeper(controlledPlayer)) return;
        if (controlledPlayer.Reach.CanPlayBall || match.IsPlayStopped() && !controlledPlayer.IsGoalkeeper())
            SetControlledPlayer(controlledPlayer);
    }

    void MoveFirstSlotBack()
    {
        int first = slotOrder[0];
        slotOrder.RemoveAt(0);
        slotOrder.Add(first);
    }

    internal void SetControlledPlayer(MatchPlayer player)
    {
        SetFocusPlayer(null);
        if (slotOrder.Count > 0 && !IsPlayerControlled(player.GetPlayerIndex()) && !IsAiGoalkeeper(player))
        {
            controlSlots[slotOrder[0]].Bind(player.GetPlayerIndex());
            MoveFirstSlotBack();
        }
        controlledPlayer = player;
    }

    /// <summary>Passes control of a player who is leaving the pitch to the nearest free teammate.</summary>
    internal void HandOverControl(MatchPlayer player)
    {
        foreach (var slot in controlSlots)
        {
            if (slot.GetPlayer() != player) continue;
            var next = DribbleEvaluator.FindNearestTeamPlayer(this, player.GetPosition(), true, player);
            slot.Bind(next?.GetPlayerIndex() ?? -1);
        }
    }

    static bool IsSwitchPressed(TeamControlSlot slot) =>
        slot.GetInputController().IsNewlyPressed(ButtonFunction.e_ButtonFunction_Switch);

    MatchPlayer? FindSwitchCandidate()
    {
        if (match.GetStatistics().ShootOut.IsOn) return null;
        bool inControlOfPlay = match.GetControlSide() == teamIndex;
        var first = GetFirstToBall();
        MatchPlayer? candidate;
        if (inControlOfPlay && !controlledPlayer.HeldBySlot) candidate = controlledPlayer;
        else if (inControlOfPlay && first is { HeldBySlot: false }) candidate = first;
        else if (FindNearestToDribbler() is { HeldBySlot: false } nearest) candidate = nearest;
        else candidate = DribbleEvaluator.ChooseSupportPlayer(match, this, true);
        return candidate == null || candidate.HeldBySlot || candidate.IsGoalkeeper() ? null : candidate;
    }

    /// <summary>Finds the player nearest to an opponent with the ball at his feet; `null`: there is no such opponent.</summary>
    MatchPlayer? FindNearestToDribbler()
    {
        const long atHisFeet = 30000;
        FixVector3 ball = match.GetBall().PredictL(0);
        return match.GetPossessionPlayer() is { } owner && owner.GetTeam() != this
            && FixVector3.Distance(owner.GetPosition(), ball) < atHisFeet
            ? DribbleEvaluator.FindNearestTeamPlayer(this, ball.FlattenZ(), false, FindGoalkeeper())
            : null;
    }

    internal void UpdateControlledPlayer()
    {
        switchCandidate = null;
        foreach (var slot in controlSlots)
        {
            if (match.IsHoldFlagSet()) UpdateSlot(slot);
            else slot.Release();
        }
        ChooseControlledPlayer();
    }

    void UpdateSlot(TeamControlSlot slot)
    {
        var held = slot.GetPlayer();
        if (held == null) return;
        if (IsAiGoalkeeper(held))
        {
            slot.Bind(FindFreePlayerNearBall()?.GetPlayerIndex() ?? -1);
            return;
        }
        var input = slot.GetInputController();
        switchCooldown = Math.Max(0, switchCooldown - GameDefines.kLogicFrameTime);
        bool pressed = IsSwitchPressed(slot);
        if (pressed) switchCooldown = kSwitchCooldown;
        if (input.IsManualControl())
        {
            switchCandidate = FindSwitchCandidate();
            if (switchCooldown == 0 && input.GetButton(ButtonFunction.e_ButtonFunction_Pressure) && HasOpponentPassed())
                pressureSwitchPending = true;
        }

        bool canSwitch = held != GetFirstToBall() || held != controlledPlayer || contest.RawControlRatio < SFix.kOne;
        if (!(pressureSwitchPending || pressed) || !canSwitch || held.Reach.IsFirstToBall) return;
        pressureSwitchPending = false;
        input.SetPreviousButton(ButtonFunction.e_ButtonFunction_Switch, true);
        if (switchCandidate != null) slot.Bind(switchCandidate.GetPlayerIndex());
    }

    internal bool HasOpponentPassed()
    {
        if (!match.IsClockRunning() || match.Possession.GetPreviousOwnerId() < 0) return false;
        var from = match.Possession.GetPreviousOwner();
        var to = match.GetPossessionPlayer();
        return from != null && to != null && from != to && from.GetTeam() == to.GetTeam() && to.GetTeam() != this;
    }

    /// <summary>Chooses the player who goes for the ball. Another one must reach it clearly sooner than the current one, or the
    /// choice would flicker.</summary>
    void ChooseControlledPlayer()
    {
        var next = GetFirstToBall();
        if (next == null) return;
        if (reselectPending || firstToBallOverride != null)
        {
            if (next != controlledPlayer)
            {
                next.ResetAiState();
                controlledPlayer.ResetAiState();
            }
            SetControlledPlayer(next);
            reselectPending = false;
            return;
        }
        if (next == controlledPlayer) return;

        const int headStart = 500, clearLead = 100;
        int ownTime = (int)controlledPlayer.Reach.GetInterceptTime();
        SFix ratio = (SFix)((int)next.Reach.GetInterceptTime() + headStart) / (ownTime + headStart);
        if (next.Reach.CanPlayBall) ratio /= 2;
        if (controlledPlayer.Reach.CanPlayBall) ratio *= new SFix(24, 10);
        if (next.HeldBySlot) ratio *= SFix.kDotEight;
        if (controlledPlayer.HeldBySlot) ratio /= SFix.kDotEight;
        if (ownTime < GetOpponent().contest.MinInterceptTime - clearLead && !next.HeldBySlot)
            ratio = (ratio + SFix.kDotTwo) * new SFix(12, 10);
        if (ratio >= SFix.kDotNine) return;

        next.ResetAiState();
        controlledPlayer.ResetAiState();
        controlledPlayer = next;
    }

    public MatchPlayer? GetFirstToBall()
    {
        if (firstToBallOverride != null) return firstToBallOverride;
        MatchPlayer? best = null;
        uint bestTime = 10000000;
        foreach (var player in players)
        {
            if (!player.IsOnPitch() || player.Reach.GetInterceptTime() >= bestTime) continue;
            best = player;
            bestTime = player.Reach.GetInterceptTime();
        }
        return best;
    }

    internal int GetFirstToBallIndex() => GetFirstToBall()?.GetPlayerIndex() ?? -1;
}
