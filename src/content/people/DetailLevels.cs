using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Everything with the same material, in several levels of detail: on the pitch, far away, on the other side of the
/// pitch, and close up in the menus.</summary>
sealed class DetailLevels
{
    /// <summary>Models in the menus, close to the camera, have this many times more triangles.</summary>
    const int closeUpFactor = 2;

    readonly Surface near = new(), far = new(), farthest = new();
    public readonly Surface Close = new();
    /// <summary>With the endings of their file names.</summary>
    public (Surface Size, string Ending)[] OnPitch => [(near, ""), (far, "_far"), (farthest, "_far_far")];

    /// <summary>Whether these surfaces are only used in the menus, never on the pitch.</summary>
    public bool IsMenuOnly { get; init; }

    /// <summary>`close`: a separate surface for the menus; `detail`: where it needs more detail.</summary>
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
