using Simulation;

namespace Game;

// Plays recorded input for the user's team through controller 1, and records new input.
partial class MatchRecorder
{
    /// <summary>Next frame of the recording that is played. Written while no match steps run, read by the match thread.</summary>
    int frame;
    readonly FrameInput neutral = new();
    List<FrameInput>? recording;
    InputRecord? recordingFrom;
    bool startRecordOnSetPiece;
    /// <summary>Whether the match waits until the user moves the stick.</summary>
    bool isPreparing;

    public bool IsRecording => recording != null || startRecordOnSetPiece;

    /// <summary>Called for every 30 ms of match time, on the match thread.</summary>
    public void Take(FrameInput side0, FrameInput side1)
    {
        source.Take(side0, side1);
        if (startRecordOnSetPiece && match.IsPlayStopped()) BeginRecord();
        if (recording is { } into)
        {
            FrameInput input = Side == 1 ? side1 : side0;
            if ((input.joystickX, input.joystickY) != (0, 0)) isPreparing = false;
            if (!isPreparing) ProcessRecording(input, into);
        }
        UpdateController();
    }

    /// <summary>Feeds the next recorded frame to the controller.</summary>
    void UpdateController()
    {
        if (!Enable || state != MatchRecorderState.Playing || record == null) return;
        // At the end all buttons are released; the scene continues in the next tick.
        InputController controller = match.GetInputController(1);
        controller.SetInput(frame < record.Inputs.Count ? record.Inputs[frame++] : neutral);
        controller.Sample(default);
        if (controller.GetDoubleTap(ButtonFunction.e_ButtonFunction_Shot)) controller.SetSwipeDirection(SwipeDirection.Up);
    }

    void ProcessRecording(FrameInput input, List<FrameInput> into)
    {
        // By now the controller has processed the previous frame. A double tap while sprinting triggers the skill.
        if (into.Count > 0 && into[^1].IsDown(ButtonFunction.e_ButtonFunction_Sprint) && IsDoubleTapped())
            into[^1].swipe = SwipeDirection.Up;
        into.Add(new()
        {
            buttons = input.buttons, joystickX = input.joystickX, joystickY = input.joystickY, swipe = input.swipe,
        });
    }

    bool IsDoubleTapped()
    {
        InputController hands = match.GetLocalInputController();
        for (int i = 0; i < InputController.kButtons; i++)
            if (hands.GetDoubleTap((ButtonFunction)i)) return true;
        return false;
    }

    /// <summary>Returns control to the user, also after a pause.</summary>
    void ReturnControl()
    {
        record = null;
        SetState(MatchRecorderState.None);
        queue(match => TakeOver(match, Side, 0));
    }

    IEnumerable<MatchPlayer> Players => match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers());

    /// <summary>Starts recording input for a scene of a lesson. The match waits until the user moves the stick; if the ball is
    /// out of play, recording begins with the restart. Returns false if a player is missing, since a scene needs all of
    /// them.</summary>
    public bool StartRecord(MatchSimulation match)
    {
        this.match = match;
        if (Players.Any(player => !player.IsOnPitch()))
        {
            Log.Error("场上球员不足22"); // a player has left the pitch
            return false;
        }
        startRecordOnSetPiece = !match.IsHoldFlagSet() && match.GetMatchClock() > 0;
        if (!startRecordOnSetPiece) queue(_ => StepBack());
        if (!startRecordOnSetPiece) BeginRecord();
        return true;
    }

    /// <summary>Distance from the ball at which the player starts.</summary>
    const long behindBall = 4000;

    void StepBack()
    {
        if (match.GetPossessionPlayer() is not { } man || man.GetTeamIndex() != Side) return;
        FixVector3 ball = match.GetBall().CurrentPos().FlattenZ();
        man.PlaceAndFace(ball + (man.GetPosition() - ball).NormalizedOr(-FixVector3.UnitX) * behindBall / 10000, ball);
        BeginRecord();
    }

    void BeginRecord()
    {
        startRecordOnSetPiece = false;
        FixVector3 ball = match.GetBall().CurrentPos();
        recordingFrom = new()
        {
            RandomState = match.Random.GetState(), AiLevel = match.Difficulty.GetAiLevel(), Ball = ball.FlattenZ(), Side = Side,
            Holder = (match.GetPossessionPlayer()?.GetPlayerIndex() ?? -1) + 1, Clock = match.GetMatchClock(),
            SetPiece = match.IsPlayStopped() ? match.GetSetPieceType() : SetPieceType.None,
            Positions = [.. Players.Select(player => player.GetPosition())],
        };
        (recording, isPreparing) = ([], true);
        // No slow motion and no replays while the user is playing for a recording.
        queue(match => match.RecorderState = MatchRecorderState.Recording);
    }

    /// <summary>Returns false, without writing a file, if nothing was recorded.</summary>
    public bool StopRecord(string file)
    {
        (startRecordOnSetPiece, isPreparing) = (false, false);
        if (recording is not { } frames || recordingFrom is not { } from) return false;
        recording = null;
        queue(match => match.RecorderState = Enable ? MatchRecorderState.Playing : MatchRecorderState.None);
        if (frames.Count == 0) return false;
        from.Inputs.AddRange(frames);
        using MemoryStream bytes = new();
        from.Write(bytes);
        AtomicFile.Write(file, bytes.ToArray());
        return true;
    }
}
