/*
 * Opens a real window, starts one match and leads it through a series of situations, each of which
 * saves one or more pictures. PlaySituations sets the order. The situations send signals to the
 * HUD, call its panels directly, press keys or queue changes to the simulation, then wait until
 * the result is on screen. Quality is kept low between pictures and raised only for saving. All
 * errors logged on the way are collected and fail the test at the end.
 */
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Shows everything that can appear over the pitch, one after another, in a window, and saves a screenshot of each.
/// HUD_PICTURES selects some by name, HUD_SIZE sets another window size (2560x1080), HUD_LANGUAGE another language
/// (chinese).</summary>
[Trait("Speed", "slow")]
public sealed class HudScreenshots
{
    static readonly string language = GetOption("HUD_LANGUAGE", "english"), size = GetOption("HUD_SIZE", "1280x720");
    /// <summary>
    /// Static fields are initialised in the order of the text, so this has to stay below language
    /// and size, which it uses.
    /// </summary>
    static readonly string folder = GetOutputPath("hud-pictures", $"{language}-{size}");

    /// <summary>
    /// A variable that is set but empty counts as not set and gives the default.
    /// </summary>
    static string GetOption(string name, string defaultValue) =>
        Environment.GetEnvironmentVariable(name) is { Length: > 0 } value ? value : defaultValue;

    /// <summary>
    /// These are properties and not fields because the match and its panels exist only after
    /// OpenMatch.
    /// </summary>
    static Launch Launch => Launch.Instance!;
    static MatchSimulation Match => Launch.Match!;
    static MatchPanelView Panel => MatchPanelView.Instance!;

    static void SaveScreenshot(string name)
    {
        // Raises the quality for one tick, so that the saved frame is drawn with it, and lowers it
        // again after the picture has been taken.
        Quality.Level = 2;
        Quality.UseBest();
        App.Tick();
        App.SaveScreenshot(Path.Combine(folder, name + ".png"));
        App.Tick();
        LowerQuality();
    }

    /// <summary>Saves time between the screenshots.</summary>
    static void LowerQuality() =>
        (Quality.Level, Quality.Scale, Quality.Multisampling, Quality.Shadows) = (0, 0.5f, 0, Shadows.None);

    /// <summary>
    /// Stamps the signal with the current match time. An index of -1 means that no side or player
    /// is given.
    /// </summary>
    static void Send(MatchSignalKind kind, int side = -1, int player = -1, int other = -1, long a = 0, long b = 0,
        string text = "", object? record = null) =>
        Launch.Signals.Show(
            new(kind, side, player, other, A: a, B: b, Text: text, Record: record) { Time = Match.GetMatchTimeMs() });

    /// <summary>
    /// Sets the complete state of these keys: those not named are released. Hold() without
    /// arguments therefore lets go of all of them, and leaving out a key that was held ends its
    /// charge.
    /// </summary>
    static void Hold(params string[] keys)
    {
        foreach (string key in new[] { "Left", "Right", "Up", "Down", "S", "D", "A", "E", "W" })
            Input.Set("key:" + key, keys.Contains(key) ? 1 : 0);
    }

    [Fact]
    public void EveryPartOfTheHudIsShownWithoutErrors()
    {
        List<string> errors = [];
        // Errors are only collected here, so that one of them doesn't prevent the remaining
        // pictures.
        void Note(LogEntry entry) { if (entry.IsError) errors.Add(entry.Text); }
        Directory.CreateDirectory(folder);
        // Remembered before anything changes the quality, since these settings are static and
        // would affect later tests.
        var previousQuality = (Quality.Level, Quality.Scale, Quality.Multisampling, Quality.Shadows);
        Log.Written += Note;
        string[] selected = GetOption("HUD_PICTURES", "").Split(',', StringSplitOptions.RemoveEmptyEntries);
        try
        {
            // "2560x1080" becomes 2560 and 1080. Any other form fails here, before a window is
            // opened.
            int[] window = [.. size.Split('x').Select(int.Parse)];
            // Has to be set before the window and the match are opened, so that their texts appear
            // in this language.
            LTLocalization.languageName = language;
            Assert.True(PlayCommand.OpenWindow((window[0], window[1])));
            Quality.Level = 2;
            GameSettings.Instance.SetCameraMoveType((int)ECameraMove.TV);
            OpenMatch(
                new() { Home = "ironquay", Away = "saltmere", UserSide = 0, Seed = 4, IsTutorial = selected.Contains("page") });
            // Opening comes first, then the quality drops for the time until the first picture.
            LowerQuality();
            PlaySituations(selected);
            Assert.Empty(errors);
        }
        finally
        {
            // The log outlives the test, so the handler must be removed even if a situation fails.
            Log.Written -= Note;
            Hold();
            App.Stop();
            (Quality.Level, Quality.Scale, Quality.Multisampling, Quality.Shadows) = previousQuality;
            LTLocalization.languageName = "english";
            (App.Width, App.Height) = (1280, 720);
        }
    }

    /// <summary>Begins a corner (3) or a free kick (5), waits for its camera, and charges the kick.</summary>
    static void SetPiece(int kind, string key, string name)
    {
        Hold();
        // Gives control to the user, in case an earlier situation left the team to the AI.
        Launch.Controls.ModeSwitched(true);
        // Changes to the match are queued, so that the simulation makes them itself at its next
        // turn and not in the middle of a step.
        Launch.Queue(match =>
        {
            match.ClearHoldFlag();
            match.GetReferee()
                .BeginStoryRestart(new() { StartSide = 0, StartRestartType = kind, StartMinute = 20, FreeKickSpot = [29, 5] });
        });
        // Ends as soon as one of the two cameras is active, after 8 seconds at the latest. The 2
        // seconds that follow let it come to rest.
        WaitSeconds(8, () => CameraFollow.Instance!.CameraMoveType is ECameraMove.Cornerview or ECameraMove.FreeKickview);
        WaitSeconds(2);
        Hold("Up", key);
        // The corner is charged for longer than the free kick, 1.1 instead of 0.5 seconds, and the
        // picture is taken while the key is still down.
        WaitSeconds(kind == 3 ? 1.1 : 0.5);
        SaveScreenshot(name);
        Hold();
        WaitSeconds(3);
    }

    static MatchTeam Own => Match.GetLocalTeam();
    static MatchPlayer Controlled => Match.GetUserPlayer();
    /// <summary>
    /// Always somebody other than the controlled player: normally number 9 in the list, but number
    /// 8 if the user controls 9.
    /// </summary>
    static MatchPlayer Teammate => Own.GetPlayers()[Own.GetPlayers()[9] == Controlled ? 8 : 9];

    /// <summary>The order matters: some situations begin where the previous one has ended.</summary>
    static void PlaySituations(string[] selected)
    {
        // Without a selection, everything is shown.
        bool IsSelected(string name) => selected.Length == 0 || selected.Contains(name);
        void Show(params (string Name, Action Take)[] situations)
        {
            foreach (var (name, take) in situations)
                if (IsSelected(name)) take();
        }

        // The second situation has to know whether the first one ran, because that one has already
        // used up part of the time until the arrow appears.
        Show(("kickoff", KickOff), ("way", () => AttackDirection(IsSelected("kickoff"))));
        // Plays the kick-off and runs forward for a while. This happens for every selection, since
        // the later situations need a match in progress.
        Hold("S");
        WaitSeconds(20, () => Match.IsClockRunning());
        WaitSeconds(0.7);
        Hold("Right");
        WaitSeconds(6);
        Show(("play", () => SaveScreenshot("play")), ("large", LargeWriting), ("route", Routes), ("charge", Charge));
        WaitForBall();
        // A situation that isn't selected also skips its waiting time, so the next one may start
        // at another point of the match.
        Show(("text", Texts), ("skills", Skills), ("move", TacticRoutine), ("page", FatiguePage), ("corners", Corners),
            ("touch", TouchLayer), ("fresh", RecoveredStamina), ("rings", Rings), ("waiting", Waiting), ("timeout", TimeOut),
            ("again", RequestedReplay), ("cross", Cross), ("goal", Goal), ("corner", () => SetPiece(3, "A", "corner")),
            ("free", () => SetPiece(5, "D", "free")), ("halftime", HalfTime), ("guide", GuideParts),
            ("typed", TypedResult), ("left", OpponentLeft));
    }

    /// <summary>
    /// Waits until the user's team has the ball to itself and the controlled player can reach it,
    /// but for 40 seconds at most.
    /// </summary>
    static void WaitForBall() => WaitSeconds(40, () => Own.CanPlayBallAlone() && Controlled.Reach.CanPlayBall);

    static void ShowCard()
    {
        // A card consists of two messages: the short notice and the notification with the player,
        // his team and the kind of event.
        Send(MatchSignalKind.Notice, a: 2, b: 1, text: "Game5");
        Send(MatchSignalKind.Notification, text: "PlayerEvent", record: new MatchPlayerEventRecord(Controlled.GetPlayerData(),
            Own.GetTeamData(), MatchPlayerEventKind.YellowCard, 60000));
    }

    static void KickOff()
    {
        WaitSeconds(2.5);
        SaveScreenshot("kickoff1");
        WaitSeconds(2);
        SaveScreenshot("kickoff2");
    }

    static void AttackDirection(bool late)
    {
        // After the kick-off pictures, 4.5 seconds have already passed, so 0.7 more lead to nearly
        // the same moment as 5.4 from the start.
        WaitSeconds(late ? 0.7 : 5.4);
        SaveScreenshot("way");
    }

    static void TypedResult()
    {
        SceneBattleDebug typed = SceneBattleDebug.Make();
        WaitSeconds(0.2);
        SaveScreenshot("typed");
        typed.Close();
    }

    static void OpponentLeft()
    {
        // The tips are shown by a manager that a plain match doesn't have, so both are added for
        // this picture and removed afterwards in reverse order.
        AppFacade.Instance.AddManager<PanelManager>("PanelManager");
        AppFacade.Instance.AddManager<UIManager>("UIManager").ShowSpecialTips(MatchEndType.MatchLoseEnd, null);
        WaitSeconds(0.5);
        SaveScreenshot("left");
        AppFacade.Instance.RemoveManager("UIManager");
        AppFacade.Instance.RemoveManager("PanelManager");
    }

    static void LargeWriting()
    {
        GameSettings.Instance.SetLargeWriting(true);
        WaitSeconds(0.2);
        SaveScreenshot("large");
        // Switched back at once, otherwise all later pictures would have large writing too.
        GameSettings.Instance.SetLargeWriting(false);
    }

    static void Routes()
    {
        // The same signal draws different routes: the type of pass is given in A, and the third
        // picture aims at an opponent instead of a teammate.
        Send(MatchSignalKind.PassRoute, 0, Controlled.GetPlayerIndex(), Teammate.GetPlayerIndex(),
            (int)PlayerActionType.ShortPass);
        WaitSeconds(0.3);
        SaveScreenshot("route");
        Send(MatchSignalKind.PassRoute, 0, Controlled.GetPlayerIndex(), Teammate.GetPlayerIndex(),
            (int)PlayerActionType.HighPass);
        WaitSeconds(0.3);
        SaveScreenshot("high");
        Send(MatchSignalKind.PassRoute, 0, Controlled.GetPlayerIndex(),
            Match.GetOpponentTeam().GetControlledPlayer().GetPlayerIndex(), 0);
        WaitSeconds(0.2);
        SaveScreenshot("press");
        // A route stays until it is hidden, so it would otherwise be seen in the next pictures.
        Send(MatchSignalKind.PassRouteHidden);
    }

    static void Charge()
    {
        WaitForBall();
        SaveScreenshot("ball");
        Hold("Right", "D");
        WaitSeconds(0.4);
        SaveScreenshot("charge");
        // D is no longer named, so this releases the charged kick, while the player keeps running
        // to the right.
        Hold("Right", "E");
        WaitSeconds(3);
    }

    static void Texts()
    {
        // Tires the player first, so that the second picture can show the effect on his bar after
        // the messages.
        Controlled.Stamina.AddFatigueFactorInv(new SFix(-45, 100));
        Send(MatchSignalKind.HeadBarText, 0, Controlled.GetPlayerIndex(), a: (int)HeadBarTextType.SkillText,
            text: "SkillVision");
        ShowCard();
        WaitSeconds(0.6);
        SaveScreenshot("text");
        WaitSeconds(2);
        SaveScreenshot("tired");
    }

    static void Skills()
    {
        Hold("Right");
        foreach (string name in new[] { "Burst", "Vision", "PowerShot", "StepOver", "Hunter", "FirmTackle" })
        {
            PlayerHubMgr.Instance!.SkillMarks.AddSkillUITips(name, 10, 900);
            WaitSeconds(0.6);
            SaveScreenshot("skill-" + name);
            // Gives each mark time to go away before the next skill is shown.
            WaitSeconds(1);
        }
        Hold();
    }

    static void TacticRoutine()
    {
        // Describes a player by his database id and name, which is the form that the chain of the
        // routine expects.
        KeyStepInfo Step(MatchPlayer player) =>
            new() { playerId = player.GetPlayerData().DatabaseID, playerName = player.GetLastName() };
        MatchPlayer[] players = [Own.GetPlayers()[6], Own.GetPlayers()[8], Teammate];
        Send(MatchSignalKind.RoutineChain, 0, a: 1, record: players.Select(Step).ToArray());
        WaitSeconds(0.6);
        SaveScreenshot("chain");
        TacticRoutineInfo info = new() { teamId = 0, name = "SkillVision", routineType = 1 };
        // Names and ids are filled from the same array, so that equal positions in both lists mean
        // the same player.
        info.names.AddRange(players.Select(player => player.GetLastName()));
        info.playerIds.AddRange(players.Select(player => player.GetPlayerData().DatabaseID));
        ulong now = Match.GetMatchClock();
        // Gives all outfield players a buff that starts now and ends 15000 later on the match
        // clock, so it is still active in both pictures.
        foreach (MatchPlayer player in Own.GetPlayers().Where(one => !one.IsGoalkeeper()))
            player.Skills.AddBuffState(new() { enabled = 1, available = 1, startTime = now, endTime = now + 15000 });
        Send(MatchSignalKind.RoutineActivated, 0, record: info);
        // The two pictures catch the animation at 0.25 and at about 0.75 seconds.
        WaitSeconds(0.25);
        SaveScreenshot("move1");
        WaitSeconds(0.5);
        SaveScreenshot("move2");
        WaitSeconds(3);
    }

    static void FatiguePage()
    {
        Panel.Tutorial.FatiguePage();
        WaitSeconds(0.6);
        SaveScreenshot("page");
        WaitSeconds(2);
        Hold("E");
        WaitSeconds(0.5);
    }

    static void Corners()
    {
        // Tasks, as in story matches.
        string[] tasks = ["Task1", "Task2", "Task3"];
        // The first two tasks get true and the third gets false, so one picture contains both
        // states.
        for (int i = 0; i < tasks.Length; i++) Panel.Tasks.ShowTask(i, tasks[i], i < 2);
        Panel.Tasks.FadeTasks(tasks.Length, 1);
        Panel.Board.ShowPing(200);
        ShowCard();
        Hold("Left", "E");
        WaitSeconds(0.6);
        SaveScreenshot("corners");
        Hold();
        // Fades the tasks out again, since they belong to story matches and not to the following
        // pictures.
        Panel.Tasks.FadeTasks(tasks.Length, 0);
    }

    static void TouchLayer()
    {
        Hold();
        Panel.TouchControls.Layer!.Show();
        WaitSeconds(0.5);
        SaveScreenshot("touch");
        // Let the AI bring the ball back into play. Then hold the sprint stick, which shows the kick for each direction in which
        // it can be pushed.
        Launch.Controls.ModeSwitched(false);
        // The stick can only show kicks while the user's team has the ball, the clock runs and no
        // close-up covers the pitch.
        WaitSeconds(40, () => Match.IsClockRunning() && Own.CanPlayBallAlone() && !Panel.IsCloseUp);
        Launch.Controls.ModeSwitched(true);
        // Shown once more, because the control mode has been switched twice since the first time.
        Panel.TouchControls.Layer!.Show();
        WaitSeconds(0.3);
        // Calls the handlers of the stick directly, so no touch screen is needed. Each start needs
        // its end, or the stick would stay pressed.
        SprintJoyMgr.Instance!.OnTouchStart();
        WaitSeconds(0.3);
        SaveScreenshot("sprint");
        SprintJoyMgr.Instance.OnTouchEnd();
        WaitSeconds(5);
    }

    static void RecoveredStamina()
    {
        Send(MatchSignalKind.Notification, 0, Controlled.GetPlayerIndex(), text: "StrategyEvent",
            record: new StrategyEventMessage
            {
                kind = StrategyEventKind.ResumeFatigue, barFrom = 35, barTo = 70, stateIndex = 2,
            });
        WaitSeconds(0.9);
        SaveScreenshot("fresh");
        WaitSeconds(3);
    }

    /// <summary>Shows the direction for the stick, the right moment for a first touch, and the praise for a perfect
    /// shot.</summary>
    static void Rings()
    {
        Panel.Heads.GetHeadBar(Controlled)!.Texts.AddPerfectText(LTLocalization.GetText("Perfect"));
        // The moment is given on the match clock, so it has to be calculated at the time of the
        // call. The second call below differs in its flag and in a shorter lead of 600.
        PlayerHubMgr.Instance!.TimingRing.ShowInputTime(1000, 220, 78, [0, 250], false, new(1, 1, 1, 1), Panel.Style.Colour,
            Match.GetMatchClock() + 900);
        WaitSeconds(0.3);
        SaveScreenshot("rings1");
        WaitSeconds(0.8);
        PlayerHubMgr.Instance!.TimingRing.ShowInputTime(1000, 220, 78, [0, 250], true, new(1, 1, 1, 1), Panel.Style.Colour,
            Match.GetMatchClock() + 600);
        Panel.Lesson.ShowGuideInfo(0, -1, 0.5f);
        WaitSeconds(0.2);
        SaveScreenshot("rings2");
        // Both calls are needed before going on: one ends the direction for the stick, the other
        // switches off the guide's interface.
        Panel.Lesson.HideGuideInfo();
        Panel.Lesson.DeactiveGuideUI();
        WaitSeconds(1);
    }

    static void Waiting()
    {
        Panel.News.ShowWaitRival(12);
        WaitSeconds(0.6);
        SaveScreenshot("waiting");
        // Zero ends the waiting message that 12 has started.
        Panel.News.ShowWaitRival(0);
        WaitSeconds(1);
    }

    static void TimeOut()
    {
        Launch.Queue(match =>
        {
            // The team needs a time-out left before it can ask for one. Both steps are in one
            // queued action, so nothing can happen between them.
            match.GetTeam(0)!.GetTeamData().SetPauseApplyCount(1);
            match.RequestPause();
        });
        WaitSeconds(1.2);
        SaveScreenshot("timeout");
        Press("key:Enter");
        WaitSeconds(1);
    }

    /// <summary>Charges a cross on the wing, then shows the area from which crosses are possible.</summary>
    static void Cross()
    {
        Hold();
        Launch.Queue(match =>
        {
            MatchTeam own = match.GetLocalTeam();
            // Multiplying all X values by the direction puts the scene before the goal that the
            // user's team attacks, whichever side that is.
            int direction = own.GetAttackDirection();
            FixVector3 ballPosition = new(direction * 400000, 260000, 0);
            MatchPlayer winger = own.GetPlayers()[7];
            var everybody = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers());
            // The winger stands 6000 behind the ball and everybody else in a grid near the goal.
            // Player 5 gets 410000 and -40000. Player 16 of the joint list has the same second
            // value but 380000, so the two don't stand on the same spot.
            FixVector3[] positions = [.. everybody.Select((player, i) =>
                player == winger ? ballPosition - new FixVector3(direction * 6000, 0, 0)
                    : new FixVector3(direction * (380000 + i % 4 * 30000), (i % 11 - 6) * 40000, 0))];
            match.GetReferee()
                .SetupRecordedSituation(ballPosition, winger, match.GetMatchClock(), match.GetUserSide(), positions);
        });
        WaitSeconds(0.3);
        Hold("Right", "A");
        WaitSeconds(0.5);
        SaveScreenshot("cross1");
        Hold();
        WaitSeconds(0.2);
        // Removes an outline that the charged cross may have left, so the second picture shows
        // only the merged area.
        DrawArea.Instance!.Hide();
        // The caller provides the array, and the method fills in the four limits of the box around
        // the listed areas. AddLine takes them in the same order.
        long[] bounds = new long[4];
        Match.Areas.GetMergedAreaBounds([1, 5, 6, 10, 11, 15], bounds);
        DrawArea.Instance.AddLine(bounds, Controlled);
        WaitSeconds(0.4);
        SaveScreenshot("cross2");
        DrawArea.Instance.Hide();
        WaitSeconds(3);
    }

    static void RequestedReplay()
    {
        Panel.Menu.Pause();
        WaitSeconds(0.4);
        SaveScreenshot("again1");
        // One step down selects the second entry of the pause menu, and Enter starts it.
        Press("key:Down");
        Press("key:Enter");
        WaitSeconds(2);
        SaveScreenshot("again2");
        Press("key:Enter");
        WaitSeconds(0.3);
        Press("key:Escape");
        WaitSeconds(1);
    }

    static void Goal()
    {
        // Only the message is sent, so the celebration can be shown without a real goal.
        Send(MatchSignalKind.Goal, 0, Teammate.GetPlayerIndex());
        WaitSeconds(1);
        SaveScreenshot("goal");
        Launch.Queue(match => match.EnterPlayback());
        WaitSeconds(2);
        SaveScreenshot("replay1");
        // Holding this key for half a second changes the replay between the two pictures. It is
        // set directly here and must be released again before Enter.
        Input.Set("key:Left", 1);
        WaitSeconds(0.5);
        SaveScreenshot("replay2");
        Input.Set("key:Left", 0);
        Press("key:Enter");
        WaitSeconds(2);
    }

    static void HalfTime()
    {
        // The half-time display appears through the signal alone, so the match doesn't have to be
        // played that far.
        Send(MatchSignalKind.PeriodEnds, a: (long)MatchPeriod.FirstHalf);
        WaitSeconds(1);
        SaveScreenshot("halftime");
    }

    static void GuideParts()
    {
        Panel.Lesson.ShowGuideInfo(0, 2, -1);
        Panel.Lesson.ShowTargetArrow(40, 0, 10);
        Panel.Lesson.ShowGuideTips("Run to the ring");
        WaitSeconds(0.5);
        SaveScreenshot("guide1");
        // Clears the ring, arrow and tip before the dialog opens, so that each picture shows one
        // part of the guide.
        Panel.Lesson.DeactiveGuideUI();
        Panel.Lesson.ShowGuideDialog(12, 1);
        WaitSeconds(0.8);
        SaveScreenshot("dialog");
        Panel.Lesson.HideGuideDialog();
        // The choices are normally given as XML nodes, so a small document is built here. Its
        // first drill lists skills by SkillID, the second a player by Name and TechID, which
        // covers both kinds of entry.
        System.Xml.XmlDocument choices = new();
        choices.LoadXml("<Choices><Drill Title=\"Edge of the box\"><Good SkillID=\"1003\"/><Good SkillID=\"1005\"/></Drill>"
            + "<Drill Title=\"Take it\"><Good Name=\"Solvane\" TechID=\"2002\"/></Drill></Choices>");
        Panel.Lesson.InitGuideChoice(choices.DocumentElement!.ChildNodes);
        // The choices must be filled in by InitGuideChoice before they can be shown.
        Panel.Lesson.ShowGuideChoice(1, -1);
        WaitSeconds(0.4);
        SaveScreenshot("guide2");
        Panel.Lesson.HideGuideChoice();
        // The texts are set first, so that the final panel already has its content when it
        // appears.
        Panel.Lesson.UpdateGuideFinish("Passing", "3 of 3", "Passing +2");
        Panel.Lesson.ShowGuideFinish(true, "");
        WaitSeconds(0.4);
        SaveScreenshot("guide3");
        Panel.Lesson.HideGuideFinish();
    }
}
