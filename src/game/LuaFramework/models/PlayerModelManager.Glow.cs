namespace LuaFramework;

/// <summary>Lets players in a panel glow in the club's colour while the pointer is on them.</summary>
public sealed partial class PlayerModelManager
{
    /// <summary>The area that a player fills in his image, as fractions of its size: half his width at the shoulders, the top of
    /// his head, half his width at the neck, and where the shoulders begin.</summary>
    const float shoulderHalfWidth = 0.21f, headTop = 0.12f, neckHalfWidth = 0.07f, shoulderTop = 0.3f;

    /// <summary>Margin on either side that stays empty in every pose.</summary>
    const float emptyMargin = 0.14f;

    /// <summary>Shows the model in an image of a panel, where it reacts to the pointer.</summary>
    public void ShowIn(PlayerModelInfo playerModel, Image picture)
    {
        (picture.Texture, picture.Spare) = (playerModel.image, emptyMargin);
        if (playerModel.glow is { } shown && shown.PlayerImage == picture) return;
        EndGlow(playerModel);
        Node cameraNode = playerModel.renderCamera!.Node;
        GlowObject glowObject = playerModel.rollGO!.Find<GlowObject>() ?? playerModel.rollGO!.Add<GlowObject>();
        GlowPrePass pass = cameraNode.Find<GlowPrePass>("glow") ?? new Node("glow", cameraNode)
            .Add<GlowPrePass>(prePass => (prePass.SourceCamera, prePass.Enabled) = (playerModel.renderCamera, false));
        Node glowNode = new("glow", picture.Node.Parent) { Index = picture.Node.Index };
        playerModel.glow = glowNode.Add<GlowComposite>(composite => (composite.Source, composite.PlayerImage) = (pass, picture));
        // Beside the player, the pointer belongs to his neighbours.
        picture.Hit = at => at.Y > headTop * picture.Size.Y && Math.Abs(at.X / picture.Size.X - 0.5f)
            < (at.Y < shoulderTop * picture.Size.Y ? neckHalfWidth : shoulderHalfWidth);
        picture.Node.Touched = pointer =>
        {
            if (pointer.Step is not (PointerStep.Enter or PointerStep.Leave)) return;
            glowObject.GlowColor = Focus.Mark;
            glowObject.SetHovered(pointer.Step == PointerStep.Enter);
        };
    }

    void EndGlow(PlayerModelInfo model)
    {
        if (model.glow.Alive() is not { } glow) return;
        model.rollGO!.Find<GlowObject>()?.StopAtOnce();
        if (glow.Source.Alive() is { } pass) pass.Enabled = false;
        // The image may show another player by now.
        if (glow.PlayerImage.Alive() is { } picture
            && !activeModels.Exists(other => other != model && other.glow.Alive()?.PlayerImage == picture))
            (picture.Hit, picture.Node.Touched) = (null, null);
        glow.Node.Destroy();
        model.glow = null;
    }

    static void UpdateGlow(PlayerModelInfo model)
    {
        if (model.glow.Alive()?.Source is { } pass) pass.Enabled = model.rollGO!.Find<GlowObject>() is { IsGlowing: true };
    }
}
