using System.Text;
using System.Xml;

namespace Simulation.Tests;

public class SkillFileTests
{
    /// <summary>One faulty event, and the match drops the whole file without a word.</summary>
    [Fact]
    public void TheMatchReadsEverySkillFile()
    {
        foreach ((string name, string text) in TestContent.SkillFiles)
        {
            XmlElement[] events =
                [.. MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes(text)).ChildNodes.OfType<XmlElement>()];
            Assert.True(events.Length == 0 || MatchXmlDefinitions.ParseEvents(null, events, 0)?.Count == events.Length, name);
        }
    }
}
