using Simulation;

namespace Game;

/// <summary>The referee or a linesman.</summary>
public sealed class MatchOfficialView : BodyView
{
    MatchOfficial official = null!;
    public override MatchPlayerBase Figure => official;
    protected override string Template => "PlayerBlueOfficial" + (Engine.Quality.Level == 2 ? "" : "_S");

    public static MatchOfficialView Make(MatchOfficial official, Node parent)
    {
        MatchOfficialView view = new Node(official.officialType.ToString(), parent).Add<MatchOfficialView>();
        view.official = official;
        view.BuildLowDetailModel(official.GetMatch());
        (TeamData home, TeamData away) = (view.Match.GetTeam(0)!.GetTeamData(), view.Match.GetTeam(1)!.GetTeamData());
        if (view.GetHumanoidInfo().Node.Find<Model>("Position/shirt") is { } cloth)
            cloth.Material.Texture = PlayerKit.LoadTexture("PlayerModel/Shirt/Low_n/", PlayerKit.GetOfficialShirt(home, away));
        if (official.officialType == OfficialType.e_OfficialType_Linesman) view.AttachFlag();
        return view;
    }

    /// <summary>A yellow or red card, slightly larger than a real one, to be visible from the last row.</summary>
    static readonly Mesh card = new()
    {
        Vertices = [new(-0.05f, -0.07f, 0), new(-0.05f, 0.07f, 0), new(0.05f, 0.07f, 0), new(0.05f, -0.07f, 0)],
        Normals = [-Vector3.UnitZ, -Vector3.UnitZ, -Vector3.UnitZ, -Vector3.UnitZ],
        Uvs = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)], Triangles = [0, 1, 2, 0, 2, 3],
    };
    static readonly Color yellow = new(1, 0.85f, 0.05f, 1), red = new(0.85f, 0.05f, 0.08f, 1), orange = new(1, 0.42f, 0.04f, 1);
    static readonly Mesh flag = MakeFlag();
    Model? heldCard;

    internal void Show(float now, bool visible)
    {
        humanoidInfo.Node.Active = visible;
        if (visible && PoseModel(now)) HoldCard();
    }

    void AttachFlag()
    {
        const float aroundStick = 0.8f;
        AttachToHand("flag", flag);
        humanoidInfo.SecondaryMotion.Grip = aroundStick;
    }

    /// <summary>Creates a linesman's flag: a stick with rippled cloth at its far end, chequered for visibility.</summary>
    static Mesh MakeFlag()
    {
        const int folds = 8, rows = 2;
        const float width = 0.34f, height = 0.3f, top = -0.2f;
        List<Vector3> points = [new(-0.01f, 0.06f, 0), new(-0.01f, -0.5f, 0), new(0.01f, -0.5f, 0), new(0.01f, 0.06f, 0)];
        List<Color> tints = [.. Enumerable.Repeat(new Color(0.85f, 0.85f, 0.82f, 1), 4)];
        List<int> triangles = [0, 1, 2, 0, 2, 3];
        Vector3 along = Vector3.Normalize(new(0.26f, 0, 0.21f)), across = new(-along.Z, 0, along.X);
        for (int row = 0; row < rows; row++)
            for (int fold = 0; fold < folds; fold++)
            {
                Color cloth = row == 0 == fold < folds / 2 ? orange : yellow;
                foreach (var (right, down) in ((int, int)[])[(0, 0), (0, 1), (1, 1), (1, 0)])
                {
                    float t = (fold + right) / (float)folds, v = (row + down) / (float)rows, wave = t * 9 - v;
                    points.Add(along * (width * t) + across * (0.035f * t * MathF.Sin(wave))
                        + new Vector3(0, top - height * v + 0.04f * t * t, 0));
                    float light = 0.8f + 0.2f * MathF.Cos(wave);
                    tints.Add(new(cloth.X * light, cloth.Y * light, cloth.Z * light, 1));
                }
                int first = points.Count - 4;
                triangles.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
            }
        return new()
        {
            Vertices = [.. points], Normals = [.. points.Select(_ => Vector3.UnitX)], Uvs = new Vector2[points.Count],
            Tints = [.. tints], Triangles = [.. triangles],
        };
    }

    /// <summary>Attaches a mesh to the hand that the official raises.</summary>
    Model AttachToHand(string name, Mesh mesh)
    {
        const float beyondWrist = 0.4f;
        Node arm = humanoidInfo.Bones[(int)HumanoidNode.left_elbow];
        Model model = new Node(name, arm) { Position = new(0, -beyondWrist, 0) }.Add<Model>();
        model.Mesh = mesh;
        model.Material = new() { Shader = "Plain", TwoSided = true };
        return model;
    }

    /// <summary>Shows a card in the referee's hand from the moment he takes it out until he puts it away.</summary>
    void HoldCard()
    {
        const float drawnAt = 300, putAwayAt = 1500, aroundCard = 0.5f;
        HumanoidAnimPlayback playback = Body.ViewPlayback;
        bool holds = playback.anim!.Info.specialVar1 == MatchOfficialController.kCardClip
            && playback.time is > drawnAt and < putAwayAt;
        if (holds) heldCard ??= AttachToHand("card", card);
        if (heldCard == null) return;
        heldCard.Node.Active = holds;
        humanoidInfo.SecondaryMotion.Grip = holds ? aroundCard : 0;
        if (!holds) return;
        MatchReferee referee = Match.GetReferee();
        // A second yellow card is shown as red.
        bool isOff = referee.GetFoulSeverity() > 2 || referee.BookedPlayer?.GetPlayerData().RedCards > 0;
        heldCard.Material.Color = isOff ? red : yellow;
    }
}
