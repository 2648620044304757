using System.Text;
using System.Xml;

namespace Simulation.Tests;

public class SkillFileTests
{
    /// <summary>Because of a single faulty event, the match silently ignores a whole file.</summary>
    [Fact]
    public void AllSkillFilesCanBeRead()
    {
        foreach ((string name, string text) in TestContent.SkillFiles)
        {
            XmlElement[] events =
                [.. MatchXmlDefinitions.LoadXmlRoot(Encoding.UTF8.GetBytes(text)).ChildNodes.OfType<XmlElement>()];
            Assert.True(events.Length == 0 || MatchXmlDefinitions.ParseEvents(null, events, 0)?.Count == events.Length, name);
        }
    }
}
