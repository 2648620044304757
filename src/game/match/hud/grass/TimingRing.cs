using Simulation;

namespace Game;

/// <summary>Shows the right moment for a first-time shot: a ring closes around the controlled player until the ball
/// arrives.</summary>
sealed class TimingRing
{
    readonly MatchSimulation match;
    readonly MatchScene scene;
    readonly HudStyle style;
    readonly CachedTransform root;
    readonly Ring ring;
    Vector3 ballBefore;

    int duration, widest, narrowest;
    int[] goodRange = [0, 0];
    bool isHighBall;
    Color waitColor, goodColor;
    ulong end;

    public TimingRing(Node node, MatchSimulation match, MatchScene scene, HudStyle style)
    {
        (this.match, this.scene, this.style) = (match, scene, style);
        (root, ring) = (new(node), node.Require<Ring>("ring"));
        ring.Texture = style.WhiteLine;
    }

    bool IsShown => match.IsClockRunning() && match.GetMatchClock() < end;

    /// <summary>Shows the ring until `end`, in ms of match time. It takes `duration` ms and shrinks from radius `widest` to
    /// `narrowest`, in cm. `goodRange` is the right moment, as a range of ms before the end, in which the colour changes from
    /// `waitColor` to `goodColor`. `isHighBall`: the ball has to come down first, so an arc grows in front of the player
    /// instead.</summary>
    public void ShowInputTime(int duration, int widest, int narrowest, int[] goodRange, bool isHighBall, Color waitColor,
        Color goodColor, ulong end)
    {
        (this.duration, this.end) = (Math.Max(1, duration), end);
        (this.widest, this.narrowest, this.isHighBall) = (widest, narrowest, isHighBall);
        (this.goodRange, this.waitColor, this.goodColor) = (goodRange, waitColor, goodColor);
    }

    public void Update(MatchPlayer player, Vector3 hubPosition)
    {
        WatchBall(player);
        if (!IsShown)
        {
            root.Hide();
            return;
        }
        root.Show();
        root.GetTransform().Position = hubPosition;
        int left = (int)(end - match.GetMatchClock());
        float progress = Math.Clamp((float)left / duration, 0, 1);
        ring.Radius = Maths.Lerp(narrowest, widest, isHighBall ? 0.5f : progress) / 100;
        const int wholeArc = 500, arcMiddle = 90;
        root.GetTransform().Angles = new(0, PlayerHubMgr.GetYaw(player.GetFacing()) - arcMiddle, 0);
        if (isHighBall) SetProgressRingArcAndRotation((int)(wholeArc * (1 - progress)), ring);
        else (ring.From, ring.Sweep) = (0, 360);
        ring.Color = left >= goodRange[0] && left <= goodRange[1] ? goodColor : waitColor;
    }

    public void Hide() => root.Hide();

    /// <summary>Sets the length of the arc: from 60° at `value` 0 to 150° at 500. The middle of the arc stays in place.</summary>
    static void SetProgressRingArcAndRotation(int value, Ring ring)
    {
        const int middle = 120, turned = 150;
        int arc = value * 90 / 500 + 60;
        (ring.Sweep, ring.From) = (arc, (arc - middle) * 0.5f + turned - arc);
    }

    /// <summary>Shows the ring when a ball comes to the player in front of the goal.</summary>
    void WatchBall(MatchPlayer player)
    {
        // Distances in metres, `minSpeed` in m/s, `soonest` and `latest` in seconds, `goodTime` in ms, radii in cm.
        const float minDistance = 4, maxDistance = 22, maxBeforeGoal = 22, maxAside = 20, minSpeed = 6, overHead = 1.8f;
        const float soonest = 0.25f, latest = 1.1f;
        const int goodTime = 250, maxRadius = 220, minRadius = 78;
        // Cosine of the angle by which the ball may miss the player: it must come to him, not past him.
        const float towardsHim = 0.96f;
        Vector3 ball = scene.Ball.WorldPosition, velocity = (ball - ballBefore) / App.Delta;
        ballBefore = ball;
        if (IsShown || !match.IsHoldFlagSet() || match.GetPossessionPlayer() == player || !match.GetLocalTeam().IsAttacking())
            return;
        Vector3 feet = scene.GetGroundPosition(player), toPlayer = (feet - ball) with { Y = 0 };
        float distance = toPlayer.Length(), speed = (velocity with { Y = 0 }).Length();
        float beforeGoal = (float)match.Defines.pitchHalfW - feet.X * match.GetLocalTeam().GetAttackDirection();
        if (distance < minDistance || distance > maxDistance || beforeGoal > maxBeforeGoal || Math.Abs(feet.Z) > maxAside
            || speed < minSpeed) return;
        float seconds = distance / speed;
        if (seconds < soonest || seconds > latest || Vector3.Dot(velocity, toPlayer) < towardsHim * speed * distance) return;
        int time = (int)(seconds * 1000);
        ShowInputTime(time, maxRadius, minRadius, [0, goodTime], ball.Y > overHead, Color.One with { W = 0.6f }, style.Colour,
            match.GetMatchClock() + (ulong)time);
    }
}
