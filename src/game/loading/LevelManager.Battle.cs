namespace LuaFramework;

// Entering and leaving a match.
partial class LevelManager
{
    /// <summary>The percentages of loading at which the server, and through it the opponent, is informed.</summary>
    static readonly int[] battleLoadStage = [30, 60, 80, 99, 100];

    void LoadBattle(MatchSetup setup)
    {
        GameSettings.Instance.SetMatchTag((int)GameFlowState.Gameing);
        Run(ReportProgress(setup.UserSide, Run(EnterBattle(setup))));
    }

    IEnumerator<Wait> EnterBattle(MatchSetup setup)
    {
        // The scripts create both teams.
        Util.CallMethod("Game", "InitMatchTeamData");
        setup = setup with { Teams = MatchDataManager?.EnterMatch(), Choices = GameSettings.Instance.GetMatchChoices() };
        // The scene itself opens within one tick. What takes time is loading its contents.
        SceneLoadValue(100);
        ExLoadResourceValue(30);
        // Let the loading panel appear before the computer is busy.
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
        BattleScene.Open(setup);
        Util.CallMethod("Game", "EnterSceneBattle");
        yield return Wait.Until(() => Launch.Instance.Alive() is not { Failed: false, Progress: < 1 });
    }

    /// <summary>Returns the user to the menus, because something that the match needs is missing. The log says what.</summary>
    void GiveUp()
    {
        Log.Error("The match cannot be played: its files are damaged or missing.");
        Open(EScene.SceneMain);
        UIManager?.OpenWindow(LTLocalization.GetText("Tips"), LTLocalization.GetText("NoMatch"), null);
    }

    /// <summary>Reports the loading progress. `loading` loads the match: if it ends before that is complete, the match cannot be
    /// played, whatever the reason.</summary>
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

    void LeaveBattle()
    {
        // Also destroys its match, the models of the players and the simulation thread.
        Launch.Instance?.Node.Destroy();
        SceneBattleResManager?.Clear();
        UIManager?.ClosePanels(PanelGroup.SceneBattle);
        Util.CallMethod("Game", "LeaveSceneBattle");
        AtlasManager?.UnLoadAtlas(SceneAtlas.EnterMainDel);
        GameSettings.Instance.SetAntiAliasing(2);
        CheckVersion(null);
    }
}
