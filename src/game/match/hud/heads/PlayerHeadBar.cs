using Simulation;

namespace Game;

/// <summary>Styles of the display above a player's head: for the controlled player, for the next one (to whom the user would
/// switch), for one whose stamina has changed, and for one whose name is shown.</summary>
enum HeadBarStyle { None = -1, Self, NoBarAndName, OnlyBar, BarAndName }

/// <summary>The display above a player's head: his marker, a single line of text, and his stamina bar below it.</summary>
public sealed class PlayerHeadBar
{
    /// <summary>Height of the display above the neck, in metres.</summary>
    const float aboveNeck = 0.46f;
    /// <summary>Default heights of name, marker and stamina bar in metres, at which they are close together above the head.
    /// Scripts can raise each of them.</summary>
    internal const float NameHeight = 2.9f, OtherNameHeight = 2.4f, TagHeight = 2.18f, BarHeight = 2.55f, OtherBarHeight = 2.05f;
    /// <summary>How long each reason for a display lasts, in ms of match time.</summary>
    const ulong weaknessStays = 2500, helpStays = 2500, nameStays = 2000, holderStays = 1500, changeStays = 1500;
    const float tiredThreshold = 0.75f, exhaustedThreshold = 0.3f;
    /// <summary>How quickly the pale part of the bar follows a loss, as a fraction of the bar per second.</summary>
    const float slowBarSpeed = 0.35f;
    const float fadeInSpeed = 10, fadeOutSpeed = 3.3f;
    /// <summary>Distances in pixels between the marker and the edges of the screen, for a player who is out of view.</summary>
    const float edge = 64, above = 120, below = 170, buttons = 370;
    /// <summary>Size in pixels of the corner in which his text would be behind the scoreboard, for the middle of its lower
    /// edge.</summary>
    const float scoreRight = 440, scoreBottom = 112;
    static readonly Color plainKey = new(0.957f, 0.965f, 0.976f, 1);

    readonly MatchPlayer player;
    readonly MatchPlayerView view;
    readonly MatchSimulation match;
    readonly FloatingTipsManager tips;
    readonly Color colour;
    readonly bool ownSide;
    /// <summary>Whether he is the user's own player in a story match. His name is then always shown.</summary>
    readonly bool isStoryPlayer;
    readonly string name;

    PlayerHeadBarWidgets? widgets;
    ulong nameUntil, changeUntil;
    /// <summary>`crowdingAlpha`: alpha of a text that has to give way; 0 when a more important one is right beside it.</summary>
    float slowValue = 1, alpha, crowdingAlpha = 1, tipAlpha, staminaAlpha, nameAlpha;
    /// <summary>Pixels per metre at his head.</summary>
    float pixelsPerMetre;
    bool wasControlled, hadBall, isHelped, atEdge;
    GuideTip shownTip;
    /// <summary>The effect that weakens him, and a text with its name and the opponent's.</summary>
    (string Key, string Words) weakness = ("", "");

    internal PlayerHeadBar(MatchPlayerView view, MatchSimulation match, FloatingTipsManager tips, Color colour)
    {
        (this.view, this.match, this.tips, this.colour) = (view, match, tips, colour);
        player = view.Player;
        Texts = new(player, match, tips);
        ownSide = player.GetTeamIndex() == match.GetUserSide();
        name = LuaFramework.Util.RemoveNumber(player.GetLastName());
        isStoryPlayer = ownSide && match.Options.IsRolePlay
            && player.GetPlayerData().DatabaseID == StoryMatchDirector.OwnPlayerId;
    }

    public MatchPlayer Player => player;
    internal HeadBarTexts Texts { get; }
    /// <summary>Key hint above the controlled player. `null`: none.</summary>
    public GuideTip? Tip { get; set; }
    /// <summary>Whether touch controls cover the lower part of the screen.</summary>
    public bool HasTouchControls { get; set; }
    /// <summary>How to press the key: 0 tap, above 0 hold, below 0 unspecified.</summary>
    public int TipMotion { get; set; } = -1;
    /// <summary>Position of his text in design pixels, or null if he has none.</summary>
    public Vector2? TextPosition => widgets != null && alpha > 0 ? widgets.Root.At : null;

    /// <summary>Shows for a moment that a skill or a tackle has cost the player stamina. For opponents, only large losses are
    /// shown.</summary>
    public void AddStrengthChange(int value, HeadBarTextType type)
    {
        if (value < 0 && (type >= HeadBarTextType.Yellow || ownSide)) changeUntil = match.GetMatchTimeMs() + changeStays;
    }

    /// <summary>Shows that the player is too tired for the skill that the user has requested.</summary>
    public void ShowStaminaShortage()
    {
        if (!Texts.IsShown) Texts.AddMiniText(LTLocalization.GetText("TooTired"));
    }

    public void ResetForRestart()
    {
        Texts.Clear();
        changeUntil = nameUntil = 0;
        ResetBarFromStamina();
    }

    float StaminaRatio =>
        (float)player.Stamina.GetStaminaPercent() / Math.Max(1, (float)player.Stamina.GetFatigueFactorInvMaxEx());

    /// <summary>Sets the bar at once: after a rest it must not slide to its new value.</summary>
    void ResetBarFromStamina() => slowValue = StaminaRatio;

    /// <summary>Hides everything above the player's head, during replays, close-ups and pauses.</summary>
    public void Hide2D()
    {
        ReturnWidgets();
        ResetForRestart();
        wasControlled = hadBall = false;
    }

    public void ReturnWidgets()
    {
        Texts.EndText();
        if (widgets == null) return;
        widgets.Root.Visible = false;
        tips.ReturnTip(widgets, TipKind.HeadBar);
        (widgets, alpha, tipAlpha, staminaAlpha, nameAlpha, shownTip) = (null, 0, 0, 0, 0, default);
    }

    /// <summary>Updates what is shown above the player's head. Call in every tick of live play. `switchKey`: null, except for the
    /// player to whom the user would switch: the label of the key for that, or "" if it isn't shown. `taken`: positions of more
    /// important texts.</summary>
    internal void Put2D(Node parent, bool isControlled, string? switchKey, bool showsTexts, List<Vector2> taken)
    {
        ulong now = match.GetMatchTimeMs();
        Texts.DropOldTexts();
        float stamina = StaminaRatio;
        slowValue = Math.Max(stamina, slowValue - slowBarSpeed * App.Delta);

        bool hasBall = !ownSide && match.GetPossessionPlayer() == player;
        if (isControlled && !wasControlled) nameUntil = now + nameStays;
        if (hasBall && !hadBall) nameUntil = now + holderStays;
        (wasControlled, hadBall) = (isControlled, hasBall);

        // A routine of his team has just made him stronger: for a moment his name shows who it is.
        isHelped = ownSide && player.Skills.FindActiveMarkedBuff() is { } granted
            && match.GetMatchClock() <= granted.startTime + helpStays;
        bool hasReason = IsWeakened() || isHelped || isStoryPlayer, staminaChanged = now < changeUntil;
        bool hasName = showsTexts && (hasReason || now < nameUntil && (isControlled || hasBall));
        bool hasStaminaBar = showsTexts && (isControlled && stamina < tiredThreshold || staminaChanged);
        bool hasText = showsTexts && Texts.HasAny;
        HeadBarStyle style = ChooseStyle(isControlled, switchKey != null, hasName, hasStaminaBar);
        bool isWanted = player.IsOnPitch() && (style != HeadBarStyle.None || hasText);
        if (!isWanted && widgets == null) return;
        if (UpdateFade(ref alpha, isWanted) <= 0)
        {
            ReturnWidgets();
            return;
        }
        widgets ??= (PlayerHeadBarWidgets)tips.GetTip(parent, TipKind.HeadBar);
        widgets.Root.Visible = Place2D(isControlled);
        FadeIfCrowded(taken);
        // The marker of the next player is small, so it stays visible even beside other texts.
        widgets.Root.Alpha = switchKey != null ? alpha : alpha * crowdingAlpha;
        // While the display fades out, its content stays as it was.
        if (!isWanted) return;
        UpdateText(ApplyHeadBarStyle(style, hasStaminaBar, stamina), isControlled, switchKey, hasName);
    }

    static HeadBarStyle ChooseStyle(bool isControlled, bool isNext, bool hasName, bool hasStaminaBar) =>
        isControlled ? HeadBarStyle.Self
        : isNext ? HeadBarStyle.NoBarAndName
        : hasName ? HeadBarStyle.BarAndName
        : hasStaminaBar ? HeadBarStyle.OnlyBar : HeadBarStyle.None;

    /// <summary>Updates marker and stamina bar. Returns the position above them.</summary>
    float ApplyHeadBarStyle(HeadBarStyle style, bool hasStaminaBar, float stamina)
    {
        float top = ApplyTag(style);
        if (UpdateFade(ref staminaAlpha, hasStaminaBar && !atEdge) > 0) return PutPlayerState(top, stamina);
        widgets!.barGroup.Visible = false;
        return top;
    }

    /// <summary>Whether an opponent's skill has just weakened the player. For a moment, the names of the skill and of the
    /// opponent then replace his own.</summary>
    bool IsWeakened()
    {
        // Ignore effects with a duration: they hit several players at once, and nobody could read so many texts.
        if (player.Skills.SkillHub?.Buffs.LatestDebuff is not { duration: 0 } buff
            || match.GetMatchClock() > buff.startTime + weaknessStays)
        {
            weakness = ("", "");
            return false;
        }
        if (weakness.Key == "" || weakness.Key != buff.key)
            weakness = (buff.key, $"{LTLocalization.GetText(buff.sourceTag)}, "
                + LuaFramework.Util.RemoveNumber(buff.sourcePlayerName));
        return true;
    }

    static float UpdateFade(ref float value, bool isWanted) =>
        value = Math.Clamp(value + (isWanted ? fadeInSpeed : -fadeOutSpeed) * App.Delta, 0, 1);

    /// <summary>Fades his text while a more important one is beside it, as both would be read as one line.</summary>
    void FadeIfCrowded(List<Vector2> taken)
    {
        // A text that has disappeared needs more space to come back, so that it does not flicker.
        float width = crowdingAlpha < 0.5f ? 124 : 110, height = crowdingAlpha < 0.5f ? 50 : 40;
        bool crowded = false;
        foreach (Vector2 position in taken)
            crowded |= Math.Abs(position.X - widgets!.Root.At.X) < width && Math.Abs(position.Y - widgets.Root.At.Y) < height;
        crowdingAlpha = Math.Clamp(crowdingAlpha + (crowded ? -fadeInSpeed : fadeOutSpeed) * App.Delta, 0, 1);
    }

    /// <summary>Moves the display above his head, or to the edge of the screen if he is out of view. Returns whether it is
    /// visible.</summary>
    bool Place2D(bool isControlled)
    {
        if (Camera.Main is not { } camera) return false;
        Vector3 head = view.GetHumanoidInfo().Bones[SHumanoidInfo.Neck].WorldPosition + new Vector3(0, aboveNeck, 0),
            screen = camera.ToScreen(head);
        Vector2 at = new Vector2(screen.X, screen.Y) / Canvas.PixelScale,
            size = new Vector2(App.Width, App.Height) / Canvas.PixelScale;
        // Points behind the camera are projected upside down.
        if (screen.Z < 0) at = new(size.X - at.X, size.Y * 2);
        atEdge = screen.Z < 0 || at.X < 8 || at.Y < 8 || at.X > size.X - 8 || at.Y > size.Y + 20;
        pixelsPerMetre = atEdge ? 0 : (screen.Y - camera.ToScreen(head + Vector3.UnitY).Y) / Canvas.PixelScale;
        if (!atEdge)
        {
            widgets!.Root.At = at;
            widgets.tagImage.Node.Angles = default;
            return true;
        }
        if (!isControlled) return false;
        Vector2 min = new(edge, above), max = size - new Vector2(edge, HasTouchControls ? buttons : below);
        Vector2 inside = Vector2.Clamp(at, min, max), offset = at - inside;
        widgets!.Root.At = inside;
        // The marker points down when it is above him.
        widgets.tagImage.Node.Angles = new(0, 0, MathF.Atan2(offset.X, offset.Y) * 180 / MathF.PI);
        return true;
    }

    float Lift(Vector3 position, float defaultHeight) => (position.Y - defaultHeight) * pixelsPerMetre;

    /// <summary>Updates the marker of the controlled player, or of the next one. Returns the position above it.</summary>
    float ApplyTag(HeadBarStyle style)
    {
        const float half = 5.5f;
        Image tag = widgets!.tagImage;
        tag.Visible = style is HeadBarStyle.Self or HeadBarStyle.NoBarAndName;
        if (!tag.Visible) return 0;
        (tag.Pages("tag").Index, tag.Color) = style == HeadBarStyle.Self ? (0, colour) : (1, Color.One);
        tag.At = new(0, atEdge ? 0 : -half - Lift(GameSettings.Instance.TagPos, TagHeight));
        return atEdge ? 0 : -2 * half - 4;
    }

    /// <summary>Updates the stamina bar. Returns the position above it.</summary>
    float PutPlayerState(float top, float stamina)
    {
        const float width = 44, height = 4;
        (widgets!.barGroup.Visible, widgets.barGroup.Alpha) = (true, staminaAlpha);
        float lift = ownSide ? Lift(GameSettings.Instance.BarPos, BarHeight)
            : Lift(GameSettings.Instance.OppoBarPos, OtherBarHeight);
        widgets.barGroup.At = new(-width / 2, top - height - lift);
        (widgets.mainSlider.Value, widgets.slowSlider.Fill) = (stamina, slowValue);
        widgets.fillImage.Color = stamina < exhaustedThreshold ? HudStyle.Red : Color.One;
        return top - height - 2;
    }

    /// <summary>Shows one text, the first that applies: a key hint, the player's action, a number, his name.</summary>
    void UpdateText(float top, bool isControlled, string? next, bool hasName)
    {
        top -= ownSide ? Lift(GameSettings.Instance.NamePos, NameHeight)
            : Lift(GameSettings.Instance.OppoNamePos, OtherNameHeight);
        bool isBehindScore = widgets!.Root.At.X < scoreRight && widgets.Root.At.Y + top < scoreBottom;
        GuideTip? tip = isBehindScore ? null : isControlled ? Tip : next is { Length: > 0 } ? new(next, "") : null;
        Texts.FlushTexts(widgets.itemTransform, tip != null || tipAlpha > 0 || atEdge || isBehindScore);
        widgets.tip.Visible = UpdateFade(ref tipAlpha, tip != null && !atEdge) > 0;
        widgets.tip.Alpha = isControlled ? tipAlpha : tipAlpha * crowdingAlpha;
        if (tipAlpha > 0) UpdateTip(top, tip ?? shownTip);
        // Never show the name together with another text, not even while that fades out.
        bool free = tipAlpha <= 0 && !Texts.IsShown;
        if (!free && !atEdge) nameAlpha = 0;
        Text words = widgets.itemText!;
        words.Visible = UpdateFade(ref nameAlpha, free && hasName && !isBehindScore || atEdge) > 0 && (free || atEdge);
        words.Alpha = nameAlpha;
        Texts.Place(top);
        if (words.Visible) PutPlayerBaseInfo(words, top);
    }

    void PutPlayerBaseInfo(Text words, float top)
    {
        const float height = 20, half = 110, beside = 14;
        words.Value = weakness.Words != "" ? weakness.Words : name;
        (words.Color, words.FontSize) = weakness.Words != "" ? (HudStyle.Red, 15) : isHelped ? (FloatingTipsManager.gainColor, 16)
            : ownSide ? (FloatingTipsManager.ownTextColor, 16) : (FloatingTipsManager.otherTextColor, 15);
        bool left = widgets!.Root.At.X < App.Width / Canvas.PixelScale / 2;
        words.Align = !atEdge ? Align.Center : left ? Align.Left : Align.Right;
        words.At = atEdge ? new(left ? beside : -beside - 2 * half, -height / 2) : new(-half, top - height);
    }

    void UpdateTip(float top, GuideTip tip)
    {
        const float cap = 28, gap = 9;
        Widget box = widgets!.tip;
        Text letter = box.Node.Require<Text>("letter"), word = box.Node.Require<Text>("word");
        if (shownTip != tip)
        {
            shownTip = tip;
            (letter.Value, word.Value) = (tip.Key, tip.Label);
            box.Node.Require<Image>("cap").Color = tip.Colour is { } kind ? PlayerKit.ToColor(kind) : plainKey;
            // Without a key, the label is on its own.
            float keyWidth = tip.Key == "" ? 0 : Math.Max(cap, KeyGuide.Measure(letter) + 16);
            float labelX = keyWidth == 0 ? 0 : keyWidth + gap;
            letter.Size = new(keyWidth, cap);
            foreach (string part in (string[])["hold", "cap", "shade"]) box.Node.Require<Image>(part).Size = letter.Size;
            word.At = new(labelX, 0);
            box.Size = new(tip.Label == "" ? keyWidth : labelX + KeyGuide.Measure(word), cap);
        }
        // A key to be tapped moves down and up; one to be held fills up.
        const float period = 0.8f, depth = 4;
        float t = (float)(App.Now % period) / period;
        box.At = new(-box.Size.X / 2, top - cap + (TipMotion == 0 ? depth * MathF.Max(0, MathF.Sin(t * MathF.Tau)) : 0));
        Image hold = box.Node.Require<Image>("hold");
        (hold.Visible, hold.Fill, hold.Color) = (TipMotion > 0, t, (tip.Colour == null ? colour : Color.One) with { W = 0.55f });
    }
}
