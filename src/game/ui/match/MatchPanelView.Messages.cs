using System.Collections;
using System.Globalization;
using Simulation;

namespace Game;

// Messages from the rest of the application: scripts, the server and the panel's own buttons. They may arrive on any thread and
// are handled in the next tick, while the match's thread rests.
public sealed partial class MatchPanelView
{
    static readonly List<string> messageNames =
    [
        NotiConst.Goal_Scored, NotiConst.Match_Event_Notify, NotiConst.Match_Phase_Event, NotiConst.Match_Advantage_Event,
        NotiConst.First_Time_Enter_Game, NotiConst.Match_Pause, NotiConst.Match_Pause_Info_Show, NotiConst.Match_Pause_Apply,
        NotiConst.Match_Pause_Apply_Suc, NotiConst.Match_Continue, NotiConst.Match_End, NotiConst.Match_End_MainThread,
        NotiConst.Match_End_Without_Result, NotiConst.Player_Event, NotiConst.Show_Match_Mask, NotiConst.Show_Match_End_Btn,
        NotiConst.Role_Play_Fail, NotiConst.Show_Training_Skip_Btn, NotiConst.Show_Team_Logo, NotiConst.Show_Setting_Tips,
        NotiConst.Show_Wait_Rival, NotiConst.Effect_Event,
    ];
    readonly Queue<PendingWindowRequest> messageBuffer = new();

    public override void OnMessage(IMessage message)
    {
        lock (messageBuffer) messageBuffer.Enqueue(new(message.Name, message.Body));
    }

    /// <summary>Handles the queued messages. Those that arrive meanwhile wait for the next tick.</summary>
    void MainThreadProcess()
    {
        int count;
        lock (messageBuffer) count = messageBuffer.Count;
        for (; count > 0; count--)
        {
            PendingWindowRequest message;
            lock (messageBuffer) message = messageBuffer.Dequeue();
            try { DispatchMessage(message.Name, message.Body); }
            catch (Exception fault)
                when (fault is FormatException or InvalidCastException or OverflowException or ArgumentException)
            {
                Log.Error($"The match panel cannot handle the message \"{message.Name}\": {fault.Message}");
            }
        }
    }

    /// <summary>Handles messages from the match that is shown.</summary>
    void Dispatch(MatchSignal signal)
    {
        switch (signal.Text)
        {
            // The match has already recorded the time.
            case NotiConst.Match_Pause_Apply_Suc: TimeOuts.pauseAskedBy = signal.Side; break;
            case NotiConst.Match_Pause_Info_Show: TimeOuts.MatchPauseInfoShow(signal.Side, (int)signal.A); break;
            case NotiConst.Strategy_Event when signal.Record is StrategyEventMessage message:
                Strips.StrategyEvent(message, Match?.FindPlayerById(signal.Player));
                break;
            case NotiConst.PreShow_Strategy_Event: break;
            default: DispatchMessage(signal.Text, signal.Record ?? signal.A); break;
        }
    }

    void DispatchMessage(string name, object? body)
    {
        switch (name)
        {
            case NotiConst.Goal_Scored: Board.PutScore(); break;
            case NotiConst.Match_Event_Notify when ToArray(body) is [var text, var seconds, var icon, .. var rest]:
                Referee.MatchEventNotify(Convert.ToString(text, CultureInfo.InvariantCulture) ?? "", (float)ToNumber(seconds),
                    (int)ToNumber(icon), rest is [var flag] && ToNumber(flag) == 1);
                break;
            case NotiConst.Match_Phase_Event: Captions.ShowBigBoard("", MatchCaptions.BoardTime); break;
            case NotiConst.Match_Advantage_Event: Board.ShowAdvantage((float)ToNumber(body) / 1000); break;
            case NotiConst.First_Time_Enter_Game: Keys.HelpBeginner(); break;
            case NotiConst.Match_Pause: TimeOuts.PauseWindow((int)ToNumber(body)); break;
            case NotiConst.Match_Pause_Info_Show when ToArray(body) is [var side, var result]:
                TimeOuts.MatchPauseInfoShow((int)ToNumber(side), (int)ToNumber(result));
                break;
            case NotiConst.Match_Pause_Apply: TimeOuts.AskForTimeOut(); break;
            case NotiConst.Match_Pause_Apply_Suc when ToArray(body) is [var side, var time, var type]:
                TimeOuts.MatchPauseApplySuc((int)ToNumber(side), (ulong)ToNumber(time), (int)ToNumber(type));
                break;
            case NotiConst.Match_Continue: TimeOuts.MatchContinue(); break;
            case NotiConst.Match_End or NotiConst.Match_End_MainThread when body != null:
                Launch.EndMatch((MatchEndType)(int)ToNumber(body));
                break;
            case NotiConst.Match_End or NotiConst.Match_End_MainThread or NotiConst.Match_End_Without_Result:
                Launch.EndMatch(MatchEndType.MatchEnd);
                break;
            case NotiConst.Player_Event when body is IEnumerable<MatchPlayerEventRecord> records:
                foreach (MatchPlayerEventRecord record in records) Strips.playerEventQueue.Enqueue(record);
                break;
            case NotiConst.Player_Event when body is MatchPlayerEventRecord record:
                Strips.playerEventQueue.Enqueue(record);
                break;
            case NotiConst.Effect_Event when body is PlayerTagItem effect: Radar.ShowEffect(effect); break;
            case NotiConst.Show_Match_Mask: Wipe.Sweep(IsTrue(body)); break;
            case NotiConst.Show_Match_End_Btn: Menu.MatchSkipBtnState = (int)ToNumber(body); break;
            case NotiConst.Role_Play_Fail: Tasks.RolePlayFail(); break;
            case NotiConst.Show_Training_Skip_Btn: if (IsTrue(body)) Lesson.ShowSkip(); else Lesson.HideSkip(); break;
            case NotiConst.Show_Team_Logo: Grass.ShowTeamLogo(IsTrue(body)); break;
            case NotiConst.Show_Setting_Tips: Referee.MatchEventNotify(LTLocalization.GetText("QualityTips"), 4, 0); break;
            case NotiConst.Show_Wait_Rival: Captions.ShowWaitRival((int)ToNumber(body)); break;
            default: throw new ArgumentException(body?.ToString() ?? "no content");
        }
    }

    /// <summary>The elements of a C# list or of a script's table.</summary>
    static object?[]? ToArray(object? body) => body switch
    {
        ScriptTable table => [.. Enumerable.Range(1, table.Count).Select(index => table[index])],
        IEnumerable list and not string => [.. list.Cast<object?>()],
        _ => null,
    };

    static bool IsTrue(object? value) => ToNumber(value) == 1;

    static double ToNumber(object? value) => Convert.ToDouble(value, CultureInfo.InvariantCulture);
}
