namespace Content;

/// <summary>Where the texture of a kit shows each piece of clothing.</summary>
static class KitMap
{
    /// <summary>Indexes of `Regions`. `Inside`: the dark inside of shirt and shorts, seen through their openings.</summary>
    public const int Front = 0, Back = 1, Sleeve = 2, Shorts = 3, Sock = 4, Boot = 5, Glove = 6, Inside = 7;

    public static readonly TextureRegion[] Regions =
    [
        // Front and back of the shirt, as seen from outside. Heights are above the ground.
        new(0, 0, 0.5f, 0.5f, -0.25f, 1.57f, 0.25f, 0.82f),
        new(0.5f, 0, 1, 0.5f, -0.25f, 1.57f, 0.25f, 0.82f),
        // Sleeve: heights are distances from the shoulder down. The outer side of the arm is on the right.
        new(0, 0.5f, 0.25f, 0.8f, -0.11f, 0.02f, 0.11f, 0.58f),
        // Shorts, from the middle of the body outwards.
        new(0.25f, 0.5f, 0.5f, 0.8f, 0, 1.06f, 0.27f, 0.52f),
        new(0.5f, 0.5f, 0.65f, 0.9f, -0.08f, 0, 0.08f, -0.42f),
        new(0.65f, 0.5f, 0.95f, 0.66f, 0.08f, 0.03f, -0.22f, -0.09f),
        new(0, 0.82f, 0.2f, 1, -0.08f, -0.2f, 0.08f, -0.5f),
        new(0.7f, 0.7f, 0.8f, 0.8f, 0, 0, 1, 1),
    ];
}
