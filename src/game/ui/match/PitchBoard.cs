using Simulation;

namespace Game;

/// <summary>Graphics on the grass before a kick-off: both crests, from the second half on with the score, and arrows in the
/// direction of attack.</summary>
public sealed class PitchBoard : Component
{
    const float between = 0.15f, arrowsStay = 3, comes = 0.4f, goes = 0.35f, after = 0.3f;

    MatchSimulation match = null!;
    TeamLook[] looks = [];
    Widget[] crests = [], scores = [];
    Image[] arrows = [];
    Node guideDir = null!;
    bool shows;
    float alpha;

    internal static PitchBoard Make(MatchSimulation match, TeamLook[] looks) =>
        MatchPart.Prefab(SceneBattleResManager.TeamLogo, App.Scene)
            .Add<PitchBoard>(board => (board.match, board.looks) = (match, looks));

    protected override void OnCreate()
    {
        crests = [Node.Need<Image>("Left"), Node.Need<Image>("Right")];
        scores = [Node.Need<Text>("ScoreLeft"), Node.Need<Text>("ScoreRight")];
        guideDir = Node.Need<Node>("Guide_Attack");
        arrows = [guideDir.Need<Image>("a1"), guideDir.Need<Image>("a2"), guideDir.Need<Image>("a3")];
    }

    /// <summary>Shows or hides the crests. They also fade out when play begins.</summary>
    public void ShowTeamLogo(bool show)
    {
        shows = show;
        if (!show) return;
        for (int i = 0; i < 2; i++)
        {
            // Each crest is on the half that its team defends.
            int side = match.GetTeam(0)!.GetDefendedSide() < 0 ? i : 1 - i;
            MatchPart.ShowCrest((Image)crests[i], looks[side]);
            ((Text)scores[i]).Value = match.GetStatistics().GetGoalCount(side).ToString();
            scores[i].Visible = match.GetPeriod() != MatchPeriod.FirstHalf;
        }
    }

    /// <summary>Shows arrows towards the goal that this team attacks.</summary>
    public void ShowWay(int side, Color colour)
    {
        guideDir.Angles = new(0, match.GetTeam(side)!.GetDefendedSide() < 0 ? 90 : -90, 0);
        for (int i = 0; i < arrows.Length; i++)
        {
            Image arrow = arrows[i];
            (arrow.Color, arrow.Alpha, arrow.Visible) = (colour, 0, true);
            float strong = 0.55f + 0.2f * i;
            Tween.StopAll(arrow);
            Tween.Run(arrow, comes, t => arrow.Alpha = strong * t).Delay(after + between * i);
            Tween.Run(arrow, goes, t => arrow.Alpha = strong * (1 - t)).Delay(after + arrowsStay + between * i).Ended =
                () => arrow.Visible = false;
        }
    }

    float scoreYaw;

    /// <summary>Puts the scores below the crests as the camera sees them. They turn only at cuts, because between cuts the camera
    /// never turns far.</summary>
    void TurnScores()
    {
        const float below = 12.5f, far = 0.4f;
        if (!scores[0].Visible || Camera.Main is not { } camera) return;
        Vector3 look = Vector3.Transform(Vector3.UnitZ, camera.Node.WorldRotation);
        float yaw = MathF.Atan2(look.X, look.Z);
        if (MathF.Abs(MathF.IEEERemainder(yaw - scoreYaw, MathF.Tau)) > far) scoreYaw = yaw;
        for (int i = 0; i < scores.Length; i++)
        {
            scores[i].Node.Position = crests[i].Node.Position - below * new Vector3(MathF.Sin(scoreYaw), 0, MathF.Cos(scoreYaw));
            scores[i].Node.Angles = new(90, scoreYaw * 180 / MathF.PI, 0);
        }
    }

    /// <summary>Runs after the camera.</summary>
    public override int Order => 56;

    protected override void OnLateUpdate()
    {
        TurnScores();
        if (shows && match.IsClockRunning()) shows = false;
        float before = alpha;
        alpha = Math.Clamp(alpha + (shows ? App.Delta / comes : -App.Delta / goes), 0, 1);
        // If they are hidden before the fade-in has begun, the widgets still have to be switched off.
        if (alpha == before && (alpha > 0 || !crests[0].Visible && !crests[1].Visible)) return;
        foreach (Widget one in crests) one.Alpha = alpha;
        foreach (Widget one in scores) one.Alpha = alpha;
        if (alpha > 0) return;
        foreach (Widget one in crests) one.Visible = false;
        foreach (Widget one in scores) one.Visible = false;
    }
}
