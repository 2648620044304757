/*
 * Runs the panel once per picture, after the other updates. Until a match exists, OnLateUpdate
 * only fills the loading bar; once the launch plays, it calls Init and goes on in the same
 * picture. After that it sets the clock and then either serves the replay bar or lets PutUI know
 * whether the ball is live. PutUI passes this on to radar, names, hub, keys and event strip, and
 * the alphas kept in fields carry each fade from one picture to the next.
 */
using Simulation;

namespace Game;

// What the panel shows of play in each picture.
public sealed partial class MatchPanelView
{
    const float radarFade = 1, quickFade = 5, keysShownFor = 25;
    /// Play so near to the radar shines through it.
    const float nearSide = -20;

    /// <summary>
    /// liveSeconds grows only while play is live; 0 means that it has not been live yet, which both
    /// PutUI and PutKeys test.
    /// </summary>
    float radarAlpha, boardAlpha, liveSeconds;

    protected override void OnLateUpdate()
    {
        if (match == null)
        {
            loading.Node.Need<Image>("bar").Fill = launch.Progress;
            if (launch is not { IsPlaying: true, Match: { } made }) return;
            Vanish(loading);
            Init(made);
        }
        if (match!.IsGameOver() || launch.IsPaused) return;
        // Stands before the replay branch, so the clock is written during a replay too.
        PutSocreBoardTime();
        if (replay?.IsShowing == true)
        {
            ReplayProcess();
            return;
        }
        // Before and after a period there is nothing to steer.
        bool live = match.IsBallInPlay() && !match.IsPlayback();
        PutUI(live);
    }

    void PutUI(bool live)
    {
        // The person begins; the computer takes over when he does nothing.
        if (live && liveSeconds == 0) launch.Controls.SwitchMode(true);
        // Must come after the test above: a sum that is no longer 0 would keep SwitchMode from
        // being called at the first live ball.
        if (live) liveSeconds += App.Delta;
        PutRadar(live);
        names!.Show(live && GameSettings.Instance.IsCursorMode);
        if (live) playerHubMgr?.PutUI();
        else playerHubMgr?.HideUI();
        PutKeys(live);
        scoreboard.Alpha = boardAlpha = Approach(boardAlpha, ScoreBoardController.Name == "small" ? 1 : 0, quickFade);
        CheckPlayerEventMessage();
    }

    void PutSocreBoardTime()
    {
        GameDefines defines = match!.Defines;
        ulong time = match.GetRunningClock();
        (ulong End, string Text) last = match.GetPeriod() switch
        {
            MatchPeriod.FirstHalf => (defines.kFirstHalfTime, "45:00"),
            MatchPeriod.SecondHalf => (defines.kSecondHalfTime, "90:00"),
            MatchPeriod.FirstExtraTime => (defines.kFirstExtraTime, "105:00"),
            MatchPeriod.SecondExtraTime => (defines.kSecondExtraTime, "120:00"),
            _ => (ulong.MaxValue, ""),
        };
        // In added time the clock stands at the period's last minute, such as "45:00"; other
        // periods have the largest ulong as their end and are not held.
        clock.Value = time > last.End ? last.Text : FormatMatchTime(time, match.MatchTimeSpeed);
    }

    /// <summary>
    /// Whole seconds only, and minutes run on past 59: time 90000 at speed 30 gives 2700 seconds,
    /// so "45:00".
    /// </summary>
    internal static string FormatMatchTime(ulong time, int speed)
    {
        ulong seconds = time * (ulong)speed / 1000;
        return $"{seconds / 60:00}:{seconds % 60:00}";
    }

    void PutRadar(bool live)
    {
        // At a set piece seen from behind the ball it would lie over the aim.
        bool covers = CameraFollow.Instance?.CameraMoveType is CameraMoveType.FreeKickview or CameraMoveType.Cornerview or CameraMoveType.Penaltyview;
        bool wanted = live && !covers && GameSettings.Instance.RadarMode;
        bool near = launch.Scene!.Ball.WorldPosition.Z < nearSide;
        float goal = !wanted ? 0 : near ? 0.35f : 1;
        // Fading in from 0 to 1 takes a second, fading out a fifth of one; the change to 0.35 for
        // a near ball goes at the slow speed.
        radarAlpha = Approach(radarAlpha, goal, wanted ? radarFade : quickFade);
        (radar.Alpha, radar.Visible) = (radarAlpha, radarAlpha > 0);
        if (!radar.Visible) return;
        radarBall.At = OnRadar(match!.GetBall().PredictL(0));
        for (int side = 0; side < 2; side++)
        {
            List<MatchPlayer> players = match.GetTeam(side)!.GetPlayers();
            for (int i = 0; i < players.Count && i < radarTeams[side].Length; i++)
            {
                Image dot = radarTeams[side][i];
                dot.Visible = players[i].IsOnPitch();
                if (dot.Visible) dot.At = OnRadar(players[i].GetPosition());
            }
        }
    }

    /// <summary>
    /// Y is turned round because the picture counts downwards: (10, 20) metres lands at 107 + 20.45
    /// and 67.5 - 40.9, so (127.45, 26.6).
    /// </summary>
    static Vector2 OnRadar(FixVector3 position)
    {
        Vector3 metres = position.ToFloatVector();
        return radarMiddle + new Vector2(metres.X, -metres.Y) * radarScale;
    }

    /// At the beginning, and whenever the person has a restart to take.
    void PutKeys(bool live)
    {
        if (match!.GetUserSide() < 0) return;
        ControlMode mode = match.GetLocalTeam().ControlMode;
        bool computer = live && !match.GetLocalInputController().IsManualControl();
        bool begins = liveSeconds == 0 && match.GetMatchClock() == 0;
        // && binds before ||: at the very beginning the keys show without live play, later only
        // while the person steers himself.
        bool wanted = begins || live && !computer && (liveSeconds < keysShownFor || mode == ControlMode.OwnRestart);
        keysAlpha = Approach(keysAlpha, wanted ? 1 : 0, 3);
        (keysRow.Alpha, keysRow.Visible) = (keysAlpha, keysAlpha > 0);
        if (wanted) keyGuide.Show(begins ? KeyGuide.Always : KeyGuide.For(mode, match));

        coachAlpha = Approach(coachAlpha, computer ? 1 : 0, 3);
        (coach.Alpha, coach.Visible) = (coachAlpha, coachAlpha > 0);
    }

    /// <summary>
    /// A straight step that cannot pass its goal: at speed 5 and a delta of 0.02 the most is 0.1,
    /// so 0.95 on its way to 1 arrives exactly. The tests for alpha &gt; 0 rely on that.
    /// </summary>
    static float Approach(float value, float goal, float speed) =>
        value + Math.Clamp(goal - value, -speed * App.Delta, speed * App.Delta);
}
