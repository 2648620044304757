using Engine;

namespace Game.Tests;

public sealed class HudLessonTests : HudTest
{
    /// <summary>A page of the guide stops the match, which continues with the key that closes the page.</summary>
    [Fact]
    public void APageOfTheGuideStopsTheMatchUntilItIsClosed()
    {
        // One of the first matches in the league.
        OpenMatch(new() { UserSide = 0, Seed = 2, Define = 6 });
        KickOff();
        // Pages do not open during close-ups.
        bool open = false;
        Ticks(900, () => open = Panel.Tutorial.FatiguePage());
        Assert.True(open);
        Ticks(3);
        ulong stoppedAt = Match.GetMatchTimeMs();
        Input.Set("key:S", 1);
        Ticks(30);
        Input.Set("key:S", 0);
        Ticks(100);
        Assert.Equal(stoppedAt, Match.GetMatchTimeMs());
        Input.Set("key:D", 1);
        Ticks(20);
        Input.Set("key:D", 0);
        Assert.True(Match.GetMatchTimeMs() > stoppedAt);
        Assert.Empty(warnings);
    }

    /// <summary>Regression: a key pressed while the drills were listed kicked the ball away when the drill began.</summary>
    [Fact]
    public void KeysPressedBeforeADrillDoNotKickTheBall()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Define = 13, IsTraining = true });
        for (int i = 0; i < 20 && Launch.Instance!.Lesson!.Scene == ""; i++)
        {
            Press("key:D", held: 10);
            Press("key:Enter");
        }
        Assert.Equal("13a", Launch.Instance!.Lesson!.Scene);
        WaitSeconds(5, () => Panel.Lesson.RequestedKey != null);
        Assert.NotNull(Panel.Lesson.RequestedKey);
        Assert.Equal(Match.GetUserPlayer(), Match.GetPossessionPlayer());
    }

    /// <summary>Regression: users who pressed keys after a goal skipped the next line before it appeared.</summary>
    [Fact]
    public void ALineWaitsUntilTheCaptionBeforeItHasDisappeared()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Panel.Captions.Clear();
        Panel.Captions.ShowText(CaptionRank.Goal, 2, "Goal", "Solvane", "", default);
        LessonDialogue dialogue = new(Match.Tables, Panel.Lesson);
        dialogue.Show(3);
        bool IsOver()
        {
            App.Tick();
            return dialogue.IsOver(App.Delta, true);
        }
        while (Panel.Captions.ShownRank == CaptionRank.Goal) Assert.False(IsOver());
        int ticks = 0;
        while (ticks < 600 && !IsOver()) ticks++;
        Assert.InRange(ticks, App.Rate * LessonRules.MinReadingTime - 5, 599);
    }

    [Fact]
    public void EverythingThatLessonsShowExists()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        System.Xml.XmlDocument choices = new();
        choices.LoadXml("<Choices><One Title='Passing'><P Name='Solvane'/></One>"
            + "<Two Title='Shooting'><P SkillID='1001'/><P TechID='2001'/></Two></Choices>");
        int chosen = -1;
        Panel.Lesson.OnChoice = choice => chosen = choice;
        Panel.Lesson.ShowGuideInfo(0, 1, -1);
        Panel.Lesson.ShowTargetArrow(40, 0, 10);
        Panel.Lesson.ShowTips("Run", "There", "Pass", 1);
        Panel.Lesson.ShowGuideCD(1, "Ready");
        Panel.Lesson.ShowSkip();
        Panel.Lesson.ShowCtrlBtn(5);
        Ticks(90);
        // Looking for a technique among the skills, or the other way round, would be logged.
        Match.Tables.TableLogger.Logged += warnings.Add;
        Panel.Lesson.InitGuideChoice(choices.DocumentElement!.ChildNodes);
        Match.Tables.TableLogger.Logged -= warnings.Add;
        Panel.Lesson.ShowGuideChoice(1, -1);
        Ticks(3);
        // This key press may still be meant as a pass.
        Press("pad:A");
        Assert.Equal(-1, chosen);
        Ticks(30);
        Press("pad:A");
        Assert.Equal(1, chosen);
        Panel.Lesson.HideGuideChoice();
        Panel.Lesson.ShowTeamChoice();
        Panel.Lesson.HideGuideChoice();
        Panel.Lesson.UpdateGuideFinish("Passing", "3 of 3", "+2");
        Panel.Lesson.ShowGuideFinish(false, "");
        Ticks(3);
        Assert.Equal("No goal", App.Root.All<Text>().First(text => text.Node.Name == "Rank").Value);
        Panel.Lesson.ShowGuideCD(2, "");
        Panel.Lesson.DeactiveGuideUI();
        Ticks(90);
        // The countdown disappears when its lesson is left.
        Assert.DoesNotContain(App.Root.All<Node>(), node => node.Name == "GuideCD");
        Assert.Empty(warnings);
        // A line that does not exist is logged and skipped.
        Assert.Equal(0, Panel.Lesson.ShowGuideDialog(99999, 2));
        App.Tick();
        Assert.Contains("99999", Assert.Single(warnings));
        Assert.Equal((1, 2), (LessonPages.GetGuideIndex(4), LessonPages.GetGuideIndex(9)));
    }
}
