using Simulation;

namespace Game;

// The end of a match, whether by the rules, the user or the server.
public sealed partial class Launch
{
    /// <summary>Whether the match was started by the menus' scripts, which are told the result.</summary>
    public static bool IsFromMenus => LevelManager.inst is { CurrentScene: >= EScene.SceneBattle_new };

    public bool HasEnded { get; private set; }

    /// <summary>Raised once when the match has ended, for its views.</summary>
    internal event Action<MatchEndType>? Ended;

    /// <summary>The user gives up. In an online match the scripts are told, and the server reports the end to both
    /// machines.</summary>
    public void ForceMatchEnd()
    {
        if (Match == null || HasEnded) return;
        // Logged to learn when users give up.
        MainManager.Instance.Alive()?.SendMatchLog($"GiveUp {LuaHelper.GetMatchDataManager()?.GetFormatMatchTimeMs()}");
        if (Match.Options.IsOnline)
            Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.GivenUp, 0, 0, (uint)Match.GetMatchTimeMs(), 0);
        if (Online is { Result: null, IsAlone: false } online)
        {
            online.GiveUp();
            return;
        }
        // Sent as at any other end, so that a result entered by a developer still counts.
        SendMessage(NotiConst.Match_End, (int)MatchEndType.MatchForceEnd);
        EndMatch(MatchEndType.MatchForceEnd);
    }

    /// <summary>Runs between two ticks, so event handlers may read the final statistics.</summary>
    public void EndMatch(MatchEndType reason)
    {
        // Giving up ends the match, whose own signal then gets here again.
        if (runner == null || HasEnded) return;
        HasEnded = true;
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Stats);
        GameSettings.Instance.SetMatchEndType((int)reason);
        runner.End(reason);
        GameSettings.Instance.ReportResult(Match!);
        CameraFollow.Instance?.SetStop(true);
        Ended?.Invoke(reason);
        if (!IsFromMenus) return;
        CameraFollow.Instance.Alive()?.Node.Find<MatchDirector>()?.ShowCrowd();
        Util.CallMethod("Network", "OnCSGameResult", reason != MatchEndType.MatchEnd, (int)reason,
            TeamReport.Create(Match!, 0), TeamReport.Create(Match!, 1));
    }
}
