namespace Simulation;

/// <summary>What it costs to give row i column j, and who got which.</summary>
public sealed class FormationZoneGrid
{
    /// <summary>A whole side.</summary>
    public const int kMaxSize = GameDefines.kPlayerNum;

    public int size;
    /// <summary>Solving takes away from it what every solution has to pay.</summary>
    public readonly int[,] costMatrix = new int[kMaxSize, kMaxSize];
    /// <summary>1 where a row has its column.</summary>
    public readonly int[,] assignmentMatrix = new int[kMaxSize, kMaxSize];

    /// <summary>Row after row. Missing rows or columns are filled up with zeros. `maximise`: the numbers are gains, not
    /// costs.</summary>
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

    /// <summary>Gives the largest of them.</summary>
    int FlatToMatrix(ReadOnlySpan<int> flat, int rows, int columns)
    {
        int largest = 0;
        for (int i = 0; i < size; i++)
            for (int j = 0; j < size; j++)
                largest = Math.Max(largest, costMatrix[i, j] = i < rows && j < columns ? flat[i * columns + j] : 0);
        return largest;
    }
}
