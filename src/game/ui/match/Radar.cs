using Simulation;

namespace Game;

/// <summary>All men and the ball from above, at the lower edge.</summary>
public sealed class Radar : MatchPart
{
    static readonly Vector2 offsetPos = new(107, 67.5f);
    const float radarFade = 2.5f;
    /// <summary>Play behind the radar shines through it.</summary>
    const float radarThin = 0.35f;
    const float dotSize = 11, swells = 10, swellTime = 0.9f;

    internal Widget radar = null!;
    internal Image radarBall = null!;
    readonly Image[][] radarTeams = [new Image[GameDefines.kPlayerNum], new Image[GameDefines.kPlayerNum]];
    /// <summary>Since when somebody's skill shows.</summary>
    readonly Dictionary<Image, double> swollen = [];
    Image? radarOwn;
    float radarAlpha;

    protected override void OnCreate()
    {
        radar = main.Node.Need<Widget>("match/Radar");
        radarBall = radar.Node.Need<Image>("ball");
    }

    internal override void Begin() => InitRadar();
    internal override void Put(bool live) => PutRadar(live);

    internal void InitRadar()
    {
        // White round the man who is steered.
        if (match.GetUserSide() >= 0)
            radarOwn = Dot("own", radar.Node.Need<Node>($"T{match.GetUserSide() + 1}"), dotSize + 6, Color.One);
        for (int team = 0; team < 2; team++)
            for (int i = 0; i < GameDefines.kPlayerNum; i++)
                radarTeams[team][i] = Dot($"p{i}", radar.Node.Need<Node>($"T{team + 1}"), dotSize, looks[team].Color);

        static Image Dot(string name, Node parent, float size, Color colour)
        {
            // Black shirts would be lost, and dark green ones on grass: the others are as bright as their colour can be.
            bool dark = Chalk.IsDark(colour);
            if (!dark) colour = (colour / Math.Max(colour.X, Math.Max(colour.Y, colour.Z))) with { W = 1 };
            Image dot = new Node(name, parent).Add<Image>(one => one.Source = dark ? "ui://Match/darkdot" : "ui://Match/dot");
            (dot.Size, dot.Pivot, dot.Color, dot.Visible) = (new(size), new(0.5f), dark ? Color.One : colour, false);
            return dot;
        }
    }

    internal void PutRadar(bool live)
    {
        // At a set piece seen from behind the ball it would lie over the aim.
        // What somebody says is long.
        UpdateUIAlpha(live && !IsCloseUp && !IsLesson && hud.Captions.ShownRank != CaptionRank.Lesson
            && !hud.Tutorial.ActiveLayers.HasFlag(TutorialLayers.Page) && GameSettings.Instance.RadarMode);
        Swell();
        if (!radar.Visible) return;
        radarBall.At = RevertPos(match.GetBall().PredictL(0));
        MatchPlayer? steered = radarOwn == null ? null : PlayerHubMgr.Steered(match);
        for (int side = 0; side < 2; side++)
        {
            List<MatchPlayer> players = match.GetTeam(side)!.GetPlayers();
            for (int i = 0; i < players.Count && i < radarTeams[side].Length; i++)
            {
                Image dot = radarTeams[side][i];
                dot.Visible = players[i].IsOnPitch();
                if (dot.Visible) dot.At = RevertPos(players[i].GetPosition());
                if (players[i] == steered) (radarOwn!.At, radarOwn.Visible) = (dot.At, dot.Visible);
            }
        }
    }

    /// <summary>Most of the pitch is out of the picture: a skill that begins there is seen here. What somebody wears all the time
    /// is no news.</summary>
    internal void ShowEffect(PlayerTagItem effect)
    {
        if (match == null || effect.action is not (EffectAction.Add or EffectAction.ReActive)
            || effect.playerKey is not [.. var id, var side]) return;
        MatchTeam team = match.GetTeam(side - '0')!;
        int place = team.GetPlayers().FindIndex(one => one.GetPlayerData().DatabaseID.ToString() == id);
        if (place < 0 || place >= GameDefines.kPlayerNum || team.GetPlayers()[place].FormationFxNames.Contains(effect.effectName)
            || effect.effectName == team.GetTeamData().GetClubTitleEffect()) return;
        swollen[radarTeams[side - '0'][place]] = App.Now;
    }

    void Swell()
    {
        foreach (var (dot, since) in swollen)
        {
            float part = (float)(App.Now - since) / swellTime;
            dot.Size = new(dotSize + (part < 1 ? swells * MathF.Sin(part * MathF.PI) : 0));
            if (part >= 1) swollen.Remove(dot);
        }
    }

    void UpdateUIAlpha(bool wanted)
    {
        float goal = !wanted ? 0 : IsBehindRadar() ? radarThin : 1;
        radarAlpha = Approach(radarAlpha, goal, wanted ? radarFade : QuickFade);
        (radar.Alpha, radar.Visible) = (radarAlpha, radarAlpha > 0);
    }

    /// <summary>The ball, the man whom the person steers, or whoever is near enough to play the ball next.</summary>
    bool IsBehindRadar()
    {
        const float near = 12;
        if (Camera.Main is not { } camera) return false;
        Vector3 ball = launch.Scene!.Ball.WorldPosition;
        if (Covers(ball)) return true;
        MatchPlayer? steered = match.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        foreach (MatchPlayerView one in launch.Scene.Players)
        {
            Vector3 place = one.Place;
            if ((one.Player == steered || Vector3.DistanceSquared(place, ball) < near * near) && one.Player.IsOnPitch()
                && Covers(place)) return true;
        }
        return false;

        bool Covers(Vector3 place)
        {
            const float margin = 14;
            Vector3 seen = camera.ToScreen(place);
            Vector2 at = radar.ToLocal(new(seen.X, seen.Y));
            return seen.Z > 0 && at.X > -margin && at.Y > -margin && at.X < radar.Size.X + margin
                && at.Y < radar.Size.Y + 5 * margin;
        }
    }

    /// <summary>Who has run off the pitch stands at its edge.</summary>
    Vector2 RevertPos(FixVector3 position)
    {
        const float edge = 2;
        float scale = offsetPos.Y / (float)match.Defines.pitchHalfH;
        Vector3 metres = position.ToFloatVector();
        return Vector2.Clamp(offsetPos + new Vector2(metres.X, -metres.Y) * scale, new(edge),
            2 * offsetPos - new Vector2(edge));
    }
}
