namespace Simulation.Tests;

/// <summary>Developers use the reported differences to find fields that the snapshots miss, so the right ones must be
/// named.</summary>
public class StateImageTests
{
    sealed class Player
    {
        public string name = "";
        public Legs legs = new();
        public Player? marks;
    }

    sealed class Legs
    {
        public SFix speed;
        public FixVector3 position;
        [Scratch] public int steps;
        [Scratch] public List<int>? Path { get; set; }
    }

    sealed class Game
    {
        public Player? dribbler;
        public readonly List<Player> players = [new() { name = "a" }, new() { name = "b" }];
        public readonly Dictionary<int, ulong> bans = new();
        public readonly CircularBuffer<SFix> balance = new(3);
        public readonly SnapshotRing<Legs> snapshots = new();
        public MatchPeriod period = MatchPeriod.FirstHalf;
        public event Action? Whistled;

        public Game() => dribbler = players[1];
        public void Listen(Action action) => Whistled += action;
        public void Whistle() => Whistled?.Invoke();
    }

    static string FindDifferences(Action<Game> change)
    {
        var game = new Game();
        game.bans[7] = 10;
        game.balance.Add(1);
        var before = StateImage.Of(game);
        change(game);
        var after = StateImage.Of(game);
        var differences = before.DifferencesTo(after, "match");
        Assert.Equal(differences.Count == 0, before.Checksum() == after.Checksum());
        return string.Join("; ", differences);
    }

    [Fact]
    public void DifferencesAreNamedByTheirPath()
    {
        Assert.Equal("match.players[1].legs.speed: 0.0000 -> 1.5000",
            FindDifferences(g => g.players[1].legs.speed = SFix.kOneAndHalf));
        Assert.Equal("match.players[1].legs.speed: 0.0000 (raw 0) -> 0.0000 (raw 1)",
            FindDifferences(g => g.players[1].legs.speed = SFix.kEpsilon));
        Assert.Equal("match.players[0].legs.position.y: 0 -> 3", FindDifferences(g => g.players[0].legs.position = new(0, 3, 0)));
        Assert.Equal("match.period: FirstHalf -> SecondHalf", FindDifferences(g => g.period = MatchPeriod.SecondHalf));
        Assert.Equal("match.players[0].name: \"a\" -> \"c\"", FindDifferences(g => g.players[0].name = "c"));
    }

    [Fact]
    public void ReferencesAreComparedByTheirTarget()
    {
        Assert.Equal("match.dribbler: match.players[1] -> match.players[0]", FindDifferences(g => g.dribbler = g.players[0]));
        Assert.Equal("match.dribbler: Player -> none", FindDifferences(g => g.dribbler = null));
        Assert.Equal("match.players[0].marks: none -> Player", FindDifferences(g => g.players[0].marks = g.players[1]));
        // An equal copy in place of the old object is no difference.
        Assert.Equal("", FindDifferences(g => g.players[0].legs = new()));
    }

    [Fact]
    public void DifferencesInListsAndDictionariesNameTheEntry()
    {
        Assert.Equal("match.bans: 1 entries -> 2 entries", FindDifferences(g => g.bans[3] = 1));
        Assert.Equal("match.bans[0].value: 10 -> 11", FindDifferences(g => g.bans[7] = 11));
        Assert.Equal("match.balance[0]: 1.0000 -> 2.0000", FindDifferences(g => { g.balance.Clear(); g.balance.Add(2); }));
        Assert.StartsWith("match.Whistled: none -> ", FindDifferences(g => g.Listen(() => { })));
    }

    [Fact]
    public void ScratchMembersAndSnapshotsAreIgnored() => Assert.Equal("", FindDifferences(g =>
    {
        g.players[0].legs.steps = 5;
        g.players[0].legs.Path = [1];
        g.snapshots.Push();
    }));

    [Fact]
    public void SeparateMatchesAreComparedByStructure()
    {
        var one = new Game();
        var other = new Game();
        Assert.Equal(StateImage.Of(one).Checksum(), StateImage.Of(other).Checksum());
        other.players[1].legs.speed = 2;
        other.dribbler = other.players[0];
        Assert.Equal(["match.dribbler: match.players[1] -> match.players[0]", "match.players[1].legs.speed: 0.0000 -> 2.0000"],
            StateImage.Of(one).DifferencesTo(StateImage.Of(other), "match").Select(d => d.ToString()));
    }

    sealed class Whole
    {
        public int before = 1, inside = 2;
        public readonly int[] list = [3];
        public int after = 4;
    }

    sealed class Divided
    {
        public int before = 1;
        public readonly Part part = new();
        public int after = 4;
    }

    [PartOfOwner]
    sealed class Part
    {
        public int inside = 2;
        public readonly int[] list = [3];
    }

    [Fact]
    public void AClassForPartOfTheStateLeavesTheChecksumAsItIs()
    {
        Divided changed = new();
        Assert.Equal(StateImage.Of(new Whole()).Checksum(), StateImage.Of(changed).Checksum());
        changed.part.list[0]++;
        Assert.Equal("match.part.list[0]: 3 -> 4",
            Assert.Single(StateImage.Of(new Divided()).DifferencesTo(StateImage.Of(changed), "match")).ToString());
    }
}
