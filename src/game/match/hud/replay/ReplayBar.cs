using Simulation;

namespace Game;

/// <summary>Replays of goals: who has scored, and a control bar for users who want to look closer.</summary>
public sealed class ReplayBar : MatchPart
{
    /// <summary>Pixels by which the bar raises the caption, and frames per tick while the user scrubs.</summary>
    const float barHeight = 52, scrubSpeed = 1;
    /// <summary>Seconds after the end of a replay until a message says that the opponent is still watching. Usually both users
    /// finish at the same time, and the message never appears.</summary>
    const float noteDelay = 1;
    /// <summary>Seconds from the start of a replay until the key that pauses it has an effect.</summary>
    const float holdKeyDelay = 0.8f;
    static readonly Color grey = new(0.6f, 0.63f, 0.68f, 1);

    GoalReplay? replay;
    /// <summary>The caption for the next replay. Without a name there is none.</summary>
    internal (string Head, string? Name, Color Colour) Title { get; set; }
    /// <summary>The pages "live" and "replay" of the HUD.</summary>
    Pages pages = null!;
    Widget bar = null!, shade = null!, continueKey = null!, cameraKey = null!, scrubKey = null!, holdKey = null!;
    Slider slider = null!;
    /// <summary>The last passes and shots, with their times in ms of match time.</summary>
    readonly List<(ulong Time, string Text)> kicks = [];
    int cameraView = 1;
    float barSeconds, barAlpha;
    double holdKeyFrom;
    Vector2 lastPointer;
    /// <summary>Whether the marks still have to be drawn: the length of the replay is only known from its first frame
    /// on.</summary>
    bool needsMarks;
    /// <summary>`isHeld`: the user has stopped the replay with the key. `isScrubbing`: the user holds the slider.
    /// `stickHasRested`: the stick has been centred since the replay began.</summary>
    bool isHeld, isScrubbing, stickHasRested;
    /// <summary>Whether the user is still watching the replay. Online, its last frame stays until the opponent has finished,
    /// too.</summary>
    bool stayInReplay;

    internal override void Listen()
    {
        On(MatchSignalKind.ReplayBegins, _ => InitReplay());
        On(MatchSignalKind.ReplayEnds, _ => OnCloseReplay());
        On(MatchSignalKind.PassSound, signal => RememberKick(signal, "Pass"));
        On(MatchSignalKind.ShotSound, signal => RememberKick(signal, "Shot"));
    }

    /// <summary>Waits for the opponent during a replay that can't be shown here, because the user has just
    /// reconnected.</summary>
    internal override void UpdateWidgets(bool live)
    {
        if (!match.IsPlayback()) return;
        pages.Name = "live";
        WaitForRival(noteDelay);
    }

    internal bool IsShowing => replay?.IsShowing == true;
    /// <summary>Whether there is a replay, also before its first frame.</summary>
    internal bool HasBegun => replay != null;

    protected override void OnCreate()
    {
        pages = main.Pages("c1");
        bar = main.Node.Require<Widget>("playBack/bar");
        shade = main.Node.Require<Widget>("captions/replay");
        slider = bar.Node.Require<Slider>("n2");
        Node keys = bar.Node.Require<Node>("keys");
        (continueKey, cameraKey) = (keys.Require<Widget>("n3"), keys.Require<Widget>("n0"));
        (scrubKey, holdKey) = (keys.Require<Widget>("n1"), keys.Require<Widget>("n4"));
        InitReplayPanel();
    }

    /// <summary>Connects the slider and the key hints, which also work as buttons.</summary>
    void InitReplayPanel()
    {
        slider.Node.Touched += pointer =>
        {
            if (pointer.Step == PointerStep.Down) sliderTouchBegin();
            else if (pointer.Step == PointerStep.Up) sliderTouchEnd();
        };
        (continueKey.Clicked, cameraKey.Clicked, holdKey.Clicked) = (SkipBtn, ExCameraBtn, ReplayPauseBtn);
    }

    void sliderTouchBegin() => isScrubbing = true;
    void sliderTouchEnd() => isScrubbing = false;

    /// <summary>Arranges the key hints in a row, the last one at the right edge.</summary>
    void ArrangeKeys()
    {
        bool pad = Input.UsesPad;
        float x = 0;
        foreach (var (slot, key, text) in new[]
        {
            (continueKey, pad ? "A" : "Enter", "PlayOn"), (cameraKey, pad ? "Y" : KeyChoice.GetLabel("key:C"), "OtherView"),
            (scrubKey, pad ? "L" : "← →", "BackAndForth"), (holdKey, pad ? "X" : "Space", "HoldPicture"),
        })
        {
            // On a touchscreen, users drag the bar itself, so hide the hint for the keys that do this.
            slot.Visible = slot != scrubKey || !keyGuide.UsesTouch;
            if (!slot.Visible) continue;
            foreach (Node child in slot.Node.Children.ToArray()) child.Destroy();
            float width = keyGuide.AddKey(slot.Node, key, text);
            slot.Size = new(width, 28);
            slot.At = new(x - width, 0);
            x -= width + 18;
        }
    }

    void AddMarks()
    {
        Node marks = bar.Node.Require<Node>("marks");
        foreach (Node child in marks.Children.ToArray()) child.Destroy();
        float width = slider.Size.X, last = float.MaxValue;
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

    void InitReplay()
    {
        replay = launch.Scene?.Replay;
        isHeld = isScrubbing = stickHasRested = false;
        stayInReplay = true;
        cameraView = 1;
        holdKeyFrom = App.Now + holdKeyDelay;
        barSeconds = barAlpha = 0;
        slider.Value = 0;
        pages.Name = "replay";
        Node tag = main.Node.Require<Node>("playBack/tag");
        // White would be invisible on white.
        tag.Require<Image>("team").Color = HudStyle.IsWhite(Title.Colour) ? grey : Title.Colour;
        hud.Captions.Clear();
        if (Title.Name != null)
            hud.Captions.ShowText(CaptionRank.Goal, float.MaxValue, Title.Head, Title.Name, "", Title.Colour);
        ArrangeKeys();
        needsMarks = true;
        hud.IgnoreKeysBriefly();
        hud.Wipe.Sweep(true);
    }

    /// <summary>Hides everything that belongs to the replay, when play goes on.</summary>
    void OnCloseReplay()
    {
        pages.Name = "live";
        shade.Visible = false;
        hud.Captions.Clear();
        hud.Captions.Raise(0);
        kicks.Clear();
        Cancel(ShowWaitingNote);
        hud.News.ShowWaitRival(0);
        replay = null;
    }

    /// <summary>Remembers the last kicks before a goal.</summary>
    void RememberKick(MatchSignal signal, string text)
    {
        const int maxKicks = 12;
        kicks.Add((signal.Time, text));
        if (kicks.Count > maxKicks) kicks.RemoveAt(0);
    }

    /// <summary>Updates the bar and reads its keys, in every tick of a replay.</summary>
    internal void ReplayProcess()
    {
        hud.Captions.Tick();
        if (needsMarks) AddMarks();
        needsMarks = false;
        float direction = hud.Menu.HasKeys ? 0 : ReadKeys();
        UpdateBar(direction != 0 || isScrubbing || isHeld);
        // Stop playback while the user scrubs or holds the image. Keys that are still held from play do not count.
        replay!.IsPaused = isScrubbing || isHeld || direction != 0;
        if (replay.IsOver) WaitForRival(noteDelay);
        int length = Math.Max(1, replay.MaxCount - replay.MinCount);
        if (isScrubbing)
        {
            replay.PlaybackPosition = replay.MinCount + length * slider.Value / 100;
            return;
        }
        float target = replay.PlaybackPosition + direction * scrubSpeed;
        if (direction != 0) replay.PlaybackPosition = Math.Clamp(target, replay.MinCount, replay.MaxCount - 1);
        UpdateSlider(length);
    }

    /// <summary>Moves the slider along with the replay. `length`: of the replay, in frames.</summary>
    void UpdateSlider(int length) => slider.Value = (replay!.PlaybackPosition - replay.MinCount) / length * 100;

    /// <summary>Handles the keys. Returns the direction in which the user scrubs, from -1 to 1.</summary>
    float ReadKeys()
    {
        if (hud.IsConfirmed) SkipBtn();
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

    /// <summary>Returns the seconds that the bar stays after the last key press or mouse movement.</summary>
    static float GetShowBtnTime() => 3;

    /// <summary>Shows the bar only while the user reaches for it.</summary>
    void UpdateBar(bool isUsed)
    {
        Pointer mouse = Input.Pointers[0];
        if (isUsed || mouse.Screen != lastPointer && lastPointer != default) barSeconds = GetShowBtnTime();
        lastPointer = mouse.Screen;
        barSeconds -= App.Delta;
        barAlpha = MoveTowards(barAlpha, barSeconds > 0 ? 1 : 0, QuickFadeSpeed);
        (bar.Alpha, bar.Visible) = (barAlpha, barAlpha > 0);
        (shade.Alpha, shade.Visible) = (barAlpha, barAlpha > 0);
        hud.Captions.Raise(barHeight * Tween.Evaluate(Ease.InOutQuad, barAlpha));
    }

    /// <summary>Ends the replay on this machine. Play goes on when the opponent, if there is one, has seen it, too.</summary>
    void SkipBtn()
    {
        replay?.Close();
        WaitForRival(0);
    }

    /// <summary>Announces, after a delay, that the opponent is still watching. The image stays until both have
    /// finished.</summary>
    void WaitForRival(float seconds)
    {
        if (!hud.RunsBehindMenu || !stayInReplay) return;
        stayInReplay = false;
        After(seconds, ShowWaitingNote);
    }

    void ShowWaitingNote()
    {
        const int maxSeconds = 15;
        hud.News.ShowWaitRival(maxSeconds);
    }

    /// <summary>Stops the replay, or lets it go on.</summary>
    void ReplayPauseBtn()
    {
        isHeld = !isHeld;
        barSeconds = GetShowBtnTime();
    }

    /// <summary>Switches to the next camera view.</summary>
    void ExCameraBtn()
    {
        cameraView = cameraView % 3 + 1;
        barSeconds = GetShowBtnTime();
        if (matchCamera is not { } camera) return;
        if (replay?.IsSecondTime == true) camera.ExchangeViewType2(false);
        else camera.ExchangeViewType(false);
        // Leaves out players who would be too close to this camera.
        replay?.ShowFrom(camera.CameraMoveType);
    }
}
