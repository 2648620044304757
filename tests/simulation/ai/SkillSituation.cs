using Config;

namespace Simulation.Tests;

/// <summary>A match situation in which one player has a technique that the test defines: ID 7000, cooldown 10 s, active for 1
/// s.</summary>
sealed class SkillSituation
{
    public const int Technique = 7000;

    public readonly Situation Situation;
    public readonly MatchPlayer Owner;
    public readonly SkillKeyTrigger Skill;

    public SkillSituation(string events, Action<Table>? tables = null, int userSide = -1, string? otherEvents = null,
        string? strategyEvents = null)
    {
        var files = new Dictionary<string, string>
        {
            [$"TechEvent_{Technique}"] = $"<Events>{events}</Events>",
            [$"TechEvent_{Technique + 1}"] = $"<Events>{otherEvents}</Events>",
            [$"TeamStrategy_{Technique}"] = $"<Events>{strategyEvents}</Events>",
        };
        Situation = new Situation(userSide, options => options with { SkillFiles = files, Tables = Tables(tables) });
        Owner = Situation.Place(0, 9, 0, 0);
        Step();
        Skill = new SkillKeyTrigger(Technique, Owner);
    }

    public MatchSimulation Match => Situation.Match;
    public PlayerSkillHub Hub => Owner.Skills.SkillHub!;

    /// <summary>Returns the game's tables with the technique, and with further changes by the test.</summary>
    public static Table Tables(Action<Table>? configure) => TestContent.TablesWith(tables =>
    {
        for (int id = Technique; id <= Technique + 1; id++)
            tables.PlayerTechList.Add(new()
            {
                ID = id, TriggerType = 1, Type = [0, 0], RageRequire = [0, 0, 100], ButtonType = 3, CD = 10,
                ActiveTime = 1000,
            });
        tables.TeamStrategySkill.Add(new() { ID = Technique, Name = "Strategy", Type = [0, 0], CD = 10, ActiveTime = 25 });
        configure?.Invoke(tables);
    });

    public void Step(int steps = 1)
    {
        Match.SetHoldFlag();
        Situation.Step(steps);
    }

    /// <summary>Returns the texts that events have shown since the last call.</summary>
    public List<string> TakeTexts() =>
        [.. Match.TakeSignals().Where(signal => signal is { Kind: MatchSignalKind.HeadBarText, A: (int)HeadBarTextType.Perfect })
        .Select(signal => signal.Text)];

    public static string Event(MatchEventKind kind, string content = "", MatchEventKind leadsTo = MatchEventKind.None) =>
        $"<Event ID='{(int)kind}' Name='{kind}' Comment=''><PreEvent PreEvent='1'/><OutEvent "
        + $"OutEvent='{(int)leadsTo}'/>{content}</Event>";

    public static string If(SkillConditionType kind, string values = "") =>
        $"<Condition ID='{(int)kind}' Name='' Comment='' Color='0,0,0' StrValue='{values}'/>";

    public static string Do(SkillBehaviourKind kind, string values = "", string value1 = "", string value2 = "") =>
        $"<Action ID='{(int)kind}' Name='{kind}' Comment='' Color='0,0,0' ActionValue='{values}' Value1='{value1}' "
        + $"Value2='{value2}'/>";

    public static string Say(string text) => Do(SkillBehaviourKind.ShowPerfectUI, text);
}
