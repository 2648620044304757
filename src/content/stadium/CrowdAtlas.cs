using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Renders the texture atlas of the crowd, in which each person is a flat sprite. The red channel is the weight of the
/// skin colour, green that of the clothes, blue that of the club's colour. The shader `Crowd` relies on the layout.</summary>
static class CrowdAtlas
{
    /// <summary>How many different people there are, and the size of a seated one in pixels: 0.8 m wide and a metre high. Those
    /// who stand are twice as high.</summary>
    public const int Count = 16;
    const int spriteWidth = 64, spriteHeight = 64;
    public const float SpriteWidth = 0.8f;
    /// <summary>Distance between neighbouring seats in metres.</summary>
    public const float SeatWidth = 0.56f;
    /// <summary>Height above the feet where sprites begin, in metres. Anything lower is always hidden.</summary>
    public const float Floor = 0.4f;

    /// <summary>Number of people per row in the lower part of the atlas. Distant spectators are drawn as pieces of these rows:
    /// several people at once, at half the resolution.</summary>
    public const int PeoplePerRow = 32;
    const int rowSpriteWidth = Count * spriteWidth / PeoplePerRow, rowHeight = spriteHeight / 2;

    /// <summary>Texture coordinates of a point on the first person's shirt, for anything made of plain cloth.</summary>
    public static Vector2 Cloth => new(38f / (Count * spriteWidth), 47f / (10.5f * spriteHeight));

    public static void Write(string file, Skeleton rig)
    {
        Spectator.Activity[] all = Enum.GetValues<Spectator.Activity>();
        int standing = all.Length - Spectator.SeatedCount, rows = (Spectator.SeatedCount + standing * 2) * spriteHeight;
        using SKBitmap bitmap =
            new(new SKImageInfo(Count * spriteWidth, rows + rowHeight * 5, SKColorType.Rgba8888, SKAlphaType.Premul));
        Parallel.For(0, Count * all.Length, i => Draw(bitmap, rig, i % Count, all[i / Count]));
        using SKCanvas canvas = new(bitmap);
        using SKImage people = SKImage.FromBitmap(bitmap);
        DrawRow(canvas, people, Spectator.Activity.Watch, rows);
        DrawRow(canvas, people, Spectator.Activity.Clap, rows + rowHeight);
        DrawRow(canvas, people, Spectator.Activity.Despair, rows + rowHeight * 2);
        DrawRow(canvas, people, Spectator.Activity.Cheer, rows + rowHeight * 3);
        canvas.Flush();
        Images.Save(file, bitmap);
    }

    /// <summary>Top and height of an activity's sprite in the atlas.</summary>
    static (int Top, int Height) SpriteArea(Spectator.Activity activity) => (int)activity is var i && i < Spectator.SeatedCount
        ? (i * spriteHeight, spriteHeight)
        : ((i * 2 - Spectator.SeatedCount) * spriteHeight, spriteHeight * 2);

    static void Draw(SKBitmap bitmap, Skeleton rig, int index, Spectator.Activity activity)
    {
        const float pixel = 1f / spriteHeight;
        Spectator spectator = new(rig, index, activity);
        var (top, height) = SpriteArea(activity);
        Span<byte> points = bitmap.GetPixelSpan();
        // The edge stays empty, because mipmaps blend neighbouring sprites.
        for (int y = 1; y < height; y++)
            for (int x = 1; x < spriteWidth - 1; x++)
            {
                Vector4 color = spectator.Render((x + 0.5f - spriteWidth / 2) * SpriteWidth / spriteWidth,
                    Floor + (height - y - 0.5f) * pixel, pixel);
                Span<byte> point = points.Slice(((top + y) * bitmap.Width + index * spriteWidth + x) * 4, 4);
                for (int i = 0; i < 4; i++) point[i] = (byte)(Math.Clamp(color[i], 0, 1) * 255);
            }
    }

    /// <summary>Draws a row of people, some of them in the club's colour, with a few empty seats.</summary>
    static void DrawRow(SKCanvas canvas, SKImage people, Spectator.Activity activity, int at)
    {
        Random random = new(3);
        SKSamplingOptions smooth = new(SKFilterMode.Linear, SKMipmapMode.Linear);
        var (top, height) = SpriteArea(activity);
        canvas.Save();
        canvas.ClipRect(new SKRect(0, at, Count * spriteWidth, at + height / 2));
        for (int i = 0; i < PeoplePerRow; i++)
        {
            int index = random.Next(Count);
            // Clothes either get the club's colour or vary in brightness.
            float clubColor = random.Next(5) < 2 ? 1 : 0, clothes = (1 - clubColor) * (0.7f + 0.6f * random.NextSingle());
            using SKColorFilter filter =
                SKColorFilter.CreateColorMatrix([1, 0, 0, 0, 0, 0, clothes, 0, 0, 0, 0, clubColor, 1, 0, 0, 0, 0, 0, 1, 0]);
            using SKPaint paint = new() { ColorFilter = filter };
            if (random.Next(16) == 0) continue;
            float middle = (i + 0.4f + 0.2f * random.NextSingle()) * rowSpriteWidth,
                half = SpriteWidth / SeatWidth * rowSpriteWidth / 2;
            // People at one end also appear at the other, so that the row can be repeated.
            foreach (int repetition in (int[])[-1, 0, 1])
            {
                float x = middle + repetition * PeoplePerRow * rowSpriteWidth;
                canvas.DrawImage(people, new SKRect(index * spriteWidth, top, index * spriteWidth + spriteWidth, top + height),
                    new SKRect(x - half, at, x + half, at + height / 2), smooth, paint);
            }
        }
        canvas.Restore();
    }
}
