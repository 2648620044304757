using Simulation;

namespace Game;

/// <summary>While play is stopped, cuts away from the selected view to the player who matters: the taker of a restart as soon as
/// players have been repositioned, the scorer who runs off to celebrate, or the player who is booked.</summary>
public sealed class MatchDirector : Component
{
    /// <summary>In seconds of match time: how long after an event the camera cuts away, and how long it shows a celebration, the
    /// taker of a restart, the scorer and the whole stadium.</summary>
    const float cheeringDelay = 0.9f, cheeringTime = 4, takerTime = 0.72f, scorerTime = 1.8f, panoramaTime = 1.9f,
        whistleDelay = 0.35f, cardDelay = 0.8f;

    MatchScene scene = null!;
    CameraFollow view = null!;
    MatchSimulation match = null!;
    CutawayCamera camera = null!;
    ShotAtGoal shotAtGoal = null!;
    BallMagnifier ballMagnifier = null!;
    /// <summary>Positions of the people who work beside the pitch.</summary>
    Vector3[] onlookers = [];

    // Events that are still to be shown, by their match time in ms. 0: none.
    ulong goalTime, whistleTime, cardRestartTime, shownRestartTime = ulong.MaxValue;
    int scorer = -1, ownGoalScorer = -1;
    readonly int[] lastScorers = [-1, -1];
    bool hasEnded;

    // What is shown
    CloseUp? closeUp;
    bool showsStadium, showsCrowd;
    float shownUntil;
    MatchPlayer? introducedPlayer;
    ECameraMove lastView;

    public bool IsCutaway => camera.IsActive;

    /// <summary>Runs after the camera, and before the names above the players.</summary>
    public override int Order => 52;

    internal static MatchDirector Make(MatchScene scene, MatchSimulation match, MatchSignalHub signals)
    {
        MatchDirector made = scene.Camera.Node.Add<MatchDirector>(director =>
        {
            (director.scene, director.view, director.match) = (scene, scene.Camera, match);
            Camera camera = director.Node.Require<Camera>();
            director.camera = new(camera, scene);
            director.shotAtGoal = new(scene, match, director.camera);
            director.ballMagnifier = new(scene.Ball, camera);
        });
        made.Listen(signals);
        return made;
    }

    protected override void OnStart() =>
        onlookers = [.. App.Scene.All<Onlookers>().SelectMany(group => group.Node.Children)
            .Select(person => person.WorldPosition)];

    void Listen(MatchSignalHub signals)
    {
        signals.On(MatchSignalKind.Goal, this, signal =>
        {
            goalTime = signal.Time;
            // After an own goal, the camera shows the player who scored it, but no celebration.
            (scorer, ownGoalScorer) = signal.C == 1 ? (-1, signal.Player) : (signal.Player, -1);
            if (signal.Side is 0 or 1 && scorer >= 0) lastScorers[signal.Side] = scorer;
        });
        signals.On(MatchSignalKind.Whistle, this, signal => whistleTime = signal.A == 3 ? signal.Time : 0);
        signals.On(MatchSignalKind.PlayResumes, this, signal => shotAtGoal.OnKick(signal.Time));
        signals.On(MatchSignalKind.MatchEnds, this, _ => hasEnded = true);
        signals.On(MatchSignalKind.ReplayBegins, this, _ => EndCutaway());
        // Return to the selected view: the time-out panel decides whom to show.
        signals.On(MatchSignalKind.PauseWindow, this, _ => EndCutaway());
        // The clock may have been set back, which invalidates all stored times.
        signals.On(MatchSignalKind.SituationBegins, this, _ =>
        {
            EndCutaway();
            (goalTime, whistleTime, cardRestartTime, shownUntil, scorer) = (0, 0, 0, 0, -1);
            view.Cut();
        });
    }

    protected override void OnUpdate()
    {
        ballMagnifier.Restore();
        if (camera.Restore() && !match.IsPlayback()) LightMgr.Instance?.SetPlayScene();
    }

    /// <summary>Removes the blur, since the next match uses the same textures.</summary>
    protected override void OnDestroy() => camera.BlurBackground(false);

    /// <summary>Blurs the boards and people in the background.</summary>
    internal void BlurBackground(bool on) => camera.BlurBackground(on);

    protected override void OnLateUpdate()
    {
        ChooseView();
        // At the end of a period, the list of scorers may cover part of the ball, so hide the ball.
        ballMagnifier.Magnify(isHidden: closeUp?.Kind == CloseUpKind.Result);
    }

    void ChooseView()
    {
        if (showsCrowd) FilmCrowd();
        if (showsCrowd) return;
        if (match.IsPlayback())
        {
            // Show the stadium while the online opponent watches a replay that was not recorded on this machine.
            if (scene.Replay is { IsShowing: false }) FilmStadium(0);
            return;
        }
        // If the user changed the camera while paused, cut to the new view immediately.
        if (view.CameraMoveType != lastView) (closeUp, showsStadium, lastView) = (null, false, view.CameraMoveType);
        // When play has ended or the camera is stopped, keep the current close-up. The result is displayed over it.
        if (hasEnded || view.GetStop() || match.IsGameOver()) closeUp?.Film(camera, hasEnded);
        else if (introducedPlayer != null) FilmIntroduced(introducedPlayer);
        else
        {
            RestartState restart = match.GetReferee().GetRestartState();
            float now = scene.PresentTime;
            if (restart.active && restart.startTime != shownRestartTime && now >= restart.startTime)
            {
                shownRestartTime = restart.startTime;
                view.Cut();
                EndCutaway();
                ShowRestart(restart, now);
                // If a goal's replay has delayed the end of the half, its key player must not hide the next kick-off.
                (scorer, whistleTime) = (-1, 0);
            }
            else ShowEvent(restart, now);
            FilmPlay(restart, now);
        }
    }

    // Whom to show

    /// <summary>Cuts to the player concerned if something has just happened.</summary>
    void ShowEvent(RestartState restart, float now)
    {
        if (goalTime != 0 && now > goalTime + cheeringDelay * 1000)
        {
            goalTime = 0;
            float until = now + cheeringTime * 1000;
            if (match.FindPlayerById(scorer) is { } celebrating) Show(celebrating, until, CloseUpKind.Celebration);
            else if (match.FindPlayerById(ownGoalScorer) is { } unlucky) Show(unlucky, until, CloseUpKind.Standing);
        }
        else if (whistleTime != 0 && now > whistleTime + whistleDelay * 1000)
        {
            whistleTime = 0;
            if (ChooseKeyPlayer() is { } player) Show(player, now + cheeringTime * 1000, CloseUpKind.Result);
        }
        else if (cardRestartTime != restart.awardTime && restart.active && now > restart.awardTime + cardDelay * 1000)
        {
            cardRestartTime = restart.awardTime;
            if (match.GetReferee().BookedPlayer is { } bookedPlayer) ShowCard(bookedPlayer, restart);
        }
    }

    /// <summary>While players line up for a restart, shows the linesman with his flag up, the taker or, before a kick-off, the
    /// scorer or the stadium.</summary>
    void ShowRestart(RestartState restart, float now)
    {
        if (match.GetOfficialsCrew().FlaggingLinesman is { } linesman)
            Show(scene.Find(linesman), now + takerTime * 1000, CloseUpKind.Running);
        else if (restart.kind != SetPieceType.KickOff && restart.taker is { } taker)
        {
            Show(taker, now + takerTime * 1000, CloseUpKind.Standing);
            // Film the kick itself only if no user plays, or for a penalty: for other restarts, the user needs the selected view.
            if (closeUp != null && (match.GetUserSide() < 0 || restart.kind == SetPieceType.Penalty)) shotAtGoal.Begin(restart);
        }
        // Show the scorer once more before the kick-off.
        else if (restart.beginTime > now + 2500)
        {
            if (match.FindPlayerById(scorer) is { } lastScorer)
            {
                Show(lastScorer, now + scorerTime * 1000, CloseUpKind.Portrait);
                if (closeUp?.Target is MatchPlayerView view) view.CelebratesUntil = shownUntil;
            }
            else (showsStadium, shownUntil) = (true, now + panoramaTime * 1000);
        }
    }

    /// <summary>Shows the booking over the shoulder of the booked player or, if the camera has no room behind him, of the
    /// referee.</summary>
    void ShowCard(MatchPlayer offender, RestartState restart)
    {
        BodyView? person = scene.Referee, foreground = scene.Find(offender);
        if (person == null) (person, foreground) = (foreground, null);
        else if (foreground != null && !CloseUp.HasRoomBehind(foreground, person)) (person, foreground) = (foreground, person);
        // In the foreground, the raised arm with the card needs more height.
        CloseUpKind kind = foreground is MatchOfficialView ? CloseUpKind.Running : CloseUpKind.Standing;
        Show(person, restart.startTime + 100, kind, foreground);
    }

    /// <summary>Returns the player to show at the end of a period: the last scorer of the leading team, or another player if it
    /// leads only through own goals.</summary>
    MatchPlayer? ChooseKeyPlayer()
    {
        int lead = match.GetStatistics().GetLead(0), side = lead < 0 ? 1 : 0;
        return match.FindPlayerById(lastScorers[side])
            ?? (lead != 0 ? match.GetTeam(side)!.GetControlledPlayer() : match.FindPlayerById(lastScorers[1 - side]))
            ?? match.GetPossessionPlayer();
    }

    void Show(MatchPlayer player, float until, CloseUpKind kind) => Show(scene.Find(player), until, kind);

    void Show(BodyView? person, float until, CloseUpKind kind, BodyView? foreground = null)
    {
        if (!CameraFollow.IsForPlay(view.CameraMoveType)) return;
        closeUp = person == null ? null : new(scene, match, onlookers, person, kind, foreground);
        (showsStadium, shownUntil) = (false, until);
    }

    /// <summary>Shows the player whom a lesson introduces, until the next call with `null`.</summary>
    internal void Introduce(MatchPlayer? player)
    {
        if (introducedPlayer != null) EndCutaway();
        introducedPlayer = player;
    }

    /// <summary>Shows only the crowd from now on, behind the result of the match.</summary>
    internal void ShowCrowd() => showsCrowd = true;

    void EndCutaway()
    {
        (closeUp, showsStadium) = (null, false);
        shotAtGoal.Stop();
    }

    // Filming

    /// <summary>Films the selected player or a shot at goal, or leaves the selected view as it is.</summary>
    void FilmPlay(RestartState restart, float now)
    {
        // A player who was sent off is no longer on the pitch, but stays visible while the card is shown.
        if (now >= shownUntil || closeUp?.Target is MatchPlayerView { Player: var filmed } && !filmed.IsOnPitch()
            && match.GetReferee().BookedPlayer != filmed)
            (closeUp, showsStadium) = (null, false);
        if (view.CameraMoveType is ECameraMove.Penaltyview or ECameraMove.FreeKickview) shotAtGoal.StoreAimView(restart.taker);
        else if (showsStadium) FilmStadium((shownUntil - now) / 1000);
        else if (closeUp != null) closeUp.Film(camera, hasEnded);
        else shotAtGoal.Film(now, isGoal: goalTime != 0);
    }

    void FilmIntroduced(MatchPlayer player)
    {
        if (closeUp?.Target.Figure != player) Show(player, float.MaxValue, CloseUpKind.Portrait);
        if (closeUp == null) return;
        closeUp.Film(camera, hasEnded);
        // Hide all other players, so that it is clear who is introduced.
        foreach (MatchPlayerView other in scene.Players)
            if (other != closeUp.Target) other.HideModel();
    }

    /// <summary>Shows the whole stadium from under the roof, at the start of a period. `left`: seconds until the cut back to
    /// play.</summary>
    void FilmStadium(float left)
    {
        float side = match.GetPeriod() <= MatchPeriod.FirstHalf ? -1 : 1;
        Vector3 from = new(side * (42 + 2 * left), 17 + left, -35);
        camera.Show(new(from, Maths.Look(new Vector3(side * -14, 5, 16) - from), 50, 1, 400));
    }

    void FilmCrowd()
    {
        Vector3 from = new(-6, 5, 8);
        camera.Pose = new(from, Maths.Look(new Vector3(0, 9, 60) - from), 15, 1, 260);
        camera.BlurBackground(true);
        foreach (MatchPlayerView player in scene.Players) player.HideModel();
        if (scene.Referee is { } referee) referee.HideModel();
    }
}
