namespace Game;

/// <summary>The advertising boards. Their texture holds two adverts, one above the other, and scrolls to the other one every 8
/// seconds.</summary>
public sealed class BillBoardMgr : Component
{
    const int boards = 4, steps = 51;
    const float pause = 8;
    static readonly Vector2 firstOffset = new(0, -0.22f), secondOffset = new(0, 0.29f), scrollStep = new(0, 0.01f);

    readonly Material[] materials = new Material[boards];
    Vector2 currentOffset;
    bool onSecondOffset;
    Routine? scroll;

    protected override void OnStart()
    {
        for (int i = 0; i < boards; i++)
        {
            materials[i] = Node.Require<Model>($"ad1_{i + 1}").Material;
            materials[i].Offset = firstOffset;
        }
        currentOffset = firstOffset;
        Every(pause, RestartScroll);
    }

    void RestartScroll()
    {
        scroll?.Stop();
        scroll = Run(Scroll());
    }

    IEnumerator<Wait> Scroll()
    {
        for (int left = steps; left > 0; left--)
        {
            currentOffset += scrollStep;
            foreach (Material material in materials) material.Offset = currentOffset;
            yield return Wait.NextTick;
        }
        yield return Wait.NextTick;
        // The texture repeats, so this jump is invisible.
        currentOffset = onSecondOffset ? firstOffset : secondOffset;
        onSecondOffset = !onSecondOffset;
    }
}
