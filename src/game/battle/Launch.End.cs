using Simulation;

namespace Game;

// The end of a match. Whoever wants it, a rule, a person or a server: it is ended here.
public sealed partial class Launch
{
    /// <summary>The scripts have sent us here, and hear how it ended.</summary>
    public static bool IsFromMenus => LevelManager.inst is { CurrentScene: >= EScene.SceneBattle_new };

    public bool HasEnded { get; private set; }

    /// <summary>For whoever shows the match.</summary>
    internal event Action<MatchEndType>? Ended;

    /// <summary>The person gives up. The scripts of an online match hear of it, and its server tells both how it ended.</summary>
    public void ForceMatchEnd()
    {
        if (Match == null || HasEnded) return;
        // When players lose heart is what whoever runs the game would like to know.
        MainManager.Instance.Alive()?.SendMatchLog($"GiveUp {LuaHelper.GetMatchDataManager()?.GetFormatMatchTimeMs()}");
        if (Match.Options.IsOnline)
            Util.CallMethod("Network", "MatchEventNotify", (int)MatchEventCode.GivenUp, 0, 0, (uint)Match.GetMatchTimeMs(), 0);
        if (Online is { Result: null, IsAlone: false } online)
        {
            online.GiveUp();
            return;
        }
        // As at any other end: whoever has typed a result still writes it.
        Tell(NotiConst.Match_End, (int)MatchEndType.MatchForceEnd);
        EndMatch(MatchEndType.MatchForceEnd);
    }

    /// <summary>Between two ticks: whoever hears of it may ask at once for the last figures.</summary>
    public void EndMatch(MatchEndType reason)
    {
        // Who gives up ends the match, and the match says so, too.
        if (runner == null || HasEnded) return;
        HasEnded = true;
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Stats);
        GameSettings.Instance.SetMatchEndType((int)reason);
        runner.End(reason);
        GameSettings.Instance.TellResult(Match!);
        CameraFollow.Instance?.SetStop(true);
        Ended?.Invoke(reason);
        if (!IsFromMenus) return;
        CameraFollow.Instance.Alive()?.Node.Find<MatchDirector>()?.ShowPeople();
        Util.CallMethod("Network", "OnCSGameResult", reason != MatchEndType.MatchEnd, (int)reason,
            ClubLineUp.ReportOn(Match!, 0), ClubLineUp.ReportOn(Match!, 1));
    }
}
