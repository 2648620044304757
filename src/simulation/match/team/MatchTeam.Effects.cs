namespace Simulation;

// Takers, places in the formation, and what skills do to the whole side.
public sealed partial class MatchTeam
{
    [Scratch] readonly FormationEntry scratchFormationEntry = new();
    /// The place in the formation that the stand-in of a sent-off keeper fills.
    int keeperSlot;

    /// Ground of the matches with five on each side.
    const int kFiveASide = 4;

    bool staminaDrainExpiring;
    SFix capacityEffectAmount;
    /// Until the opposing keeper touches the ball.
    bool capacityEffectArmed;
    MatchPlayer? capacityEffectKeeper;

    public SFix StaminaDrain { get; private set; }
    /// 0 or less: no effect.
    public SFix CapacityEffectValue { get; private set; }

    public MatchPlayer ChooseSetPieceTaker(SetPieceType kind)
    {
        int id = GetTakerId(kind);
        if (id != 0)
        {
            foreach (var player in players)
                if (player.IsOnPitch() && player.GetPlayerData().DatabaseID == id) return player;
            MatchDebugLog.Log("没有找到{0} 的罚球球员{1}", kind, id); // the taker is not on the pitch
        }
        return DribbleEvaluator.FindNearestTeamPlayer(this, match.GetBall().PredictL(0).FlattenZ(), false, null) ?? controlledPlayer;
    }

    /// 0: whoever is nearest.
    int GetTakerId(SetPieceType kind)
    {
        const long ownPart = 100000;
        var story = match.Options.MatchBG;
        if (story is { StartTakerPosition: > 0 } && story.StartRestartType == GetStoryCode(kind))
        {
            int storyId = GetStoryTakerDatabaseId(story.StartTakerPosition);
            if (storyId != 0) return storyId;
        }
        var ball = match.GetBall().PredictL(0);
        return kind switch
        {
            SetPieceType.Penalty => teamData.PenaltyPlayerDatabaseID,
            SetPieceType.Corner => ball.y * GetAttackDirection() < 0
                ? teamData.RightCornerPlayerDatabaseID : teamData.LeftCornerPlayerDatabaseID,
            SetPieceType.FreeKick when ball.x * GetAttackDirection() > ownPart => teamData.FreeKickPlayerDatabaseID,
            _ => 0,
        };
    }

    static int GetStoryCode(SetPieceType kind) => kind switch
    {
        SetPieceType.KickOff => 1,
        SetPieceType.ThrowIn => 2,
        SetPieceType.Corner => 3,
        SetPieceType.Penalty => 4,
        SetPieceType.FreeKick => 5,
        SetPieceType.GoalKick => 6,
        _ => -1,
    };

    /// Slots count from 1; 99 is a guest who plays under no slot.
    public int GetStoryTakerDatabaseId(int slot)
    {
        const int guestSlot = 99, guestId = 1000;
        if (slot == guestSlot) return guestId;
        return slot > players.Count ? 0 : players[slot - 1].GetPlayerData().DatabaseID;
    }

    /// The place in the line-up that belongs to a match-wide index.
    int GetSlot(int index) => index - teamIndex * GameDefines.kPlayerNum;

    /// What the line-up says about his place.
    public FormationEntry GetLineUpEntry(MatchPlayer player) =>
        teamData.GetFormationEntry(player == keeperStandIn ? keeperSlot : GetSlot(player.GetPlayerIndex()));

    /// None for an index that no player of this side has.
    public FormationEntry? GetFormationEntryFor(int index) =>
        GetPlayerByIndex(index) is { } player ? GetFormationEntryFor(player) : null;

    /// His place as the pitch and his skills have it. Read it at once: the next call may use the same object.
    public FormationEntry GetFormationEntryFor(MatchPlayer player)
    {
        var entry = GetLineUpEntry(player);
        if (match.Options.IsSmallPitch) return PlaceOnSmallPitch(entry, player.GetPlayerIndex());
        var offset = player.Skills.GetFormationOffset();
        if (offset == default) return entry;
        if (entry.position.y < default(SFix)) offset = new SVector3(offset.x, -offset.y, offset.z);
        scratchFormationEntry.Clone(entry);
        scratchFormationEntry.position += offset;
        return scratchFormationEntry;
    }

    /// Only the first side's few players have places of their own here.
    FormationEntry PlaceOnSmallPitch(FormationEntry entry, int index)
    {
        SFix deep = new SFix(-15, 100), wide = new SFix(65, 100);
        (PlayerRole role, SVector3 position)? place = index switch
        {
            2 => (PlayerRole.CB, new SVector3(new SFix(-98, 100), 0, 0)),
            5 => (PlayerRole.DM, new SVector3(deep, match.Options.GroundType == kFiveASide ? wide : 0, 0)),
            7 => (PlayerRole.AM, new SVector3(deep, -wide, 0)),
            8 => (PlayerRole.CF, new SVector3(SFix.kDotSix, 0, 0)),
            _ => null,
        };
        scratchFormationEntry.Clone(entry);
        if (place is var (role, position))
        {
            scratchFormationEntry.role = role;
            scratchFormationEntry.position = position;
        }
        return scratchFormationEntry;
    }

    /// A player of this side takes the ball: with a clip, or with none when it is given to him.
    public void TakeBall(MatchPlayer player, ClipPlayback? clip, BallTouchKind intent)
    {
        match.RecordPassIntercepted(player);
        player.TakeBallTouch(clip, intent);
        var lead = match.GetPossessionTeamLeadPlayer();
        if (player != lead) match.SetLastPasser(lead);

        lastTouchByIntent[(int)intent] = player;
        ballHolder = player;
        lastTouchIntent = intent;
        lastTouchAction = clip?.actionType ?? PlayerActionType.None;

        match.RecordTouch(teamIndex, intent);
        match.PendingShot.OnBallTaken(player);
        match.Events.Raise(MatchEventKind.TouchBall, player, (int)SpecialMoveCommand.None);
        if (intent is BallTouchKind.IntentionalKicked or BallTouchKind.IntentionalNonkicked) match.ExpireStaminaDrain();
        tacticRoutines.TryStartBehaviour(player, (int)lastTouchAction, null);
    }

    public void AddGoal(bool scored)
    {
        if (scored) goalCount++;
    }

    public int GetGoalCount() => goalCount;

    public void RequestPause(int kind)
    {
        const ulong soon = 40;
        int type = teamData.GetPauseApplyType(kind != 0);
        if (type != 1) ShowPause("MatchPauseInfoShow", type);
        else if (match.IsOnline())
            match.View.Show(new MatchSignal(MatchSignalKind.ScriptCall, teamIndex, Text: "Network", Text2: "MatchPauseRequest"));
        else
        {
            teamData.SetPauseApplyData(match.GetMatchTimeMs() + soon, 1);
            ShowPause("MatchPauseApplySuc", 1, match.GetMatchTimeMs() + soon);
        }
    }

    // Stamina

    /// A goal against him costs the keeper, or drives him.
    public void AddGoalkeeperFatigueReport()
    {
        SFix capacity = new SFix(GameDefines.GetConstant(match.Tables, "GoalKeeperCapacityFactor"), 10000);
        SFix score = new SFix(GameDefines.GetConstant(match.Tables, "GoalKeeperScoreFactor"), 10000);
        foreach (var player in players)
        {
            if (!player.IsOnPitch() || !player.IsGoalkeeper()) continue;
            var data = player.GetPlayerData();
            SFix value = player.Stamina.MaxPoints * capacity + score * (data.Power - 70);
            player.Stamina.Book(value * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.CapacityAtk)));
        }
    }

    /// The break gives back a share of what each player has lost.
    public void ApplyFatigueRelief(SFix share)
    {
        foreach (var player in players)
        {
            if (!player.IsOnPitch()) continue;
            var data = player.GetPlayerData();
            SFix gain = share * (player.Stamina.Max - player.Stamina.Left);
            player.Stamina.Add(gain * (SFix.kOne + data.GetGreenStat(PlayerGreenStat.HealMulti))
                + data.GetGreenStat(PlayerGreenStat.HealEXValue));
        }
    }

    public void AddStaminaDrain(SFix change) => StaminaDrain += (SFix)(long)change / 100;

    /// A drain outlives the first deliberate touch after it and ends with the second.
    public void ExpireStaminaDrain()
    {
        if (StaminaDrain == default) return;
        if (staminaDrainExpiring) StaminaDrain = default;
        staminaDrainExpiring = !staminaDrainExpiring;
    }

    public SFix GetStaminaChange() =>
        capacityEffectAmount > default(SFix) ? StaminaDrain - capacityEffectAmount / 100 : StaminaDrain;

    /// A tactic routine weakens the opposing keeper.
    public void ApplyCapacityEffect(SFix value, MatchPlayer? source)
    {
        if (value <= default(SFix))
        {
            ClearCapacityEffect();
            return;
        }
        if (source == null) return;
        var opponents = source.GetTeam().GetOpponent();
        var keeper = opponents.FindGoalkeeper() ?? opponents.players[0];
        CapacityEffectValue = value;
        capacityEffectAmount = SkillUtil.ApplyGreenStats(value, source, keeper);
        capacityEffectArmed = true;
        capacityEffectKeeper = keeper;
    }

    public void ClearCapacityEffect()
    {
        CapacityEffectValue = capacityEffectAmount = default;
        capacityEffectArmed = false;
        capacityEffectKeeper = null;
    }

    void ClearTeamEffects()
    {
        StaminaDrain = default;
        staminaDrainExpiring = false;
        ClearCapacityEffect();
    }

    /// The keeper's own touch uses the effect up, anybody else's ends it, and so does a ball off somebody's body.
    public void OnBallTouched(MatchPlayer? player)
    {
        if (capacityEffectArmed)
        {
            if (player == capacityEffectKeeper) capacityEffectArmed = false;
            else ClearCapacityEffect();
        }
        else if (CapacityEffectValue > default(SFix) && player?.IsGoalkeeper() != true)
        {
            ClearCapacityEffect();
        }
    }
}
