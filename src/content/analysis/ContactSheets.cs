using System.Text.RegularExpressions;
using SkiaSharp;

namespace Content;

/// <summary>Draws contact sheets of clips: frames side by side, with the limbs, the ball and optionally the hitboxes.</summary>
static class ContactSheets
{
    const int cellWidth = 160, cellHeight = 205;
    static readonly SKColor Grass = new(0x58, 0x9c, 0x4a), Shirt = new(0x1e, 0x50, 0xbe), Shorts = new(0xf0, 0xf0, 0xf0),
        Sock = new(0x1a, 0x3c, 0x90), Skin = new(0xd8, 0xa0, 0x7c), LeftShoe = new(0xf5, 0xd0, 0x20),
        RightShoe = new(0xe8, 0x50, 0x18);

    public static void Draw(string content, string folder, string[] names)
    {
        Directory.CreateDirectory(folder);
        var rig = new BodyRig(ContentFiles.ReadRig(content));
        bool boxes = names.Contains("+boxes"), front = names.Contains("+front");
        string[] filters = [.. names.Where(n => n[0] != '+')];
        ClipFile[] generated = ClipBuild.Make(content);
        List<ClipFile> clips = [.. generated.Where(c => filters.Length == 0 || filters.Any(w => c.Name.Contains(w)))];
        // Clips for starts, stops and turns without a ball have no files: the match's library generates them from templates.
        if (filters.Any(w => w.StartsWith("autogen")))
            clips.AddRange(ClipBuild.Check(content, generated, out _).Library.GetClips()
                .Where(c => filters.Any(w => Regex.Replace(c.GetName().Replace(" ", ""), @"\.\d+", "").Replace("-0", "0")
                    .StartsWith(w)) && !c.GetName().EndsWith("_mirror")).Select(ClipFile.From));
        foreach (var group in clips.GroupBy(c => filters.Length == 0 ? c.Name.Split('_')[0] : "sheet").SelectMany(
            g => g.Chunk(7).Select((rows, i) => (Key: i == 0 ? g.Key : g.Key + (i + 1), rows))))
        {
            ClipFile[] rows = group.rows;
            const int columns = 11;
            using var bitmap = new SKBitmap(columns * cellWidth, rows.Length * cellHeight);
            using var canvas = new SKCanvas(bitmap);
            canvas.Clear(Grass);
            for (int row = 0; row < rows.Length; row++) DrawRow(canvas, rig, rows[row], row * cellHeight, columns, front, boxes);
            string file = Path.Combine(folder, group.Key + ".png");
            using SKData data = bitmap.Encode(SKEncodedImageFormat.Png, 90);
            File.WriteAllBytes(file, data.ToArray());
            Console.WriteLine(file);
        }
    }

    static void DrawRow(SKCanvas canvas, BodyRig rig, ClipFile clip, int top, int columns, bool front, bool boxes)
    {
        int last = clip.Frames - 1, touch = clip.Ball.Count > 0 ? clip.Ball.Keys.First() : -1;
        // Show the frames around a touch in detail; the rest of the clip shares the remaining columns.
        int touchColumns = touch >= 0 && last > 75 ? 6 : 0;
        int[] frames = new int[columns];
        for (int i = 0; i < columns; i++)
            frames[i] = i < touchColumns ? i * touch / 4
                : (int)Math.Round(Ease.Lerp(touchColumns == 0 ? 0 : touch * 5 / 4, last, touchColumns == 0 ? i / (columns - 1.0)
                : (i - touchColumns + 1.0) / (columns - touchColumns)));
        if (touch >= 0) frames[Enumerable.Range(0, columns).MinBy(i => Math.Abs(frames[i] - touch))] = touch;
        using var font = new SKFont(SKTypeface.Default, 13);
        for (int column = 0; column < columns; column++)
        {
            int frame = frames[column];
            Pose pose = clip.At(frame);
            canvas.Save();
            canvas.ClipRect(new SKRect(column * cellWidth, top, (column + 1) * cellWidth, top + cellHeight));
            using var edge = new SKPaint { Color = new(0, 0, 0, 40), StrokeWidth = 1 };
            canvas.DrawLine(column * cellWidth, top, column * cellWidth, top + cellHeight, edge);
            canvas.DrawLine(column * cellWidth, top, (column + 1) * cellWidth, top, edge);
            var camera = new Camera(pose.Root.Flat, front, column * cellWidth + cellWidth / 2f, top + cellHeight - 32);
            DrawGrassLines(canvas, camera, pose.Root);
            DrawPlayer(canvas, camera, rig, pose, boxes);
            if (touch >= 0 && frame >= touch - 25 && frame <= touch + 1)
            {
                Point ball = clip.Ball.Values.First();
                using var white = new SKPaint
                {
                    Color = frame == touch ? SKColors.White : new(255, 255, 255, 90),
                    IsAntialias = true
                };
                canvas.DrawCircle(camera.At(ball), camera.Scale * 0.16f, white);
            }
            using var ink = new SKPaint { Color = frame == touch ? SKColors.Yellow : SKColors.White, IsAntialias = true };
            canvas.DrawText(frame.ToString(), column * cellWidth + 4, top + 30, font, ink);
            canvas.Restore();
        }
        using var name = new SKPaint { Color = SKColors.White, IsAntialias = true };
        canvas.DrawText(clip.Name, 4, top + 14, font, name);
    }

    /// <summary>A camera that looks from the player's right, slightly from above and ahead, or from the front.</summary>
    readonly struct Camera(Point centre, bool front, float x, float y)
    {
        public readonly float Scale = 88;
        readonly Rotation view = Rotation.AboutX(front ? 12 : 10) * Rotation.AboutZ(front ? 0 : 70);

        Point ToView(Point p) => view * (p - centre);
        public SKPoint At(Point p) { Point s = ToView(p); return new(x + (float)s.X * Scale, y - (float)s.Z * Scale); }
        public double Depth(Point p) => -ToView(p).Y;
    }

    /// <summary>Draws lines on the grass every half metre, so that sliding feet become visible.</summary>
    static void DrawGrassLines(SKCanvas canvas, Camera camera, Point root)
    {
        using var paint = new SKPaint { Color = new(255, 255, 255, 50), StrokeWidth = 1, IsAntialias = true };
        for (double line = Math.Floor(root.Y * 2 - 4) / 2; line < root.Y + 2; line += 0.5)
            canvas.DrawLine(camera.At(new(root.X - 0.6, line, 0)), camera.At(new(root.X + 0.6, line, 0)), paint);
        for (double line = Math.Floor(root.X * 2 - 3) / 2; line < root.X + 1.5; line += 0.5)
            canvas.DrawLine(camera.At(new(line, root.Y - 1.5, 0)), camera.At(new(line, root.Y + 1.5, 0)), paint);
    }

    static void DrawPlayer(SKCanvas canvas, Camera camera, BodyRig rig, Pose pose, bool boxes)
    {
        WorldPose at = rig.ToWorld(pose);
        using var shade = new SKPaint { Color = new(0, 0, 0, 28), IsAntialias = true };
        var parts = new List<(double Near, Action Draw)>();

        void AddLimb(Point a, Point b, double startWidth, double endWidth, SKColor colour)
        {
            parts.Add((camera.Depth(Point.Lerp(a, b, 0.5)), () =>
            {
                const int beads = 9;
                using var edge = new SKPaint { Color = Darken(colour), IsAntialias = true };
                using var fill = new SKPaint { Color = colour, IsAntialias = true };
                for (int pass = 0; pass < 2; pass++)
                    for (int i = 0; i <= beads; i++)
                    {
                        double t = (double)i / beads;
                        float r = (float)(Ease.Lerp(startWidth, endWidth, t) / 2 * camera.Scale);
                        canvas.DrawCircle(camera.At(Point.Lerp(a, b, t)), pass == 0 ? r + 0.8f : r, pass == 0 ? edge : fill);
                    }
            }
            ));
            SKPoint s = camera.At(Point.Lerp(a, b, 0.5).Flat);
            canvas.DrawOval(s.X, s.Y, 6, 2, shade);
        }

        Rotation body = at.RotationOf(Joint.Body), chest = at.RotationOf(Joint.Middle);
        AddLimb(at[Joint.Body] + body * new Point(0.07, 0, -0.02), at[Joint.Body] + body * new Point(-0.07, 0, -0.02), 0.22,
            0.22, Shorts);
        AddLimb(at[Joint.Body] + body * new Point(0, 0, 0.08), at[Joint.Middle] + chest * new Point(0, 0, 0.18), 0.25, 0.27,
            Shirt);
        AddLimb(at[Joint.Middle] + chest * new Point(0.09, 0, 0.3), at[Joint.Middle] + chest * new Point(-0.09, 0, 0.3), 0.25,
            0.25, Shirt);
        Rotation head = at.RotationOf(Joint.Neck);
        AddLimb(at[Joint.Neck] + head * new Point(0, 0, 0.02), at[Joint.Neck] + head * new Point(0, -0.02, 0.16), 0.12, 0.2,
            Skin);
        AddLimb(at[Joint.Neck] + head * new Point(0, 0.03, 0.19), at[Joint.Neck] + head * new Point(0, 0.05, 0.14), 0.19, 0.16,
            new(0x40, 0x28, 0x18));
        AddLimb(at[Joint.Neck] + head * new Point(0, -0.11, 0.13), at[Joint.Neck] + head * new Point(0, -0.14, 0.12), 0.05,
            0.03, Skin);
        foreach (bool left in new[] { true, false })
        {
            Joint shoulder = left ? Joint.LeftShoulder : Joint.RightShoulder, thigh = left ? Joint.LeftThigh : Joint.RightThigh;
            Point elbow = at[shoulder + 1], hand = at.HandPosition(left), knee = at[thigh + 1], ankle = at[thigh + 2];
            Rotation foot = at.RotationOf(thigh + 2);
            AddLimb(at[shoulder], elbow, 0.12, 0.09, Shirt);
            AddLimb(elbow, hand, 0.08, 0.06, Skin);
            AddLimb(at[thigh], Point.Lerp(at[thigh], knee, 0.7), 0.19, 0.15, Shorts);
            AddLimb(Point.Lerp(at[thigh], knee, 0.7), knee, 0.13, 0.12, Skin);
            AddLimb(knee, ankle, 0.12, 0.08, Sock);
            AddLimb(ankle + foot * new Point(0, 0.02, -0.04), ankle + foot * new Point(0, -0.15, -0.055), 0.085, 0.05,
                left ? LeftShoe : RightShoe);
        }
        foreach (var (_, draw) in parts.OrderBy(p => p.Near)) draw();
        if (boxes) DrawHitBoxes(canvas, camera, rig, at);
    }

    static void DrawHitBoxes(SKCanvas canvas, Camera camera, BodyRig rig, WorldPose at)
    {
        using var line = new SKPaint { Color = new(255, 240, 0, 170), StrokeWidth = 1, IsAntialias = true };
        foreach (HitBox box in rig.Boxes)
        {
            SKPoint Corner(int i) => camera.At(at[box.Bone] + at.RotationOf(box.Bone) * (box.Centre + new Point(
                box.Size.X / 2 * ((i & 1) * 2 - 1), box.Size.Y / 2 * ((i >> 1 & 1) * 2 - 1),
                    box.Size.Z / 2 * ((i >> 2 & 1) * 2 - 1))));
            for (int i = 0; i < 8; i++)
                for (int bit = 1; bit < 8; bit <<= 1)
                    if ((i & bit) == 0) canvas.DrawLine(Corner(i), Corner(i | bit), line);
        }
    }

    static SKColor Darken(SKColor c) => new((byte)(c.Red * 0.6), (byte)(c.Green * 0.6), (byte)(c.Blue * 0.6));
}
