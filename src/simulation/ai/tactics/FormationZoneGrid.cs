namespace Simulation;

/// <summary>An assignment problem and its solution: the cost of giving each row each column, and which row got which column. Used
/// to distribute a formation's positions among the players.</summary>
public sealed class FormationZoneGrid
{
    public const int kMaxSize = GameDefines.kPlayerNum;

    public int size;
    /// <summary>Costs, row by column. Reduced costs after the problem was solved.</summary>
    public readonly int[,] costMatrix = new int[kMaxSize, kMaxSize];
    /// <summary>1 where the column is assigned to the row.</summary>
    public readonly int[,] assignmentMatrix = new int[kMaxSize, kMaxSize];

    /// <summary>Copies a matrix given row by row, pads it with zeros until it is square, and returns its size. `maximise`: the
    /// values are gains instead of costs.</summary>
    public int LoadProblem(ReadOnlySpan<int> costs, int rows, int columns, bool maximise = false)
    {
        size = Math.Max(rows, columns);
        int largest = FlatToMatrix(costs, rows, columns);
        for (int i = 0; i < size; i++)
        {
            for (int j = 0; j < size; j++)
            {
                assignmentMatrix[i, j] = 0;
                if (maximise) costMatrix[i, j] = largest - costMatrix[i, j];
            }
        }
        return size;
    }

    /// <summary>Copies the costs to `costMatrix`, and returns the largest one.</summary>
    int FlatToMatrix(ReadOnlySpan<int> flat, int rows, int columns)
    {
        int largest = 0;
        for (int i = 0; i < size; i++)
            for (int j = 0; j < size; j++)
                largest = Math.Max(largest, costMatrix[i, j] = i < rows && j < columns ? flat[i * columns + j] : 0);
        return largest;
    }
}
