/*
 * Shows one cell of a sprite sheet at a time by changing the tiling and offset of the model's
 * material. Play starts the Cells routine, which advances index by elapsed time until it reaches
 * totalCells. Stop and disabling end the routine and clear isPlaying, without which Play would
 * ignore the next call.
 */
namespace Game;

/// <summary>Plays the cells of a sprite sheet, from the top left corner: flames, smoke.</summary>
public sealed class AnimatedTextureUV : Component
{
    /// <summary>
    /// Fraction of a cell carried over to the next tick. At 10 fps and 0.04 s per tick it grows by
    /// 0.4; the third tick reaches 1.2, which advances one cell and leaves 0.2.
    /// </summary>
    float frameTime;

    public int colCount { get; set; } = 4;
    public int rowCount { get; set; } = 4;
    public int totalCells { get; set; } = 4;
    /// <summary>Cells per second.</summary>
    public int fps { get; set; } = 10;
    public bool loop { get; set; }
    public bool playOnAwake { get; set; }
    /// <summary>Whether the last cell remains visible at the end.</summary>
    public bool setAtEnd { get; set; }
    public int index { get; private set; }
    public bool isPlaying { get; private set; }

    protected override void OnEnable()
    {
        SetFrame(0);
        if (playOnAwake) Play();
    }

    /// <summary>Ends the routine, so that the animation can be played again.</summary>
    protected override void OnDisable()
    {
        StopAll();
        isPlaying = false;
    }

    public void Play()
    {
        if (isPlaying) return;
        isPlaying = true;
        Run(Cells());
    }

    public void Stop()
    {
        StopAll();
        if (!setAtEnd) SetFrame(0);
        isPlaying = false;
    }

    public void SetFrame(int cell)
    {
        index = cell;
        Vector2 cellSize = new(1f / Math.Max(1, colCount), 1f / Math.Max(1, rowCount));
        if (Node.Find<Model>() is not { } model) return;
        model.Material.Tiling = cellSize;
        // Cells run row by row: with 4 columns and 4 rows, cell 5 is column 1, row 1, so the
        // offset is (0.25, 0.25).
        model.Material.Offset = new(cellSize.X * (cell % Math.Max(1, colCount)), cellSize.Y * (cell / Math.Max(1, colCount)));
    }

    IEnumerator<Wait> Cells()
    {
        for (index = 0; ;)
        {
            if (index >= totalCells)
            {
                if (!loop || totalCells < 1) break;
                index = 0;
            }
            SetFrame(index);
            frameTime += App.Delta * fps;
            index += (int)frameTime;
            frameTime -= (int)frameTime;
            yield return Wait.NextTick;
        }
        if (!setAtEnd) SetFrame(0);
        isPlaying = false;
    }
}
