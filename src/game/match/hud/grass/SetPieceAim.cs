using Simulation;

namespace Game;

/// <summary>The user's aim at free kicks and corners: an arrow that fills with the power of the kick, the distance to the goal,
/// and the flight of a high corner.</summary>
sealed class SetPieceAim
{
    /// <summary>Degrees by which the arrow points up at full power.</summary>
    const float maxTilt = 13;
    /// <summary>Maximum distance in metres from which a free kick can be a shot. Up to there, the distance is shown.</summary>
    const float maxShotDistance = 40;

    readonly MatchSimulation match;
    readonly MatchScene scene;
    readonly HudStyle style;
    readonly BallRoute route;
    readonly CachedTransform arrow;
    readonly Node arrowRoot;
    readonly Image arrowFill;
    readonly Text distance;
    bool showsFlight;
    int shownDistance = -1;

    public SetPieceAim(Node node, MatchSimulation match, MatchScene scene, HudStyle style, BallRoute route)
    {
        (this.match, this.scene, this.style, this.route) = (match, scene, style, route);
        arrow = new(node);
        arrowRoot = node.Require<Node>("Root");
        arrowFill = node.Require<Image>("Root/fill");
        distance = node.Require<Text>("distance");
    }

    /// <summary>Updates the aim. `stick`: the direction in which the user aims, or 0 for straight ahead. `chargeMs`: how long the
    /// key for the kick has been held.</summary>
    public void Update(MatchPlayer taker, FixVector3 stick, int chargeMs, Vector3 hubPosition)
    {
        int defendedSide = taker.GetTeam().GetDefendedSide();
        if (match.GetSetPieceType() == SetPieceType.Corner && chargeMs > HumanPlayerController.kCornerHighPassMinChargeMs
            && taker.GetActiveController() is HumanPlayerController user)
        {
            arrow.Hide();
            ShowFlight(stick, defendedSide, (float)user.GetCornerDistance());
            return;
        }
        HideFlight();
        arrow.Show();
        arrow.GetTransform().Position = hubPosition;
        float power = PlayerHubMgr.GetPower(chargeMs);
        float yaw = stick != default ? PlayerHubMgr.GetYaw(stick) : defendedSide < 0 ? 90 : -90;
        arrowRoot.Angles = new(-power * maxTilt, yaw, 0);
        arrowFill.Fill = power;
        arrowFill.Color = PlayerHubMgr.GetPowerColour(power, style.Colour);
        UpdateDistance(hubPosition, defendedSide, yaw);
    }

    public void Hide()
    {
        arrow.Hide();
        HideFlight();
    }

    void ShowFlight(FixVector3 stick, int defendedSide, float length)
    {
        // Without a direction, the corner goes to the area in front of the goal.
        const float beforeGoal = 44;
        Vector3 ball = scene.Ball.WorldPosition with { Y = 0.1f }, spot = new(-defendedSide * beforeGoal, 0, 0);
        Vector3 direction = stick != default ? stick.ToSceneVector() : Vector3.Normalize(spot - ball with { Y = 0 });
        route.Show(ball, (ball + direction * length) with { Y = 0 });
        showsFlight = true;
    }

    void HideFlight()
    {
        if (showsFlight) route.Reset();
        showsFlight = false;
    }

    /// <summary>Writes the distance to the goal on the grass beside the ball, turned towards the camera, which is behind the ball
    /// or at the side.</summary>
    void UpdateDistance(Vector3 ball, int defendedSide, float aim)
    {
        const float quarterTurn = MathF.PI / 2;
        Vector3 goal = new(-defendedSide * (float)match.Defines.pitchHalfW, 0, 0);
        int metres = (int)MathF.Round(Vector3.Distance(goal, ball with { Y = 0 }));
        distance.Visible = match.GetSetPieceType() == SetPieceType.FreeKick && metres < maxShotDistance && Camera.Main != null;
        if (!distance.Visible) return;
        if (metres != shownDistance) distance.Value = $"{shownDistance = metres} m";
        Vector3 look = Vector3.Transform(Vector3.UnitZ, Camera.Main!.Node.WorldRotation);
        float yaw = MathF.Round(MathF.Atan2(look.X, look.Z) / quarterTurn) * quarterTurn;
        Vector3 ahead = new(MathF.Sin(yaw), 0, MathF.Cos(yaw)), right = new(ahead.Z, 0, -ahead.X);
        distance.Node.Position = ahead * GetTextOffset() + right * 0.95f;
        distance.Node.Angles = new(90, yaw * 180 / MathF.PI, 0);

        // Returns the distance of the text from the ball in metres: beyond the ball if the arrow leaves room there, otherwise on
        // the near side, but still above the key hints.
        float GetTextOffset()
        {
            const float maxAimToTheRight = 0.2f;
            bool isBehind = MathF.Abs(ahead.X) > 0.5f;
            if (!isBehind) return -1.5f;
            return MathF.Sin(aim * MathF.PI / 180 - yaw) < maxAimToTheRight ? 1.3f : -0.7f;
        }
    }
}
