using Simulation;

namespace LuaFramework;

/// A man in the menus with the camera that films him and the picture that it makes.
public sealed class PlayerModelInfo : ResettableItem
{
    /// The whole scene, of a card show only.
    public Node? root;
    public Camera? renderCamera;
    /// What turns and moves him.
    public Node? rollGO;
    public Node? oppPlayer;
    public Model? oppShirtMesh;
    public Node? light;
    public PlayerHumanoidInfo? humanoidInfo;
    public Node? headModel;
    public Animator? headAnimator;
    /// The trigger that was set last.
    public string animTriggerName = "";
    public Color skinColor;
    /// What a panel shows, as long as he is handed out.
    public Texture? image;
    public Texture? renderTexture;
    public Material? renderMaterial;
    public GlowComposite? glow;
    /// When the last picture was taken of him, and until when he moves more than his chest.
    internal double filmed, livelyUntil;
    public Node? lvUpEffect;
    public Node?[] cardEffects = new Node?[5];
    public PlayableDirector? playableDirector;

    public override void Reset()
    {
        if (renderCamera.Alive() is { } camera) camera.Node.Active = false;
        image = null;
        // What filming him takes is large: until he is needed again others may have the room.
        renderTexture?.Finish();
        base.Reset();
    }

    public void Destroy()
    {
        renderTexture?.Release();
        (root ?? renderCamera.Alive()?.Node).Alive()?.Destroy();
    }
}
