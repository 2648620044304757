using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>All parts of a body with the same material, in several levels of detail: on the pitch, far away, on the other side of
/// the pitch, and close up in the menus.</summary>
sealed class DetailLevels
{
    /// <summary>How many times more triangles models have in the menus, where the camera is close.</summary>
    const int closeUpFactor = 2;

    readonly Surface near = new(), far = new(), farthest = new();
    public readonly Surface Close = new();
    /// <summary>The levels of detail for matches, with the endings of their file names.</summary>
    public (Surface Size, string Ending)[] OnPitch => [(near, ""), (far, "_far"), (farthest, "_far_far")];

    /// <summary>Whether these surfaces are only used in the menus, never on the pitch.</summary>
    public bool IsMenuOnly { get; init; }

    /// <summary>Adds a part in all levels of detail. `near`, `far`: its numbers of triangles. `pair`: whether to add its mirror
    /// image, too. `close`: a separate surface for the menus. `detail`: where the menus need more triangles.</summary>
    public void Add(Surface all, int near, int far, bool pair, Surface? close = null, Func<Vector, float>? detail = null)
    {
        foreach (var (list, count) in new[] { (close ?? Close, near * closeUpFactor), (this.near, near),
            (this.far, far), (farthest, far / 2) })
        {
            if (IsMenuOnly && list != Close && list != close) continue;
            all = MeshSimplifier.Simplify(all, count, list == Close ? detail : null);
            list.Add(all);
            if (pair) list.Add(all.Mirrored());
        }
    }
}
