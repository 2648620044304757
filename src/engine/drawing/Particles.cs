namespace Engine;

/// Sparks, dust, confetti: small pictures that fly from the node and fade. They count ticks, not pictures.
public sealed class Particles : Component
{
    /// Born a second while it plays.
    public float Rate { get; set; } = 20;
    /// Born at once when it begins.
    public int Burst { get; set; }
    /// How long it gives birth, 0: until Stop.
    public float Length { get; set; }
    public Vector2 Life { get; set; } = new(1, 1.5f);
    public Vector2 Speed { get; set; } = new(1, 2);
    public Vector2 Size { get; set; } = new(0.1f, 0.2f);
    /// Size at the end, as a part of that at birth.
    public float Grow { get; set; } = 1;
    /// Half the angle of the cone around the node's up, in degrees.
    public float Spread { get; set; } = 25;
    /// They begin within this distance.
    public float Radius { get; set; }
    public float Gravity { get; set; }
    public float Drag { get; set; }
    /// Turns a second, in degrees.
    public Vector2 Spin { get; set; }
    public Color Color { get; set; } = Color.One;
    public Color EndColor { get; set; } = new(1, 1, 1, 0);
    public Texture? Texture { get; set; }
    public Blend Blend { get; set; } = Blend.Alpha;
    /// They go along with the node.
    public bool Follow { get; set; }
    public bool PlayOnEnable { get; set; } = true;
    public bool Playing { get; private set; }

    public void Play() => Playing = true;
    public void Stop() => Playing = false;
    public void Emit(int count) { }
}
