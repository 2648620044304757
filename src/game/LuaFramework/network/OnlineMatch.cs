using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>How an online match ended for both.</summary>
public sealed record OnlineResult(int[] Goals, int Winner, bool Counts, int Kind, string Why);

/// <summary>A match that two machines play: the pieces that the server sends come in, the own orders go out, and both agree on
/// all that happens between two steps. It shows nothing; whoever does hears the match through it.</summary>
public sealed class OnlineMatch : IMatchInput, IMatchView
{
    /// <summary>What 30 ms of match bring, as both machines get it.</summary>
    readonly record struct Piece(int Word0, short Mode0, int Word1, short Mode1, bool GoesOn);

    /// <summary>News that is older than this in match time was caught up with: nobody wants to hear it all at once. In
    /// ms.</summary>
    const ulong oldNews = 1000;

    /// <summary>Null: it is only played again, and nobody hears of it.</summary>
    readonly ServerLine? line;
    readonly Queue<Piece> pieces = new();
    /// <summary>What comes in while the record is not complete.</summary>
    readonly Queue<Piece> later = new();
    readonly FrameInput uploadInput = new();
    /// <summary>Of the record, still to come; -1: it has not begun.</summary>
    int missing;
    bool goesOnNext, recordGoesOn, markIsUsed, replayAnswered, resultSent;
    int ticks;
    float heardAt = float.MaxValue;

    public OnlineMatch(ServerLine? line, MatchSimulation match, bool comesBack)
    {
        this.line = line;
        ComesBack = comesBack;
        missing = comesBack ? -1 : 0;
        Match = match;
        Runner = new MatchRunner(match, this, this);
    }

    public MatchSimulation Match { get; }
    public MatchRunner Runner { get; }
    public IMatchView? View { get; init; }
    /// <summary>Steers when this machine plays on alone.</summary>
    public IMatchInput? Own { get; init; }
    public InputContext Context { get => IsAlone && Own != null ? Own.Context : field; set; }

    /// <summary>It has been played for a while already.</summary>
    public bool ComesBack { get; }
    /// <summary>Both have loaded it.</summary>
    public bool HasBegun { get; private set; }
    /// <summary>This machine goes on alone: the two no longer played the same match, or the other one has left it.</summary>
    public bool IsAlone { get; private set; }
    public OnlineResult? Result { get; private set; }
    /// <summary>Seconds without a piece, while there should be some.</summary>
    public float Silence => Match.IsSetting() || IsAlone || Result != null ? 0 : Math.Max(0, ServerLine.Now - heardAt);

    /// <summary>For the first and the second side: whether the computer plays when its person does nothing.</summary>
    public static bool[] HelpsIdle(int ownSide, bool own, bool rival) => ownSide == 0 ? [own, rival] : [rival, own];

    /// <summary>The match that both machines make of what the server has sent. `dressed`: the sides come with their own
    /// shirts.</summary>
    public static MatchSimulation Make(uint seed, int define, int side, bool[] helpsIdle, TeamData[] teams, bool dressed)
    {
        GameContent content = GameContent.Instance;
        MatchOptions options = content.Options(seed).WithMatchDefine(define) with
        {
            UserSide = side,
            IsOnline = true,
            IsOnlineSync = true,
            HelpsIdle = helpsIdle,
        };
        Game.PlayerKit.Dress(teams[0], teams[1], content.Tables, dressed);
        return new(options, teams[0], teams[1]);
    }

    // What comes in

    /// <summary>Nobody else has any use for these.</summary>
    public static bool Owns(int id) =>
        id is MessageId.Inputs or MessageId.GoOn or MessageId.Verify or MessageId.TimeOut or MessageId.Help or MessageId.Record;

    /// <summary>True: it has been dealt with, and nobody else needs to hear it.</summary>
    public bool Receive(int id, ByteBuffer data)
    {
        switch (id)
        {
            case MessageId.Inputs:
                OnPlayerInput(data);
                break;
            case MessageId.GoOn:
                goesOnNext = true;
                break;
            case MessageId.Verify:
                OnStateVerify();
                break;
            case MessageId.Record:
                ReadRecord(data);
                break;
            case MessageId.KickOff:
                HasBegun = true;
                break;
            case MessageId.TimeOut:
                JsonElement wish = ServerMessage.Json(data.ToBytes());
                GrantTimeOut(wish.Int("side", 0, 1), wish.Int("time", 0, int.MaxValue));
                break;
            case MessageId.Help:
                JsonElement help = ServerMessage.Json(data.ToBytes());
                ChangeHelp(help.Int("side", 0, 1), help.Yes("auto"), help.Int("time", 0, int.MaxValue));
                break;
            case MessageId.Result:
                JsonElement result = ServerMessage.Json(data.ToBytes());
                JsonElement goals = result.GetProperty("goals");
                Result = new([goals[0].GetInt32(), goals[1].GetInt32()], result.Int("winner", -1, 1), result.Yes("counts"),
                    result.Int("kind", 0, 100), result.Text("why", 40));
                break;
        }
        return Owns(id);
    }

    /// <summary>What both sides want in the next piece of the match.</summary>
    void OnPlayerInput(ByteBuffer data)
    {
        heardAt = ServerLine.Now;
        Add(Read(data));
    }

    static Piece Read(ByteBuffer data) =>
        new(data.ReadInt(), (short)data.ReadShort(), data.ReadInt(), (short)data.ReadShort(), false);

    void Add(Piece piece)
    {
        (missing == 0 ? pieces : later).Enqueue(piece with { GoesOn = goesOnNext });
        goesOnNext = false;
    }

    /// <summary>All that was played before this machine came.</summary>
    void ReadRecord(ByteBuffer data)
    {
        int all = data.ReadInt();
        if (missing < 0) missing = all;
        for (; missing > 0; missing--)
        {
            Piece piece;
            try { piece = Read(data); }
            catch (EndOfStreamException) { break; }
            if (piece is { Word0: -1, Word1: -1 }) recordGoesOn = true;
            else if (piece.Word0 == -1 && piece.Mode0 >> 8 is not 0 and var help)
                ChangeHelp(piece.Mode0 & 1, help == 2, piece.Word1);
            else if (piece.Word0 == -1) GrantTimeOut(piece.Mode0 & 1, piece.Word1);
            else
            {
                // The mark may have come with the message before.
                pieces.Enqueue(piece with { GoesOn = recordGoesOn });
                recordGoesOn = false;
            }
        }
        if (missing > 0) return;
        while (later.TryDequeue(out Piece piece)) pieces.Enqueue(piece);
    }

    /// <summary>The match announces it at that time, and play stands at the next chance.</summary>
    void GrantTimeOut(int side, int time) =>
        Runner.Queue((ulong)time, match => match.GetTeam(side)!.GetTeamData().SetPauseApplyData((ulong)time, 1));

    void ChangeHelp(int side, bool auto, int time) => Runner.Queue((ulong)time,
        match => (match.GetInputController(side + 1) as RemoteInputController)?.SetRemoteAutoMode(auto));

    /// <summary>The server says that the two no longer play the same match.</summary>
    void OnStateVerify()
    {
        if (IsAlone) return;
        IsAlone = true;
        if (View != null)
        {
            HandleLog.SendLine(LogKind.Warning, $"My match has come apart from my rival's after {Match.GetMatchTimeMs()} ms.");
            Log.Info(Match.SyncReports.GetDebugText());
        }
        Runner.GoOnAlone();
    }

    /// <summary>Somebody has given up. Play that runs goes on for a moment here, and then the match says so.</summary>
    public void EndSoon(MatchEndType reason, ulong ms)
    {
        if (Runner.IsCatchingUp) ms = 0;
        IsAlone = true;
        Runner.GoOnAlone();
        Match.GetStatistics().SetMatchEndTime(Match.GetMatchTimeMs() + ms, (int)reason);
    }

    // The match asks

    public int Ready => IsAlone ? 1 : HasBegun && missing == 0 ? pieces.Count : 0;

    public void Take(FrameInput side0, FrameInput side1)
    {
        if (IsAlone)
        {
            Own?.Take(side0, side1);
            return;
        }
        Piece piece = Next();
        Unpack(piece.Word0, piece.Mode0, side0);
        Unpack(piece.Word1, piece.Mode1, side1);
    }

    public bool GoesOn()
    {
        while (pieces.TryPeek(out Piece next))
        {
            if (next.GoesOn && !markIsUsed)
            {
                // With this piece play goes on; a second halt in front of it has a mark of its own.
                markIsUsed = true;
                replayAnswered = false;
                return true;
            }
            Next();
        }
        return false;
    }

    Piece Next()
    {
        markIsUsed = false;
        return pieces.Dequeue();
    }

    // What goes out

    /// <summary>Once the match stands; the other one must come to the same sum.</summary>
    public void Loaded(int mark)
    {
        JsonObject json = new() { ["mark"] = mark };
        // The match as it stands, and all clips, tables and skills that it will ask for.
        if (mark == 100)
            json["sum"] = string.Create(CultureInfo.InvariantCulture, $"{Match.Checksum():x16}{Match.Options.ContentSum:x16}");
        Send(MessageId.Loading, json);
    }

    /// <summary>Asked once in each tick. Orders stand for 30 ms, whatever the rate of pictures.</summary>
    public bool IsDue(int ticksASecond) => HasBegun && !IsAlone && Result == null && (ticksASecond != 60 || ticks++ % 2 == 0);

    /// <summary>When they are due, before the match moves: what the person in front of the screen holds.</summary>
    public void SendLocalInput(FrameInput held)
    {
        if (missing != 0 || Runner.IsCatchingUp)
        {
            Match.SyncReports.Reports.Clear();
            return;
        }
        // What he held when play stopped must not be pressed when it goes on. While a foul is judged he goes on as he was.
        if (Match.IsPlayback() || Match.IsSetting()) uploadInput.Reset();
        else if (Match.IsInputEnabled()) Runner.SampleOwnInput(held, uploadInput);
        uploadInput.frameIndex = Match.GetStepCount();

        PooledByteBuf message = PooledByteBuf.Allocate(16, true);
        message.WriteUShort(MessageId.Input);
        message.WriteInt(uploadInput.frameIndex);
        message.WriteInt(Pack(uploadInput));
        message.WriteShort((short)uploadInput.modeSwitch);
        // Who came later has the other's bytes in another order.
        Queue<int> tracks = Match.SyncReports.BallTrackQueue;
        if (ComesBack) tracks.Clear();
        bool tells = tracks.TryPeek(out int track);
        if (tells) message.WriteByte((byte)track);
        // The server counts them: none may be missing.
        if (line!.SendQuickly(message) && tells) tracks.Dequeue();
        uploadInput.modeSwitch = -1;
        while (Match.SyncReports.Reports.TryDequeue(out StateReport? report)) SendReport(report);
    }

    void SendReport(StateReport report)
    {
        PooledByteBuf message = PooledByteBuf.Allocate(128, true);
        message.WriteUShort(MessageId.Verify);
        message.WriteInt(report.Step);
        foreach (uint sum in report.Sums) message.WriteUInt(sum);
        for (int i = report.Sums.Length; i < ServerMessage.SumsInReport; i++) message.WriteUInt(0);
        line!.Send(message.Readable);
        message.Release();
    }

    /// <summary>The person has seen the goal again; play goes on when the other one has, too.</summary>
    public void EndReplay()
    {
        if (replayAnswered || !Match.IsPlayback()) return;
        replayAnswered = true;
        line?.Send(ServerMessage.Of(MessageId.GoOn));
    }

    public void EndTimeOut() => Send(MessageId.TimeOutOver, []);
    /// <summary>Whether the computer is to play for this side's person when he does nothing.</summary>
    public void AskForHelp(bool auto) => Send(MessageId.Help, new() { ["auto"] = auto });
    public void GiveUp() => Tell(MatchEventCode.GivenUp);

    void Tell(MatchEventCode code) => Send(MessageId.Event, new() { ["code"] = (int)code, ["ms"] = Match.GetMatchTimeMs() });

    void Send(int id, JsonObject json)
    {
        if (!IsAlone) line?.Send(ServerMessage.Of(id, json));
    }

    // The match tells

    public void Show(in MatchSignal signal)
    {
        switch (signal.Kind)
        {
            case MatchSignalKind.ReplayBegins when Match.IsPlayback():
                Tell(MatchEventCode.ReplayBegins);
                break;
            case MatchSignalKind.PauseWindow when Match.IsSetting():
                Tell(MatchEventCode.PauseBegins);
                break;
            case MatchSignalKind.ScriptCall when signal.Text2 == "MatchPauseRequest":
                Send(MessageId.TimeOut, []);
                break;
            case MatchSignalKind.MatchEnds when !resultSent:
                resultSent = true;
                Send(MessageId.Result, new()
                {
                    ["goals"] = new JsonArray(Match.GetStatistics().GetGoalCount(0), Match.GetStatistics().GetGoalCount(1)),
                    ["kind"] = (int)signal.A,
                });
                break;
        }
        bool isOld = Runner.IsCatchingUp || Match.GetMatchTimeMs() > signal.Time + oldNews;
        if (!isOld || Matters(signal.Kind)) View?.Show(signal);
        // How it stands he has to know.
        else if (signal.Kind == MatchSignalKind.Goal)
            View?.Show(new(MatchSignalKind.Notification, Text: NotiConst.Goal_Scored) { Time = signal.Time });
    }

    /// <summary>Also when it comes late: the picture would be wrong without it.</summary>
    bool Matters(MatchSignalKind kind) => kind switch
    {
        MatchSignalKind.ReplayBegins => Match.IsPlayback(),
        MatchSignalKind.PauseWindow => Match.IsSetting(),
        // As long as nobody has kicked off again.
        MatchSignalKind.Goal => !Runner.IsCatchingUp && Match.GetRestartFlag(),
        MatchSignalKind.PeriodEnds => false,
        >= MatchSignalKind.CameraView and <= MatchSignalKind.PlayResumes => true,
        _ => false,
    };

    // One side's orders as one number

    internal static int Pack(FrameInput input)
    {
        int word = input.buttons & OrderWord.Buttons;
        if (input.swipe == SwipeDirection.Up) return word | OrderWord.SwipeUp;
        if (input.swipe == SwipeDirection.Down) return word | OrderWord.SwipeDown;
        if (input.joystickX == 0 && input.joystickY == 0) return word;
        int sector = GameplayTuning.DirectionToSectorIndex(new FixVector3(input.joystickX, input.joystickY, 0));
        return word | OrderWord.Steers | sector << OrderWord.Direction;
    }

    internal static void Unpack(int word, short mode, FrameInput input)
    {
        input.buttons = word & OrderWord.Buttons;
        if ((word & OrderWord.Steers) != 0)
        {
            FixVector3 direction = GameplayTuning.SectorIndexToDirection(word >> OrderWord.Direction & 15);
            (input.joystickX, input.joystickY) = ((int)direction.x, (int)direction.y);
        }
        input.swipe = (word & OrderWord.SwipeUp) != 0
            ? SwipeDirection.Up : (word & OrderWord.SwipeDown) != 0 ? SwipeDirection.Down : SwipeDirection.None;
        input.modeSwitch = mode is 0 or 1 ? mode : -1;
    }
}
