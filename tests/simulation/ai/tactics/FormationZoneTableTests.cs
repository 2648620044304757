namespace Simulation.Tests;

public class FormationZoneTableTests
{
    static (int total, int[] columns, int[] left) Solve(int[] costs, int rows, int columns, bool maximise = false)
    {
        var grid = new FormationZoneGrid();
        int size = grid.LoadProblem(costs, rows, columns, maximise);
        int total = new FormationZoneTable().Solve(grid);
        var order = Enumerable.Range(0, size).ToArray();
        return (total, [.. order.Select(i => order.Single(j => grid.assignmentMatrix[i, j] == 1))],
            [.. order.SelectMany(i => order.Select(j => grid.costMatrix[i, j]))]);
    }

    [Theory]
    [InlineData(new[] { 4, 1, 3, 2, 0, 5, 3, 2, 2 }, 5, new[] { 1, 0, 2 })]
    [InlineData(new[] { 7, 7, 7, 7, 7, 7, 7, 7, 7 }, 21, new[] { 0, 1, 2 })]
    [InlineData(new[] { 0, 9, 9, 0, 9, 9, 0, 0, 9 }, 9, new[] { 0, 2, 1 })]
    public void RowsAreAssignedToColumnsAtMinimumCost(int[] costs, int total, int[] columns)
    {
        var solution = Solve(costs, 3, 3);
        Assert.Equal((total, string.Join(" ", columns)), (solution.total, string.Join(" ", solution.columns)));
    }

    [Fact]
    public void TheRemainingCostsAreReduced() =>
        Assert.Equal([1, 0, 0, 0, 0, 3, 1, 2, 0], Solve([4, 1, 3, 2, 0, 5, 3, 2, 2], 3, 3).left);

    [Fact]
    public void GainsAreMaximisedAndMissingRowsCostNothing()
    {
        var gains = Solve([1, 5, 3, 2], 2, 2, maximise: true);
        Assert.Equal((2, "1 0"), (gains.total, string.Join(" ", gains.columns)));
        Assert.Equal(3, Solve([1, 2, 3, 4, 5, 6], 2, 3).columns.Length);
    }

    /// <summary>Compares solutions with an exhaustive search. Many costs are equal, as when ten players stand in a row: a search
    /// that misses a column would fail there.</summary>
    [Fact]
    public void NoOtherAssignmentIsCheaper()
    {
        var random = new SimRandom();
        for (int round = 0; round < 200; round++)
        {
            int size = 2 + round % 6;
            var costs = new int[size * size];
            for (int i = 0; i < costs.Length; i++) costs[i] = random.Next(0, 12);
            var solution = Solve(costs, size, size);
            Assert.Equal(Cheapest(costs, size, 0, 0), solution.total);
            Assert.Equal(solution.total, solution.columns.Select((column, row) => costs[row * size + column]).Sum());
            Assert.Equal(size, solution.columns.Distinct().Count());
        }
    }

    static int Cheapest(int[] costs, int size, int row, int taken)
    {
        if (row == size) return 0;
        int best = int.MaxValue;
        for (int j = 0; j < size; j++)
            if ((taken >> j & 1) == 0)
                best = Math.Min(best, costs[row * size + j] + Cheapest(costs, size, row + 1, taken | 1 << j));
        return best;
    }
}
