namespace Vela;

/// A fixed-point number: 64 bits, 16 of them behind the point.
public readonly partial struct SFix
{
}
