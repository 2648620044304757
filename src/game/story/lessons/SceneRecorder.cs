using Simulation;

namespace Game;

/// <summary>Records a situation of the match and the user's input from there on, as the beginning of a lesson's scene. For
/// developers.</summary>
sealed class SceneRecorder(MatchSimulation match, IMatchInput source, IUserInput userInput, Action<Action<MatchSimulation>> queue)
    : IMatchInput
{
    /// <summary>Distance from the ball at which the player starts, in metres * 10000.</summary>
    const long startDistance = 4000;

    InputRecord? record;
    /// <summary>Whether recording begins when the ball goes out of play.</summary>
    bool startRecordOnSetPiece;

    public bool IsRecording => record != null || startRecordOnSetPiece;

    /// <summary>Whether the match waits until the user moves the stick, since nobody can press the key for recording and move the
    /// stick at the same time.</summary>
    public bool IsWaiting { get; private set; }

    IEnumerable<MatchPlayer> Players => match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers());
    int Side => Math.Max(0, match.GetUserSide());

    /// <summary>Starts recording. If the ball is out of play, the scene begins with the restart. Returns false if a player is
    /// missing, since a scene needs all of them.</summary>
    public bool StartRecord()
    {
        if (Players.Any(player => !player.IsOnPitch()))
        {
            Log.Error("场上球员不足22"); // a player has left the pitch
            return false;
        }
        startRecordOnSetPiece = !match.IsHoldFlagSet() && match.GetMatchClock() > 0;
        if (startRecordOnSetPiece) return true;
        queue(_ => StepBack());
        BeginRecord();
        return true;
    }

    /// <summary>Places the user's player behind the ball, and begins again from there.</summary>
    void StepBack()
    {
        if (match.GetPossessionPlayer() is not { } man || man.GetTeamIndex() != Side) return;
        FixVector3 ball = match.GetBall().CurrentPos().FlattenZ();
        man.PlaceAndFace(ball + (man.GetPosition() - ball).NormalizedOr(-FixVector3.UnitX).WithLength(startDistance), ball);
        BeginRecord();
    }

    void BeginRecord()
    {
        startRecordOnSetPiece = false;
        IsWaiting = true;
        record = new()
        {
            RandomState = match.Random.GetState(),
            AiLevel = match.Difficulty.GetAiLevel(),
            Ball = match.GetBall().CurrentPos().FlattenZ(),
            Side = Side,
            Holder = (match.GetPossessionPlayer()?.GetPlayerIndex() ?? -1) + 1,
            Clock = match.GetMatchClock(),
            SetPiece = match.IsPlayStopped() ? match.GetSetPieceType() : SetPieceType.None,
            Positions = [.. Players.Select(player => player.GetPosition())],
        };
        // No slow motion and no replays while the user is playing for a recording.
        SetState(MatchRecorderState.Recording);
    }

    void SetState(MatchRecorderState state) =>
        queue(match => match.Lesson = match.Lesson with { RecorderState = state });

    /// <summary>Begins a new recording when a lesson has set up a scene, so that each try has its own.</summary>
    public void BeginScene()
    {
        if (record != null) BeginRecord();
    }

    /// <summary>Ends the recording and writes it to a file. Returns false, without writing a file, if nothing was
    /// recorded.</summary>
    public bool StopRecord(string file)
    {
        InputRecord? finished = record;
        (record, startRecordOnSetPiece, IsWaiting) = (null, false, false);
        if (finished == null) return false;
        bool isLesson = source is MatchRecorder { Enable: true };
        SetState(isLesson ? MatchRecorderState.Playing : MatchRecorderState.None);
        if (finished.Inputs.Count == 0) return false;
        using MemoryStream bytes = new();
        finished.Write(bytes);
        AtomicFile.Write(file, bytes.ToArray());
        return true;
    }

    /// <summary>Stops waiting as soon as the user moves the stick. Call once per tick, before the match
    /// advances.</summary>
    public void Process() => IsWaiting &= !userInput.IsSteering;

    // Input for the match

    public int AvailableInputs => source.AvailableInputs;
    public InputContext Context => source.Context;
    public bool TryContinue() => source.TryContinue();

    /// <summary>Gets the input for the next 30 ms of match time and records that of one team, on the match thread.</summary>
    public void Take(FrameInput side0, FrameInput side1)
    {
        source.Take(side0, side1);
        if (startRecordOnSetPiece && match.IsPlayStopped()) BeginRecord();
        if (record == null) return;
        FrameInput input = Side == 1 ? side1 : side0;
        IsWaiting &= (input.joystickX, input.joystickY) == (0, 0);
        if (!IsWaiting) ProcessRecording(input, record.Inputs);
    }

    void ProcessRecording(FrameInput input, List<FrameInput> frames)
    {
        // By now the controller has processed the previous frame. A double tap while sprinting triggers the skill.
        if (frames.Count > 0 && frames[^1].IsDown(ButtonFunction.e_ButtonFunction_Sprint) && IsDoubleTapped())
            frames[^1].swipe = SwipeDirection.Up;
        frames.Add(new()
        {
            buttons = input.buttons, joystickX = input.joystickX, joystickY = input.joystickY, swipe = input.swipe,
        });
    }

    bool IsDoubleTapped()
    {
        InputController controller = match.GetLocalInputController();
        for (int i = 0; i < InputController.kButtons; i++)
            if (controller.GetDoubleTap((ButtonFunction)i)) return true;
        return false;
    }
}
