using Simulation;

namespace Game;

// What the panel shows of play in each picture.
public sealed partial class MatchPanelView
{
    const float radarFade = 2.5f, quickFade = 5, keysShownFor = 25;
    /// <summary>Play behind the radar shines through it.</summary>
    const float radarThin = 0.35f;
    const float largeWriting = 1.25f;
    const float unseen = 0.003f;

    float radarAlpha, boardAlpha, liveSeconds;

    protected override void OnLateUpdate()
    {
        if (!IsReady) PutLoading();
        // It is still being made, or has been left, and this panel goes with its scene.
        if (match == null || launch.Scene == null) return;
        // Menus, also those over a match, keep their size.
        bool menu = !IsReady || IsMenuOpen || launch.IsPaused || match!.IsGameOver();
        Canvas.Zoom = GameSettings.Instance.LargeWriting && !menu ? largeWriting : 1;
        if (match.IsGameOver() || launch.IsPaused) return;
        PutSocreBoardTime();
        if (replay?.IsShowing == true)
        {
            ReplayProcess();
            return;
        }
        // Before and after a period there is nothing to steer.
        bool live = IsReady && match.IsBallInPlay() && !match.IsPlayback();
        PutUI(live);
    }

    void PutLoading()
    {
        IsReady = launch.IsPlaying;
        // Until then those who lead the sides stand there: the panel is drawn, but not seen.
        main.Alpha = IsReady || !IsFromMenus ? 1 : unseen;
        if (IsReady) Vanish(loading);
        else
        {
            // From the menus the scripts show how far it is.
            loading.Visible = !IsFromMenus;
            loading.Node.Need<Image>("bar").Fill = launch.Progress;
        }
    }

    void PutUI(bool live)
    {
        // The person begins; the computer takes over when he does nothing.
        if (live && liveSeconds == 0) launch.Controls.SwitchMode(true);
        if (live) liveSeconds += App.Delta;
        captions.Tick();
        PutRadar(live);
        SettleKeys();
        if (playerHubMgr != null)
            (playerHubMgr.ShowsRing, playerHubMgr.Defends) = (GameSettings.Instance.CursorMode, Defends);
        if (live)
        {
            playerHubMgr?.PutUI();
            ballRoute?.Put2D();
        }
        else
        {
            playerHubMgr?.HideUI();
            ballRoute?.Hide2D();
        }
        foreach (TacticLineView lines in tacticLines)
            if (live) lines.UpdateLines();
            else lines.Clear();
        keyGuide.ForFingers = touchLayer?.IsUsed == true;
        UpdateTutorial(live);
        PutHeadBars(live);
        PutKeys(live);
        PutStrategy(live);
        PutTasks();
        UpdateGuide();
        PutPauseSign();
        bool steers = live && pauseType == 0 && activeLayers != TutorialLayers.Page;
        if (!steers) touchLayer?.Hide();
        // Thumbs lie where captions stand.
        if (touchLayer?.IsShown == true) captions.Lift();
        else captions.Lower();
        if (steers)
            touchLayer?.Update(KeyGuide.For(keyMode, match!), match!.GetLocalInputController().IsManualControl(),
            ReadySkill() is { } skill ? LTLocalization.GetText(skill.displayName) : "",
            match.IsPlayStopped() && match.GetSetPieceType() == SetPieceType.Corner);
        scoreboard.Alpha = boardAlpha = Approach(boardAlpha, ScoreBoardController.Name == "small" ? 1 : 0, quickFade);
        CheckPlayerEventMessage();
        TellDevelopers();
    }

    ControlMode toldMode;

    /// <summary>Into their list, when there is one.</summary>
    void TellDevelopers()
    {
        if (FGUIEmoji.Instance is not { } lines || match!.GetUserSide() < 0) return;
        ControlMode mode = match.GetLocalTeam().ControlMode;
        if (mode != toldMode) lines.AddMsg($"contrlType=={(int)(toldMode = mode)}，Time={App.Now:0.00}");
        InputController input = match.GetLocalInputController();
        foreach (var (button, text) in new[] { (ButtonFunction.e_ButtonFunction_Shot,
            "Shoot"), (ButtonFunction.e_ButtonFunction_Switch, "Switch") })
            if (input.IsNewlyPressed(button))
                lines.AddMsg($"{LTLocalization.GetText(text)} Time:{App.Now:0.00}");
    }

    /// <summary>For who plays with keys and wants to stop with the mouse.</summary>
    void PutPauseSign()
    {
        const float stays = 2;
        Pointer mouse = Input.Pointers[0];
        if (mouse.Screen != lastPointer && lastPointer != default) mouseMovedFor = stays;
        lastPointer = mouse.Screen;
        mouseMovedFor -= App.Delta;
        pauseBtn.Visible = mouseMovedFor > 0 && touchLayer?.IsShown != true;
    }

    float mouseMovedFor;

    void PutSocreBoardTime()
    {
        GameDefines defines = match!.Defines;
        ulong time = match.GetShownClock();
        (ulong End, string Text) last = match.GetPeriod() switch
        {
            MatchPeriod.FirstHalf => (defines.kFirstHalfTime, "45:00"),
            MatchPeriod.SecondHalf => (defines.kSecondHalfTime, "90:00"),
            MatchPeriod.FirstExtraTime => (defines.kFirstExtraTime, "105:00"),
            MatchPeriod.SecondExtraTime => (defines.kSecondExtraTime, "120:00"),
            _ => (ulong.MaxValue, ""),
        };
        bool over = time > last.End;
        clock.Value = over ? last.Text : FormatMatchTime(time, match.MatchTimeSpeed);
        // Nobody knows the last minute, only the one that runs.
        if (over) stoppage.Value = $"+{(time - last.End) * (ulong)match.MatchTimeSpeed / 60000 + 1}";
        if (stoppage.Visible == over) return;
        stoppage.Visible = over;
        scoreboard.Size = new(over ? boardWidth + plusWidth : boardWidth, scoreboard.Size.Y);
        advantage.At = advantage.At with { X = scoreboard.At.X + scoreboard.Size.X + 8 };
    }

    internal static string FormatMatchTime(ulong time, int speed)
    {
        ulong seconds = time * (ulong)speed / 1000;
        return $"{seconds / 60:00}:{seconds % 60:00}";
    }

    void PutRadar(bool live)
    {
        // At a set piece seen from behind the ball it would lie over the aim.
        bool wanted = live && !IsCloseUp && !IsLesson && activeLayers == TutorialLayers.None && GameSettings.Instance.RadarMode;
        float goal = !wanted ? 0 : IsBehindRadar() ? radarThin : 1;
        radarAlpha = Approach(radarAlpha, goal, wanted ? radarFade : quickFade);
        (radar.Alpha, radar.Visible) = (radarAlpha, radarAlpha > 0);
        if (!radar.Visible) return;
        radarBall.At = OnRadar(match!.GetBall().PredictL(0));
        MatchPlayer? steered = radarOwn == null ? null : PlayerHubMgr.Steered(match);
        for (int side = 0; side < 2; side++)
        {
            List<MatchPlayer> players = match.GetTeam(side)!.GetPlayers();
            for (int i = 0; i < players.Count && i < radarTeams[side].Length; i++)
            {
                Image dot = radarTeams[side][i];
                dot.Visible = players[i].IsOnPitch();
                if (dot.Visible) dot.At = OnRadar(players[i].GetPosition());
                if (players[i] == steered) (radarOwn!.At, radarOwn.Visible) = (dot.At, dot.Visible);
            }
        }
    }

    /// <summary>The ball, the man whom the person steers, or whoever is near enough to play the ball next.</summary>
    bool IsBehindRadar()
    {
        const float near = 12;
        if (Camera.Main is not { } camera) return false;
        Vector3 ball = launch.Scene!.Ball.WorldPosition;
        if (Covers(ball)) return true;
        MatchPlayer? steered = match!.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        foreach (MatchPlayerView one in launch.Scene.Players)
        {
            Vector3 place = one.Rig.Node.WorldPosition;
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
    Vector2 OnRadar(FixVector3 position)
    {
        const float edge = 2;
        float scale = radarMiddle.Y / (float)match!.Defines.pitchHalfH;
        Vector3 metres = position.ToFloatVector();
        return Vector2.Clamp(radarMiddle + new Vector2(metres.X, -metres.Y) * scale, new(edge),
            2 * radarMiddle - new Vector2(edge));
    }

    /// <summary>At the beginning, whenever the person has a restart to take, and while he learns what his men are good
    /// at.</summary>
    void PutKeys(bool live)
    {
        if (match!.GetUserSide() < 0) return;
        bool computer = live && !match.GetLocalInputController().IsManualControl();
        bool begins = liveSeconds == 0 && match.GetMatchClock() == 0;
        SkillButtonTrigger? skill = live && !computer && liveSeconds >= keysShownFor && LearnsSkills ? ReadySkill() : null;
        bool wanted = touchLayer?.IsShown != true && pauseType == 0 && !IsLesson && activeLayers == TutorialLayers.None
            && (begins || live && !computer
                && (liveSeconds < keysShownFor || keyMode == ControlMode.OwnRestart || skill != null));
        string skillName = skill != null && keyMode != ControlMode.OwnRestart ? LTLocalization.GetText(skill.displayName) : "";
        (ButtonFunction, string)[] keys = begins ? KeyGuide.Always : KeyGuide.For(keyMode, match);
        // Other keys come when the old ones have gone; another word for one of them comes at once.
        bool changes = wanted && !keyGuide.Shows(keys, skillName);
        keysAlpha = Approach(keysAlpha, wanted && !changes ? 1 : 0, changes ? 2 * quickFade : 3);
        if (changes && keysAlpha <= 0)
        {
            if (skillName != "") keyGuide.ShowSkill(skillName, chalk.Colour);
            else keyGuide.Show(keys);
        }
        else if (wanted && !changes && skillName == "") keyGuide.Show(keys);
        (keysRow.Alpha, keysRow.Visible) = (keysAlpha, keysAlpha > 0);
        // Large writing must not reach the radar.
        float room = main.Size.X / 2 - 64 - radar.Size.X / 2 * radar.Node.Scale.X - 12;
        keysRow.Node.Scale = new(Math.Min(1, room / Math.Max(1, keyGuide.Width)));
        coachAlpha = Approach(coachAlpha, computer && !captions.IsShown ? 1 : 0, 3);
        (coach.Alpha, coach.Visible) = (coachAlpha, coachAlpha > 0);
    }

    ControlMode keyMode, comingMode;
    float comingFor;

    /// <summary>In a duel the ball changes sides all the time: nobody can read that, nor hit a button that jumps.</summary>
    void SettleKeys()
    {
        const float settles = 0.4f;
        ControlMode now = match!.GetLocalTeam().KeyMode;
        comingFor = now == comingMode ? comingFor + App.Delta : 0;
        comingMode = now;
        if (comingFor >= settles || !match.IsClockRunning()) keyMode = now;
    }

    /// <summary>Without the ball.</summary>
    bool Defends => keyMode is ControlMode.Defence or ControlMode.OpponentKickOff;

    static float Approach(float value, float goal, float speed) =>
        value + Math.Clamp(goal - value, -speed * App.Delta, speed * App.Delta);
}
