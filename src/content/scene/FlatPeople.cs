using System.Numerics;
using SkiaSharp;

namespace Content;

/// <summary>Renders the texture atlas of the crowd, in which each person is a flat sprite. The red channel holds light from skin,
/// green from clothes, blue from the club's colour. The shader `Crowd` relies on the layout.</summary>
static class FlatPeople
{
    /// <summary>How many different people there are, and the size of a seated one in pixels: 0.8 m wide and a metre high. Those
    /// who stand are twice as high.</summary>
    public const int Count = 16;
    const int wide = 64, high = 64;
    public const float Wide = 0.8f;
    /// <summary>Distance between neighbouring seats in metres.</summary>
    public const float Seat = 0.56f;
    /// <summary>Height above the feet where sprites begin, in metres. Nobody sees what is lower.</summary>
    public const float Floor = 0.4f;

    /// <summary>Below the single people are whole rows as they look from afar: this many side by side, at half the
    /// height.</summary>
    public const int InRow = 32;
    const int rowWide = Count * wide / InRow, rowHigh = high / 2;

    /// <summary>A point on the first person's shirt, for anything made of plain cloth.</summary>
    public static Vector2 Cloth => new(38f / (Count * wide), 47f / (10.5f * high));

    public static void Crowd(string file, Skeleton rig)
    {
        Spectator.Does[] all = Enum.GetValues<Spectator.Does>();
        int standing = all.Length - Spectator.Sitting, rows = (Spectator.Sitting + standing * 2) * high;
        using SKBitmap picture = new(new SKImageInfo(Count * wide, rows + rowHigh * 5, SKColorType.Rgba8888, SKAlphaType.Premul));
        Parallel.For(0, Count * all.Length, i => Draw(picture, rig, i % Count, all[i / Count]));
        using SKCanvas canvas = new(picture);
        using SKImage people = SKImage.FromBitmap(picture);
        Row(canvas, people, Spectator.Does.Watch, rows);
        Row(canvas, people, Spectator.Does.Clap, rows + rowHigh);
        Row(canvas, people, Spectator.Does.Despair, rows + rowHigh * 2);
        Row(canvas, people, Spectator.Does.Cheer, rows + rowHigh * 3);
        canvas.Flush();
        Picture.Save(file, picture);
    }

    /// <summary>Where the sprite of an activity begins, and its height.</summary>
    static (int Top, int High) Field(Spectator.Does does) => (int)does is var i && i < Spectator.Sitting ? (i * high, high)
        : ((i * 2 - Spectator.Sitting) * high, high * 2);

    static void Draw(SKBitmap picture, Skeleton rig, int who, Spectator.Does does)
    {
        const float pixel = 1f / high;
        Spectator man = new(rig, who, does);
        var (top, tall) = Field(does);
        Span<byte> points = picture.GetPixelSpan();
        // The edge stays empty, because mipmaps blend neighbouring sprites.
        for (int y = 1; y < tall; y++)
            for (int x = 1; x < wide - 1; x++)
            {
                Vector4 seen = man.See((x + 0.5f - wide / 2) * Wide / wide, Floor + (tall - y - 0.5f) * pixel, pixel);
                Span<byte> point = points.Slice(((top + y) * picture.Width + who * wide + x) * 4, 4);
                for (int i = 0; i < 4; i++) point[i] = (byte)(Math.Clamp(seen[i], 0, 1) * 255);
            }
    }

    /// <summary>Draws a row of people, some of them in the club's colour, with a few empty seats.</summary>
    static void Row(SKCanvas canvas, SKImage people, Spectator.Does does, int at)
    {
        Random random = new(3);
        SKSamplingOptions smooth = new(SKFilterMode.Linear, SKMipmapMode.Linear);
        var (top, tall) = Field(does);
        canvas.Save();
        canvas.ClipRect(new SKRect(0, at, Count * wide, at + tall / 2));
        for (int i = 0; i < InRow; i++)
        {
            int who = random.Next(Count);
            // Clothes either get the club's colour or vary in brightness.
            float ours = random.Next(5) < 2 ? 1 : 0, own = (1 - ours) * (0.7f + 0.6f * random.NextSingle());
            using SKColorFilter filter =
                SKColorFilter.CreateColorMatrix([1, 0, 0, 0, 0, 0, own, 0, 0, 0, 0, ours, 1, 0, 0, 0, 0, 0, 1, 0]);
            using SKPaint paint = new() { ColorFilter = filter };
            if (random.Next(16) == 0) continue;
            float middle = (i + 0.4f + 0.2f * random.NextSingle()) * rowWide, half = Wide / Seat * rowWide / 2;
            // People at one end also appear at the other, so that the row can be repeated.
            foreach (int round in (int[])[-1, 0, 1])
            {
                float x = middle + round * InRow * rowWide;
                canvas.DrawImage(people, new SKRect(who * wide, top, who * wide + wide, top + tall),
                    new SKRect(x - half, at, x + half, at + tall / 2), smooth, paint);
            }
        }
        canvas.Restore();
    }
}
