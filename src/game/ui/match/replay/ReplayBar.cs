using Simulation;

namespace Game;

/// <summary>Replays of goals: who has scored, and a control bar for users who want to look closer.</summary>
public sealed class ReplayBar : MatchPart
{
    /// <summary>Pixels by which the bar raises the caption, and frames per tick while the user scrubs.</summary>
    const float barHeight = 52, scrubSpeed = 1;
    /// <summary>Delay before the note that the opponent is still watching. Usually both finish at the same moment, and no note is
    /// needed.</summary>
    const float noteDelay = 1;
    /// <summary>Seconds in which the key that holds the image has no effect yet.</summary>
    const float holdKeyDelay = 0.8f;
    static readonly Color grey = new(0.6f, 0.63f, 0.68f, 1);

    internal GoalReplay? replay;
    /// <summary>The caption for the next replay. Without a name there is none.</summary>
    internal (string Head, string? Name, Color Colour) Title { get; set; }
    Widget replayBar = null!, replayShade = null!;
    Slider replaySlider = null!;
    readonly Dictionary<string, Widget> replayKeys = [];
    /// <summary>The last passes and shots, with their times in ms of match time.</summary>
    readonly List<(ulong Time, string Text)> kicks = [];
    int cameraType = 1;
    /// <summary>For matches that play automatically: the percentage of the replay after which it is skipped. -1: never.</summary>
    int skipValue = -1;
    float barSeconds, barAlpha;
    double holdKeyFrom;
    Vector2 lastPointer;
    /// <summary>The marks are still to be drawn: the length of the replay is only known from its first frame on.</summary>
    bool needsMarks;
    /// <summary>`isBtnPause`: the user has stopped the replay with the key. `isPause`: the user holds the slider.
    /// `stickHasRested`: the stick has been centred since the replay began.</summary>
    bool isBtnPause, isPause, stickHasRested;
    /// <summary>Whether the replay is still being watched here. Online, the image stays until the opponent has seen it,
    /// too.</summary>
    bool stayInReplay;

    protected override void OnCreate() => InitReplayPanel();

    internal override void Listen()
    {
        On(MatchSignalKind.ReplayBegins, _ => InitReplay());
        On(MatchSignalKind.ReplayEnds, _ => OnCloseReplay(false));
        On(MatchSignalKind.PassSound, signal => RememberKick(signal, "Pass"));
        On(MatchSignalKind.ShotSound, signal => RememberKick(signal, "Shot"));
    }

    /// <summary>Waits for the opponent during a replay that can't be shown here, because the user has just reconnected.</summary>
    internal override void UpdateWidgets(bool live)
    {
        if (!match.IsPlayback()) return;
        hud.PanelController.Name = "live";
        WaitForRival(noteDelay);
    }

    /// <summary>Seconds that the bar stays after the last key press or mouse movement.</summary>
    public static float GetShowBtnTime() => 3;

    internal bool IsShowing => replay?.IsShowing == true;

    internal void InitReplayPanel()
    {
        replayBar = main.Node.Require<Widget>("playBack/bar");
        replayShade = main.Node.Require<Widget>("captions/replay");
        replaySlider = replayBar.Node.Require<Slider>("n2");
        replaySlider.Node.Touched += pointer =>
        {
            if (pointer.Step == PointerStep.Down) sliderTouchBegin();
            else if (pointer.Step == PointerStep.Up) sliderTouchEnd();
        };
        foreach (string name in (string[])["n0", "n1", "n3", "n4"])
            replayKeys[name] = replayBar.Node.Require<Widget>("keys/" + name);
        replayKeys["n0"].Clicked = ExCameraBtn;
        replayKeys["n3"].Clicked = SkipBtn;
        replayKeys["n4"].Clicked = ReplayPauseBtn;
    }

    void sliderTouchBegin() => isPause = true;
    void sliderTouchEnd() => isPause = false;

    /// <summary>Arranges the key hints in a row, the last one at the right edge.</summary>
    void ArrangeReplayKeys()
    {
        bool pad = Input.UsesPad;
        float x = 0;
        foreach (var (name, key, text) in new[]
        {
            ("n3", pad ? "A" : "Enter", "PlayOn"), ("n0", pad ? "Y" : "C", "OtherView"),
            ("n1", pad ? "L" : "← →", "BackAndForth"), ("n4", pad ? "X" : "Space", "HoldPicture"),
        })
        {
            Widget slot = replayKeys[name];
            // On a touchscreen, users drag the bar itself.
            slot.Visible = name != "n1" || !keyGuide.UsesTouch;
            if (!slot.Visible) continue;
            foreach (Node child in slot.Node.Children.ToArray()) child.Destroy();
            float width = keyGuide.PutKey(slot.Node, key, text);
            slot.Size = new(width, 28);
            slot.At = new(x - width, 0);
            x -= width + 18;
        }
    }

    void AddReplayMarks()
    {
        Node marks = replayBar.Node.Require<Node>("marks");
        foreach (Node child in marks.Children.ToArray()) child.Destroy();
        float width = replaySlider.Size.X, last = float.MaxValue;
        // From the last kick backwards, leaving out labels that would touch each other.
        for (int i = kicks.Count - 1; i >= 0; i--)
        {
            float at = width * (replay!.GetFrameAt(kicks[i].Time) - replay.MinCount)
                / Math.Max(1, replay.MaxCount - replay.MinCount);
            if (at <= 10 || at >= width - 10 || last - at < 70) continue;
            last = at;
            new Node("mark", marks).Add<Image>(mark => (mark.At, mark.Size) = (new(at - 1, 6), new(3, 12)));
            new Node("text", marks).Add<Text>(text =>
                (text.At, text.Size, text.Align, text.FontSize, text.Value) = (new(at - 40, 22), new(80, 18), Align.Center, 16,
                    LTLocalization.GetText(kicks[i].Text)));
        }
    }

    internal void InitReplay()
    {
        replay = launch.Scene?.Replay;
        isBtnPause = isPause = stickHasRested = false;
        stayInReplay = true;
        cameraType = 1;
        holdKeyFrom = App.Now + holdKeyDelay;
        // Nobody watches the replays of league matches that play automatically.
        skipValue = match.Options.IsChampionShip && launch.Controls.Override != null ? Random.Shared.Next(40, 100) : -1;
        barSeconds = barAlpha = 0;
        replaySlider.Value = 0;
        hud.PanelController.Name = "replay";
        Node tag = main.Node.Require<Node>("playBack/tag");
        // White would be invisible on white.
        tag.Require<Image>("team").Color = HudStyle.IsWhite(Title.Colour) ? grey : Title.Colour;
        hud.Captions.Clear();
        if (Title.Name != null)
            hud.Captions.Caption(CaptionRank.Goal, float.MaxValue, Title.Head, Title.Name, "", Title.Colour);
        ArrangeReplayKeys();
        needsMarks = true;
        IgnoreKeysBriefly();
        hud.Wipe.Sweep(true);
    }

    /// <summary>Ends the replay on this machine. Play goes on when the opponent, if there is one, has seen it, too.
    /// `noticeServer` false: play goes on now.</summary>
    internal void OnCloseReplay(bool noticeServer)
    {
        if (noticeServer)
        {
            replay?.Close();
            WaitForRival(0);
            return;
        }
        hud.PanelController.Name = "live";
        replayShade.Visible = false;
        hud.Captions.Clear();
        hud.Captions.Raise(0);
        kicks.Clear();
        Cancel(ShowWaitingNote);
        hud.News.ShowWaitRival(0);
        replay = null;
    }

    /// <summary>Remembers the last kicks before a goal.</summary>
    internal void RememberKick(MatchSignal signal, string text)
    {
        const int maxKicks = 12;
        kicks.Add((signal.Time, text));
        if (kicks.Count > maxKicks) kicks.RemoveAt(0);
    }

    internal void ReplayProcess()
    {
        hud.Captions.Tick();
        if (needsMarks) AddReplayMarks();
        needsMarks = false;
        float direction = hud.Menu.HasKeys ? 0 : ReadReplayKeys();
        UpdateReplayBar(direction != 0 || isPause || isBtnPause);
        // Playback stops only while the user scrubs. Keys still held from play do not count.
        replay!.IsPaused = isPause || isBtnPause || direction != 0;
        if (replay.IsOver) WaitForRival(noteDelay);
        int length = Math.Max(1, replay.MaxCount - replay.MinCount);
        if (skipValue > 0 && (replay.PlaybackPosition - replay.MinCount) / length * 100 >= skipValue)
        {
            skipValue = -1;
            SkipBtn();
            return;
        }
        if (isPause) replay.PlaybackPosition = replay.MinCount + length * replaySlider.Value / 100;
        else
        {
            float target = replay.PlaybackPosition + direction * scrubSpeed;
            if (direction != 0) replay.PlaybackPosition = Math.Clamp(target, replay.MinCount, replay.MaxCount - 1);
            UpdateSlider(length);
        }
    }

    void UpdateSlider(int length) => replaySlider.Value = (replay!.PlaybackPosition - replay.MinCount) / length * 100;

    /// <summary>Handles the keys. Returns the direction in which the user scrubs, from -1 to 1.</summary>
    float ReadReplayKeys()
    {
        if (IsConfirmed) SkipBtn();
        // Early key presses were meant for the match.
        bool togglesPause = Input.Pressed("key:Space") | Input.Pressed("pad:X");
        if (togglesPause && App.Now >= holdKeyFrom) ReplayPauseBtn();
        if (Input.Pressed("key:C") | Input.Pressed("pad:Y")) ExCameraBtn();
        float direction = Math.Clamp(Input.Axis("key:Right") - Input.Axis("key:Left") + Input.Axis("pad:LeftX"), -1, 1);
        if (Math.Abs(direction) < 0.3f) direction = 0;
        // A stick that still moves the scorer has to be released first.
        stickHasRested |= direction == 0;
        return stickHasRested ? direction : 0;
    }

    /// <summary>Shows the bar only while the user reaches for it.</summary>
    void UpdateReplayBar(bool isUsed)
    {
        Pointer mouse = Input.Pointers[0];
        if (isUsed || mouse.Screen != lastPointer && lastPointer != default) barSeconds = GetShowBtnTime();
        lastPointer = mouse.Screen;
        barSeconds -= App.Delta;
        barAlpha = MoveTowards(barAlpha, barSeconds > 0 ? 1 : 0, QuickFade);
        (replayBar.Alpha, replayBar.Visible) = (barAlpha, barAlpha > 0);
        (replayShade.Alpha, replayShade.Visible) = (barAlpha, barAlpha > 0);
        hud.Captions.Raise(barHeight * Tween.Evaluate(Ease.InOutQuad, barAlpha));
    }

    void SkipBtn() => OnCloseReplay(true);

    /// <summary>Announces that the opponent is still watching. The image stays until he has finished.</summary>
    void WaitForRival(float seconds)
    {
        if (!RunsBehindMenu || !stayInReplay) return;
        stayInReplay = false;
        After(seconds, ShowWaitingNote);
    }

    void ShowWaitingNote()
    {
        const int maxSeconds = 15;
        hud.News.ShowWaitRival(maxSeconds);
    }

    void ReplayPauseBtn()
    {
        isBtnPause = !isBtnPause;
        barSeconds = GetShowBtnTime();
    }

    void ExCameraBtn()
    {
        cameraType = cameraType % 3 + 1;
        barSeconds = GetShowBtnTime();
        if (CameraFollow.Instance is not { } camera) return;
        if (replay?.IsSecondTime == true) camera.ExchangeViewType2(false);
        else camera.ExchangeViewType(false);
        // Leaves out players who would be too close to this camera.
        replay?.ShowFrom(camera.CameraMoveType);
    }
}
