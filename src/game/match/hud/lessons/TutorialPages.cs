using Simulation;

namespace Game;

enum TutorialPage { FirstTouch, Shooting, Skill, Fatigue, CoachMode, Routine }

/// <summary>Displays pages that explain something in one or more steps. Meanwhile the match is paused and dark, except around the
/// user's player and the subject of the page.</summary>
public sealed class TutorialPages : MatchPart
{
    /// <summary>`minPageSeconds`: seconds before a key can close a page.</summary>
    const float minPageSeconds = 2, fadeSeconds = 0.25f, darkness = 0.68f;
    /// <summary>Rows of the table `TutorialGuide`, in the order of `TutorialPage`.</summary>
    static readonly int[] tutorialID = [2, 3, 4, 5, 6, 7];

    Widget? guidePage;
    Config.TutorialGuideDefine row = null!;
    int step;
    string title = "";
    ButtonFunction? button;
    Vector3 subject;
    float pageSeconds;

    internal bool IsOpen { get; private set; }

    /// <summary>Opens a page. `title` and `button` replace those in the table `TutorialGuide`. Returns false if that table has no
    /// such page.</summary>
    internal bool Open(TutorialPage page, string title, ButtonFunction? button)
    {
        int id = tutorialID[(int)page];
        if (match.Tables.GetTutorialGuideByID(id) is not { } found)
        {
            Log.Error("TutorialGuide 表不包含id = " + id); // no row with this id
            return false;
        }
        (row, this.button, step, pageSeconds, IsOpen) = (found, button, 0, 0, true);
        this.title = title != "" ? title : LTLocalization.GetText(row.TextTitle);
        subject = page == TutorialPage.Shooting
            ? match.GetLocalTeam().AttackedGoal.ToSceneVector() with { Y = 1 } : launch.Scene!.Ball.WorldPosition;
        SetGuidePage();
        launch.ProcessNum = 0;
        matchCamera?.SetStop(true);
        return true;
    }

    /// <summary>Continues with the next step of the page, after a click or a key. After the last step, the match goes
    /// on.</summary>
    void OnTouchUp()
    {
        if (++step < row.TextDetail.Split('|').Length)
        {
            SetGuidePage();
            // Later steps need less time: they are shorter, and the user knows how to continue.
            (pageSeconds, guidePage!.Alpha) = (minPageSeconds / 2, 1);
            launch.Controls.ClearPresses();
            return;
        }
        IsOpen = false;
        launch.ProcessNum = 3;
        matchCamera?.SetStop(false);
    }

    /// <summary>Shows the current step.</summary>
    void SetGuidePage()
    {
        string image = GetStep(row.Image);
        string[] text = LTLocalization.GetText(GetStep(row.TextDetail)).Split('\n');
        MakePage(GetKeyLabel(image), text[0], text.Length > 1 ? text[1] : "");
    }

    /// <summary>Returns the text of the current step. In the table, steps are separated by "|".</summary>
    string GetStep(string text) => text.Split('|') is var parts && step < parts.Length ? parts[step] : parts[^1];

    string GetKeyLabel(string image)
    {
        // The step about the dots of a routine shows no key. The next step shows the key that completes the routine.
        if (image == "dots") return "• • •";
        if (button is { } own) return keyGuide.TipFor(own);
        return Enum.TryParse("e_ButtonFunction_" + image, out ButtonFunction found) ? keyGuide.TipFor(found) : KeyGuide.AutoKey;
    }

    void MakePage(string key, string head, string text)
    {
        guidePage?.Node.Destroy();
        guidePage = Assets.Make("ui://Match/Page", main.Node)!.Require<Widget>();
        guidePage.Size = main.Size;
        // Draw the page behind the scoreboard, so that the scoreboard stays bright.
        guidePage.Node.Index = main.Node.Require<Node>("MatchItem").Index;
        SHumanoidInfo? rig = launch.Scene!.Find(match.GetUserPlayer())?.GetHumanoidInfo();
        Vector2 playerPosition = ToPanelPosition(rig?.Bones[SHumanoidInfo.Spine].WorldPosition ?? subject);
        guidePage.Node.Require<Image>("dark").Texture =
            MakeDarkness([(playerPosition, new(125, 125)), (ToPanelPosition(subject), new(150, 120))]);
        Node words = guidePage.Node.Require<Node>("words");
        // Put the text on the side where the player is not.
        Vector2 size = main.Size;
        bool left = playerPosition.X > size.X / 2 && playerPosition.Y > size.Y - 340;
        const float edge = 24, width = 480;
        words.Require<Widget>().At = new(left ? 64 : size.X - width - edge, size.Y - 220);
        words.Require<Image>("bar").Color = style.Colour;
        words.Require<Text>("head").Value = head;
        words.Require<Text>("text").Value = text;
        Text letter = words.Require<Text>("letter"), name = words.Require<Text>("title");
        letter.Value = key;
        float cap = key == "" ? 0 : Math.Max(64, KeyGuide.Measure(letter) + 28);
        letter.Size = words.Require<Image>("cap").Size = new(cap, 64);
        name.Value = title;
        name.At = name.At with { X = cap == 0 ? 0 : cap + 22 };
        // Long titles shrink before they leave the window.
        name.Size = name.Size with { X = width - name.At.X };
        guidePage.Visible = true;

        static Vector2 ToPanelPosition(Vector3 position)
        {
            Vector3 screen = Camera.Main?.ToScreen(position) ?? default;
            return new Vector2(screen.X, screen.Y) / Canvas.PixelScale;
        }
    }

    /// <summary>Creates a dark image with some lights, small enough to become soft when it is stretched over the window.
    /// `lights`: ellipses that stay bright, in design pixels.</summary>
    static Texture MakeDarkness(ReadOnlySpan<(Vector2 At, Vector2 Radius)> lights)
    {
        const int scale = 10;
        Vector2 size = new Vector2(App.Width, App.Height) / Canvas.PixelScale;
        int width = (int)size.X / scale, height = (int)size.Y / scale;
        Texture made = new(width, height) { HasMipmaps = false, Repeats = false };
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
            {
                float light = 0;
                foreach (var (at, radius) in lights)
                {
                    float distance = ((new Vector2(x + 0.5f, y + 0.5f) * scale - at) / radius).Length();
                    float shade = Math.Clamp((distance - 0.35f) / 0.9f, 0, 1);
                    light = Math.Max(light, 1 - shade * shade * (3 - 2 * shade));
                }
                float alpha = darkness * (1 - light);
                int pixel = (y * width + x) * 4;
                (made.Pixels[pixel], made.Pixels[pixel + 1], made.Pixels[pixel + 2], made.Pixels[pixel + 3]) =
                    ((byte)(11 * alpha), (byte)(17 * alpha), (byte)(28 * alpha), (byte)(255 * alpha));
            }
        made.MarkChanged();
        return made;
    }

    internal override void UpdateWidgets(bool live)
    {
        if (guidePage == null) return;
        guidePage.Alpha = MoveTowards(guidePage.Alpha, IsOpen ? 1 : 0, 1 / fadeSeconds);
        if (!IsOpen)
        {
            if (guidePage.Alpha > 0) return;
            guidePage.Node.Destroy();
            guidePage = null;
            return;
        }
        pageSeconds += App.Delta;
        // Keys pressed while the user reads are ignored. The key that closes the page also counts in the match.
        if (pageSeconds < minPageSeconds || hud.Menu.HasKeys) launch.Controls.ClearPresses();
        else if (launch.Controls.IsAnythingPressed || hud.IsConfirmed || Input.Pressed("mouse:Left")) OnTouchUp();
    }
}
