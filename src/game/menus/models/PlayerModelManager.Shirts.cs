using Simulation;

namespace LuaFramework;

/// <summary>Renders small images of shirts, seen from behind, for the line-up.</summary>
public sealed partial class PlayerModelManager
{
    const int shirtImageSize = 192;
    /// <summary>Height of a shirt's centre above the ground, and the height that the camera shows, in metres.</summary>
    const float shirtMiddle = 1.225f, shirtHeight = 0.8f;

    readonly Dictionary<(int, bool, string, string), Texture> shirts = [];

    /// <summary>Returns the image of a shirt. Each shirt is rendered once and then cached.</summary>
    public Texture GetShirtPicture(int shirtID, bool isGK, string number, string name)
    {
        if (shirts.TryGetValue((shirtID, isGK, number, name), out Texture? known)) return known;
        Config.TeamShirtDefine row = Tables.GetTeamShirtByID(shirtID) ?? Tables.GetTeamShirtByID(1)!;
        Node scene = Assets.Make("RenderTexture/Shirt", Studio)!;
        string kind = isGK ? "Keeper" : "Outfield";
        Color printColor = PlayerKit.ToColor(FloatColor.ColorFromList(isGK ? row.KeeperNoColor : row.ShirtNoColor));
        foreach (Model part in scene.All<Model>())
            part.Mesh = Assets.Load<Mesh>($"PlayerModel/Body/High/{kind}_{part.Node.Name}");
        scene.Require<Model>("shirt").Material.Texture =
            PlayerKit.LoadTexture("PlayerModel/Shirt/High_n/", isGK ? row.KeeperType : row.ShirtType);
        Material numberMaterial = scene.Require<Model>("number").Material, nameMaterial = scene.Require<Model>("name").Material;
        (numberMaterial.Texture, numberMaterial.Color, nameMaterial.Color) =
            (Assets.Load<Texture>("PlayerModel/Number/High/number_" + number), printColor, printColor);
        nameMaterial.Set("letters", PlayerKit.PackLetters(name, out int length));
        nameMaterial.Set("length", length);
        Camera camera = scene.Require<Camera>("camera");
        Texture picture = new(shirtImageSize, shirtImageSize) { Samples = 4, Repeats = false };
        (camera.Only, camera.Height, camera.Target, camera.Node.Position) = (scene, shirtHeight, picture, new(0, shirtMiddle, 3));
        camera.Run(Cleanup());
        return shirts[(shirtID, isGK, number, name)] = picture;

        IEnumerator<Wait> Cleanup()
        {
            // A slow computer skips frames: wait until the shirt has really been drawn.
            for (long drawn = App.FrameCount + 2; App.HasWindow && App.FrameCount < drawn;) yield return Wait.NextTick;
            scene.Destroy();
            picture.RecycleBuffers();
        }
    }
}
