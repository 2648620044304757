using Simulation;

namespace Game;

/// <summary>The radar at the lower edge: all players and the ball from above.</summary>
public sealed class Radar : MatchPart
{
    static readonly Vector2 centre = new(107, 67.5f);
    const float fadeSpeed = 2.5f;
    /// <summary>Alpha while the radar covers the action.</summary>
    const float coveringAlpha = 0.35f;
    const float dotSize = 11, pulseSize = 10, pulseSeconds = 0.9f;

    Widget radar = null!;
    Image ballDot = null!;
    readonly Image[][] playerDots = [new Image[GameDefines.kPlayerNum], new Image[GameDefines.kPlayerNum]];
    /// <summary>When each pulsing dot started to pulse, because its player has used a skill.</summary>
    readonly Dictionary<Image, double> pulseStarts = [];
    Image? ownMark;
    float alpha;

    protected override void OnCreate()
    {
        radar = main.Node.Require<Widget>("match/Radar");
        ballDot = radar.Node.Require<Image>("ball");
    }

    internal Action Clicked { set => radar.Clicked = value; }

    /// <summary>Width on the screen, in design pixels.</summary>
    internal float Width => radar.Size.X * radar.Node.Scale.X;

    internal override void Begin()
    {
        // A white ring around the controlled player.
        if (match.GetUserSide() >= 0)
            ownMark = Dot("own", radar.Node.Require<Node>($"T{match.GetUserSide() + 1}"), dotSize + 6, Color.One);
        for (int team = 0; team < 2; team++)
            for (int i = 0; i < GameDefines.kPlayerNum; i++)
                playerDots[team][i] = Dot($"p{i}", radar.Node.Require<Node>($"T{team + 1}"), dotSize, looks[team].Color);

        static Image Dot(string name, Node parent, float size, Color colour)
        {
            // Black shirts have a dot image of their own. All other colours get full brightness, as dark green would be lost on
            // the grass.
            bool dark = HudStyle.IsDark(colour);
            if (!dark) colour = (colour / Math.Max(colour.X, Math.Max(colour.Y, colour.Z))) with { W = 1 };
            Image dot = new Node(name, parent).Add<Image>(image => image.Source = dark ? "ui://Match/darkdot" : "ui://Match/dot");
            (dot.Size, dot.Pivot, dot.Color, dot.Visible) = (new(size), new(0.5f), dark ? Color.One : colour, false);
            return dot;
        }
    }

    internal override void UpdateWidgets(bool live)
    {
        // Hidden where it would cover the aim, at set pieces seen from behind the ball, and during lesson captions, which are
        // long.
        UpdateUIAlpha(live && !hud.IsCloseUp && !hud.IsLesson && hud.Captions.ShownRank != CaptionRank.Lesson
            && !hud.TutorialPages.IsOpen && GameSettings.Instance.RadarMode);
        UpdatePulses();
        if (radar.Visible) PutRadar();
    }

    /// <summary>Moves the dots to where the ball and the players are.</summary>
    void PutRadar()
    {
        ballDot.At = RevertPos(match.GetBall().PredictL(0));
        MatchPlayer? controlled = ownMark == null ? null : match.GetUserPlayer();
        for (int side = 0; side < 2; side++)
        {
            List<MatchPlayer> players = match.GetTeam(side)!.GetPlayers();
            for (int i = 0; i < players.Count && i < playerDots[side].Length; i++)
            {
                Image dot = playerDots[side][i];
                dot.Visible = players[i].IsOnPitch();
                if (dot.Visible) dot.At = RevertPos(players[i].GetPosition());
                if (players[i] == controlled) (ownMark!.At, ownMark.Visible) = (dot.At, dot.Visible);
            }
        }
    }

    /// <summary>Lets a player's dot pulse when a skill of his begins, as most of the pitch is out of view. Permanent effects
    /// don't count.</summary>
    internal void ShowEffect(PlayerTagItem effect)
    {
        if (match == null || effect.action is not (EffectAction.Add or EffectAction.ReActive)
            || effect.playerKey is not [.. var id, var side]) return;
        // The key is the player's database ID, followed by his team's index.
        MatchTeam team = match.GetTeam(side - '0')!;
        int index = team.GetPlayers().FindIndex(player => player.GetPlayerData().DatabaseID.ToString() == id);
        if (index < 0 || index >= GameDefines.kPlayerNum || team.GetPlayers()[index].FormationFxNames.Contains(effect.effectName)
            || effect.effectName == team.GetTeamData().GetClubTitleEffect()) return;
        pulseStarts[playerDots[side - '0'][index]] = App.Now;
    }

    void UpdatePulses()
    {
        foreach (var (dot, since) in pulseStarts)
        {
            float progress = (float)(App.Now - since) / pulseSeconds;
            dot.Size = new(dotSize + (progress < 1 ? pulseSize * MathF.Sin(progress * MathF.PI) : 0));
            if (progress >= 1) pulseStarts.Remove(dot);
        }
    }

    void UpdateUIAlpha(bool isWanted)
    {
        float goal = !isWanted ? 0 : IsCoveringPlay() ? coveringAlpha : 1;
        alpha = MoveTowards(alpha, goal, isWanted ? fadeSpeed : QuickFadeSpeed);
        (radar.Alpha, radar.Visible) = (alpha, alpha > 0);
    }

    /// <summary>Whether the radar covers the ball, the controlled player, or anybody near enough to play the ball next.</summary>
    bool IsCoveringPlay()
    {
        const float near = 12;
        if (Camera.Main is not { } camera) return false;
        Vector3 ball = launch.Scene!.Ball.WorldPosition;
        if (Covers(ball)) return true;
        MatchPlayer? controlled = match.GetUserSide() >= 0 ? match.GetUserPlayer() : null;
        foreach (MatchPlayerView view in launch.Scene.Players)
        {
            Vector3 position = view.GroundPosition;
            if ((view.Player == controlled || Vector3.DistanceSquared(position, ball) < near * near) && view.Player.IsOnPitch()
                && Covers(position)) return true;
        }
        return false;

        bool Covers(Vector3 position)
        {
            const float margin = 14;
            Vector3 screen = camera.ToScreen(position);
            Vector2 at = radar.ToLocal(new(screen.X, screen.Y));
            return screen.Z > 0 && at.X > -margin && at.Y > -margin && at.X < radar.Size.X + margin
                && at.Y < radar.Size.Y + 5 * margin;
        }
    }

    /// <summary>Converts a position on the pitch to one on the radar. Players who have run off the pitch are shown at its
    /// edge.</summary>
    Vector2 RevertPos(FixVector3 position)
    {
        const float edge = 2;
        float scale = centre.Y / (float)match.Defines.pitchHalfH;
        Vector3 metres = position.ToFloatVector();
        return Vector2.Clamp(centre + new Vector2(metres.X, -metres.Y) * scale, new(edge),
            2 * centre - new Vector2(edge));
    }
}
