using System.Numerics;
using static Content.Stadium;

namespace Content;

/// <summary>The spectators on the stands: sprites from the `CrowdAtlas`, which the shader `Crowd` turns to the camera.</summary>
sealed class Crowd
{
    /// <summary>Rows per block. The camera rarely sees more than the lower half of a stand, so higher rows are in blocks of their
    /// own.</summary>
    const int rowsInBlock = 10;
    /// <summary>Length of a block in metres.</summary>
    const float blockLength = 34;

    /// <summary>The blocks, each with a simpler version for when it is far away.</summary>
    readonly List<(MeshBuilder Near, MeshBuilder Far)> blocks = [];
    readonly Random random = new(1905);
    /// <summary>Index in `blocks` at which the current tier begins, and its number of blocks from left to right.</summary>
    int firstBlock, blocksPerRow;
    int count;

    /// <summary>Starts a tier of a length in metres. The next rows belong to it.</summary>
    public void BeginTier(float length, int rows)
    {
        (firstBlock, blocksPerRow) = (blocks.Count, Math.Max(1, (int)MathF.Round(length / blockLength)));
        for (int i = 0; i < blocksPerRow * ((rows + rowsInBlock - 1) / rowsInBlock); i++) blocks.Add((new(), new()));
    }

    public void Write(string folder)
    {
        for (int i = 0; i < blocks.Count; i++)
        {
            blocks[i].Near.Write(Path.Combine(folder, $"crowd_{i + 1}"));
            blocks[i].Far.Write(Path.Combine(folder, $"crowd_{i + 1}_far"));
        }
        File.WriteAllLines(Path.Combine(folder, "crowd.txt"), ["crowd", .. Enumerable.Range(1, blocks.Count).Select(i =>
            $"  crowd_{i}  layer=1  Model mesh=Scene/crowd_{i} farbelow=1200 material=Crowd material.blend=cutout "
            + "material.texture=Scene/crowd material.queue=4")]);
        Console.WriteLine($"{count} spectators in {blocks.Count} blocks");
    }

    /// <summary>Seats spectators in a row of the tier, from its left end to its right one.</summary>
    public void AddRow(int edge, Vector2 left, Vector2 right, float y, int row, float light)
    {
        const float seat = CrowdAtlas.SeatWidth;
        Vector2 along = Vector2.Normalize(right - left), outside = new(-along.Y, along.X);
        float full = Vector2.Distance(left, right);
        // Number of neighbours that share a sprite from afar, and the height of their hidden lower part in metres: sprites turn
        // towards the camera and must not reach over the wall in front of them.
        var (groupSize, hidden) = row == 0 ? (2, 0.4f) : (4, 0.12f);
        int seats = (int)(full / seat), groupStart = 0;
        for (int i = 0; i <= seats; i++)
        {
            float at = (i + 0.5f) * seat, middle = at - full / 2;
            var block = blocks[firstBlock + row / rowsInBlock * blocksPerRow
                + Math.Clamp((int)(at / full * blocksPerRow), 0, blocksPerRow - 1)];
            bool stairs = Stadium.IsOnStairs(middle);
            // Away fans sit together in one corner.
            bool isAway = edge is 2 && middle > -6 || edge is 3;
            if (i > groupStart && (stairs || i == seats || i - groupStart == groupSize))
                AddNeighbours(block.Far, left + along * ((groupStart + i) * seat / 2), y, i - groupStart, isAway, light, hidden);
            if (stairs || i - groupStart == groupSize) groupStart = stairs ? i + 1 : i;
            bool empty = random.NextSingle() < 0.06f + 0.05f * MathF.Sin(middle * 0.31f + edge) * MathF.Sin(y);
            if (stairs || empty || i == seats) continue;
            // No flags below the tifo.
            bool covered = edge == 0 && MathF.Abs(middle) < 17.5f && y < 9;
            Vector2 position = left + along * (at + 0.12f * (random.NextSingle() - 0.5f))
                + outside * (0.15f * (random.NextSingle() - 0.5f));
            AddSpectator(block, position, y, outside, along, isAway, light, !covered);
        }
    }

    /// <summary>Adds a flag that is waved: white at the pole, then in the club's colour. Its texture is a piece of a spectator's
    /// shirt. `variation`: a random number from 0 to 1, so that no two flags swing alike.</summary>
    static void AddFlag(MeshBuilder to, Vector2 at, float y, Vector2 along, float variation, float team, float light, int folds)
    {
        const float width = 1.45f, white = 0.5f, height = 0.95f, pole = 0.035f;
        float low = y + 1.95f;
        Piece(-pole, 0, team, low - 0.8f, 0.35f);
        Piece(0, white, team, low, 1.15f);
        for (int i = 0; i < folds; i++)
            Piece(white + (width - white) * i / folds, white + (width - white) * (i + 1) / folds, team + inClubColors, low,
                1.15f);

        void Piece(float from, float end, float colours, float bottom, float bright)
        {
            // The flag swings more the further it is from the pole.
            static float Swing(float x) => 4 + 2 * MathF.Max(0, x);
            Vector4 tint = new(Vector3.One * 0.9f, light * bright);
            int first = to.AddPoint(Up(at + along * end, bottom), new(variation, colours, Swing(end)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * end, low + height), new(variation, colours, Swing(end)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * from, low + height), new(variation, colours, Swing(from)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * from, bottom), new(variation, colours, Swing(from)), CrowdAtlas.Cloth, tint);
            to.AddTriangle(first, first + 2, first + 1);
            to.AddTriangle(first, first + 3, first + 2);
        }
    }

    /// <summary>For the shader `Crowd`: the team that a spectator supports, plus `inClubColors` for the club's colours and
    /// `shared` for neighbours on one sprite.</summary>
    const float home = 0, away = 2, inClubColors = 1, shared = 4;

    void AddSpectator((MeshBuilder Near, MeshBuilder Far) to, Vector2 at, float y, Vector2 outside, Vector2 along, bool guests,
        float light, bool mayWave)
    {
        count++;
        float variation = random.NextSingle(), team = guests ? away : home;
        bool colours = random.NextSingle() < (guests ? 0.78f : 0.5f);
        if (colours && random.Next(110) == 0 && mayWave)
        {
            AddFlag(to.Near, at - outside * 0.1f, y, along, variation, team, light, 4);
            AddFlag(to.Far, at - outside * 0.1f, y, along, variation, team, light, 1);
        }
        float low = y + CrowdAtlas.Floor, high = low + 0.95f + 0.1f * random.NextSingle(), width = 1f / CrowdAtlas.Count,
            u = random.Next(CrowdAtlas.Count) * width;
        Vector4 tint = new(RandomClothes(), light * (0.9f + 0.2f * random.NextSingle()));
        if (colours) team += inClubColors;
        // Half of the sprites are mirrored, which doubles the variety.
        (float, float) uRange = random.Next(2) == 0 ? (u, u + width) : (u + width, u);
        AddSprite(to.Near, at, (low, high), 0, (variation, team), CrowdAtlas.SpriteWidth / 2, uRange, (tint, tint));
    }

    /// <summary>Adds a quad that the shader turns to the camera. All of its corners are in the middle; the texture coordinates
    /// say how far to the side they belong.</summary>
    static void AddSprite(MeshBuilder to, Vector2 middle, (float Low, float High) y, float hidden,
        (float Variation, float Team) fan, float half, (float Left, float Right) u, (Vector4 Left, Vector4 Right) tint)
    {
        Vector3 low = new(fan.Variation, fan.Team, hidden), high = new(fan.Variation, fan.Team, 1);
        int first = to.AddPoint(Up(middle, y.Low), low, new(u.Right, half), tint.Right);
        to.AddPoint(Up(middle, y.High), high, new(u.Right, half), tint.Right);
        to.AddPoint(Up(middle, y.High), high, new(u.Left, -half), tint.Left);
        to.AddPoint(Up(middle, y.Low), low, new(u.Left, -half), tint.Left);
        to.AddTriangle(first, first + 2, first + 1);
        to.AddTriangle(first, first + 3, first + 2);
    }

    /// <summary>Chooses the colour of the clothes of a spectator without a club's shirt.</summary>
    Vector3 RandomClothes()
    {
        Vector3[] plain =
            [new(0.16f, 0.18f, 0.24f), new(0.82f, 0.82f, 0.8f), new(0.36f, 0.4f, 0.46f), new(0.1f, 0.1f, 0.12f),
                new(0.26f, 0.34f, 0.5f), new(0.55f, 0.48f, 0.38f), new(0.5f, 0.14f, 0.16f), new(0.2f, 0.36f, 0.26f),
                new(0.75f, 0.62f, 0.25f)];
        return plain[random.Next(plain.Length)] * (0.85f + 0.3f * random.NextSingle());
    }

    /// <summary>Adds a sprite of several neighbours as seen from afar. `hidden`: height of its lower part that something else
    /// covers, in metres.</summary>
    void AddNeighbours(MeshBuilder to, Vector2 middle, float y, int seats, bool guests, float light, float hidden)
    {
        float low = y + CrowdAtlas.Floor, team = shared + (guests ? away : home),
            u = (float)random.Next(CrowdAtlas.PeoplePerRow) / CrowdAtlas.PeoplePerRow;
        if (guests && random.Next(2) == 0) team += inClubColors;
        // The colour of the clothes changes gradually from left to right.
        AddSprite(to, middle, (low + hidden, low + 1), hidden, (random.NextSingle(), team), seats * CrowdAtlas.SeatWidth / 2,
            (u, u + (float)seats / CrowdAtlas.PeoplePerRow), (new(RandomClothes(), light), new(RandomClothes(), light)));
    }
}
