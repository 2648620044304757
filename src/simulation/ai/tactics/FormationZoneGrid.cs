namespace Simulation;

/// What it costs to give row i column j, and who got which.
public sealed class FormationZoneGrid
{
    /// A whole side.
    public const int kMaxSize = GameDefines.kPlayerNum;

    public int size;
    /// Solving takes away from it what every solution has to pay.
    public readonly int[,] costMatrix = new int[kMaxSize, kMaxSize];
    /// 1 where a row has its column.
    public readonly int[,] assignmentMatrix = new int[kMaxSize, kMaxSize];

    /// Row after row. Missing rows or columns are filled up with zeros. `maximise`: the numbers are gains, not costs.
    public int LoadProblem(ReadOnlySpan<int> costs, int rows, int columns, bool maximise = false)
    {
        size = Math.Max(rows, columns);
        int largest = 0;
        for (int i = 0; i < size; i++)
        {
            for (int j = 0; j < size; j++)
            {
                costMatrix[i, j] = i < rows && j < columns ? costs[i * columns + j] : 0;
                assignmentMatrix[i, j] = 0;
                largest = Math.Max(largest, costMatrix[i, j]);
            }
        }
        if (!maximise) return size;
        for (int i = 0; i < size; i++)
            for (int j = 0; j < size; j++) costMatrix[i, j] = largest - costMatrix[i, j];
        return size;
    }
}
