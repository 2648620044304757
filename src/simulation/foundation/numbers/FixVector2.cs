namespace Vela;

/// <summary>A place on the grass: 10000 is a metre, x runs along the pitch.</summary>
public readonly record struct FixVector2(long x, long y);
