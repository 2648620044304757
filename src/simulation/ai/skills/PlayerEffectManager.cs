namespace Simulation;

/// <summary>What becomes of an effect on a player.</summary>
public enum EffectAction
{
    Add = 1,
    /// <summary>It plays its end.</summary>
    Stop,
    Delete,
    /// <summary>It begins again.</summary>
    ReActive,
}

/// <summary>Where on a player an effect hangs, whether it turns with him, and its colour, if it has one of its own (alpha 0: it
/// has not). Otherwise it is in the colours of `side`, of who has put it on him; -1: of his own.</summary>
public sealed record EffectLook(HumanoidNode bodyPart = HumanoidNode.root, bool followFacing = true, FloatColor tint = default,
    int side = -1)
{
    public static readonly EffectLook Usual = new(), Wings = new(HumanoidNode.wings_root, false);
}

/// <summary>An effect that somebody asked for.</summary>
public sealed class EffectRequest : TimedRecord
{
    public string effectName = "";
    public EffectLook look = EffectLook.Usual;
    /// <summary>Replays show it too.</summary>
    public bool requestFlag = true;
    /// <summary>From whom he has it; -1: nobody.</summary>
    public int sourceId = -1;

    public override void Reset()
    {
        effectName = "";
        sourceId = -1;
        look = EffectLook.Usual;
        requestFlag = true;
        base.Reset();
    }
}

/// <summary>Which effects a player wears, and until when. However often one is asked for, he wears it once. Times are of live
/// play: while the clock stands still nothing appears and nothing ends. The view shows what the signals say; what it adds to a
/// player by itself it also ends by itself.</summary>
public sealed class PlayerEffectManager(MatchPlayer player, MatchSimulation match) : PlayerEffectManagerBase(player, match)
{
    const ulong kNever = ulong.MaxValue;
    /// <summary>An effect ends so much earlier, and its end plays so long.</summary>
    const ulong kEarlier = 500, kFinish = 1000;

    /// <summary>One for each name: what he wears, and when that changes next.</summary>
    sealed class WornEffect : ResettableItem
    {
        public string effectName = "";
        public bool shown;
        public ulong startDue = kNever, finishDue = kNever, deleteDue = kNever, restartDue = kNever;

        public override void Reset()
        {
            effectName = "";
            shown = false;
            startDue = finishDue = deleteDue = restartDue = kNever;
            base.Reset();
        }
    }

    readonly RecordList<EffectRequest> requests = new();
    readonly RecordList<WornEffect> effects = new();

    /// <summary>`durationMs` 0: until it is stopped.</summary>
    public void AddEffect(string name, int durationMs, EffectLook? look = null) => RequestEffect(name, durationMs, look);

    /// <summary>On his back, however he turns.</summary>
    public void AddStillEffect(string name, int durationMs) => RequestEffect(name, durationMs, EffectLook.Wings);

    /// <summary>`settings`: duration, how it is scaled, by how much. `options`: 1 keeps it out of replays, then the joint on
    /// which it hangs, and a 1 when it does not turn with him. Black: in the colours of whose skill it is.</summary>
    public void AddSkillEffect(string name, int[] settings, int[]? options, MatchPlayer source, FloatColor tint = default)
    {
        int sideIndex = source.GetTeamIndex();
        EffectLook look = sideIndex == player.GetTeamIndex() ? EffectLook.Usual : EffectLook.Usual with { side = sideIndex };
        if (tint.r + tint.g + tint.b > 0) look = look with { tint = new FloatColor(tint.r, tint.g, tint.b, 1) };
        if (options is [_, var part, ..])
            look = look with { bodyPart = (HumanoidNode)part, followFacing = options is not [_, _, 1, ..] };
        RequestEffect(name, settings[0], look, settings[1], settings[2], options is not [1, ..], source.GetPlayerIndex());
    }

    void RequestEffect(string name, int durationMs, EffectLook? look, int scaleMode = 0, int scaleValue = 0,
        bool inReplays = true, int sourceId = -1)
    {
        if (IsNoEffect(name)) return;
        var request = requests.Add();
        Begin(request, durationMs);
        request.scaleMode = scaleMode;
        request.scaleValue = scaleValue;
        request.requestFlag = inReplays;
        request.sourceId = sourceId;
        request.look = look ?? EffectLook.Usual;
        RegisterRequest(request, name);
    }

    public void AddBuffEffect(int buffId, MatchPlayer source)
    {
        var row = match.Tables.GetPlayerBuffByID(buffId);
        if (row == null) MatchDebugLog.Log("PlayerBuff 表不包含id{0}", buffId); // no row with this id
        if (row == null || IsNoEffect(row.EffectPrefab)) return;
        var request = requests.Add();
        request.sourceId = source.GetPlayerIndex();
        SetupBuffTiming(request, row);
        RegisterRequest(request, row.EffectPrefab);
    }

    public void StopBuffEffect(int buffId)
    {
        var row = match.Tables.GetPlayerBuffByID(buffId);
        if (row == null) MatchDebugLog.Log("PlayerBuff 表不包含id{0}", buffId); // no row with this id
        else StopEffect(row.EffectPrefab);
    }

    void RegisterRequest(EffectRequest request, string name)
    {
        request.effectName = name;
        // At the very start of a match there is no time to end earlier.
        request.stopTime = request.endTime > kEarlier ? request.endTime - kEarlier : 1;

        ulong now = GetMatchClock();
        var effect = Find(name);
        if (effect == null)
        {
            effect = effects.Add();
            effect.effectName = name;
        }
        effect.deleteDue = kNever;
        if (effect.shown) effect.restartDue = Math.Min(effect.restartDue, now);
        else effect.startDue = Math.Min(effect.startDue, now);
    }

    WornEffect? Find(string name)
    {
        for (int i = 0; i < effects.Count; i++)
            if (effects[i].effectName == name) return effects[i];
        return null;
    }

    /// <summary>However many asked for it.</summary>
    public void StopEffect(string name)
    {
        if (IsNoEffect(name)) return;
        for (int i = requests.Count - 1; i >= 0; i--)
            if (requests[i].effectName == name) requests.RemoveAt(i);
        if (Find(name) is not { } effect) return;
        effect.startDue = kNever;
        effect.deleteDue = Math.Min(effect.deleteDue, GetMatchClock());
    }

    public void StepEffects()
    {
        if (effects.Count == 0) return;
        ExpireRequests();
        ulong now = GetMatchClock();
        for (int i = 0; i < effects.Count; i++)
        {
            var effect = effects[i];
            if (effect.finishDue < now)
            {
                effect.finishDue = kNever;
                if (effect.shown) Show(effect, EffectAction.Stop);
            }
            if (effect.deleteDue < now)
            {
                if (effect.shown) Show(effect, EffectAction.Delete);
                effects.RemoveAt(i--);
                continue;
            }
            if (effect.startDue < now)
            {
                effect.startDue = kNever;
                effect.shown = true;
                Show(effect, EffectAction.Add);
            }
            if (effect.restartDue < now)
            {
                effect.restartDue = kNever;
                Show(effect, EffectAction.ReActive);
            }
        }
    }

    void ExpireRequests()
    {
        ulong now = GetMatchClock();
        for (int i = requests.Count - 1; i >= 0; i--)
        {
            var request = requests[i];
            bool outOfTurns = request.turnLimit[0] >= 1 && SkillUtil.GetTurnsLeft(request, player.GetTeamIndex(), match) < 1;
            if (!outOfTurns && (request.duration == 0 || request.stopTime > now)) continue;
            string name = request.effectName;
            requests.RemoveAt(i);
            if (FindLatest(name) != null || Find(name) is not { } effect) continue;
            effect.finishDue = Math.Min(effect.finishDue, now);
            effect.deleteDue = Math.Min(effect.deleteDue, now + kFinish);
        }
    }

    EffectRequest? FindLatest(string name)
    {
        for (int i = requests.Count - 1; i >= 0; i--)
            if (requests[i].effectName == name) return requests[i];
        return null;
    }

    void Show(WornEffect effect, EffectAction action)
    {
        var request = FindLatest(effect.effectName);
        match.View.Show(
            new MatchSignal(MatchSignalKind.PlayerEffect, player.GetTeamIndex(), player.GetPlayerIndex(),
                request?.sourceId ?? -1, A: (int)action,
                B: request is { requestFlag: false } ? 1 : 0, C: request?.scaleMode ?? 0, D: request?.scaleValue ?? 0,
                Text: effect.effectName, Record: request?.look));
    }

    public override void ClearEffects()
    {
        for (int i = 0; i < effects.Count; i++)
            if (effects[i].shown) Show(effects[i], EffectAction.Delete);
        effects.Clear();
        requests.Clear();
    }
}
