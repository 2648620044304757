using Double3 = (double X, double Y, double Z);

namespace Benchmarks;

/// <summary>Compares the speed of the fixed-point numbers of the match with that of double.</summary>
static class Numbers
{
    const int values = 1024;
    const int repeats = 4_000_000;

    static readonly SFix[] fixedValues = new SFix[values];
    static readonly double[] doubleValues = new double[values];
    static readonly FixVector3[] vector = new FixVector3[values];
    static readonly Double3[] realVector = new Double3[values];

    public static void Measure()
    {
        var random = new Simulation.SimRandom();
        for (int i = 0; i < values; i++)
        {
            fixedValues[i] = random.Random(SFix.kHalf, 100);
            doubleValues[i] = (float)fixedValues[i];
            vector[i] = new(random.Next(-500000, 500000), random.Next(-300000, 300000), random.Next(0, 50000));
            realVector[i] = (vector[i].x / 10000.0, vector[i].y / 10000.0, vector[i].z / 10000.0);
        }

        Console.WriteLine($"{"",-22}{"match",10}{"double",10}{"ratio",8}{"bytes",8}");
        Compare("add", AddFix, AddReal);
        Compare("multiply", MultiplyFix, MultiplyReal);
        Compare("divide", DivideFix, DivideReal);
        Compare("square root", RootFix, RootReal);
        Compare("sine", SineFix, SineReal);
        Compare("vector length", LengthFix, LengthReal);
        Compare("vector normalise", NormaliseFix, NormaliseReal);
    }

    static void Compare(string name, Func<int, long> match, Func<int, long> inDouble)
    {
        Measurement ours = Benchmark.Run(match, repeats);
        Measurement theirs = Benchmark.Run(inDouble, repeats);
        double ratio = ours.Nanoseconds / theirs.Nanoseconds;
        Console.WriteLine($"{name,-22}{ours.Nanoseconds,7:f2} ns{theirs.Nanoseconds,7:f2} ns{ratio,8:f1}{ours.Bytes,8}");
    }

    static long AddFix(int times)
    {
        SFix sum = default;
        for (int i = 0; i < times; i++)
            sum += fixedValues[i & (values - 1)];
        return sum.rawValue;
    }

    static long AddReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += doubleValues[i & (values - 1)];
        return (long)sum;
    }

    static long MultiplyFix(int times)
    {
        SFix sum = default;
        for (int i = 0; i < times; i++)
            sum += fixedValues[i & (values - 1)] * fixedValues[(i + 1) & (values - 1)];
        return sum.rawValue;
    }

    static long MultiplyReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += doubleValues[i & (values - 1)] * doubleValues[(i + 1) & (values - 1)];
        return (long)sum;
    }

    static long DivideFix(int times)
    {
        SFix sum = default;
        for (int i = 0; i < times; i++)
            sum += fixedValues[i & (values - 1)] / fixedValues[(i + 1) & (values - 1)];
        return sum.rawValue;
    }

    static long DivideReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += doubleValues[i & (values - 1)] / doubleValues[(i + 1) & (values - 1)];
        return (long)sum;
    }

    static long RootFix(int times)
    {
        SFix sum = default;
        for (int i = 0; i < times; i++)
            sum += SFix.Sqrt(fixedValues[i & (values - 1)]);
        return sum.rawValue;
    }

    static long RootReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += Math.Sqrt(doubleValues[i & (values - 1)]);
        return (long)sum;
    }

    static long SineFix(int times)
    {
        SFix sum = default;
        for (int i = 0; i < times; i++)
            sum += SFix.Sin(fixedValues[i & (values - 1)]);
        return sum.rawValue;
    }

    static long SineReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += Math.Sin(doubleValues[i & (values - 1)]);
        return (long)sum;
    }

    static long LengthFix(int times)
    {
        long sum = 0;
        for (int i = 0; i < times; i++)
            sum += vector[i & (values - 1)].Magnitude();
        return sum;
    }

    static long LengthReal(int times)
    {
        double sum = 0;
        for (int i = 0; i < times; i++)
            sum += Length(realVector[i & (values - 1)]);
        return (long)sum;
    }

    static long NormaliseFix(int times)
    {
        FixVector3 sum = default;
        for (int i = 0; i < times; i++)
            sum += vector[i & (values - 1)].Normalized();
        return sum.x + sum.y + sum.z;
    }

    static long NormaliseReal(int times)
    {
        Double3 sum = default;
        for (int i = 0; i < times; i++)
        {
            Double3 v = realVector[i & (values - 1)];
            double length = Length(v);
            sum = (sum.X + v.X / length, sum.Y + v.Y / length, sum.Z + v.Z / length);
        }
        return (long)(sum.X + sum.Y + sum.Z);
    }

    static double Length(Double3 v) => Math.Sqrt(v.X * v.X + v.Y * v.Y + v.Z * v.Z);
}
