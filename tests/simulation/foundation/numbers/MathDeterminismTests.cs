/*
 * Runs each arithmetic operation on 5000 rounds of generated arguments and compares a hash of the
 * results with a stored one. A row of Operations holds a name, the expected digest and a lambda;
 * the lambda draws its arguments from a Digest and adds the result to the same object. The random
 * generator, the round number and the hash are thus shared state, and the order of draws and
 * additions is part of the expected value.
 */
namespace Simulation.Tests;

/// <summary>Machines that play each other online must get the same bits from every operation. The expected digests come from an
/// independent implementation with integers of unlimited size.</summary>
public class MathDeterminismTests
{
    /// <summary>
    /// C# evaluates operands from left to right, so each lambda draws its arguments in a fixed
    /// order. Swapping operands, changing a range or adding a draw alters every later argument and
    /// so the digest, even if the operation is unchanged. The number given to Wide or WideFix
    /// shifts the size cycle, so that the operands of one round differ in magnitude.
    /// </summary>
    public static TheoryData<string, ulong, Action<Digest>> Operations => new()
    {
        { "SFix product", 0x3D5B4930509792AF, d => d.Add(d.WideFix() * d.WideFix(7)) },
        { "SFix quotient", 0x8DFA1C875D28CFC6, d => d.Add(d.WideFix() / d.WideFix(7)) },
        { "SFix remainder", 0x0BAAAEFB478CEA6C, d => d.Add(d.WideFix() % d.WideFix(7)) },
        { "Sqrt", 0xFD3EAB3CB4942A1A, d => d.Add(SFix.Sqrt(SFix.Abs(d.WideFix()))) },
        { "Pow", 0x05483EBE2DE389A0, d => d.Add(SFix.Pow(d.Fix(1, 1000000), d.Fix(-200000, 200000))) },
        { "Sin", 0x9D91CD1C71C0714A, d => d.Add(SFix.Sin(d.WideFix())) },
        { "Cos", 0x11817EBF84040931, d => d.Add(SFix.Cos(d.WideFix())) },
        { "Atan", 0x24AA8AAFA1A897AD, d => d.Add(SFix.Atan(d.WideFix())) },
        { "Atan2", 0xF746A372807F8850, d => d.Add(SFix.Atan2(d.WideFix(16), d.WideFix(20))) },
        { "Asin", 0xF33B8EB7D17BE6CA, d => d.Add(SFix.Asin(d.UpToOne())) },
        { "Acos", 0x412C983290ECC731, d => d.Add(SFix.Acos(d.UpToOne())) },
        { "Round", 0x28015A6D2F160000, d => d.Add(SFix.Round(d.WideFix())) },
        { "SinRaw", 0xBC051C59C1BB24C9, d => d.Add(SFixMath.SinRaw(d.Wide())) },
        { "CosRaw", 0x6B7C7A4E2F5046A9, d => d.Add(SFixMath.CosRaw(d.Wide())) },
        { "Atan2Raw", 0x7D90B6E24368CAA7, d => d.Add(SFixMath.Atan2Raw(d.Wide(16), d.Wide(20))) },
        { "AsinRaw", 0x118D39A12307F1A3, d => d.Add(SFixMath.AsinRaw(d.Next(-10000, 10000))) },
        { "AcosRaw", 0x2D2D81E5CE4C2827, d => d.Add(SFixMath.AcosRaw(d.Next(-10000, 10000))) },
        { "WrapLong", 0xC46363BD5E42E19C, d => d.Add(SFixMath.WrapLong(-31416, 31416, d.Wide())) },
        { "normalised vector", 0x753BF3CCEC3737B8, d => d.Add(d.PointOnPitch().Normalized()) },
        { "RotateXY", 0x0AB8188A5754A09D, d => d.Add(d.PointOnPitch().RotateXY(d.WideFix())) },
        { "AngleTo", 0x06111467F693B12C, d => d.Add(d.PointOnPitch().AngleTo(d.PointOnPitch())) },
        { "vector divided by number", 0xCE71262C65370DB9, d => d.Add(d.PointOnPitch() / d.WideFix()) },
        { "product of rotations", 0x531363173CB6D319, d => d.Add(d.Turn() * d.Turn()) },
        { "rotated vector", 0x7D1E34538B637336, d => d.Add(d.Turn() * d.PointOnPitch()) },
        {
            "FromEulerAngles", 0x8D737C971C7F7D6C,
            d => d.Add(FixQuaternion.FromEulerAngles(d.WideFix(30), d.WideFix(30), d.WideFix(30)))
        },
        {
            "ToEulerAnglesRaw", 0x5506FDBC4B5EC8A5,
            d => { d.Turn().ToEulerAnglesRaw(out long a, out long b, out long c); d.Add(a); d.Add(b); d.Add(c); }
        },
        { "Slerp", 0xBF337F4AF72C61E0, d => d.Add(d.Turn().Slerp(d.Fix(0, 65536), d.Turn())) },
        { "ScaleAngle", 0x8EFBE5233D3A3B25, d => d.Add(d.Turn().ScaleAngle(d.Fix(0, 65536))) },
        { "product of SFix rotations", 0x0FAA6AE35C17122C, d => d.Add(d.FixTurn() * d.FixTurn()) },
        {
            "ToRotationMatrix", 0xE62430815A8DAFF8,
            d => { SFixMatrix3 m = d.FixTurn().ToRotationMatrix(); for (int k = 0; k < 9; k++) d.Add(m[k]); }
        },
        {
            "ToEulerAnglesFix", 0x4123076298B7776D,
            d => { d.FixTurn().ToEulerAnglesFix(out SFix a, out SFix b, out SFix c); d.Add(a); d.Add(b); d.Add(c); }
        },
    };

    [Theory]
    [MemberData(nameof(Operations), DisableDiscoveryEnumeration = true)]
    public void OperationsGiveTheSameBitsOnEveryMachine(string operation, ulong expected, Action<Digest> run)
    {
        // A new Digest per row restarts the arguments, so rows don't depend on each other or on
        // their order.
        var digest = new Digest();
        // The loop counts in the field and not in a local variable, because Wide reads Round to
        // choose the magnitude.
        for (digest.Round = 0; digest.Round < 5000; digest.Round++)
            run(digest);
        // Prints both digests in hexadecimal, in the same form as in the table.
        Assert.True(expected == digest.Value, $"{operation}: 0x{digest.Value:X16} instead of 0x{expected:X16}");
    }

    /// <summary>Generates the same arguments every time, of all magnitudes, and computes a hash of the results.</summary>
    public sealed class Digest
    {
        readonly SimRandom random = new();
        public int Round;
        public ulong Value;

        /// <summary>
        /// Overflow wraps modulo 2 to the 64th, which is the same on every machine. The
        /// multiplication makes order matter: adding 1 and then 2 gives 33, adding 2 and then 1
        /// gives 63.
        /// </summary>
        public void Add(long value) => Value = Value * 31 + (ulong)value;
        public void Add(SFix value) => Add(value.rawValue);

        public void Add(FixVector3 v)
        {
            Add(v.x);
            Add(v.y);
            Add(v.z);
        }

        /// <summary>
        /// Goes in as x, y, z, w. Another order would give another digest for the same rotation.
        /// </summary>
        public void Add(FixQuaternion q)
        {
            Add(new FixVector3(q.x, q.y, q.z));
            Add(q.w);
        }

        public void Add(SFixQuaternion q)
        {
            Add(q.x);
            Add(q.y);
            Add(q.z);
            Add(q.w);
        }

        public int Next(int min, int max) => random.Next(min, max);
        /// <summary>
        /// The limits are raw units: -200000 to 200000 is roughly -3.05 to 3.05.
        /// </summary>
        public SFix Fix(int min, int max) => SFix.FromRaw(Next(min, max));
        /// <summary>
        /// Asin and Acos throw outside -1 to 1, so the raw value stays within 65536 on both sides.
        /// </summary>
        public SFix UpToOne() => Fix(-65536, 65536);

        /// <summary>
        /// Returns a signed number whose size depends on the round. The shift goes from 8 to 55
        /// bits and starts again after 48 rounds, so 5000 rounds pass through all sizes over a
        /// hundred times.
        /// </summary>
        public long Wide(int narrower = 0)
        {
            // The upper half is drawn first, and its top bit becomes the sign. The right shift
            // keeps that sign: a shift of 8 leaves values up to 2 to the 55th, a shift of 55
            // leaves -256 to 255.
            long high = random.NextUInt(uint.MaxValue);
            return (high << 32 | random.NextUInt(uint.MaxValue)) >> ((Round + narrower) % 48 + 8);
        }

        public SFix WideFix(int narrower = 0) => SFix.FromRaw(Wide(narrower));

        /// <summary>
        /// With 10000 to the metre, this is up to 60 m along, 40 m across and 10 m high, measured
        /// from the centre.
        /// </summary>
        public FixVector3 PointOnPitch() => new(Next(-600000, 600000), Next(-400000, 400000), Next(0, 100000));

        /// <summary>
        /// The components are independent, so they must be normalised to form a rotation. Four
        /// zeros would give the identity.
        /// </summary>
        public FixQuaternion Turn() =>
            new FixQuaternion(Next(-10000, 10000), Next(-10000, 10000), Next(-10000, 10000), Next(-10000, 10000)).Normalized();

        public SFixQuaternion FixTurn() => new SFixQuaternion(UpToOne(), UpToOne(), UpToOne(), UpToOne()).Normalized();
    }
}
