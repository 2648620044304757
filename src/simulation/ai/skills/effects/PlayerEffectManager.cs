namespace Simulation;

/// <summary>Changes of an effect that the view has to show.</summary>
public enum EffectAction
{
    Add = 1,
    /// <summary>Starts the closing phase of the effect.</summary>
    Stop,
    Delete,
    /// <summary>Plays the effect again from the beginning.</summary>
    ReActive,
}

/// <summary>How an effect is attached to a player, and its colour. `tint` counts if its alpha is above 0. Otherwise the effect
/// has the colours of team `side`, or of the player's own team if that is -1.</summary>
public sealed record EffectLook(HumanoidNode bodyPart = HumanoidNode.root, bool followFacing = true, FloatColor tint = default,
    int side = -1)
{
    public static readonly EffectLook Default = new(), Wings = new(HumanoidNode.wings_root, false);
}

/// <summary>A request to show an effect.</summary>
public sealed class EffectRequest : TimedRecord
{
    public string effectName = "";
    public EffectLook look = EffectLook.Default;
    /// <summary>Whether replays show the effect, too.</summary>
    public bool requestFlag = true;
    /// <summary>Index of the player who caused the effect, or -1.</summary>
    public int sourceId = -1;

    public override void Reset()
    {
        effectName = "";
        sourceId = -1;
        look = EffectLook.Default;
        requestFlag = true;
        base.Reset();
    }
}

/// <summary>Manages which effects a player has, and until when. An effect that is requested several times is only shown once.
/// Times only count live play: while the clock stands still, no effect appears or ends. Match signals tell the view what to show.
/// If the view adds effects of its own, it also has to end them.</summary>
public sealed class PlayerEffectManager(MatchPlayer player, MatchSimulation match) : PlayerEffectManagerBase(player, match)
{
    const ulong kNever = ulong.MaxValue;
    /// <summary>The closing phase of an effect starts `kEndLead` ms before its time is up, and takes `kEndDuration` ms.</summary>
    const ulong kEndLead = 500, kEndDuration = 1000;

    /// <summary>The state of an effect, identified by its name, and when it changes next.</summary>
    sealed class ActiveEffect : ResettableItem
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
    readonly RecordList<ActiveEffect> effects = new();

    /// <summary>Shows an effect at the player. `durationMs` 0: until it is stopped.</summary>
    public void AddEffect(string name, int durationMs, EffectLook? look = null) => RequestEffect(name, durationMs, look);

    /// <summary>Shows an effect on the player's back that does not turn with him.</summary>
    public void AddStillEffect(string name, int durationMs) => RequestEffect(name, durationMs, EffectLook.Wings);

    /// <summary>Shows a skill's effect. `settings`: duration in ms, `scaleMode`, `scaleValue`. `options`: 1 to hide it in
    /// replays; the bone to attach it to; 1 to keep its direction when the player turns. Black `tint`: the colours of the team of
    /// `source`.</summary>
    public void AddSkillEffect(string name, int[] settings, int[]? options, MatchPlayer source, FloatColor tint = default)
    {
        int sideIndex = source.GetTeamIndex();
        EffectLook look = sideIndex == player.GetTeamIndex() ? EffectLook.Default : EffectLook.Default with { side = sideIndex };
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
        request.look = look ?? EffectLook.Default;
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
        // Shortly after the start of a match, the difference would be negative.
        request.stopTime = request.endTime > kEndLead ? request.endTime - kEndLead : 1;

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

    ActiveEffect? Find(string name)
    {
        for (int i = 0; i < effects.Count; i++)
            if (effects[i].effectName == name) return effects[i];
        return null;
    }

    /// <summary>Ends an effect, and removes all requests for it.</summary>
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
            effect.deleteDue = Math.Min(effect.deleteDue, now + kEndDuration);
        }
    }

    EffectRequest? FindLatest(string name)
    {
        for (int i = requests.Count - 1; i >= 0; i--)
            if (requests[i].effectName == name) return requests[i];
        return null;
    }

    void Show(ActiveEffect effect, EffectAction action)
    {
        var request = FindLatest(effect.effectName);
        match.Signals.Send(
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
