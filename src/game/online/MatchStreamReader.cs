using System.Text.Json;
using Server;
using Simulation;

namespace LuaFramework;

/// <summary>Reads what the server's `MatchStream` sends to both clients in the same order: the input of both teams, and events
/// that take effect at a given match time.</summary>
sealed class MatchStreamReader(MatchRunner runner, bool isRejoining)
{
    /// <summary>The input of both teams for 30 ms of match time. `Mode`: 0 the computer plays, 1 the user plays, -1 as before.
    /// `ResumesPlay`: play continues here after a replay or a time-out.</summary>
    readonly record struct InputPiece(int Word0, short Mode0, int Word1, short Mode1, bool ResumesPlay);

    readonly Queue<InputPiece> pieces = new();
    /// <summary>Input that arrives before the record is complete.</summary>
    readonly Queue<InputPiece> piecesAfterRecord = new();
    /// <summary>Number of entries of the record that have not arrived yet. -1: the record has not begun.</summary>
    int missingEntries = isRejoining ? -1 : 0;
    bool resumesWithNext, resumesInRecord, markIsUsed;
    /// <summary>The last `Mode` of each team in discarded input. Takes effect with the next input.</summary>
    short discardedMode0 = -1, discardedMode1 = -1;

    /// <summary>Whether the client has received everything that was played before it joined.</summary>
    public bool IsComplete => missingEntries == 0;
    public int AvailableInputs => IsComplete ? pieces.Count : 0;

    /// <summary>Adds the input of both teams for the next 30 ms.</summary>
    public void AddInput(ByteBuffer data)
    {
        (IsComplete ? pieces : piecesAfterRecord).Enqueue(Read(data) with { ResumesPlay = resumesWithNext });
        resumesWithNext = false;
    }

    static InputPiece Read(ByteBuffer data) =>
        new(data.ReadInt(), (short)data.ReadShort(), data.ReadInt(), (short)data.ReadShort(), false);

    /// <summary>Handles a message of the stream that contains no input.</summary>
    public void Receive(int id, ByteBuffer data)
    {
        switch (id)
        {
            case MessageId.GoOn:
                resumesWithNext = true;
                break;
            case MessageId.Record:
                ReadRecord(data);
                break;
            case MessageId.TimeOut:
                JsonElement request = ServerMessage.ParseJson(data.ToBytes());
                GrantTimeOut(request.Int("side", 0, 1), request.Int("time", 0, int.MaxValue));
                break;
            case MessageId.Help:
                JsonElement help = ServerMessage.ParseJson(data.ToBytes());
                ChangeHelp(help.Int("side", 0, 1), help.Bool("auto"), help.Int("time", 0, int.MaxValue));
                break;
        }
    }

    /// <summary>Reads a part of the record: everything that was played before this client joined.</summary>
    void ReadRecord(ByteBuffer data)
    {
        int total = data.ReadInt();
        if (missingEntries < 0) missingEntries = total;
        for (; missingEntries > 0; missingEntries--)
        {
            InputPiece piece;
            try { piece = Read(data); }
            catch (EndOfStreamException) { break; }
            if (piece is { Word0: -1, Word1: -1 }) resumesInRecord = true;
            else if (piece.Word0 == -1 && piece.Mode0 >> 8 is not 0 and var help)
                ChangeHelp(piece.Mode0 & 1, help == 2, piece.Word1);
            else if (piece.Word0 == -1) GrantTimeOut(piece.Mode0 & 1, piece.Word1);
            else
            {
                // The mark that play resumes here may have been in the previous message.
                pieces.Enqueue(piece with { ResumesPlay = resumesInRecord });
                resumesInRecord = false;
            }
        }
        if (missingEntries > 0) return;
        while (piecesAfterRecord.TryDequeue(out InputPiece piece)) pieces.Enqueue(piece);
    }

    /// <summary>Gives a team a time-out at match time `time`, in ms. Play stops at the next opportunity.</summary>
    void GrantTimeOut(int side, int time) =>
        runner.Queue((ulong)time, match => match.GetTeam(side)!.GetTeamData().SetPauseApplyData((ulong)time, 1));

    /// <summary>Sets, from match time `time` in ms, whether the computer plays for a team while its user is idle.</summary>
    void ChangeHelp(int side, bool auto, int time) => runner.Queue((ulong)time,
        match => match.GetTeamController(side).SetRemoteAutoMode(auto));

    public void Take(FrameInput side0, FrameInput side1)
    {
        InputPiece piece = Next();
        InputWord.Unpack(piece.Word0, side0);
        InputWord.Unpack(piece.Word1, side1);
        side0.modeSwitch = piece.Mode0 >= 0 ? piece.Mode0 : discardedMode0;
        side1.modeSwitch = piece.Mode1 >= 0 ? piece.Mode1 : discardedMode1;
        discardedMode0 = discardedMode1 = -1;
    }

    /// <summary>Discards the input that was sent while play was stopped. Returns false if the input with which play continues has
    /// not arrived.</summary>
    public bool TryContinue()
    {
        while (pieces.TryPeek(out InputPiece next))
        {
            // Each mark resumes play only once. If play stops again before this input is used, wait for the next mark.
            if (next.ResumesPlay && !markIsUsed) return markIsUsed = true;
            // Remember who plays: a user may have left, or come back, while play was stopped.
            if (next.Mode0 >= 0) discardedMode0 = next.Mode0;
            if (next.Mode1 >= 0) discardedMode1 = next.Mode1;
            Next();
        }
        return false;
    }

    InputPiece Next()
    {
        markIsUsed = false;
        return pieces.Dequeue();
    }
}
