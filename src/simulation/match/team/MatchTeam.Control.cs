namespace Simulation;

// Whom the side is about, and whom its people steer.
public sealed partial class MatchTeam
{
    readonly List<TeamControlSlot> controlSlots = new(2);
    /// <summary>Slots waiting for the next player; the first one gets him.</summary>
    readonly List<int> slotOrder = new(2);
    /// <summary>Always on the pitch while anybody is.</summary>
    MatchPlayer controlledPlayer = null!;
    MatchPlayer? switchCandidate;
    int switchCooldown = kCooldown;
    /// <summary>Asked for with the pressure button while the opponents pass.</summary>
    bool pressureSwitchPending;
    bool reselectPending;

    /// <summary>A person plays this side.</summary>
    public bool HasHumanControl { get; private set; }

    protected override void AddParts(List<ISnapshots> parts)
    {
        parts.AddRange(players);
        parts.AddRange(controlSlots);
    }

    public MatchPlayer GetControlledPlayer() => controlledPlayer;
    public MatchPlayer? GetSwitchCandidate() => switchCandidate;
    public int GetControlSlotCount() => controlSlots.Count;
    /// <summary>0 while the computer plays for the person.</summary>
    public int GetSlotOrderCount() => slotOrder.Count;
    public MatchPlayer? GetActiveSlotPlayer() => controlSlots.Count > 0 ? controlSlots[0].GetPlayer() : null;
    /// <summary>The next choice of a controlled player is made afresh.</summary>
    public void RequestReselect() => reselectPending = true;
    /// <summary>The ball is for him, unless he has left the pitch since it was meant for him.</summary>
    public void SetFirstToBallOverride(MatchPlayer? player) => firstToBallOverride = player?.IsOnPitch() == true ? player : null;

    /// <summary>A person of this side is about to hit the ball, or has just done it: whoever goes for it now comes too
    /// late.</summary>
    public bool GuardsKick()
    {
        if (!HasHumanControl) return false;
        foreach (var slot in controlSlots)
        {
            if (slot.GetPlayer() is { } player && player.GetActiveController().IsKickDue
                && FixVector3.Distance(player.GetPosition(), match.GetBall().CurrentPos()) < GameDefines.kKickGuardReachL)
                return true;
        }
        // A shot may be blocked.
        return match.GetPossessionTeamIndex() == teamIndex && lastTouchAction.IsKick() && lastTouchAction != PlayerActionType.Shot
            && match.GetMatchTimeMs() <= GetBallHolderTime() + GameDefines.kKickGuard;
    }

    public bool IsPlayerControlled(int index)
    {
        foreach (var slot in controlSlots)
            if (slot.GetPlayerIndex() == index) return true;
        return false;
    }

    /// <summary>The others take their penalty, and its keeper does what he can.</summary>
    public bool LooksOn => match.GetStatistics().ShootOut is { IsOn: true } shootOut && shootOut.Side != teamIndex;

    /// <summary>One of its people holds this button.</summary>
    public bool IsHeld(ButtonFunction button)
    {
        foreach (var slot in controlSlots)
            if (slot.GetInputController().GetButton(button)) return true;
        return false;
    }

    public SlotColour GetSlotColour(int index)
    {
        foreach (var slot in controlSlots)
            if (slot.GetPlayerIndex() == index) return slot.GetColour();
        return SlotColour.Default;
    }

    /// <summary>A slot without a player keeps its own controller and colour and serves again.</summary>
    public void AddControlSlot(InputController controller, SlotColour colour)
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
            keeper != null && KeepsGoal(keeper) ? keeper : null);
    }

    /// <summary>A keeper is a person's only while his side has the ball: no stick and no button would save a shot, by himself he
    /// does.</summary>
    bool KeepsGoal(MatchPlayer player)
    {
        if (!player.IsGoalkeeper()) return false;
        if (match.IsPlayStopped()) return positioning.GetSetPieceTaker() != player;
        if (match.GetHolder() is { } holder) return holder != player;
        // What bounces off him or a team-mate is still the others' attack.
        return match.GetPossessionTeamIndex() != teamIndex || ballHolder?.GetTouchKind() == BallTouchKind.Accidental;
    }

    void AssignIdleSlots()
    {
        if (!match.IsHoldFlagSet()) return;
        foreach (var slot in controlSlots)
            if (slot.GetPlayer() == null && slot.GetInputController().IsManualControl())
                slot.Bind(FindFreePlayerNearBall()?.GetPlayerIndex() ?? -1);
    }

    /// <summary>Before the side's own step: the slot that has the ball waits longest for another player.</summary>
    public void RotateSlots()
    {
        if (!match.IsHoldFlagSet() || slotOrder.Count == 0) return;
        if (slotOrder.Count > 1)
        {
            var first = controlSlots[slotOrder[0]].GetPlayer();
            if (first != null && first == match.GetPossessionPlayer()) MoveFirstSlotBack();
        }
        if (IsPlayerControlled(controlledPlayer.GetPlayerIndex()) || KeepsGoal(controlledPlayer)) return;
        if (controlledPlayer.Reach.CanPlayBall || match.IsPlayStopped() && !controlledPlayer.IsGoalkeeper())
            SetControlledPlayer(controlledPlayer);
    }

    void MoveFirstSlotBack()
    {
        int first = slotOrder[0];
        slotOrder.RemoveAt(0);
        slotOrder.Add(first);
    }

    public void SetControlledPlayer(MatchPlayer player)
    {
        SetFocusPlayer(null);
        if (slotOrder.Count > 0 && !IsPlayerControlled(player.GetPlayerIndex()) && !KeepsGoal(player))
        {
            controlSlots[slotOrder[0]].Bind(player.GetPlayerIndex());
            MoveFirstSlotBack();
        }
        controlledPlayer = player;
    }

    /// <summary>He leaves the pitch: the nearest free team-mate takes over.</summary>
    public void HandOverControl(MatchPlayer player)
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

    /// <summary>Whoever stands nearest to an opponent with the ball at his feet is to press him.</summary>
    MatchPlayer? FindNearestToDribbler()
    {
        const long atHisFeet = 30000;
        FixVector3 ball = match.GetBall().PredictL(0);
        return match.GetPossessionPlayer() is { } owner && owner.GetTeam() != this
            && FixVector3.Distance(owner.GetPosition(), ball) < atHisFeet
            ? DribbleEvaluator.FindNearestTeamPlayer(this, ball.FlattenZ(), false, FindGoalkeeper())
            : null;
    }

    public void UpdateControlledPlayer()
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
        if (KeepsGoal(held))
        {
            slot.Bind(FindFreePlayerNearBall()?.GetPlayerIndex() ?? -1);
            return;
        }
        var input = slot.GetInputController();
        switchCooldown = Math.Max(0, switchCooldown - GameDefines.kLogicFrameTime);
        bool pressed = IsSwitchPressed(slot);
        if (pressed) switchCooldown = kCooldown;
        if (input.IsManualControl())
        {
            switchCandidate = FindSwitchCandidate();
            if (switchCooldown == 0 && input.GetButton(ButtonFunction.e_ButtonFunction_Pressure) && HasOpponentPassed())
                pressureSwitchPending = true;
        }

        bool free = held != GetFirstToBall() || held != controlledPlayer || rawControlRatio < SFix.kOne;
        if (!(pressureSwitchPending || pressed) || !free || held.Reach.IsFirstToBall) return;
        pressureSwitchPending = false;
        input.SetPreviousButton(ButtonFunction.e_ButtonFunction_Switch, true);
        if (switchCandidate != null) slot.Bind(switchCandidate.GetPlayerIndex());
    }

    internal bool HasOpponentPassed()
    {
        if (!match.IsClockRunning() || match.GetPreviousOwnerId() < 0) return false;
        var from = match.GetPreviousOwner();
        var to = match.GetPossessionPlayer();
        return from != null && to != null && from != to && from.GetTeam() == to.GetTeam() && to.GetTeam() != this;
    }

    /// <summary>A new player has to be clearly sooner at the ball, or the choice would flicker.</summary>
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
        int own = (int)controlledPlayer.Reach.GetInterceptTime();
        SFix ratio = (SFix)((int)next.Reach.GetInterceptTime() + headStart) / (own + headStart);
        if (next.Reach.CanPlayBall) ratio /= 2;
        if (controlledPlayer.Reach.CanPlayBall) ratio *= new SFix(24, 10);
        if (next.HeldBySlot) ratio *= SFix.kDotEight;
        if (controlledPlayer.HeldBySlot) ratio /= SFix.kDotEight;
        if (own < GetOpponent().minInterceptTime - clearLead && !next.HeldBySlot)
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

    public int GetFirstToBallIndex() => GetFirstToBall()?.GetPlayerIndex() ?? -1;
}
