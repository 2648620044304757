using Simulation;

namespace LuaFramework;

/// <summary>A player model in the menus, with its camera and the texture it is rendered to.</summary>
public sealed class PlayerModelInfo : ResettableItem
{
    /// <summary>The whole scene. Only set for the introduction of a new player.</summary>
    public Node? root;
    public Camera? renderCamera;
    /// <summary>The node that turns and moves the player.</summary>
    public Node? rollGO;
    public Node? oppPlayer;
    public Model? oppShirtMesh;
    public Node? light;
    public PlayerHumanoidInfo? humanoidInfo;
    public Node? headModel;
    public Animator? headAnimator;
    /// <summary>The last trigger set on the animators.</summary>
    public string animTriggerName = "";
    public Color skinColor;
    /// <summary>Which of the textures with creases his clothes use.</summary>
    internal int creaseVariant;
    /// <summary>What panels show. Null while the model is not in use.</summary>
    public Texture? image;
    public Texture? renderTexture;
    public Material? renderMaterial;
    public GlowComposite? glow;
    /// <summary>When the model was last rendered, and until when it moves more than breathing requires.</summary>
    internal double lastRendered, animatedUntil;
    public Node? lvUpEffect;
    public Node?[] cardEffects = new Node?[5];
    public PlayableDirector? playableDirector;

    public override void Reset()
    {
        if (renderCamera.Alive() is { } camera) camera.Node.Active = false;
        image = null;
        // Rendering takes large buffers: free them until the model is used again.
        renderTexture?.FinishRendering();
        base.Reset();
    }

    public void Destroy()
    {
        renderTexture?.Release();
        (root ?? renderCamera.Alive()?.Node).Alive()?.Destroy();
    }
}
