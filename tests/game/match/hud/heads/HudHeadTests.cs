using System.Numerics;
using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Names, markers and texts above players' heads.</summary>
public sealed class HudHeadTests : HudTest
{
    [Fact]
    public void TextsAbovePlayersArePooled()
    {
        FloatingTipsManager tips = new();
        Node screen = new("screen");
        screen.Add<Canvas>();
        tips.InitPools(new());
        int created = tips.Count;
        tips.InitPools(new());
        Assert.Equal(created, tips.Count);
        Node head = new("head", screen);
        List<HeadBarTextItem> shown = [];
        foreach (HeadBarTextType type in Enum.GetValues<HeadBarTextType>())
            for (int i = 0; i < 3 && type != HeadBarTextType.None; i++)
            {
                HeadBarTextItem item = tips.NewText();
                (item.textType, item.text, item.value) = (type, "Vision", -12);
                tips.ShowTextTip(item, head);
                shown.Add(item);
            }
        // The pool started with two texts for tactic routines, so one was added.
        Assert.Equal(created + 1, tips.Count);
        foreach (HeadBarTextItem item in shown) tips.ReturnTextTip(item);
        Assert.Empty(head.Children);
        HeadBarTextItem again = tips.NewText();
        Assert.Equal((HeadBarTextType.None, "", 0), (again.textType, again.text, again.value));
        // Clearing the pools also destroys the texts that are in use.
        Node parked = AppFacade.Instance.GetManager<ObjectPoolManager>("ObjectPoolManager")!.UIRootObject;
        tips.GetTip(head, TipKind.UIMiniText);
        Assert.True(parked.All<Widget>().Count() > created);
        tips.ClearPools();
        Assert.Empty(parked.All<Widget>());
        Assert.Empty(head.Children);
        Assert.Empty(warnings);
    }

    [Fact]
    public void ScriptsCanRaiseTheMarkersAbovePlayers()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        KickOff();
        Ticks(2);
        Vector2? place = Panel.Heads.GetHeadBar(Match.GetUserPlayer())!.TextPosition;
        Image mark = Panel.Main.Node.All<Image>()
            .First(image => image.Node.Name == "Tag" && image.Node.Parent!.Require<Widget>().At == place);
        float usual = mark.At.Y;
        Vector3 before = GameSettings.Instance.TagPos;
        GameSettings.Instance.TagPos += new Vector3(0, 1, 0);
        Ticks(1);
        // In every camera view, one metre is at least 10 pixels high.
        Assert.InRange(mark.At.Y, usual - 100, usual - 10);
        GameSettings.Instance.TagPos = before;
    }

    [Fact]
    public void ATiredPlayersSkillShowsAMessageInstead()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2, Tries = "SkillBurst" });
        KickOff();
        Ticks(2);
        MatchPlayer player = Match.GetUserPlayer();
        Assert.NotNull(player.GetKeySkill());
        Launch.Instance!.Queue(_ => player.Stamina.AddFatigueFactorInv(-player.Stamina.GetFatigueFactorInv()));
        Ticks(2);
        Input.Set("key:Space", 1);
        Ticks(3);
        Input.Set("key:Space", 0);
        Assert.Contains(MatchPanelView.Instance!.Main.Node.All<Text>(), text => text.Value == LTLocalization.GetText("TooTired"));
        Assert.Empty(warnings);
    }

    [Fact]
    public void TheImageOfABarIsCutOffAtItsValue()
    {
        Node screen = new("screen");
        screen.Add<Canvas>();
        Slider bar = new Node("bar", screen).Add<Slider>();
        Image fill = new Node("fill", new("area", bar.Node)).Add<Image>(), alone = new Node("alone", screen).Add<Image>();
        foreach (Image image in new[] { fill, alone }) image.Node.Add<BloodImage>();
        bar.Value = 25;
        Ticks(1);
        Assert.Equal((0.25f, 1f), (fill.Fill, alone.Fill));
        Assert.Empty(warnings);
    }
}
