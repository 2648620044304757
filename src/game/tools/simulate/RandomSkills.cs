using System.Globalization;
using System.Text;
using Simulation;

namespace Game;

/// <summary>Generates random skills for `./play simulate --skills random`: whatever a skill file contains, matches must not get
/// stuck.</summary>
static class RandomSkills
{
    /// <summary>Argument counts of the conditions and actions that require a fixed number of arguments.</summary>
    static readonly Dictionary<SkillConditionType, int> conditionArgumentCounts = new()
    {
        [SkillConditionType.IsRageEnough] = 2, [SkillConditionType.InDistance] = 2, [SkillConditionType.PlayerInFront] = 4,
        [SkillConditionType.MoveDirection] = 4, [SkillConditionType.PlayerInArea] = 3,
        [SkillConditionType.TriggerProbability] = 3, [SkillConditionType.PlayerInRectangle] = 6,
        [SkillConditionType.EventFrameCount] = 1, [SkillConditionType.Controler] = 1, [SkillConditionType.GoalTeam] = 1,
        [SkillConditionType.BallDistance] = 2, [SkillConditionType.GetPlayerInFrontOrBehind] = 5,
    };

    static readonly Dictionary<SkillBehaviourKind, int> actionArgumentCounts = new()
    {
        [SkillBehaviourKind.ChangeColddown] = 2, [SkillBehaviourKind.EventFrameCount] = 1,
        [SkillBehaviourKind.ForcePressBtn] = 2, [SkillBehaviourKind.CancelForcePressBtn] = 2,
        [SkillBehaviourKind.PressureTime] = 1, [SkillBehaviourKind.ShowTechName] = 1,
        [SkillBehaviourKind.TacticBuff] = 1, [SkillBehaviourKind.ChanegeRageAtk] = 3, [SkillBehaviourKind.ChanegeRageDef] = 3,
    };

    /// <summary>Ends of the enums. `MatchPhaseChange` and later events do not occur in skill files.</summary>
    static readonly int eventsEnd = Enum.GetValues<MatchEventKind>().Count(kind => kind < MatchEventKind.MatchPhaseChange),
        conditionsEnd = Enum.GetValues<SkillConditionType>().Length, actionsEnd = Enum.GetValues<SkillBehaviourKind>().Length;

    /// <summary>Generates random contents for each of the skill files.</summary>
    public static Dictionary<string, string> Make(IEnumerable<string> files, uint seed)
    {
        var random = new Random((int)seed);
        return files.Order(StringComparer.Ordinal).ToDictionary(file => file, _ => MakeFile(random));
    }

    static string MakeFile(Random random)
    {
        var text = new StringBuilder("<Events>");
        AddEvent(text, random, MatchEventKind.Active, MatchEventKind.None);
        for (int i = random.Next(2, 7); i > 0; i--)
        {
            var kind = (MatchEventKind)random.Next(3, eventsEnd);
            bool fires = kind != MatchEventKind.RageChange && random.Next(2) == 0;
            AddEvent(text, random, kind, fires ? MatchEventKind.Active : MatchEventKind.None);
        }
        return text.Append("</Events>").ToString();
    }

    static void AddEvent(StringBuilder text, Random random, MatchEventKind kind, MatchEventKind next)
    {
        text.Append(CultureInfo.InvariantCulture, $"<Event ID='{(int)kind}' Name='' Comment=''><PreEvent PreEvent='1'/>");
        text.Append(CultureInfo.InvariantCulture, $"<OutEvent OutEvent='{(int)next}'/>");
        if (next == MatchEventKind.Active)
            text.Append(CultureInfo.InvariantCulture,
                $"<Condition ID='{(int)SkillConditionType.IsReady}' Name='' Comment='' Color='0,0,0'/>");
        for (int i = random.Next(0, 3); i > 0; i--)
        {
            var condition = (SkillConditionType)random.Next(1, conditionsEnd);
            string numbers = MakeArguments(random, conditionArgumentCounts.GetValueOrDefault(condition, random.Next(1, 5)), 60);
            text.Append(CultureInfo.InvariantCulture,
                $"<Condition ID='{(int)condition}' Name='' Comment='' Color='0,0,0' StrValue='{numbers}'/>");
        }
        for (int i = random.Next(1, 5); i > 0; i--)
        {
            var action = (SkillBehaviourKind)random.Next(1, actionsEnd);
            // Two events that react to each other's changes would never end.
            if (kind == MatchEventKind.RageChange && action is SkillBehaviourKind.ChanegeRage
                or SkillBehaviourKind.ChanegeRageAtk or SkillBehaviourKind.ChanegeRageDef) continue;
            string numbers = MakeArguments(random, actionArgumentCounts.GetValueOrDefault(action, random.Next(3, 6)), 5000);
            // The second value of an action is its target, but `TacticChangeRage` would read it as another formula.
            string whom = action == SkillBehaviourKind.TacticChangeRage ? "" :
                $"{random.Next(1, 4)}|{random.Next(1, 18)}|{random.Next(30)}";
            text.Append(CultureInfo.InvariantCulture, $"<Action ID='{(int)action}' Name='' Comment='' Color='0,0,0' ")
                .Append(CultureInfo.InvariantCulture, $"ActionValue='{numbers}' Value1='{MakeFormula(random, action)}' ")
                .Append(CultureInfo.InvariantCulture, $"Value2='{whom}'/>");
        }
        text.Append("</Event>");
    }

    /// <summary>Generates target and strength of an action.</summary>
    static string MakeFormula(Random random, SkillBehaviourKind action)
    {
        int amount = random.Next(-4000, 2000);
        return action switch
        {
            SkillBehaviourKind.TacticBuff or SkillBehaviourKind.LockSkill => $"{random.Next(9000)}",
            SkillBehaviourKind.TacticChangeRage => $"{random.Next(2)}|{random.Next(-9, 9)}|{amount}",
            _ => $"{random.Next(1, 4)}|{random.Next(1, 60)}|{amount}",
        };
    }

    /// <summary>Generates arguments. The first one is small, since it usually selects something; later ones can also be amounts
    /// up to `max`.</summary>
    static string MakeArguments(Random random, int count, int max) => string.Join('|',
        Enumerable.Range(0, count).Select(i => random.Next(0, i == 0 || random.Next(2) == 0 ? 6 : max)));
}
