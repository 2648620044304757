using System.Xml;
using Simulation;

namespace Game;

// Drills of the academy: the user chooses one of two, plays it and sees the result. After both, the training is complete.
partial class MatchRecorder
{
    const float choiceDelay = 0.5f;

    bool success, showTrainingReward;
    int choiceMask, lastChoice = -1;
    string[] choiceTrainProcessID = [];

    /// <summary>Whether the user chooses from several drills.</summary>
    bool IsChosen => match.Options.IsTraining && script.Choice != null;

    void ListenToPanel()
    {
        // Clicks are handled in the next tick, because other components are reading the match now.
        panel.OnChoice = choice => AddRecorderEvent(() => OnChoice(choice));
        panel.OnChoiceTeam = team => AddRecorderEvent(() => OnChoiceTeam(team));
        panel.CompleteTraining = () => AddRecorderEvent(CompleteTraining);
        panel.SkipRecord = () => AddRecorderEvent(() =>
        {
            panel.HideSkip();
            if (IsChosen) SkipScenes();
            else SkipCurrentScene();
        });
        panel.OnClickTrainingReward = () => AddRecorderEvent(() => panel.ShowGuideChoice(choiceMask, lastChoice));
    }

    void PrepareTraining()
    {
        GameSettings.Instance.DrillGoals = 0;
        XmlElement choice = script.Choice!;
        choiceTrainProcessID = choice.GetAttribute("record").Split('|');
        foreach (XmlElement drill in choice.ChildNodes.OfType<XmlElement>())
            foreach (string attribute in (string[])["Title", "Score", "Reward"])
                drill.SetAttribute(attribute, LTLocalization.Say(drill.GetAttribute(attribute)));
        AddRecorderEvent(() =>
        {
            panel.InitGuideChoice(choice.ChildNodes);
            UpdateTraining();
        });
    }

    /// <summary>Returns to the choice of drills, after a drill or at the beginning.</summary>
    void UpdateTraining()
    {
        isReady = false;
        ClearInstruction();
        ProcessNum = 0;
        SetState(MatchRecorderState.None);
        CallAfter(choiceDelay, ShowChoice);
    }

    void ShowChoice()
    {
        if (!showTrainingReward)
        {
            panel.ShowGuideChoice(choiceMask, lastChoice);
            return;
        }
        showTrainingReward = false;
        if (success) GameSettings.Instance.DrillGoals++;
        panel.ShowGuideFinish(success, LTLocalization.Say(scene?.Performance(success) ?? ""));
    }

    void OnChoice(int choice)
    {
        if (choice < 0 || choice >= choiceTrainProcessID.Length) return;
        bool isNew = (choiceMask >> choice & 1) == 0;
        (showTrainingReward, lastChoice) = (isNew, isNew ? choice : -1);
        choiceMask |= 1 << choice;
        panel.HideGuideChoice();
        if (script.Choice!.ChildNodes.OfType<XmlElement>().ElementAtOrDefault(choice) is { } chosen)
            panel.UpdateGuideFinish(chosen.GetAttribute("Title"), chosen.GetAttribute("Score"), chosen.GetAttribute("Reward"));
        queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, 0);
            match.GetStatistics().SetGoalCount(1, 0);
        });
        (currentRecord, success, scene) = (choiceTrainProcessID[choice], false, null);
        StartPlay();
    }

    void OnChoiceTeam(int team)
    {
        if (Current is not { Type: GuideEventType.TeamChoice } current || team >= current.Choice.Length) return;
        nextRecord = current.Choice[team];
        if (int.TryParse(current.Dialog.ElementAtOrDefault(team), out int line)) ShowLine(line);
        else GoOn();
    }

    void CompleteTraining()
    {
        panel.HideGuideChoice();
        DisableRecorder();
        queue(match => match.Notifier.NotifyMatchEvent(MatchEventCode.MatchEnds));
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_End, 1);
    }
}
