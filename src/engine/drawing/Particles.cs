namespace Engine;

/// <summary>A particle emitter for sparks, dust and confetti. Particles are simulated per tick, not per frame.</summary>
public sealed class Particles : Component
{
    struct Particle
    {
        internal Vector3 At, Speed;
        internal float Age, Life, Size, Angle, Spin;
    }

    internal static readonly List<Particles> All = [];

    Particle[] particles = new Particle[32];
    int count;
    float pendingBirths, playTime;
    uint randomState;

    /// <summary>Particles per second while it plays.</summary>
    public float Rate { get; set; } = 20;
    /// <summary>Particles emitted at once when it starts.</summary>
    public int Burst { get; set; }
    /// <summary>Seconds that it emits particles; 0: until `Stop`.</summary>
    public float Length { get; set; }
    /// <summary>Lifetime in seconds, speed in m/s and size in metres. Each is a range: a particle gets a random value within
    /// it.</summary>
    public Vector2 Life { get; set; } = new(1, 1.5f);
    public Vector2 Speed { get; set; } = new(1, 2);
    public Vector2 Size { get; set; } = new(0.1f, 0.2f);
    /// <summary>Rotation in degrees per second, as a range.</summary>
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

    public void Play()
    {
        Playing = true;
        playTime = pendingBirths = 0;
        Emit(Burst);
    }

    /// <summary>Stops emitting; existing particles live on.</summary>
    public void Stop() => Playing = false;

    public void Emit(int number)
    {
        if (randomState == 0) randomState = (uint)CreationIndex * 2654435761u | 1;
        while (number-- > 0)
        {
            if (count == particles.Length) Array.Resize(ref particles, count * 2);
            float angle = GetRandom(new(0, MathF.Tau)), tilt = MathF.Sqrt(GetRandom(new(0, 1))) * Spread * MathF.PI / 180;
            Vector3 direction = new(MathF.Sin(tilt) * MathF.Cos(angle), MathF.Cos(tilt), MathF.Sin(tilt) * MathF.Sin(angle));
            float startAngle = GetRandom(new(0, MathF.Tau)), startDistance = MathF.Sqrt(GetRandom(new(0, 1))) * Radius;
            Vector3 at = new(MathF.Cos(startAngle) * startDistance, 0, MathF.Sin(startAngle) * startDistance);
            if (!Follow)
            {
                direction = Vector3.Transform(direction, Node.WorldRotation);
                at = Vector3.Transform(at, Node.World);
            }
            particles[count++] = new()
            {
                At = at, Speed = direction * GetRandom(Speed), Life = MathF.Max(0.01f, GetRandom(Life)), Size = GetRandom(Size),
                Spin = GetRandom(Spin) * MathF.PI / 180, Angle = Spin == default ? 0 : GetRandom(new(0, MathF.Tau)),
            };
        }
    }

    float GetRandom(Vector2 range)
    {
        randomState ^= randomState << 13;
        randomState ^= randomState >> 17;
        randomState ^= randomState << 5;
        return range.X + (range.Y - range.X) * (randomState >> 8) / (1 << 24);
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
            playTime += delta;
            pendingBirths += Rate * delta;
            Emit((int)pendingBirths);
            pendingBirths -= (int)pendingBirths;
            if (Length > 0 && playTime >= Length) Playing = false;
        }
        float speedFactor = MathF.Max(0, 1 - Drag * delta);
        for (int i = count - 1; i >= 0; i--)
        {
            ref Particle particle = ref particles[i];
            particle.Age += delta;
            if (particle.Age >= particle.Life) { particles[i] = particles[--count]; continue; }
            particle.Speed = new Vector3(particle.Speed.X, particle.Speed.Y - Gravity * delta, particle.Speed.Z) * speedFactor;
            particle.At += particle.Speed * delta;
            particle.Angle += particle.Spin * delta;
        }
    }

    internal void Draw(Camera camera)
    {
        Matrix4x4 world = Node.World;
        Quaternion facing = camera.Node.WorldRotation;
        Vector3 right = Vector3.Transform(Vector3.UnitX, facing), up = Vector3.Transform(Vector3.UnitY, facing);
        for (int i = 0; i < count; i++)
        {
            ref Particle particle = ref particles[i];
            float t = particle.Age / particle.Life, size = particle.Size * (1 + (Grow - 1) * t) / 2;
            Vector3 at = Follow ? Vector3.Transform(particle.At, world) : particle.At;
            var (sin, cos) = MathF.SinCos(particle.Angle);
            Vector3 x = (right * cos + up * sin) * size, y = (up * cos - right * sin) * size;
            Color tint = Color.Lerp(Color, EndColor, t);
            if (Flutters)
            {
                float flip = MathF.Cos(particle.Angle * 2.7f + particle.Life * 9);
                x *= flip;
                tint = (tint * (0.72f + 0.28f * MathF.Abs(flip))) with { W = tint.W };
            }
            uint color = Colors.Pack(tint);
            QuadBatch.DrawQuad(Texture, at - x + y, at + x + y, at + x - y, at - x - y, default, Vector2.One, color, color, 0,
                Blend);
        }
    }
}
