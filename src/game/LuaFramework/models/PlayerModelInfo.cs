using Simulation;

namespace LuaFramework;

/// <summary>A man in the menus with the camera that films him and the picture that it makes.</summary>
public sealed class PlayerModelInfo : ResettableItem
{
    /// <summary>The whole scene, of a card show only.</summary>
    public Node? root;
    public Camera? renderCamera;
    /// <summary>What turns and moves him.</summary>
    public Node? rollGO;
    public Node? oppPlayer;
    public Model? oppShirtMesh;
    public Node? light;
    public PlayerHumanoidInfo? humanoidInfo;
    public Node? headModel;
    public Animator? headAnimator;
    /// <summary>The trigger that was set last.</summary>
    public string animTriggerName = "";
    public Color skinColor;
    /// <summary>Which of the ways in which cloth falls is his.</summary>
    internal int creases;
    /// <summary>What a panel shows, as long as he is handed out.</summary>
    public Texture? image;
    public Texture? renderTexture;
    public Material? renderMaterial;
    public GlowComposite? glow;
    /// <summary>When the last picture was taken of him, and until when he moves more than his chest.</summary>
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
