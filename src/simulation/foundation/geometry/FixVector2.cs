namespace Vela;

/// <summary>Position on the ground: 10000 is one metre, x runs along the pitch.</summary>
readonly record struct FixVector2(long x, long y);
