namespace LuaFramework;

// Changes from the menus to a match and back.
partial class LevelManager
{
    /// <summary>Loading progress, in percent, at which `Network.CSMatchLoading` is called. In an online match, that informs the
    /// opponent.</summary>
    static readonly int[] battleLoadStage = [30, 60, 80, 99, 100];

    void LoadMatch(MatchSetup setup)
    {
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        Run(ReportProgress(setup.UserSide, Run(EnterMatch(setup))));
    }

    IEnumerator<Wait> EnterMatch(MatchSetup setup)
    {
        // The scripts create both teams.
        Util.CallMethod("Game", "InitMatchTeamData");
        setup = setup with
        {
            Teams = MatchDataManager?.PrepareTeams(),
            Choices = GameSettings.Instance.GetMatchChoices(),
        };
        // The stadium itself opens within a tick, so the progress bar only shows the other parts.
        SceneLoadValue(100);
        ExLoadResourceValue(30);
        // Draw the loading panel first: loading blocks this thread.
        yield return Wait.NextTick;
        yield return Wait.NextTick;
        if (AtlasManager is { } atlases)
        {
            atlases.AddEnterBattleHeadAtlas();
            atlases.LoadSceneAtlas(SceneAtlas.EnterBattleLoad, 30, 46, 2);
            yield return Wait.Until(() => atlases.AtalsLoaded);
        }
        if (SceneBattleResManager is { } resources)
        {
            resources.LoadRes(47, 65);
            yield return Wait.Until(() => resources.ResLoaded || resources.Failed);
            if (resources.Failed) yield break;
        }
        StadiumScene.Open(setup);
        Util.CallMethod("Game", "EnterSceneBattle");
        yield return Wait.Until(() => Launch.Instance.Alive() is not { Failed: false, Progress: < 1 });
    }

    /// <summary>Returns to the menus and tells the user that the match cannot be played. The log says why.</summary>
    void GiveUp()
    {
        Log.Error("The match cannot be played: its files are damaged or missing.");
        Open(EScene.SceneMain);
        UIManager?.OpenWindow(LTLocalization.GetText("Tips"), LTLocalization.GetText("NoMatch"), null);
    }

    /// <summary>Reports the loading progress to the scripts, until the match is loaded. If the routine `loading` ends earlier,
    /// something is missing: then returns to the menus.</summary>
    IEnumerator<Wait> ReportProgress(int side, Routine loading)
    {
        double battleLoadStageTimeStamp = App.Now;
        for (int battleLoadStageIndex = 0; battleLoadStageIndex < battleLoadStage.Length;)
        {
            yield return Wait.NextTick;
            if (Launch.Instance.Alive() is { } match) ExLoadResourceValue(70 + 30 * match.Progress);
            if (loading.IsDone && pbValue < 100)
            {
                GiveUp();
                yield break;
            }
            if (pbValue < battleLoadStage[battleLoadStageIndex]) continue;
            Util.CallMethod("Network", "CSMatchLoading", side, battleLoadStage[battleLoadStageIndex],
                (int)((App.Now - battleLoadStageTimeStamp) * 1000), false, GameSettings.Instance.IsOnlineSync);
            (battleLoadStageTimeStamp, battleLoadStageIndex) = (App.Now, battleLoadStageIndex + 1);
        }
        inLoading = false;
    }

    void LeaveMatch()
    {
        // This also ends the match and its thread, and removes the players.
        Launch.Instance?.Node.Destroy();
        SceneBattleResManager?.Clear();
        UIManager?.ClosePanels(PanelGroup.SceneBattle);
        Util.CallMethod("Game", "LeaveSceneBattle");
        AtlasManager?.UnLoadAtlas(SceneAtlas.EnterMainDel);
        GameSettings.Instance.SetAntiAliasing(2);
        CheckVersion(null);
    }
}
