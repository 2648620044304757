using System.Collections;
using System.Collections.Concurrent;
using System.Globalization;
using Simulation;

namespace Game;

/// <summary>Messages for the HUD from the rest of the application: scripts, the server and the panel's own buttons. They may
/// arrive on any thread and are handled in the next tick, while the match's thread rests.</summary>
sealed class MatchMessages(MatchPanelView hud)
{
    public static readonly List<string> Names =
    [
        NotiConst.Goal_Scored, NotiConst.Match_Event_Notify, NotiConst.Match_Phase_Event, NotiConst.Match_Advantage_Event,
        NotiConst.First_Time_Enter_Game, NotiConst.Match_Pause, NotiConst.Match_Pause_Info_Show, NotiConst.Match_Pause_Apply,
        NotiConst.Match_Pause_Apply_Suc, NotiConst.Match_Continue, NotiConst.Match_End, NotiConst.Match_End_MainThread,
        NotiConst.Match_End_Without_Result, NotiConst.Player_Event, NotiConst.Show_Match_Mask, NotiConst.Show_Match_End_Btn,
        NotiConst.Role_Play_Fail, NotiConst.Show_Training_Skip_Btn, NotiConst.Show_Team_Logo, NotiConst.Show_Setting_Tips,
        NotiConst.Show_Wait_Rival, NotiConst.Effect_Event,
    ];
    readonly ConcurrentQueue<(string Name, object? Body)> messageBuffer = new();

    public void Add(IMessage message) => messageBuffer.Enqueue((message.Name, message.Body));

    /// <summary>Handles the queued messages. Those that arrive meanwhile wait for the next tick.</summary>
    public void MainThreadProcess()
    {
        for (int count = messageBuffer.Count; count > 0 && messageBuffer.TryDequeue(out var message); count--)
        {
            try { Dispatch(message.Name, message.Body); }
            catch (Exception fault)
                when (fault is FormatException or InvalidCastException or OverflowException or ArgumentException)
            {
                Log.Error($"The match panel cannot handle the message \"{message.Name}\": {fault.Message}");
            }
        }
    }

    /// <summary>Handles a message that the match itself has sent.</summary>
    public void Dispatch(MatchSignal signal)
    {
        switch (signal.Text)
        {
            // The match already knows when the time-out begins. The HUD only needs the team.
            case NotiConst.Match_Pause_Apply_Suc: hud.TimeOuts.AskedBy = signal.Side; break;
            case NotiConst.Match_Pause_Info_Show: hud.TimeOuts.MatchPauseInfoShow(signal.Side, (int)signal.A); break;
            case NotiConst.Strategy_Event when signal.Record is StrategyEventMessage message:
                hud.Strips.StrategyEvent(message, hud.Match?.FindPlayerById(signal.Player));
                break;
            case NotiConst.PreShow_Strategy_Event: break;
            default: Dispatch(signal.Text, signal.Record ?? signal.A); break;
        }
    }

    void Dispatch(string name, object? body)
    {
        switch (name)
        {
            case NotiConst.Goal_Scored: hud.Board.UpdateScore(); break;
            case NotiConst.Match_Event_Notify when ToArray(body) is [var text, var seconds, var icon, .. var rest]:
                hud.Referee.MatchEventNotify(Convert.ToString(text, CultureInfo.InvariantCulture) ?? "", (float)ToNumber(seconds),
                    (int)ToNumber(icon), rest is [var flag] && ToNumber(flag) == 1);
                break;
            case NotiConst.Match_Phase_Event: hud.News.ShowBigBoard("", MatchNews.BoardSeconds); break;
            case NotiConst.Match_Advantage_Event: hud.Board.ShowAdvantage((float)ToNumber(body) / 1000); break;
            case NotiConst.First_Time_Enter_Game: hud.Keys.HelpBeginner(); break;
            case NotiConst.Match_Pause: hud.TimeOuts.PauseWindow((int)ToNumber(body)); break;
            case NotiConst.Match_Pause_Info_Show when ToArray(body) is [var side, var result]:
                hud.TimeOuts.MatchPauseInfoShow((int)ToNumber(side), (int)ToNumber(result));
                break;
            case NotiConst.Match_Pause_Apply: hud.TimeOuts.AskForTimeOut(); break;
            case NotiConst.Match_Pause_Apply_Suc when ToArray(body) is [var side, var time, var type]:
                hud.TimeOuts.MatchPauseApplySuc((int)ToNumber(side), (ulong)ToNumber(time), (int)ToNumber(type));
                break;
            case NotiConst.Match_Continue: hud.TimeOuts.MatchContinue(); break;
            case NotiConst.Match_End or NotiConst.Match_End_MainThread when body != null:
                hud.Launch.EndMatch((MatchEndType)(int)ToNumber(body));
                break;
            case NotiConst.Match_End or NotiConst.Match_End_MainThread or NotiConst.Match_End_Without_Result:
                hud.Launch.EndMatch(MatchEndType.MatchEnd);
                break;
            case NotiConst.Player_Event when body is IEnumerable<MatchPlayerEventRecord> records:
                foreach (MatchPlayerEventRecord record in records) hud.Strips.Add(record);
                break;
            case NotiConst.Player_Event when body is MatchPlayerEventRecord record:
                hud.Strips.Add(record);
                break;
            case NotiConst.Effect_Event when body is PlayerTagItem effect: hud.Radar.ShowEffect(effect); break;
            case NotiConst.Show_Match_Mask: hud.Wipe.Sweep(IsTrue(body)); break;
            case NotiConst.Show_Match_End_Btn: hud.Menu.SkipRowState = (int)ToNumber(body); break;
            case NotiConst.Role_Play_Fail: hud.Tasks.RolePlayFail(); break;
            case NotiConst.Show_Training_Skip_Btn: if (IsTrue(body)) hud.Lesson.ShowSkip(); else hud.Lesson.HideSkip(); break;
            case NotiConst.Show_Team_Logo: hud.Grass.ShowTeamLogo(IsTrue(body)); break;
            case NotiConst.Show_Setting_Tips: hud.Referee.MatchEventNotify(LTLocalization.GetText("QualityTips"), 4, 0); break;
            case NotiConst.Show_Wait_Rival: hud.News.ShowWaitRival((int)ToNumber(body)); break;
            default: throw new ArgumentException(body?.ToString() ?? "no content");
        }
    }

    /// <summary>Returns the elements of a C# list or of a script's table, or `null` for anything else.</summary>
    static object?[]? ToArray(object? body) => body switch
    {
        ScriptTable table => [.. Enumerable.Range(1, table.Count).Select(index => table[index])],
        IEnumerable list and not string => [.. list.Cast<object?>()],
        _ => null,
    };

    static bool IsTrue(object? value) => ToNumber(value) == 1;

    static double ToNumber(object? value) => Convert.ToDouble(value, CultureInfo.InvariantCulture);
}
