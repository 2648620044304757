using Simulation;

namespace Game;

/// <summary>Displays the effects on players and the chains between them, as signalled by the match. Has no influence on the
/// match.</summary>
public sealed class PlayerEffects : Component
{
    sealed class ActiveEffect : TimedEffectRecord
    {
        public MatchPlayer? Player;
        public EffectLook Look = EffectLook.Default;

        public override void Reset()
        {
            (Player, Look) = (null, EffectLook.Default);
            base.Reset();
        }
    }

    sealed class Chain
    {
        public required MatchPlayer From, To;
        public required string Name;
        public required Node Effect;
        public required Mark[] Marks;
    }

    /// <summary>Gap in metres between the end of a chain and the player.</summary>
    const float gapAtPlayer = 0.85f;

    MatchSimulation match = null!;
    MatchScene scene = null!;
    readonly PooledList<ActiveEffect> records = new();
    readonly List<ActiveEffect> activeEffects = [];
    readonly List<Chain> chains = [];

    /// <summary>Runs after the player models, and before the camera.</summary>
    public override int Order => 40;

    internal static PlayerEffects Make(MatchSimulation match, MatchScene scene, MatchSignalHub signals)
    {
        MatchEffectSpawner.PreloadEffects(match);
        PlayerEffects made = new Node("Effects").Add<PlayerEffects>(effects => (effects.match, effects.scene) = (match, scene));
        signals.On(MatchSignalKind.PlayerEffect, made, made.OnPlayerEffect);
        signals.On(MatchSignalKind.PlayerChain, made, made.OnChain);
        return made;
    }

    protected override void OnDestroy() => MatchEffectSpawner.ClearPools();

    /// <summary>Shows or hides chains and trails. Replays hide them, because they are not attached to the players that a replay
    /// moves.</summary>
    internal void ShowLive(bool show)
    {
        foreach (Chain chain in chains) chain.Effect.Active = show;
        if (show) return;
        foreach (ActiveEffect effect in activeEffects)
            effect.effectTransform.Alive()?.Find<MotionTrialEx>()?.StopTrail(TrailMode.Trail);
    }

    /// <summary>Returns the player's current effects.</summary>
    internal IEnumerable<TimedEffectRecord> GetEffects(MatchPlayer player) =>
        activeEffects.Where(effect => effect.Player == player);

    MatchPlayer? FindPlayer(int side, int index) => match.GetTeam(side)?.GetPlayerByIndex(index);

    void OnPlayerEffect(MatchSignal signal)
    {
        if (FindPlayer(signal.Side, signal.Player) is not { } player) return;
        ActiveEffect? known = activeEffects.Find(effect => effect.Player == player && effect.effectName == signal.Text);
        if (known is { effectTransform.IsAlive: false })
        {
            // The effect was destroyed with the player's previous model, so forget it.
            activeEffects.Remove(known);
            known.Reset();
            known = null;
        }
        EffectAction action = (EffectAction)signal.A;
        if (action == EffectAction.Add && known == null) known = Add(player, signal);
        if (known == null) return;
        switch (action)
        {
            case EffectAction.Stop: MatchEffectSpawner.FinishEffectObject(known.effectTransform); break;
            case EffectAction.ReActive: MatchEffectSpawner.RestartEffect(known.effectTransform); break;
            case EffectAction.Delete:
                activeEffects.Remove(known);
                ReleaseEffectObject(known.effectName, known.effectTransform);
                break;
        }
        if (known.isInReplays) RaiseEffectEvent(known, action);
        if (action == EffectAction.Delete) known.Reset();
        ShowNewestRing(player);
    }

    ActiveEffect? Add(MatchPlayer player, in MatchSignal signal)
    {
        if (scene.Find(player)?.GetHumanoidInfo() is not { } rig) return null;
        string name = signal.Text;
        EffectLook look = signal.Record as EffectLook ?? EffectLook.Default;
        if (look is { side: >= 0, tint.a: 0 }) look = look with { tint = PlayerKit.ToFloatColor(scene.GetColour(look.side)) };
        Node? root = rig.GetEffectRoot(look.bodyPart) ?? rig.GetEffectRoot();
        Node? made = CreateEffectObject(name, root, rig, scene.GetColour(signal.Side), look);
        if (made == null)
        {
            MatchDebugLog.Log("添加特效{0}失败", name); // cannot add the effect
            return null;
        }
        MatchEffectSpawner.ApplyScale(made, (int)signal.C, (int)signal.D);
        ActiveEffect fresh = records.Acquire();
        PlayerData data = player.GetPlayerData();
        (fresh.Player, fresh.Look, fresh.playerKey) = (player, look, $"{data.DatabaseID}{player.GetTeamIndex()}");
        (fresh.effectName, fresh.effectTransform, fresh.isInReplays) = (name, made, signal.B == 0);
        fresh.shownAt = match.GetMatchClock();
        fresh.sourceName = match.FindPlayerById(signal.OtherPlayer)?.GetLastName() ?? "";
        (fresh.scaleMode, fresh.scaleValue) = ((int)signal.C, (int)signal.D);
        activeEffects.Add(fresh);
        return fresh;
    }

    /// <summary>Creates an effect at a player, in live play or in a replay. Copies of the player stay where he was; other effects
    /// turn with him.</summary>
    internal static Node? CreateEffectObject(string name, Node? parent, SHumanoidInfo rig, Color colour, EffectLook? look = null)
    {
        look ??= EffectLook.Default;
        if (look.tint.a > 0) colour = PlayerKit.ToColor(look.tint);
        if (MatchEffectSpawner.SpawnEffect(name, parent, colour) is not { } made) return null;
        if (name == MatchEffectSpawner.kMotionTrail && made.Find<MotionTrialEx>() == null)
        {
            MatchDebugLog.Log("创建 MotionTrailEffect 失败！"); // the effect has no trail component
            MatchEffectSpawner.ReleaseEffect(name, made);
            return null;
        }
        made.Find<WingTrails>()?.SetColour(colour);
        if (made.Find<MotionTrialEx>() is { } trail)
        {
            if (trail.Mode == TrailMode.Trail) made.Move(App.Scene);
            trail.SetTarget(rig.Node);
            trail.StartTrail(trail.Mode);
        }
        else
            (made.Find<RunDirectionFollower>() ?? made.Add<RunDirectionFollower>()).Enabled =
                look.followFacing && look.bodyPart == HumanoidNode.root;
        return made;
    }

    internal static void ReleaseEffectObject(string name, Node? effect)
    {
        if (effect is not { IsAlive: true }) return;
        effect.Find<MotionTrialEx>()?.StopTrail(TrailMode.Trail);
        MatchEffectSpawner.ReleaseEffect(name, effect);
    }

    /// <summary>Notifies subscribers, and records the event for replays.</summary>
    void RaiseEffectEvent(ActiveEffect effect, EffectAction action)
    {
        PlayerTagItem item = scene.Replay?.NewTag() ?? new();
        item.Fill(effect, effect.Look, action);
        AppFacade.Instance.SendMessageCommand(NotiConst.Effect_Event, item);
        scene.Replay?.RegisterReplayTag(item);
    }

    /// <summary>Shows only the newest ring around a player, since two would blur into one. Around the controlled player, shows
    /// none of them, because he has a ring of his own.</summary>
    void ShowNewestRing(MatchPlayer player)
    {
        bool hasRing = Controlled == player;
        for (int i = activeEffects.Count - 1; i >= 0; i--)
        {
            if (activeEffects[i].Player != player || activeEffects[i].effectTransform.Alive() is not { } effect) continue;
            bool has = false;
            foreach (Mark mark in effect.All<Mark>())
                if (mark is { Shape: MarkShape.Ring, Length: 0 }) (mark.Hidden, has) = (hasRing, true);
            hasRing |= has;
        }
    }

    void OnChain(MatchSignal signal)
    {
        if (FindPlayer(signal.Side, signal.Player) is not { } from) return;
        int side = signal.Text == PlayerEffectManager.kChain1Effect ? 1 - signal.Side : signal.Side;
        if (FindPlayer(side, signal.OtherPlayer) is not { } to) return;
        if (signal.A == 0)
        {
            int index = chains.FindIndex(chain => chain.From == from && chain.To == to && chain.Name == signal.Text);
            if (index >= 0) EndChain(index);
            return;
        }
        if (MatchEffectSpawner.SpawnEffect(signal.Text, Node, scene.GetColour(signal.Side)) is not { } made) return;
        chains.Add(new() { From = from, To = to, Name = signal.Text, Effect = made, Marks = [.. made.All<Mark>()] });
        UpdateChain(chains[^1]);
    }

    void EndChain(int chain)
    {
        // A replay may have hidden the effect, but it must be visible when it is taken from its pool again.
        chains[chain].Effect.Active = true;
        MatchEffectSpawner.ReleaseEffect(chains[chain].Name, chains[chain].Effect);
        chains.RemoveAt(chain);
    }

    /// <summary>For each team, the controlled player. He wears the effect of the club's highest title, if it has one.</summary>
    readonly MatchPlayer?[] titleBearers = new MatchPlayer?[2];

    /// <summary>When another player is controlled, moves the effect of the club's title to him.</summary>
    void ShowPlayer2d(int side)
    {
        MatchPlayer? player = match.IsHoldFlagSet() && !match.IsPlayback()
            ? match.GetTeam(side)!.GetUserPlayer() : null;
        if (player == titleBearers[side]) return;
        ShowClubTitleEffect(side, player, titleBearers[side]);
        titleBearers[side] = player;
    }

    /// <summary>Moves the effect of the club's title from the previously controlled player to the current one.</summary>
    void ShowClubTitleEffect(int side, MatchPlayer? player, MatchPlayer? previous)
    {
        string title = match.GetTeam(side)!.GetTeamData().GetClubTitleEffect();
        if (title == "") return;
        if (previous != null) Send(previous, EffectAction.Delete);
        if (player != null) Send(player, EffectAction.Add);

        void Send(MatchPlayer player, EffectAction action) =>
            OnPlayerEffect(new(MatchSignalKind.PlayerEffect, side, player.GetPlayerIndex(), A: (int)action, Text: title));
    }

    MatchPlayer? lastControlled;

    MatchPlayer? Controlled => match.GetUserSide() < 0 ? null : match.GetUserPlayer();

    protected override void OnLateUpdate()
    {
        if (Controlled is var now && now != lastControlled)
        {
            if (lastControlled != null) ShowNewestRing(lastControlled);
            if (now != null) ShowNewestRing(now);
            lastControlled = now;
        }
        for (int side = 0; side < 2; side++) ShowPlayer2d(side);
        foreach (Chain chain in chains) UpdateChain(chain);
    }

    /// <summary>Moves a chain to the positions of its players.</summary>
    void UpdateChain(Chain chain)
    {
        Vector3 from = GetChainPoint(chain.From), offset = GetChainPoint(chain.To) - from;
        float length = offset.Length();
        chain.Effect.WorldPosition = from;
        chain.Effect.WorldRotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, -MathF.Atan2(offset.Z, offset.X));
        foreach (Mark mark in chain.Marks)
        {
            if (mark.Shape == MarkShape.Ring) continue;
            mark.Size = mark.Size with { X = MathF.Max(0.1f, length - 2 * gapAtPlayer) };
            mark.Node.Position = mark.Node.Position with { X = length / 2 };
        }
    }

    /// <summary>Returns the end of a chain at this player, just above the grass.</summary>
    Vector3 GetChainPoint(MatchPlayer player) => scene.GetGroundPosition(player) with { Y = 0.05f };
}
