using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>The final result of an online match, as the server has announced it to both players.</summary>
public sealed record OnlineResult(int[] Goals, int Winner, bool Counts, int Kind, string Reason);

/// <summary>An online match, simulated on both clients. The server sends both the same input, for 30 ms of match time at a time,
/// and events that take effect at the same match time. This client sends the input of its own user. `View` receives the signals
/// of the match.</summary>
public sealed class OnlineMatch : IMatchInput, IMatchView
{
    /// <summary>`null` if the match is only replayed, without a server.</summary>
    readonly ServerConnection? connection;
    readonly MatchStreamReader stream;
    readonly LateSignalFilter signals;
    readonly FrameInput uploadInput = new();
    /// <summary>Change of who plays, until it has been sent to the server. 0: the computer, 1: the user, -1: no change.</summary>
    int modeSwitch = -1;
    bool replayAnswered, resultSent;
    int ticks;
    double lastInputTime = double.MaxValue;

    public OnlineMatch(ServerConnection? connection, MatchSimulation match, bool isRejoining)
    {
        this.connection = connection;
        IsRejoining = isRejoining;
        Match = match;
        Runner = new MatchRunner(match, this, this);
        stream = new(Runner, isRejoining);
        signals = new(Runner);
    }

    public MatchSimulation Match { get; }
    public MatchRunner Runner { get; }
    public IMatchView? View { get; init; }
    /// <summary>Controls the match when this client plays on alone.</summary>
    public IMatchInput? LocalInput { get; init; }
    public InputContext Context { get => IsAlone && LocalInput != null ? LocalInput.Context : field; set; }

    /// <summary>Whether the match was already running when this client joined.</summary>
    public bool IsRejoining { get; }
    /// <summary>Whether both clients have loaded the match.</summary>
    public bool HasBegun { get; private set; }
    /// <summary>Whether this client plays on alone, because the two matches have diverged or the opponent has left.</summary>
    public bool IsAlone { get; private set; }
    public OnlineResult? Result { get; private set; }
    /// <summary>Seconds since the last input from the server, or 0 while none is expected.</summary>
    public double TimeWithoutInput =>
        Match.IsSetting() || IsAlone || Result != null ? 0 : Math.Max(0, ServerConnection.Now - lastInputTime);

    /// <summary>Returns, for the home and the away team, whether the computer takes over while the user is idle.</summary>
    public static bool[] GetHelpsIdle(int ownSide, bool helpsOwn, bool helpsRival) =>
        ownSide == 0 ? [helpsOwn, helpsRival] : [helpsRival, helpsOwn];

    /// <summary>Creates the match from what the server has sent to both clients. `hasShirts`: the teams already have their own
    /// shirts.</summary>
    public static MatchSimulation CreateMatch(uint seed, int define, int side, bool[] helpsIdle, TeamData[] teams, bool hasShirts)
    {
        Game.PlayerKit.ChooseKits(teams[0], teams[1], GameContent.Instance.Tables, hasShirts);
        return new(GetOptions(seed, define, side, helpsIdle), teams[0], teams[1]);
    }

    /// <summary>Returns the options of an online match. They only depend on what the server has sent, so that both machines play
    /// the same match.</summary>
    public static MatchOptions GetOptions(uint seed, int define, int side, IReadOnlyList<bool> helpsIdle) =>
        GameContent.Instance.Options(seed).WithMatchDefine(define) with
        {
            UserSide = side,
            IsOnline = true,
            AutoMode = helpsIdle,
        };

    // Received messages

    /// <summary>Whether a message only concerns an online match.</summary>
    public static bool IsMatchMessage(int id) =>
        id is MessageId.Inputs or MessageId.GoOn or MessageId.Verify or MessageId.TimeOut or MessageId.Help or MessageId.Record;

    /// <summary>Handles a message from the server. Returns true if nobody else needs it.</summary>
    public bool Receive(int id, ByteBuffer data)
    {
        switch (id)
        {
            case MessageId.Inputs:
                OnPlayerInput(data);
                break;
            case MessageId.Verify:
                OnStateVerify();
                break;
            case MessageId.KickOff:
                HasBegun = true;
                break;
            case MessageId.Result:
                JsonElement result = ServerMessage.ParseJson(data.ToBytes());
                JsonElement goals = result.GetProperty("goals");
                Result = new([goals[0].GetInt32(), goals[1].GetInt32()], result.Int("winner", -1, 1), result.Bool("counts"),
                    result.Int("kind", 0, 100), result.Text("why", 40));
                break;
            default:
                stream.Receive(id, data);
                break;
        }
        return IsMatchMessage(id);
    }

    void OnPlayerInput(ByteBuffer data)
    {
        lastInputTime = ServerConnection.Now;
        stream.AddInput(data);
    }

    /// <summary>Continues alone, since the server has found that the two matches have diverged.</summary>
    void OnStateVerify()
    {
        if (IsAlone) return;
        IsAlone = true;
        if (View != null)
        {
            HandleLog.SendLine(LogKind.Warning, $"The match has diverged from the opponent's after {Match.GetMatchTimeMs()} ms.");
            Log.Info(Match.SyncReports.GetDebugText());
        }
        Runner.ContinueAlone();
    }

    /// <summary>Ends the match after another `ms` of match time, because a player has given up.</summary>
    public void EndSoon(MatchEndType reason, ulong ms)
    {
        if (Runner.IsCatchingUp) ms = 0;
        IsAlone = true;
        Runner.ContinueAlone();
        Match.GetStatistics().SetMatchEndTime(Match.GetMatchTimeMs() + ms, (int)reason);
    }

    // Input for the match

    public int AvailableInputs => IsAlone ? 1 : HasBegun ? stream.AvailableInputs : 0;

    public void Take(FrameInput side0, FrameInput side1)
    {
        if (IsAlone) LocalInput?.Take(side0, side1);
        else stream.Take(side0, side1);
    }

    public bool TryContinue()
    {
        bool continues = stream.TryContinue();
        if (continues) replayAnswered = false;
        return continues;
    }

    // Sent messages

    /// <summary>Reports the loading progress. At 100 percent, adds the match's checksum, which has to be the same on both
    /// clients.</summary>
    public void ReportLoading(int percent)
    {
        JsonObject json = new() { ["mark"] = percent };
        // This checksum covers the state of the match, and all clips, tables and skills that it will use.
        if (percent == 100)
            json["sum"] = string.Create(CultureInfo.InvariantCulture,
                $"{Match.Checksum():x16}{Match.Options.ContentChecksum:x16}");
        Send(MessageId.Loading, json);
    }

    /// <summary>Whether input has to be sent in this tick: 30 times per second, whatever the tick rate. Call once per
    /// tick.</summary>
    public bool IsInputDue(int tickRate) => HasBegun && !IsAlone && Result == null && (tickRate != 60 || ticks++ % 2 == 0);

    /// <summary>Sends the local user's input. Call when it is due, before the match advances.</summary>
    public void SendLocalInput(FrameInput held)
    {
        if (held.modeSwitch >= 0) modeSwitch = held.modeSwitch;
        if (!stream.IsComplete || Runner.IsCatchingUp)
        {
            Match.SyncReports.Reports.Clear();
            return;
        }
        // Buttons held when play stopped must not count when it resumes. While a foul is being judged, the last input stays
        // valid.
        bool isStopped = Match.IsPlayback() || Match.IsSetting(), takesInput = !isStopped && Match.IsInputEnabled();
        if (isStopped) uploadInput.Reset();
        else if (takesInput) Runner.SampleOwnInput(held, uploadInput);
        uploadInput.frameIndex = Match.GetStepCount();

        PooledByteBuf message = PooledByteBuf.Allocate(16, true);
        message.WriteUShort(MessageId.Input);
        message.WriteInt(uploadInput.frameIndex);
        message.WriteInt(InputWord.Pack(uploadInput));
        message.WriteShort((short)(takesInput ? modeSwitch : -1));
        // The server compares the check bytes of both clients by their position in the sequence. A client that has rejoined
        // cannot resume its sequence, so it sends none.
        Queue<int> tracks = Match.SyncReports.BallTrackQueue;
        if (IsRejoining) tracks.Clear();
        bool hasTrack = tracks.TryPeek(out int track);
        if (hasTrack) message.WriteByte((byte)track);
        if (connection!.SendInput(message))
        {
            // The server counts these bytes: remove one only when it has been sent.
            if (hasTrack) tracks.Dequeue();
            if (takesInput) modeSwitch = -1;
        }
        while (Match.SyncReports.Reports.TryDequeue(out StateReport? report)) SendReport(report);
    }

    void SendReport(StateReport report)
    {
        PooledByteBuf message = PooledByteBuf.Allocate(128, true);
        message.WriteUShort(MessageId.Verify);
        message.WriteInt(report.Step);
        foreach (uint sum in report.Checksums) message.WriteUInt(sum);
        for (int i = report.Checksums.Length; i < MatchProtocol.ChecksumsInReport; i++) message.WriteUInt(0);
        connection!.Send(message.Readable);
        message.Release();
    }

    /// <summary>Reports that the local user has watched the replay. Play resumes when the opponent has, too.</summary>
    public void EndReplay()
    {
        if (replayAnswered || !Match.IsPlayback()) return;
        replayAnswered = true;
        connection?.Send(ServerMessage.Of(MessageId.GoOn));
    }

    public void EndTimeOut() => Send(MessageId.TimeOutOver, []);
    /// <summary>Changes whether the computer plays for the local user while idle.</summary>
    public void RequestHelp(bool auto) => Send(MessageId.Help, new() { ["auto"] = auto });
    public void GiveUp() => SendEvent(MatchEventCode.GivenUp);

    void SendEvent(MatchEventCode code) => Send(MessageId.Event, new() { ["code"] = (int)code, ["ms"] = Match.GetMatchTimeMs() });

    void Send(int id, JsonObject json)
    {
        if (!IsAlone) connection?.Send(ServerMessage.Of(id, json));
    }

    // Signals from the match

    public void Show(in MatchSignal signal)
    {
        switch (signal.Kind)
        {
            case MatchSignalKind.ReplayBegins when Match.IsPlayback():
                SendEvent(MatchEventCode.ReplayBegins);
                break;
            case MatchSignalKind.PauseWindow when Match.IsSetting():
                SendEvent(MatchEventCode.PauseBegins);
                break;
            case MatchSignalKind.ScriptCall when signal.Text2 == MatchEventNotifier.PauseRequest:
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
        if (View != null) signals.Show(signal, View);
    }
}
