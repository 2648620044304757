/*
 * Checks how MatchXmlDefinitions turns the XML of skill files into event definitions. Short texts
 * go through Parse, which wraps them in a root element, while other tests read the skill files in
 * TestContent. ParseEvents reports an error by returning null, which is the expected result for
 * faulty texts and a failure for the skill files. The last tests cover the XML loader and the bit
 * masks for zones.
 */
using System.Text;
using System.Xml;

namespace Simulation.Tests;

public class SkillEventFileTests
{
    static List<SkillDefine>? Parse(string events, MatchPlayer? player = null)
    {
        // The search by tag name also finds events inside a Group, which are not direct children
        // of the root.
        var root = MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes($"<Skill>{events}</Skill>"));
        return MatchXmlDefinitions.ParseEvents(player, [.. root.GetElementsByTagName("Event").Cast<XmlElement>()], 7);
    }

    [Fact]
    public void EventsAreReadWithTheirActionsAndConditions()
    {
        var events = Parse("""
            <Event ID="9" Name="a" Comment=""><EventParam/><!-- note --></Event>
            <Group><Event ID="26" Name="b" Comment="c">
              <PreEvent PreEvent="4"/><OutEvent OutEvent="5"/>
              <Condition ID="5" Name="active" Comment="" Color="255,0,51"/>
              <Condition ID="15" Name="count" Comment="" Color="0,0,0" StrValue="3||x" Row="2"/>
              <Action ID="2" Name="buff" Comment="" Color="1,2,3" ActionValue="10|20" Value3="7" OnEventDoCount=""/>
            </Event></Group>
            """)!;
        // An event without actions has null here, not an empty list.
        Assert.Null(events[0].Actions);
        var e = events[1];
        Assert.Equal((26, 1, 4, 5, 3, true), (e.ID, e.Order, e.PreEvent, e.OutEvent, e.EventDoCount, e.HasIsActiveCondition));
        // "3||x" is split at the bars; the empty part and the one that is no number become 0.
        Assert.Equal([3, 0, 0], e.Conditions![1].values!);
        Assert.Equal(new FloatColor(1, 0, 0.2f), e.Conditions[0].color);
        var action = Assert.Single(e.Actions!);
        Assert.Equal([10, 20], action.ActionValues!);
        // Value3 lands at index 2, and an absent attribute leaves null in its place.
        Assert.Equal([7], action.Values[2]!);
        Assert.Null(action.Values[0]);
    }

    /// <summary>
    /// The cases are: no event at all, an action without a colour, an ID that is no number,
    /// condition 15 without its StrValue, and a colour with two parts. In the second case, the
    /// correct first event is lost too.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("<Event ID='1' Name='' Comment=''/><Event ID='1' Name='' Comment=''><Action ID='1' Name='' Comment=''/></Event>")]
    [InlineData("<Event ID='one' Name='' Comment=''/>")]
    [InlineData("<Event ID='1' Name='' Comment=''><Condition ID='15' Name='' Comment='' Color='0,0,0'/></Event>")]
    [InlineData("<Event ID='1' Name='' Comment=''><Condition ID='1' Name='' Comment='' Color='0,0'/></Event>")]
    public void ASingleErrorDropsTheWholeFile(string events) => Assert.Null(Parse(events));

    /// <summary>Because of a single faulty event, the match silently ignores a whole file.</summary>
    [Fact]
    public void AllSkillFilesCanBeRead()
    {
        foreach ((string name, string text) in TestContent.SkillFiles)
        {
            XmlElement[] events =
                [.. MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes(text)).ChildNodes.OfType<XmlElement>()];
            // A file without events also yields null, hence the check of the length. For other
            // files null makes the comparison false, and `name` tells which file failed.
            Assert.True(events.Length == 0 || MatchXmlDefinitions.ParseEvents(null, events, 0)?.Count == events.Length, name);
        }
    }

    /// <summary>Regression: an event that concerns no player never fired if it had a condition on his position, and the ring at a
    /// player's feet stayed dark.</summary>
    [Fact]
    public void EventsWithoutAPlayerHaveNoConditionsOnHisPosition()
    {
        MatchEventKind[] withoutPlayer =
        [
            MatchEventKind.RageInspect, MatchEventKind.BallOwnerSwitch, MatchEventKind.BallOwnerTeamSwitch,
            MatchEventKind.CenterKickOff, MatchEventKind.RoutineActivated, MatchEventKind.RageChange,
        ];
        foreach (var (name, text) in TestContent.SkillFiles)
        {
            var events = MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes(text)).GetElementsByTagName("Event");
            foreach (var e in MatchXmlDefinitions.ParseEvents(null, [.. events.Cast<XmlElement>()], 7)!)
                Assert.False(withoutPlayer.Contains((MatchEventKind)e.ID) && e.Conditions?.Exists(condition =>
                    condition.conditionType is SkillConditionType.InArea or SkillConditionType.TouchBallRole) == true,
                    $"{name}, {e.Name}");
        }
    }

    /// <summary>
    /// Loading has to fail here instead of placing the content of a local file in the document.
    /// </summary>
    [Fact]
    public void ExternalEntitiesAreRejected() => Assert.Throws<XmlException>(() => MatchXmlDefinitions.LoadXmlRoot(
        Encoding.UTF8.GetBytes("<!DOCTYPE a [<!ENTITY b SYSTEM 'file:///etc/hostname'>]><a>&b;</a>")));

    [Fact]
    public void AreaMasksWrapAt64()
    {
        // Zone n sets bit n - 1, so zones 1 and 3 give 1 + 4 = 5.
        Assert.Equal(5, MatchXmlDefinitions.BuildZoneMask([1, 3]));
        Assert.True(MatchXmlDefinitions.IsZoneInMask(5, 3));
        Assert.False(MatchXmlDefinitions.IsZoneInMask(5, 2));
        // Zone 64 is the border case: it is not found even in a mask that was built from it.
        Assert.False(MatchXmlDefinitions.IsZoneInMask(MatchXmlDefinitions.BuildZoneMask([64]), 64));
    }
}
