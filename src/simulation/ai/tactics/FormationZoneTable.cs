namespace Simulation;

/// <summary>Solves an assignment problem with the Hungarian method: each row gets a column of its own, at the lowest total cost.
/// Which of several equally good solutions it finds depends on the order of all loops, and influences the match.</summary>
public sealed class FormationZoneTable
{
    const int kNone = -1;

    int[] rowColumn = [];
    int[] columnRow = [];
    /// <summary>The row from which the search reached each column.</summary>
    int[] columnParent = [];
    /// <summary>Rows in the order in which the search found them.</summary>
    int[] searchRows = [];
    int searched;
    /// <summary>The potentials of the Hungarian method: subtracted from each row, and added to each column. The remaining costs
    /// are never negative.</summary>
    int[] rowPotentials = [];
    int[] columnPotentials = [];
    /// <summary>The lowest remaining cost between each column and the searched rows, and the row that it comes from. 0 once the
    /// column is reached.</summary>
    int[] columnSlack = [];
    int[] columnSlackRow = [];

    /// <summary>Finds the cheapest assignment, and returns its total cost.</summary>
    public int Solve(FormationZoneGrid grid)
    {
        int size = grid.size;
        EnsureTables(size);
        int[,] costs = grid.costMatrix;
        int total = ReduceColumns(costs, size);
        MatchGreedily(costs, size);
        while (searched > 0)
        {
            var (row, column) = FindAugmentingPath(costs, size);
            Augment(row, column);
            StartSearch(size);
        }

        for (int i = 0; i < size; i++)
        {
            total += rowPotentials[i] - columnPotentials[i];
            for (int j = 0; j < size; j++)
            {
                costs[i, j] += columnPotentials[j] - rowPotentials[i];
                grid.assignmentMatrix[i, j] = rowColumn[i] == j ? 1 : 0;
            }
        }
        return total;
    }

    /// <summary>Allocates the arrays for a problem of this size. Three-a-side teams only need small ones.</summary>
    void EnsureTables(int size)
    {
        if (rowColumn.Length >= size) return;
        rowColumn = new int[size];
        columnRow = new int[size];
        columnParent = new int[size];
        searchRows = new int[size];
        rowPotentials = new int[size];
        columnPotentials = new int[size];
        columnSlack = new int[size];
        columnSlackRow = new int[size];
    }

    int ReduceColumns(int[,] costs, int size)
    {
        int total = 0;
        for (int j = 0; j < size; j++)
        {
            int min = int.MaxValue;
            for (int i = 0; i < size; i++) min = Math.Min(min, costs[i, j]);
            for (int i = 0; i < size; i++) costs[i, j] -= min;
            total += min;
            columnRow[j] = kNone;
            columnPotentials[j] = 0;
        }
        return total;
    }

    void MatchGreedily(int[,] costs, int size)
    {
        for (int i = 0; i < size; i++)
        {
            int min = int.MaxValue;
            for (int j = 0; j < size; j++) min = Math.Min(min, costs[i, j]);
            rowPotentials[i] = min;
            rowColumn[i] = kNone;
            for (int j = 0; j < size; j++)
            {
                if (costs[i, j] != min || columnRow[j] != kNone) continue;
                rowColumn[i] = j;
                columnRow[j] = i;
                break;
            }
        }
        StartSearch(size);
    }

    /// <summary>Starts a search from all rows that have no column yet.</summary>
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

    /// <summary>Searches for an augmenting path. Returns its last edge: a reached row and an unassigned column.</summary>
    (int row, int column) FindAugmentingPath(int[,] costs, int size)
    {
        for (int explored = 0; ;)
        {
            for (; explored < searched; explored++)
            {
                int row = searchRows[explored];
                for (int j = 0; j < size; j++)
                {
                    if (columnSlack[j] == 0) continue;
                    int left = costs[row, j] - rowPotentials[row] + columnPotentials[j];
                    if (left >= columnSlack[j]) continue;
                    if (left > 0)
                    {
                        columnSlack[j] = left;
                        columnSlackRow[j] = row;
                        continue;
                    }
                    if (columnRow[j] == kNone) return (row, j);
                    MarkReached(j, row);
                }
            }
            if (AdjustPotentials(size) is var column and not kNone) return (columnSlackRow[column], column);
        }
    }

    void MarkReached(int column, int row)
    {
        columnSlack[column] = 0;
        columnParent[column] = row;
        searchRows[searched++] = columnRow[column];
    }

    /// <summary>Changes the potentials until another column can be reached without cost. Returns this column if it is unassigned,
    /// otherwise `kNone`.</summary>
    int AdjustPotentials(int size)
    {
        int min = int.MaxValue;
        for (int j = 0; j < size; j++)
            if (columnSlack[j] != 0) min = Math.Min(min, columnSlack[j]);
        for (int i = 0; i < searched; i++) rowPotentials[searchRows[i]] += min;

        int found = kNone;
        for (int j = 0; j < size; j++)
        {
            if (columnSlack[j] == 0) columnPotentials[j] += min;
            else if (found == kNone && (columnSlack[j] -= min) == 0)
            {
                if (columnRow[j] == kNone) found = j;
                else MarkReached(j, columnSlackRow[j]);
            }
        }
        return found;
    }

    /// <summary>Changes the assignment along the augmenting path, from its end to its start: the row gets the column, and the
    /// row's previous column goes to the row from which it was reached.</summary>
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
