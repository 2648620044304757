namespace Simulation;

/// <summary>Gives each row of a grid a column of its own so that the costs add up to the least: the Hungarian method. Which of
/// several equally good solutions comes out depends on the order of every loop, and is part of the match.</summary>
public sealed class FormationZoneTable
{
    const int kNone = -1;

    int[] rowColumn = [];
    int[] columnRow = [];
    /// <summary>The row from which the search came to a column.</summary>
    int[] columnParent = [];
    /// <summary>In the order in which the search found them.</summary>
    int[] searchRows = [];
    int searched;
    /// <summary>Taken off each row and added to each column so far: what is left of a cost is never below 0.</summary>
    int[] rowReduction = [];
    int[] columnIncrease = [];
    /// <summary>The least that is left between a column and the searched rows, and the row it is left from; 0 once the column is
    /// reached.</summary>
    int[] columnSlack = [];
    int[] columnSlackRow = [];

    /// <summary>Gives the sum of the costs.</summary>
    public int Solve(FormationZoneGrid grid)
    {
        int size = grid.size;
        EnsureTables(size);
        int[,] costs = grid.costMatrix;
        int total = ReduceColumns(costs, size);
        MatchGreedily(costs, size);
        while (searched > 0)
        {
            var (row, column) = FindBreakthrough(costs, size);
            Augment(row, column);
            StartSearch(size);
        }

        for (int i = 0; i < size; i++)
        {
            total += rowReduction[i] - columnIncrease[i];
            for (int j = 0; j < size; j++)
            {
                costs[i, j] += columnIncrease[j] - rowReduction[i];
                grid.assignmentMatrix[i, j] = rowColumn[i] == j ? 1 : 0;
            }
        }
        return total;
    }

    /// <summary>Room for so many; where three play on a side they need little.</summary>
    void EnsureTables(int size)
    {
        if (rowColumn.Length >= size) return;
        rowColumn = new int[size];
        columnRow = new int[size];
        columnParent = new int[size];
        searchRows = new int[size];
        rowReduction = new int[size];
        columnIncrease = new int[size];
        columnSlack = new int[size];
        columnSlackRow = new int[size];
    }

    int ReduceColumns(int[,] costs, int size)
    {
        int total = 0;
        for (int j = 0; j < size; j++)
        {
            int least = int.MaxValue;
            for (int i = 0; i < size; i++) least = Math.Min(least, costs[i, j]);
            for (int i = 0; i < size; i++) costs[i, j] -= least;
            total += least;
            columnRow[j] = kNone;
            columnIncrease[j] = 0;
        }
        return total;
    }

    void MatchGreedily(int[,] costs, int size)
    {
        for (int i = 0; i < size; i++)
        {
            int least = int.MaxValue;
            for (int j = 0; j < size; j++) least = Math.Min(least, costs[i, j]);
            rowReduction[i] = least;
            rowColumn[i] = kNone;
            for (int j = 0; j < size; j++)
            {
                if (costs[i, j] != least || columnRow[j] != kNone) continue;
                rowColumn[i] = j;
                columnRow[j] = i;
                break;
            }
        }
        StartSearch(size);
    }

    /// <summary>From every row that is still without a column.</summary>
    void StartSearch(int size)
    {
        searched = 0;
        for (int i = 0; i < size; i++)
        {
            columnParent[i] = kNone;
            columnSlack[i] = int.MaxValue;
            if (rowColumn[i] == kNone) searchRows[searched++] = i;
        }
    }

    /// <summary>A searched row and a free column that cost nothing more together.</summary>
    (int row, int column) FindBreakthrough(int[,] costs, int size)
    {
        for (int explored = 0; ;)
        {
            for (; explored < searched; explored++)
            {
                int row = searchRows[explored];
                for (int j = 0; j < size; j++)
                {
                    if (columnSlack[j] == 0) continue;
                    int left = costs[row, j] - rowReduction[row] + columnIncrease[j];
                    if (left >= columnSlack[j]) continue;
                    if (left > 0)
                    {
                        columnSlack[j] = left;
                        columnSlackRow[j] = row;
                        continue;
                    }
                    if (columnRow[j] == kNone) return (row, j);
                    Reach(j, row);
                }
            }
            if (MakeZero(size) is var column and not kNone) return (columnSlackRow[column], column);
        }
    }

    void Reach(int column, int row)
    {
        columnSlack[column] = 0;
        columnParent[column] = row;
        searchRows[searched++] = columnRow[column];
    }

    /// <summary>Shifts costs between rows and columns until one more column costs nothing. Gives it if it is free.</summary>
    int MakeZero(int size)
    {
        int least = int.MaxValue;
        for (int j = 0; j < size; j++)
            if (columnSlack[j] != 0) least = Math.Min(least, columnSlack[j]);
        for (int i = 0; i < searched; i++) rowReduction[searchRows[i]] += least;

        int found = kNone;
        for (int j = 0; j < size; j++)
        {
            if (columnSlack[j] == 0) columnIncrease[j] += least;
            else if (found == kNone && (columnSlack[j] -= least) == 0)
            {
                if (columnRow[j] == kNone) found = j;
                else Reach(j, columnSlackRow[j]);
            }
        }
        return found;
    }

    /// <summary>Gives the row its new column; whoever had to make room for it takes over the column that led to him.</summary>
    void Augment(int row, int column)
    {
        while (true)
        {
            int previous = rowColumn[row];
            rowColumn[row] = column;
            columnRow[column] = row;
            if (previous == kNone) return;
            row = columnParent[previous];
            column = previous;
        }
    }
}
