using System.Globalization;
using System.Numerics;

namespace Content;

/// <summary>The stadium around the pitch, from scene/stadium.txt: tiers with their spectators, roofs and floodlights. The camera
/// looks from above the near side (z below 0), so nothing there may rise into its view.</summary>
sealed class Stadium
{
    /// <summary>Front edge of the first row: a rectangle with cut corners, clockwise when seen from above.</summary>
    static readonly Vector2[] outline =
    [
        new(-62.5f, 45), new(62.5f, 45), new(68, 39.5f), new(68, -39.5f), new(62.5f, -45), new(-62.5f, -45), new(-68, -39.5f),
        new(-68, 39.5f),
    ];
    static readonly string[] sideNames = ["far", "corner", "right", "nearcorner", "near", "nearcorner", "left", "corner"];

    /// <summary>One mesh for each side, so that sides outside of the camera's view are not drawn.</summary>
    readonly MeshBuilder[] stands = [.. sideNames.Select(_ => new MeshBuilder())];
    /// <summary>The mesh that is being built.</summary>
    MeshBuilder current = new();
    readonly MeshBuilder bannerMesh = new();
    readonly List<(string[] Line, float Height)> banners = [];
    /// <summary>Blocks of spectators, each with a simpler version for when it is far away.</summary>
    readonly List<(MeshBuilder Near, MeshBuilder Far)> crowd = [];
    /// <summary>The banners' texture has room for this many, each of this size in pixels.</summary>
    const int maxBanners = 32, bannerWidth = 1024, bannerHeight = 64;
    readonly Random random = new(1905);
    public int Spectators { get; private set; }

    static Vector2 Corner(int i, float outward)
    {
        Vector2 before = outline[(i + 7) % 8], at = outline[i % 8], after = outline[(i + 1) % 8];
        Vector2 a = Vector2.Normalize(at - before), b = Vector2.Normalize(after - at), na = new(-a.Y, a.X), nb = new(-b.Y, b.X),
            middle = Vector2.Normalize(na + nb);
        return at + middle * (outward / Vector2.Dot(middle, na));
    }

    static Vector3 Up(Vector2 p, float y) => new(p.X, y, p.Y);

    public static void Write(string content, string folder, StrokeFont letters)
    {
        Stadium stadium = new();
        foreach (string[] line in ContentFiles.ReadWords(Path.Combine(content, "scene", "stadium.txt"))) stadium.Build(line);
        stadium.AddMasts();
        WriteTifo(Path.Combine(folder, "tifo"));
        stadium.bannerMesh.Write(Path.Combine(folder, "banners"));
        Images.Write(Path.Combine(folder, "banners"), bannerWidth, maxBanners * bannerHeight,
            canvas => stadium.DrawBanners(canvas, letters));
        for (int edge = 0; edge < sideNames.Length; edge++)
            stadium.stands[edge].Write(Path.Combine(folder, $"stand_{edge + 1}"));
        File.WriteAllLines(Path.Combine(folder, "stands.txt"), ["stands", .. Enumerable.Range(1, sideNames.Length).Select(i =>
            $"  stand_{i}  layer=1  Model mesh=Scene/stand_{i} material=Stand material.queue=6")]);
        for (int i = 0; i < stadium.crowd.Count; i++)
        {
            stadium.crowd[i].Near.Write(Path.Combine(folder, $"crowd_{i + 1}"));
            stadium.crowd[i].Far.Write(Path.Combine(folder, $"crowd_{i + 1}_far"));
        }
        File.WriteAllLines(Path.Combine(folder, "crowd.txt"), ["crowd", .. Enumerable.Range(1, stadium.crowd.Count).Select(i =>
            $"  crowd_{i}  layer=1  Model mesh=Scene/crowd_{i} farbelow=1200 material=Crowd material.blend=cutout "
            + "material.texture=Scene/crowd material.queue=4")]);
        Console.WriteLine($"{stadium.Spectators} spectators in {stadium.crowd.Count} blocks");
    }

    /// <summary>Builds what a line of stadium.txt describes, on each of the sides that it names.</summary>
    void Build(string[] line)
    {
        float N(int i) => float.Parse(line[i], CultureInfo.InvariantCulture);
        if (line[0] is "banner" or "cloth")
        {
            int edge = Array.IndexOf(sideNames, line[1]);
            if (line[0] == "banner") AddBanner(edge, line, 14.3f, 13.1f, 1.6f);
            else AddBanner(edge, line, -0.08f, 1.97f, 0.98f);
            return;
        }
        string[] sides = line[1].Split(',');
        for (int edge = 0; edge < 8; edge++)
        {
            if (!sides.Contains(sideNames[edge])) continue;
            current = stands[edge];
            switch (line[0])
            {
                case "tier": AddTier(edge, N(2), N(3), (int)N(4), N(5), N(6), MeshBuilder.Rgb(line[7])); break;
                case "wall": AddWall(edge, N(2), N(3), N(4), MeshBuilder.Rgb(line[5], line.Length > 6 ? N(6) : 1)); break;
                case "windows": AddWindows(edge, N(2), N(3), N(4), MeshBuilder.Rgb(line[5], N(6))); break;
                case "roof": AddRoof(edge, N(2), N(3), N(4), N(5)); break;
                default: throw new ContentException($"scene/stadium.txt: the word {line[0]} is unknown");
            }
        }
    }

    /// <summary>Draws the banners one below the other.</summary>
    void DrawBanners(SkiaSharp.SKCanvas canvas, StrokeFont letters)
    {
        const float margin = 42, maxLetterHeight = 40;
        for (int i = 0; i < banners.Count; i++)
        {
            (string[] line, float height) = banners[i];
            canvas.Save();
            canvas.ClipRect(new SkiaSharp.SKRect(0, i * bannerHeight, bannerWidth, (i + 1) * bannerHeight));
            canvas.Clear(SkiaSharp.SKColor.Parse(line[4]));
            string text = string.Join(' ', line[6..]);
            // The cloth is wider than its part of the texture.
            float stretch = bannerWidth / (float)bannerHeight / (float.Parse(line[3], CultureInfo.InvariantCulture) / height);
            canvas.Translate(bannerWidth / 2, i * bannerHeight + bannerHeight / 2);
            canvas.Scale(stretch, 1);
            letters.Draw(canvas, text, 0, 0,
                MathF.Min(maxLetterHeight, (bannerWidth - 2 * margin) / stretch / letters.Width(text, 1)),
                SkiaSharp.SKColor.Parse(line[5]), 1.5f);
            canvas.Restore();
        }
    }

    void AddTier(int edge, float outward, float height, int rows, float depth, float rise, Vector4 seat)
    {
        Vector4 concrete = MeshBuilder.Rgb("7d8288"), dark = MeshBuilder.Rgb("5a5e66");
        float length = Vector2.Distance(Corner(edge, outward), Corner(edge + 1, outward));
        // Each block has only some of the rows, because the camera rarely sees more than the lower half of a stand.
        const int rowsInBlock = 10;
        int blocks = Math.Max(1, (int)MathF.Round(length / 34)), firstBlock = crowd.Count;
        for (int i = 0; i < blocks * ((rows + rowsInBlock - 1) / rowsInBlock); i++) crowd.Add((new(), new()));
        // The front wall.
        current.Color = dark;
        current.Openness = 0.9f;
        AddStrip(edge, outward, height - 1.3f, outward, height + 0.75f);
        current.Color = MeshBuilder.Rgb("c9ccd0");
        AddStrip(edge, outward, height + 0.75f, outward + 0.12f, height + 0.75f);
        if (outward == 0) AddPanels(edge, height);
        for (int row = 0; row < rows; row++)
        {
            float near = outward + row * depth, y = height + row * rise;
            // It gets darker towards the back, under the roof.
            current.Openness = 0.95f - 0.35f * row / rows;
            current.Color = concrete;
            AddStrip(edge, near, y, near + depth, y);
            current.Color = seat;
            AddSeats(edge, near + depth * 0.62f, y + 0.02f, near + depth * 0.7f, y + 0.42f);
            current.Color = dark;
            AddStrip(edge, near + depth, y, near + depth, y + rise);
            AddSpectators(edge, near + depth * 0.5f, y, row == 0, 1.02f - 0.4f * row / rows,
                crowd.GetRange(firstBlock + row / rowsInBlock * blocks, blocks));
        }
    }

    /// <summary>Metres from one flight of stairs to the next, and half the width of one.</summary>
    const float betweenStairs = 18, stairsHalf = 0.75f;

    /// <summary>The backs of a row of seats, interrupted by the stairs.</summary>
    void AddSeats(int edge, float outwardA, float yA, float outwardB, float yB)
    {
        Vector2 left = Corner(edge, outwardA), right = Corner(edge + 1, outwardA), along = Vector2.Normalize(right - left),
            back = new Vector2(-along.Y, along.X) * (outwardB - outwardA);
        float half = Vector2.Distance(left, right) / 2;
        for (float stairs = -MathF.Floor(half / betweenStairs + 1) * betweenStairs; stairs < half; stairs += betweenStairs)
        {
            float from = MathF.Max(-half, stairs + stairsHalf), to = MathF.Min(half, stairs + betweenStairs - stairsHalf);
            if (from >= to) continue;
            Vector2 a = left + along * (half + from), b = left + along * (half + to);
            current.AddQuad(Up(a, yA), Up(a + back, yB), Up(b + back, yB), Up(b, yA));
        }
    }

    /// <summary>The spectators of a row, distributed to the blocks along it.</summary>
    void AddSpectators(int edge, float outward, float y, bool first, float light,
        List<(MeshBuilder Near, MeshBuilder Far)> blocks)
    {
        const float seat = CrowdAtlas.SeatWidth;
        Vector2 left = Corner(edge, outward), right = Corner(edge + 1, outward), along = Vector2.Normalize(right - left),
            outside = new(-along.Y, along.X);
        float full = Vector2.Distance(left, right);
        // From afar, this many neighbours share a sprite. Sprites turn towards the camera and must not reach over the wall in
        // front of them.
        int seats = (int)(full / seat), groupStart = 0, groupSize = first ? 2 : 4;
        float hidden = first ? 0.4f : 0.12f;
        for (int i = 0; i <= seats; i++)
        {
            float at = (i + 0.5f) * seat, middle = at - full / 2;
            var block = blocks[Math.Clamp((int)(at / full * blocks.Count), 0, blocks.Count - 1)];
            bool stairs = MathF.Abs(middle - MathF.Round(middle / betweenStairs) * betweenStairs) < stairsHalf;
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

    /// <summary>The panels of the wall in front of the first row, below a band in the club's colour.</summary>
    void AddPanels(int edge, float height)
    {
        const float before = -0.02f, width = 2.6f, joint = 0.035f;
        current.Color = MeshBuilder.Rgb("b81e2a");
        AddStrip(edge, before, height + 0.52f, before, height + 0.67f);
        current.Color = MeshBuilder.Rgb("3d4148");
        Vector2 from = Corner(edge, before), to = Corner(edge + 1, before),
            along = Vector2.Normalize(to - from);
        int panels = (int)(Vector2.Distance(from, to) / width);
        for (int i = 1; i < panels; i++)
        {
            Vector2 left = Vector2.Lerp(from, to, (float)i / panels), right = left + along * joint;
            current.AddQuad(Up(left, height - 1.3f), Up(left, height + 0.52f), Up(right, height + 0.52f),
                Up(right, height - 1.3f));
        }
    }

    /// <summary>A flag that is waved: white at the pole, then in the club's colour. Its texture is a piece of a spectator's
    /// shirt.</summary>
    static void AddFlag(MeshBuilder to, Vector2 at, float y, Vector2 along, float who, float side, float light, int folds)
    {
        const float width = 1.45f, white = 0.5f, height = 0.95f, pole = 0.035f;
        float low = y + 1.95f;
        Piece(-pole, 0, side, low - 0.8f, 0.35f);
        Piece(0, white, side, low, 1.15f);
        for (int i = 0; i < folds; i++)
            Piece(white + (width - white) * i / folds, white + (width - white) * (i + 1) / folds, side + inClubColors, low,
                1.15f);

        void Piece(float from, float end, float colours, float bottom, float bright)
        {
            // The flag swings more the further it is from the pole.
            static float Swing(float x) => 4 + 2 * MathF.Max(0, x);
            Vector4 tint = new(Vector3.One * 0.9f, light * bright);
            int first = to.AddPoint(Up(at + along * end, bottom), new(who, colours, Swing(end)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * end, low + height), new(who, colours, Swing(end)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * from, low + height), new(who, colours, Swing(from)), CrowdAtlas.Cloth, tint);
            to.AddPoint(Up(at + along * from, bottom), new(who, colours, Swing(from)), CrowdAtlas.Cloth, tint);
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
        Spectators++;
        float who = random.NextSingle(), side = guests ? away : home;
        bool colours = random.NextSingle() < (guests ? 0.78f : 0.5f);
        if (colours && random.Next(110) == 0 && mayWave)
        {
            AddFlag(to.Near, at - outside * 0.1f, y, along, who, side, light, 4);
            AddFlag(to.Far, at - outside * 0.1f, y, along, who, side, light, 1);
        }
        float low = y + CrowdAtlas.Floor, high = low + 0.95f + 0.1f * random.NextSingle(), width = 1f / CrowdAtlas.Count,
            u = random.Next(CrowdAtlas.Count) * width;
        Vector4 tint = new(RandomClothes(), light * (0.9f + 0.2f * random.NextSingle()));
        if (colours) side += inClubColors;
        // Half of the sprites are mirrored, which doubles the variety.
        (float, float) uRange = random.Next(2) == 0 ? (u, u + width) : (u + width, u);
        AddSprite(to.Near, at, (low, high), 0, (who, side), CrowdAtlas.SpriteWidth / 2, uRange, (tint, tint));
    }

    /// <summary>A quad that the shader turns to the camera. All of its corners are in the middle; the texture coordinates say how
    /// far to the side they belong.</summary>
    static void AddSprite(MeshBuilder to, Vector2 middle, (float Low, float High) y, float hidden, (float Who, float Side) fan,
        float half, (float Left, float Right) u, (Vector4 Left, Vector4 Right) tint)
    {
        Vector3 low = new(fan.Who, fan.Side, hidden), high = new(fan.Who, fan.Side, 1);
        int first = to.AddPoint(Up(middle, y.Low), low, new(u.Right, half), tint.Right);
        to.AddPoint(Up(middle, y.High), high, new(u.Right, half), tint.Right);
        to.AddPoint(Up(middle, y.High), high, new(u.Left, -half), tint.Left);
        to.AddPoint(Up(middle, y.Low), low, new(u.Left, -half), tint.Left);
        to.AddTriangle(first, first + 2, first + 1);
        to.AddTriangle(first, first + 3, first + 2);
    }

    /// <summary>The clothes of a spectator without a club's shirt.</summary>
    Vector3 RandomClothes()
    {
        Vector3[] plain =
            [new(0.16f, 0.18f, 0.24f), new(0.82f, 0.82f, 0.8f), new(0.36f, 0.4f, 0.46f), new(0.1f, 0.1f, 0.12f),
                new(0.26f, 0.34f, 0.5f), new(0.55f, 0.48f, 0.38f), new(0.5f, 0.14f, 0.16f), new(0.2f, 0.36f, 0.26f),
                new(0.75f, 0.62f, 0.25f)];
        return plain[random.Next(plain.Length)] * (0.85f + 0.3f * random.NextSingle());
    }

    /// <summary>A sprite of several neighbours as seen from afar. `hidden`: how much of its lower part is behind something, in
    /// metres.</summary>
    void AddNeighbours(MeshBuilder to, Vector2 middle, float y, int seats, bool guests, float light, float hidden)
    {
        float low = y + CrowdAtlas.Floor, side = shared + (guests ? away : home),
            u = (float)random.Next(CrowdAtlas.PeoplePerRow) / CrowdAtlas.PeoplePerRow;
        if (guests && random.Next(2) == 0) side += inClubColors;
        // The colour of the clothes changes gradually from left to right.
        AddSprite(to, middle, (low + hidden, low + 1), hidden, (random.NextSingle(), side), seats * CrowdAtlas.SeatWidth / 2,
            (u, u + (float)seats / CrowdAtlas.PeoplePerRow), (new(RandomClothes(), light), new(RandomClothes(), light)));
    }

    /// <summary>A strip along one side of the stadium. Its front faces the pitch or the sky.</summary>
    void AddStrip(int edge, float outwardA, float yA, float outwardB, float yB)
    {
        Vector3 a = Up(Corner(edge, outwardA), yA), b = Up(Corner(edge + 1, outwardA), yA),
            c = Up(Corner(edge + 1, outwardB), yB), d = Up(Corner(edge, outwardB), yB);
        current.AddQuad(a, d, c, b);
    }

    /// <summary>A fans' banner on the front of the upper stand, or on the wall in front of the first row.</summary>
    void AddBanner(int edge, string[] line, float outward, float top, float height)
    {
        float at = float.Parse(line[2], CultureInfo.InvariantCulture),
            half = float.Parse(line[3], CultureInfo.InvariantCulture) / 2;
        Vector2 from = Corner(edge, outward), to = Corner(edge + 1, outward), along = Vector2.Normalize(to - from),
            middle = (from + to) / 2;
        // The outline is clockwise when seen from above, so it starts on the left when seen from the pitch.
        Vector2 a = middle + along * (at - half), b = middle + along * (at + half);
        float v = banners.Count / (float)maxBanners;
        banners.Add((line, height));
        const int folds = 8;
        for (int i = 0; i < folds; i++)
        {
            float t = (float)i / folds, u = (i + 1f) / folds;
            Vector2 p = Vector2.Lerp(a, b, t), q = Vector2.Lerp(a, b, u);
            float Slack(float x) => -0.1f * height * MathF.Sin(x * MathF.PI * 4) * MathF.Sin(x * MathF.PI * 4);
            int first =
                bannerMesh.AddPoint(Up(p, top - height + Slack(t)), -Vector3.UnitY, new(t, v + 1f / maxBanners), Vector4.One);
            bannerMesh.AddPoint(Up(p, top), Vector3.UnitY, new(t, v), Vector4.One);
            bannerMesh.AddPoint(Up(q, top), Vector3.UnitY, new(u, v), Vector4.One);
            bannerMesh.AddPoint(Up(q, top - height + Slack(u)), -Vector3.UnitY, new(u, v + 1f / maxBanners), Vector4.One);
            bannerMesh.AddTriangle(first, first + 1, first + 2);
            bannerMesh.AddTriangle(first, first + 2, first + 3);
        }
    }

    /// <summary>The tifo: a large cloth over the middle of the far side, at the height of raised hands.</summary>
    static void WriteTifo(string file)
    {
        const int across = 32, up = 12;
        const float half = 16, first = 46.4f, depth = 12.8f, hands = 3.4f, rise = 0.5f;
        MeshBuilder cloth = new();
        for (int row = 0; row <= up; row++)
            for (int column = 0; column <= across; column++)
            {
                float u = (float)column / across, back = (float)row / up;
                cloth.AddPoint(new((u * 2 - 1) * half, hands + back * depth * rise, first + back * depth), Vector3.UnitY,
                    new(u, 1 - back), Vector4.One);
            }
        for (int row = 0; row < up; row++)
            for (int column = 0; column < across; column++)
            {
                int at = row * (across + 1) + column, above = at + across + 1;
                cloth.AddTriangle(at, above, above + 1);
                cloth.AddTriangle(at, above + 1, at + 1);
            }
        cloth.Write(file);
    }

    void AddWall(int edge, float outward, float low, float high, Vector4 colour)
    {
        current.Color = colour;
        current.Openness = 0.75f;
        AddStrip(edge, outward, low, outward, high);
    }

    /// <summary>Windows of the rooms behind the last row. In a few of them the light is off.</summary>
    void AddWindows(int edge, float outward, float low, float high, Vector4 light)
    {
        const float width = 2.4f, frame = 0.14f;
        AddWall(edge, outward, low, high, MeshBuilder.Rgb("23272e"));
        Vector2 from = Corner(edge, outward - 0.03f), to = Corner(edge + 1, outward - 0.03f),
            along = Vector2.Normalize(to - from);
        int panes = (int)(Vector2.Distance(from, to) / width);
        float pane = Vector2.Distance(from, to) / panes;
        for (int i = 0; i < panes; i++)
        {
            bool dark = (i * 7 + edge * 3) % 11 == 0;
            current.Color = dark ? MeshBuilder.Rgb("3a3f48") : light;
            Vector2 left = from + along * (i * pane + frame / 2), right = from + along * ((i + 1) * pane - frame / 2);
            float sill = low + frame / 2, top = high - frame / 2;
            current.AddQuad(Up(left, sill), Up(left, top), Up(right, top), Up(right, sill));
        }
    }

    void AddRoof(int edge, float near, float far, float low, float high)
    {
        // White above, darker with beams below.
        current.Openness = 1;
        current.Color = MeshBuilder.Rgb("d5d9dd");
        AddStrip(edge, near, low, far, high);
        current.Color = MeshBuilder.Rgb("e8ebee");
        AddStrip(edge, near, low - 1.1f, near, low);
        // The panels of the roof let daylight through.
        current.Openness = 0.9f;
        current.Color = MeshBuilder.Rgb("9aa1a9");
        Vector3 a = Up(Corner(edge, near), low - 1.1f), b = Up(Corner(edge + 1, near), low - 1.1f),
            c = Up(Corner(edge + 1, far), high - 1.1f), d = Up(Corner(edge, far), high - 1.1f);
        current.AddQuad(a, b, c, d);
        current.Color = MeshBuilder.Rgb("5f656d");
        int beams = Math.Max(1, (int)(Vector3.Distance(a, b) / 9));
        for (int i = 0; i <= beams; i++)
        {
            float t = (float)i / beams;
            current.AddCylinder(Vector3.Lerp(a, b, t) - Vector3.UnitY * 0.3f, Vector3.Lerp(d, c, t) - Vector3.UnitY * 0.5f, 0.22f,
                5);
        }
        // Lamps along the front edge.
        current.Color = new(1, 0.98f, 0.9f, 0.1f);
        int lamps = Math.Max(1, (int)(Vector3.Distance(a, b) / 5));
        for (int i = 0; i < lamps; i++)
        {
            Vector3 from = Vector3.Lerp(a, b, (i + 0.3f) / lamps), to = Vector3.Lerp(a, b, (i + 0.7f) / lamps),
                back = Vector3.Lerp(d, c, 0.5f) - Vector3.Lerp(a, b, 0.5f);
            back = Vector3.Normalize(back) * 0.8f;
            Vector3 drop = new(0, -0.06f, 0);
            current.AddQuad(from + drop, to + drop, to + back + drop, from + back + drop);
        }
    }

    void AddMasts()
    {
        foreach (int x in (int[])[-1, 1])
            foreach (int z in (int[])[-1, 1])
            {
                Vector3 foot = new(x * 93, 0, z * 82), top = foot with { Y = 47 };
                current = stands[(x, z) switch { (1, 1) => 1, (1, _) => 3, (_, 1) => 7, _ => 5 }];
                current.Openness = 1;
                current.Color = MeshBuilder.Rgb("9aa0a8");
                current.AddCylinder(foot, top, 0.7f, 7);
                // The lamps are in front of their mast.
                Matrix4x4 transform = Matrix4x4.CreateTranslation(0, 0, 1.9f) * Matrix4x4.CreateRotationX(0.35f)
                    * Matrix4x4.CreateRotationY(MathF.Atan2(-foot.X, -foot.Z))
                    * Matrix4x4.CreateTranslation(top);
                current.Color = MeshBuilder.Rgb("3c4148");
                current.AddBox(new(-5.5f, -3.2f, -0.4f), new(5.5f, 3.4f, 0), transform);
                current.Color = new(1, 0.99f, 0.93f, 0);
                for (int i = 0; i < 40; i++)
                {
                    Vector3 at = new(-5 + i % 8 * 1.29f, -2.8f + i / 8 * 1.22f, 0.05f);
                    Vector3 P(float dx, float dy) => Vector3.Transform(at + new Vector3(dx, dy, 0), transform);
                    current.AddQuad(P(0.95f, 0), P(0.95f, 0.9f), P(0, 0.9f), P(0, 0));
                }
            }
    }
}
