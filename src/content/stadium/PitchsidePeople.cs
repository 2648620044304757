using System.Globalization;
using System.Numerics;
using static Content.Solids;

namespace Content;

/// <summary>The people beside the pitch: coaches and substitutes, photographers behind the goals, ball boys, and stewards who
/// watch the stands.</summary>
sealed class PitchsidePeople
{
    static readonly Vector3 coat = new(0.22f, 0.26f, 0.36f), bib = new(0.95f, 0.5f, 0.13f), steward = new(0.8f, 0.84f, 0.15f),
        boys = new(0.2f, 0.42f, 0.75f), jacket = new(0.36f, 0.42f, 0.33f);

    /// <summary>Position of the ball that a ball boy holds in front of his belly.</summary>
    static readonly Vector3 boysBall = new(0, 1.08f, 0.25f);

    readonly List<string> lines = ["staff  Onlookers"];
    readonly Random random = new(1905);

    public static void Write(Skeleton rig, string folder)
    {
        Vector3 black = new(0.11f, 0.12f, 0.15f), jeans = new(0.17f, 0.23f, 0.36f), sand = new(0.42f, 0.37f, 0.28f),
            grey = new(0.3f, 0.32f, 0.36f), lens = new(0.78f, 0.78f, 0.76f), metal = new(0.04f, 0.04f, 0.05f),
            glass = new(0.03f, 0.04f, 0.08f), white = new(0.9f, 0.9f, 0.92f);
        Dictionary<string, PitchsidePerson> people = new()
        {
            // With his hands behind his back.
            ["steward"] = new(new(0.95f, -2, new(0.1f, 0.5f, 0.02f), new(0.12f, 0.09f, -0.02f), new(0.27f, 1.19f, -0.1f),
                new(0.06f, 1.01f, -0.16f)), Hair("crop"), black, black),
            // With his hands on his hips.
            ["coach"] = new(new(0.95f, 4, new(0.13f, 0.5f, 0.03f), new(0.17f, 0.09f, 0), new(0.41f, 1.25f, -0.04f),
                new(0.24f, 1.07f, 0.04f)), Hair("side"), grey),
            ["substitute"] = new(new(0.6f, 9, new(0.14f, 0.56f, 0.43f), new(0.13f, 0.09f, 0.45f), new(0.27f, 0.85f, 0.09f),
                new(0.16f, 0.7f, 0.32f)), Hair("short"), black),
            ["ballboy"] = new PitchsidePerson(new(0.95f, 0, new(0.1f, 0.5f, 0.02f), new(0.12f, 0.09f, -0.01f),
                    new(0.215f, 1.18f, -0.05f), new(0.145f, 1.07f, 0.18f), 0.82f), Hair("curls"), black)
                .With(Ball(boysBall, 0.11f), white, 150, 20).With(Patches(boysBall), black, 132, 0),
            // On a stool, his eye at the camera.
            ["photographer"] = new PitchsidePerson(new(0.46f, 10, new(0.24f, 0.5f, 0.36f), new(0.24f, 0.09f, 0.3f),
                    new(0.25f, 0.84f, 0.24f), new(0.1f, 1.08f, 0.3f)), Hair("short"), jeans, black)
                .With(RoundCone(new(0, 1.17f, 0.3f), 0.03f, new(0, 1.14f, 0.46f), 0.04f), metal)
                .With(Box(new(0, 1.17f, 0.27f), new(0.07f, 0.045f, 0.035f), 0.012f), metal)
                .With(Ball(new(0, 1.137f, 0.475f), 0.034f), glass, 16, 4)
                .With(Box(new(0, 0.19f, -0.02f), new(0.16f, 0.19f, 0.13f), 0.01f), grey),
            // Lower, in a cap, behind a long lens on a monopod.
            ["photographer_low"] = new PitchsidePerson(new(0.34f, 8, new(0.27f, 0.43f, 0.38f), new(0.21f, 0.09f, 0.5f),
                    new(0.24f, 0.7f, 0.26f), new(0.08f, 0.93f, 0.36f)), Hair("crop"), sand, grey)
                .With(RoundCone(new(0, 1.03f, 0.33f), 0.04f, new(0, 1, 0.74f), 0.062f), lens)
                .With(Box(new(0, 1.03f, 0.26f), new(0.07f, 0.05f, 0.035f), 0.012f), metal)
                .With(Ball(new(0, 0.998f, 0.76f), 0.052f), glass, 16, 4)
                .With(RoundCone(new(0, 0.96f, 0.55f), 0.012f, new(0, 0.02f, 0.6f), 0.012f), metal, 16, 0)
                .With(SmoothUnion(0.01f, Ellipsoid(new(0, 1.13f, 0.125f), new(0.088f, 0.07f, 0.108f)),
                    Ellipsoid(new(0, 1.115f, 0.225f), new(0.066f, 0.012f, 0.07f))), black, 60, 8)
                .With(Box(new(0, 0.13f, -0.02f), new(0.2f, 0.13f, 0.16f), 0.02f), metal),
            // Looks up to see what has happened.
            ["photographer_waits"] = new PitchsidePerson(new(0.46f, 3, new(0.2f, 0.5f, 0.4f), new(0.17f, 0.09f, 0.42f),
                    new(0.26f, 0.83f, 0.05f), new(0.09f, 0.79f, 0.3f)), Hair("side"), black)
                .With(RoundCone(new(0, 0.8f, 0.38f), 0.035f, new(0, 0.72f, 0.56f), 0.045f), lens)
                .With(Box(new(0, 0.82f, 0.35f), new(0.07f, 0.05f, 0.035f), 0.012f), metal)
                .With(Box(new(0, 0.19f, -0.02f), new(0.16f, 0.19f, 0.13f), 0.01f), grey),
        };
        Parallel.ForEach(people, person => person.Value.Write(Path.Combine(folder, person.Key)));
        PitchsidePeople all = new();
        foreach (int side in (int[])[-1, 1]) all.AddSide(side);
        File.WriteAllLines(Path.Combine(folder, "staff.txt"), all.lines);

        Head Hair(string style) => new(rig, ["", "1", "1", "1", "1", style, "shaved"]);
    }

    /// <summary>The twelve black panels of a ball.</summary>
    static Solid Patches(Vector3 ball)
    {
        const float golden = 1.618f, distance = 0.06f, size = 0.056f;
        List<Solid> all = [];
        foreach (int a in (int[])[-1, 1])
            foreach (int b in (int[])[-1, 1])
                foreach (Vector3 direction in (Vector3[])[new(0, a, b * golden), new(a, b * golden, 0), new(b * golden, 0, a)])
                    all.Add(Solids.Ball(ball + Vector3.Normalize(direction) * distance, size));
        return SmoothUnion(0.0001f, [.. all]);
    }

    void AddSide(int side)
    {
        const float pitch = 0, stand = 180;
        float inward = -90 * side;
        int team = side < 0 ? 1 : 2;
        AddPerson("coach", side * 13, -36.8f, pitch, coat);
        // The assistant coach wears the team's colours.
        AddPerson("coach", side * 13 + 2.4f, -38.6f, pitch, coat, team);
        for (int i = 0; i < 9; i++) AddPerson("substitute", side * 13 - 4.2f + i * 0.97f, -42.9f, pitch, coat, team);
        for (int i = 0; i < 10; i++)
        {
            float z = (i % 2 * 2 - 1) * (8.2f + i / 2 * 1.6f + 1.1f * random.NextSingle());
            string model = (i * 3 / 2 % 4) switch { 0 => "photographer_low", 1 => "photographer_waits", _ => "photographer" };
            AddPerson(model, side * (59.3f + 0.9f * random.NextSingle()), z, inward, i % 3 == 0 ? jacket : bib);
        }
        foreach (float x in (float[])[14, 42]) AddPerson("ballboy", side * x, 38.4f, stand, boys);
        foreach (float z in (float[])[-25, 25]) AddPerson("ballboy", side * 58.6f, z, inward, boys);
        for (int i = 0; i < 5; i++) AddPerson("steward", side * (6 + i * 11.5f), 42.6f, pitch, steward);
    }

    /// <summary>Adds a person to the layout. `team`: the team whose colours the person wears; 0: none.</summary>
    void AddPerson(string model, float x, float z, float direction, Vector3 colour, int team = 0)
    {
        float shade = random.NextSingle(), size = model == "ballboy" ? 0.86f : 0.96f + 0.08f * random.NextSingle();
        Vector3 skin = Vector3.Lerp(new(0.87f, 0.66f, 0.53f), new(0.4f, 0.26f, 0.19f), shade * shade);
        string tag = model.StartsWith("photographer", StringComparison.Ordinal) || model == "ballboy" ? "tag=watches  " : "";
        lines.Add(string.Create(CultureInfo.InvariantCulture,
            $"  {model}  {tag}position={x:0.00},0,{z:0.00} angles=0,{direction:0},0 scale={size:0.00} layer=2  "
            + $"Model mesh=Scene/{model} farbelow=130 material=Staff casts=true "
            + $"material.color={colour.X:0.00},{colour.Y:0.00},{colour.Z:0.00},1 "
            + $"material.skin={skin.X:0.00},{skin.Y:0.00},{skin.Z:0.00},{random.NextSingle() * random.NextSingle():0.00} "
            + $"material.who={team},{random.NextSingle():0.00},0,0"));
    }
}
