using Simulation;

namespace Game;

/// <summary>Graphics on the grass before a kick-off: both crests, from the second half on with the score between them, and
/// arrows in the direction of attack.</summary>
public sealed class PitchBoard : Component
{
    const float arrowInterval = 0.15f, arrowSeconds = 3, fadeInSeconds = 0.4f, fadeOutSeconds = 0.35f, arrowDelay = 0.3f;

    MatchSimulation match = null!;
    TeamLook[] looks = [];
    Image[] crests = [], arrows = [];
    Text score = null!;
    Node guideDir = null!;
    bool isShown;
    float alpha, scoreYaw;

    internal static PitchBoard Make(MatchSimulation match, TeamLook[] looks) =>
        MatchPart.MakePreloaded(SceneBattleResManager.TeamLogo, App.Scene)
            .Add<PitchBoard>(board => (board.match, board.looks) = (match, looks));

    protected override void OnCreate()
    {
        crests = [Node.Require<Image>("Left"), Node.Require<Image>("Right")];
        score = Node.Require<Text>("Score");
        guideDir = Node.Require<Node>("Guide_Attack");
        arrows = [guideDir.Require<Image>("a1"), guideDir.Require<Image>("a2"), guideDir.Require<Image>("a3")];
    }

    /// <summary>Shows or hides the crests. They also fade out when play begins.</summary>
    public void ShowTeamLogo(bool show)
    {
        isShown = show;
        if (!show) return;
        for (int i = 0; i < 2; i++) MatchPart.ShowCrest(crests[i], looks[i == 0 ? LeftSide : 1 - LeftSide]);
        score.Visible = match.GetPeriod() != MatchPeriod.FirstHalf;
        WriteScore();
    }

    /// <summary>The team that defends the left half. Each crest is on the half that its team defends.</summary>
    int LeftSide => match.GetTeam(0)!.GetDefendedSide() < 0 ? 0 : 1;

    /// <summary>Writes the goals of each team on the side of its crest, as seen by the camera.</summary>
    void WriteScore()
    {
        int left = MathF.Cos(scoreYaw) < 0 ? 1 - LeftSide : LeftSide;
        MatchStatistics statistics = match.GetStatistics();
        score.Value = $"{statistics.GetGoalCount(left)} – {statistics.GetGoalCount(1 - left)}";
    }

    /// <summary>Shows arrows towards the goal that this team attacks.</summary>
    public void ShowAttackDirection(int side, Color colour)
    {
        guideDir.Angles = new(0, match.GetTeam(side)!.GetDefendedSide() < 0 ? 90 : -90, 0);
        for (int i = 0; i < arrows.Length; i++)
        {
            Image arrow = arrows[i];
            (arrow.Color, arrow.Alpha, arrow.Visible) = (colour, 0, true);
            float maxAlpha = 0.55f + 0.2f * i, delay = arrowDelay + arrowInterval * i;
            Tween.StopAll(arrow);
            Tween.Run(arrow, fadeInSeconds, t => arrow.Alpha = maxAlpha * t).Delay(delay);
            Tween.Run(arrow, fadeOutSeconds, t => arrow.Alpha = maxAlpha * (1 - t)).Delay(delay + arrowSeconds).Ended =
                () => arrow.Visible = false;
        }
    }

    /// <summary>Places the score below the centre circle, as seen by the camera. It only turns at cuts, since the camera never
    /// turns far in between.</summary>
    void TurnScore()
    {
        const float distance = 12.5f, minTurn = 0.4f;
        if (!score.Visible || Camera.Main is not { } camera) return;
        Vector3 look = Vector3.Transform(Vector3.UnitZ, camera.Node.WorldRotation);
        float yaw = MathF.Atan2(look.X, look.Z);
        if (MathF.Abs(MathF.IEEERemainder(yaw - scoreYaw, MathF.Tau)) > minTurn)
        {
            scoreYaw = yaw;
            WriteScore();
        }
        score.Node.Position = new(-distance * MathF.Sin(scoreYaw), crests[0].Node.Position.Y, -distance * MathF.Cos(scoreYaw));
        score.Node.Angles = new(90, scoreYaw * 180 / MathF.PI, 0);
    }

    /// <summary>Runs after the camera.</summary>
    public override int Order => 56;

    protected override void OnLateUpdate()
    {
        TurnScore();
        if (isShown && match.IsClockRunning()) isShown = false;
        float before = alpha;
        alpha = Math.Clamp(alpha + (isShown ? App.Delta / fadeInSeconds : -App.Delta / fadeOutSeconds), 0, 1);
        // If the crests are hidden before their fade-in has begun, the widgets still have to be switched off.
        if (alpha == before && (alpha > 0 || !crests[0].Visible && !crests[1].Visible)) return;
        foreach (Widget crest in crests) crest.Alpha = alpha;
        score.Alpha = alpha;
        if (alpha > 0) return;
        foreach (Widget crest in crests) crest.Visible = false;
        score.Visible = false;
    }
}
