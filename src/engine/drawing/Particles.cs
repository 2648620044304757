namespace Engine;

/// <summary>A particle emitter for sparks, dust and confetti. Particles are simulated per tick, not per frame.</summary>
public sealed class Particles : Component
{
    struct Spark
    {
        internal Vector3 At, Speed;
        internal float Age, Life, Size, Turn, Spin;
    }

    internal static readonly List<Particles> All = [];

    Spark[] sparks = new Spark[32];
    int count;
    float owed, playing;
    uint chance;

    /// <summary>Particles per second while it plays.</summary>
    public float Rate { get; set; } = 20;
    /// <summary>Particles emitted at once when it starts.</summary>
    public int Burst { get; set; }
    /// <summary>Seconds that it emits particles; 0: until `Stop`.</summary>
    public float Length { get; set; }
    /// <summary>Minimum and maximum: each particle gets a random value in between.</summary>
    public Vector2 Life { get; set; } = new(1, 1.5f);
    public Vector2 Speed { get; set; } = new(1, 2);
    public Vector2 Size { get; set; } = new(0.1f, 0.2f);
    /// <summary>Degrees per second.</summary>
    public Vector2 Spin { get; set; }
    /// <summary>Size at the end of a particle's life, relative to its initial size.</summary>
    public float Grow { get; set; } = 1;
    /// <summary>Half the angle of the emission cone around the node's up axis, in degrees.</summary>
    public float Spread { get; set; } = 25;
    /// <summary>Maximum distance from the node at which particles start.</summary>
    public float Radius { get; set; }
    /// <summary>Downward acceleration, in metres per second squared.</summary>
    public float Gravity { get; set; }
    /// <summary>Fraction of their speed that particles lose per second.</summary>
    public float Drag { get; set; }
    public Color Color { get; set; } = Color.One;
    public Color EndColor { get; set; } = new(1, 1, 1, 0);
    public Texture? Texture { get; set; }
    public Blend Blend { get; set; } = Blend.Alpha;
    /// <summary>Whether particles flip over while they fall, like paper.</summary>
    public bool Flutters { get; set; }
    /// <summary>Whether particles move along with the node.</summary>
    public bool Follow { get; set; }
    public bool PlayOnEnable { get; set; } = true;
    public bool Playing { get; private set; }
    public int Count => count;

    public void Play()
    {
        (Playing, playing, owed) = (true, 0, 0);
        Emit(Burst);
    }

    /// <summary>Stops emitting; existing particles live on.</summary>
    public void Stop() => Playing = false;

    public void Emit(int births)
    {
        if (chance == 0) chance = (uint)Age * 2654435761u | 1;
        while (births-- > 0)
        {
            if (count == sparks.Length) Array.Resize(ref sparks, count * 2);
            float around = Between(new(0, MathF.Tau)), tilt = MathF.Sqrt(Between(new(0, 1))) * Spread * MathF.PI / 180;
            Vector3 way = new(MathF.Sin(tilt) * MathF.Cos(around), MathF.Cos(tilt), MathF.Sin(tilt) * MathF.Sin(around));
            float side = Between(new(0, MathF.Tau)), far = MathF.Sqrt(Between(new(0, 1))) * Radius;
            Vector3 at = new(MathF.Cos(side) * far, 0, MathF.Sin(side) * far);
            if (!Follow)
            {
                way = Vector3.Transform(way, Node.WorldRotation);
                at = Vector3.Transform(at, Node.World);
            }
            sparks[count++] = new()
            {
                At = at, Speed = way * Between(Speed), Life = MathF.Max(0.01f, Between(Life)), Size = Between(Size),
                Spin = Between(Spin) * MathF.PI / 180, Turn = Spin == default ? 0 : Between(new(0, MathF.Tau)),
            };
        }
    }

    float Between(Vector2 range)
    {
        chance ^= chance << 13;
        chance ^= chance >> 17;
        chance ^= chance << 5;
        return range.X + (range.Y - range.X) * (chance >> 8) / (1 << 24);
    }

    protected override void OnEnable()
    {
        All.Add(this);
        if (PlayOnEnable) Play();
    }

    protected override void OnDisable()
    {
        All.Remove(this);
        count = 0;
    }

    protected override void OnLateUpdate()
    {
        float delta = App.Delta;
        if (Playing)
        {
            playing += delta;
            owed += Rate * delta;
            Emit((int)owed);
            owed -= (int)owed;
            if (Length > 0 && playing >= Length) Playing = false;
        }
        float kept = MathF.Max(0, 1 - Drag * delta);
        for (int i = count - 1; i >= 0; i--)
        {
            ref Spark one = ref sparks[i];
            one.Age += delta;
            if (one.Age >= one.Life) { sparks[i] = sparks[--count]; continue; }
            one.Speed = new Vector3(one.Speed.X, one.Speed.Y - Gravity * delta, one.Speed.Z) * kept;
            one.At += one.Speed * delta;
            one.Turn += one.Spin * delta;
        }
    }

    internal void Draw(Camera camera)
    {
        Matrix4x4 world = Node.World;
        Quaternion facing = camera.Node.WorldRotation;
        Vector3 right = Vector3.Transform(Vector3.UnitX, facing), up = Vector3.Transform(Vector3.UnitY, facing);
        for (int i = 0; i < count; i++)
        {
            ref Spark one = ref sparks[i];
            float t = one.Age / one.Life, size = one.Size * (1 + (Grow - 1) * t) / 2;
            Vector3 at = Follow ? Vector3.Transform(one.At, world) : one.At;
            var (sin, cos) = MathF.SinCos(one.Turn);
            Vector3 x = (right * cos + up * sin) * size, y = (up * cos - right * sin) * size;
            Color light = Color.Lerp(Color, EndColor, t);
            if (Flutters)
            {
                float turned = MathF.Cos(one.Turn * 2.7f + one.Life * 9);
                x *= turned;
                light = (light * (0.72f + 0.28f * MathF.Abs(turned))) with { W = light.W };
            }
            uint color = Colors.Pack(light);
            Painter.Quad(Texture, at - x + y, at + x + y, at + x - y, at - x - y, default, Vector2.One, color, color, 0, Blend);
        }
    }
}
