/*
 * Shows animation clips on a player model, and prints bone positions without a window. Run finds
 * the clip by name among the text files and lets AnimationViewer play it; a number goes to
 * RunByNumber, where AnimatorStart plays the clip from the library instead and the viewer supplies
 * just the scene. In the viewer, LoadClip sets the state that OnUpdate turns into pose, ball,
 * label and slider, and keys, slider and buttons change that same state. AnimationViewerFilePicker
 * hands the index of a chosen name back to LoadClip.
 */
using Simulation;

namespace Game;

/// <summary>`./play clip NAME`, or the clip's number in the library: loops a clip, with the ball where the clip expects it.
/// Without a name, the user chooses from a list. Space pauses; the slider and Left and Right go through the frames, Up and Down
/// through the clips; L opens the list; R orbits the camera, as does dragging with the right mouse button; T shows a motion
/// trail. `--frame N --picture FILE.png` saves a screenshot of a frame, `--frame N --bones` prints its bone positions.</summary>
sealed class AnimationViewer : Component
{
    SHumanoidInfo rig = null!;
    BodyPose pose = null!;

    Node ball = null!, pivot = null!;
    AutoRotation autoOrbit = null!;
    Text clipNameLabel = null!;
    Widget playButton = null!;
    Slider scrubSlider = null!;
    AnimationViewerFilePicker picker = null!;
    /// <summary>
    /// Sorted names of the clip files. clipIndex and the picker's choices are positions in this
    /// array, not clip numbers of the library.
    /// </summary>
    string[] names = [];
    SceneBattleResManager? texts;
    /// <summary>
    /// ballFrame is the frame of the clip's first ball point, or -1 if it has none.
    /// </summary>
    int clipIndex, currentFrame, ballFrame;
    bool paused, showsTrail;
    /// <summary>
    /// Stays null when a clip is played by number; OnUpdate then does nothing.
    /// </summary>
    AnimClip clip = null!;

    public static int Run(string[] arguments)
    {
        string folder = Path.Combine(GameContent.FindFolder(), "Animations");
        string[] names =
            [.. Directory.EnumerateFiles(folder).Select(file => Path.GetFileNameWithoutExtension(file)!)
                .Order(StringComparer.Ordinal)];
        // A first argument that begins with a dash is an option, so no name was given and the
        // options start at 0 instead of 1.
        string clipName = arguments is [['-', ..], ..] or [] ? "" : arguments[0];
        CommandLine given = new("clip", arguments[(clipName == "" ? 0 : 1)..]);
        int frame = given.Number("--frame", 0);
        string screenshotFile = given.Text("--picture") ?? "";
        bool bones = clipName != "" && given.Has("--bones");
        if (!given.IsValid()) return 2;
        int index = Array.FindIndex(names, name => name == clipName);
        // The searches go from strict to loose: exact name, beginning, number, then any part of
        // the name. So "12" means a clip whose name begins with 12 if there is one, and clip
        // number 12 otherwise.
        if (index < 0) index = Array.FindIndex(names, name => name.StartsWith(clipName, StringComparison.OrdinalIgnoreCase));
        if (index < 0 && int.TryParse(clipName, out int number)) return RunByNumber(number, frame, screenshotFile, bones);
        if (index < 0) index = Array.FindIndex(names, name => name.Contains(clipName, StringComparison.OrdinalIgnoreCase));
        if (index < 0)
        {
            Console.Error.WriteLine($"No clip has this name. Use one of these, or part of it:\n{string.Join('\n', names)}");
            return 2;
        }
        // The table is calculated from the library's clip of the same name, so no window is
        // needed. If the library has none, the viewer opens instead.
        if (bones && GameContent.Instance.Animations.GetClips().Find(clip => clip.GetName() == names[index]) is { } found)
            return BoneTable.Print(found, frame);
        if (!PlayCommand.OpenWindow()) return 1;
        AnimationViewer viewer = new Node("viewer").Add<AnimationViewer>();
        viewer.names = names;
        viewer.texts = AppFacade.Instance.AddManager<SceneBattleResManager>("SceneBattleResManager");
        viewer.texts.LoadAnimText();
        // Needs names and texts, which are set above, and the pose and ball that OnCreate has
        // made.
        viewer.LoadClip(index);
        if (clipName == "") viewer.OpenClipFile();
        if (screenshotFile != "")
        {
            // Comes after LoadClip, which sets the frame to 0 and starts playback. Pausing holds
            // the wanted frame until the screenshot is taken.
            viewer.currentFrame = frame;
            viewer.paused = true;
            viewer.After(0.2f, () => App.SaveScreenshot(screenshotFile, _ => App.Quit()));
        }
        App.Run();
        return 0;
    }

    /// <summary>Plays a clip by its number in the library, as tables and logs refer to it.</summary>
    static int RunByNumber(int number, int frame, string screenshotFile, bool bones)
    {
        AnimationLibrary library = GameContent.Instance.Animations;
        if (number < 0 || number >= library.GetClips().Count)
        {
            Console.Error.WriteLine($"Clip numbers range from 0 to {library.GetClips().Count - 1}.");
            return 2;
        }
        if (bones) return BoneTable.Print(library.GetClip(number), frame);
        if (!PlayCommand.OpenWindow()) return 1;
        AnimationViewer viewer = new Node("viewer").Add<AnimationViewer>();
        // These controls act on the viewer's own clip, which isn't loaded here.
        viewer.scrubSlider.Visible = viewer.playButton.Visible = viewer.picker.Button.Visible = false;
        viewer.clipNameLabel.Value = $"{number}   {library.GetClip(number).GetName()}";
        // AnimatorStart moves the viewer's rig in place of the viewer; two writers on one rig
        // would overwrite each other.
        viewer.Node.Add<AnimatorStart>(start =>
            (start.hi, start.library, start.clip, start.currentFrame, start.isPaused) =
                (viewer.rig, library, number, frame, screenshotFile != ""));
        if (screenshotFile != "") viewer.After(0.2f, () => App.SaveScreenshot(screenshotFile, _ => App.Quit()));
        App.Run();
        return 0;
    }

    protected override void OnCreate()
    {
        // Sets the pace together with the step of 3 in OnUpdate: 30 updates a second show 90 clip
        // frames. AnimatorStart goes on by 1 and so takes three times as long.
        App.Rate = 30;
        // The camera keeps its height when the player jumps.
        pivot = new("middle");
        pivot.Add<KeepHeight>().height = 0;
        // Off until R is pressed. The camera hangs on this node, so turning the node swings the
        // camera round the player, once in 360 / 45 = 8 seconds.
        autoOrbit = pivot.Add<AutoRotation>(x => (x.speed, x.Enabled) = (45, false));
        Node cameraNode = new("camera", pivot) { Angles = new(0, -30, 0) };
        cameraNode.Add<Camera>().Fov = 40;
        cameraNode.Add<MainCamera>(orbit => (orbit.distance, orbit.pitch) = (4.7f, -8));
        new Node("sun") { Angles = new(47, 38, 0) }.Add<Light>();
        MakeModel("pitch", "Scene/pitch", new() { Shader = "Pitch", Texture = Assets.Load<Texture>("Scene/grass") });
        ball = MakeModel("Ball", "Scene/ball", new() { Shader = "Ball", Texture = Assets.Load<Texture>("Scene/ball") });
        (ball.Scale, ball.Active) = (GameDefines.kBallNormalScale, false);
        Node model = Assets.Make("PlayerModel/Outfield_Low_HQ", Node) ?? new Node("model", Node);
        Model? face = Assets.Make("PlayerModel/Head/Low/default/Prefab/default", model.Find<Node>("Position"))?.Find<Model>();
        if (face != null) face.Material.Color = new(0.85f, 0.63f, 0.49f, 1);
        // Uses the rig information that the model brings, and adds it just where it is missing.
        rig = model.Find<SHumanoidInfo>() ?? model.Add<SHumanoidInfo>();
        pose = new();
        pose.Attach(rig);
        Assets.Make("ClipTrail");

        Node panel = Assets.Load<Layout>("ui://ClipViewer/Main")!.MakeCanvas(App.Root);
        clipNameLabel = panel.Require<Text>("AnimName");
        playButton = panel.Require<Widget>("PlayBtn");
        playButton.Clicked = TogglePlay;
        scrubSlider = panel.Require<Slider>("Slider");
        scrubSlider.Changed = () => Seek(scrubSlider.Value);
        picker = panel.Require<Node>("files").Add<AnimationViewerFilePicker>();
        picker.Button = panel.Require<Widget>("LoadBtn");
        picker.Button.Clicked = OpenClipFile;
    }

    void OpenClipFile() => picker.Open(names, LoadClip);

    void TogglePlay() => paused = !paused;

    /// <summary>Pauses at the position to which the user has dragged the slider. Not called when playback moves the
    /// slider.</summary>
    void Seek(float value)
    {
        paused = true;
        // The reverse of what OnUpdate does for the slider: at 0.37 of 90 frames, 33.3 is cut to
        // frame 33.
        currentFrame = (int)(clip.GetFrameCount() * value);
    }

    static Node MakeModel(string name, string mesh, Material material)
    {
        Node node = new(name);
        // The name matters here: the node called "Ball" alone gets Casts, so renaming it changes
        // how it is drawn.
        node.Add<Model>(model => (model.Mesh, model.Material, model.Casts) = (Assets.Load<Mesh>(mesh), material, name == "Ball"));
        return node;
    }

    void LoadClip(int next)
    {
        // Wraps round at both ends, for Up and Down: with 40 clips, -1 becomes 39 and 40 becomes
        // 0.
        clipIndex = (next + names.Length) % names.Length;
        clip = new AnimClip(names[clipIndex]);
        // Added before the text is parsed, while the ball points are read after it; keep this
        // order.
        clip.AddExtension("football", new AnimationExtensionTable(clip));
        // Prefers the text that the manager has loaded, and reads the file if there is no manager
        // or it lacks the clip.
        clip.ParseFromTextAsset(names[clipIndex], texts?.GetAnimTextAsset().GetValueOrDefault("Animations/" + names[clipIndex])
            ?? File.ReadAllText(Path.Combine(GameContent.FindFolder(), "Animations", names[clipIndex] + ".txt")));
        // Reset first, or a clip without a ball would show the ball of the clip before it.
        ballFrame = -1;
        if (clip.BallPoints.TryGetFirstEntry(out FixVector3 point, out int frame))
        {
            ballFrame = frame;
            ball.Position = point.ToSceneVector();
        }
        currentFrame = 0;
        paused = false;
        // Clears what the last clip left in the pose, so that it doesn't carry over.
        pose.Reset();
    }

    void ToggleTrail()
    {
        showsTrail = !showsTrail;
        // Stops the trail in both cases, so that a new one starts afresh on the current rig.
        MotionTrail.Instance?.StopTrail(TrailMode.Trail);
        MotionTrail.Instance?.SetTarget(rig.Node);
        if (showsTrail) MotionTrail.Instance?.StartTrail(TrailMode.Trail);
    }

    protected override void OnUpdate()
    {
        if (clip == null) return;
        int frames = clip.GetFrameCount();
        // While the list is open, letters belong to its filter: typing an "r" must not start the
        // orbit.
        if (!picker.IsOpen) HandleKeys(frames);
        pose.ApplyPoseToBones(new(clip, currentFrame * 10, default));
        // After the pose, which may have moved the player, so that the camera doesn't lag an
        // update behind.
        pivot.Position = rig.Node.Position;
        // Playback goes in steps of 3, so it may skip the exact frame; a distance of 1 makes up
        // for that. For ball frame 50, playback passes 48 and 51, and 51 shows the ball. When
        // paused, the ball stays visible at any frame, to compare it with the pose.
        ball.Active = ballFrame >= 0 && Math.Abs(currentFrame - ballFrame) <= 1 || paused && ballFrame >= 0;
        clipNameLabel.Value = $"{names[clipIndex]}   {currentFrame}/{frames - 1}";
        scrubSlider.Value = currentFrame / (float)frames;
        playButton.Title = paused ? "Play" : "Pause";
        if (paused) return;
        currentFrame += 3;
        // In a clip of 100 frames, 99 is followed by 102, which is past the end and starts again
        // at 0.
        if (currentFrame > frames) currentFrame = 0;
    }

    void HandleKeys(int frames)
    {
        if (Input.Pressed("key:Space")) TogglePlay();
        if (Input.Pressed("key:L")) OpenClipFile();
        if (Input.Pressed("key:R")) autoOrbit.Enabled = !autoOrbit.Enabled;
        if (Input.Pressed("key:T")) ToggleTrail();
        if (Input.Pressed("key:Up")) LoadClip(clipIndex - 1);
        if (Input.Pressed("key:Down")) LoadClip(clipIndex + 1);
        // Left and Right together cancel out and count as no step, so they don't pause either.
        int step = (Input.Pressed("key:Right") ? 1 : 0) - (Input.Pressed("key:Left") ? 1 : 0);
        if (step == 0) return;
        paused = true;
        // Stops at the first and last frame, unlike playback, which starts over.
        currentFrame = Math.Clamp(currentFrame + step, 0, frames - 1);
    }
}

/// <summary>A list of clips to choose from. Typing filters it by name; Escape closes it without a choice.</summary>
sealed class AnimationViewerFilePicker : Component
{
    Text filter = null!;
    ListView list = null!;
    string[] names = [];
    /// <summary>
    /// For each row of the list, the index of its name in names. With a filter, row 0 may stand for
    /// name 17, so a row has to go through this array before it is handed on.
    /// </summary>
    int[] matches = [];
    Action<int> pick = null!;

    /// <summary>The button that opens the list.</summary>
    internal Widget Button { get; set; } = null!;
    /// <summary>
    /// The panel's visibility is the whole state, so hiding the panel is enough to close the list.
    /// </summary>
    internal bool IsOpen => Panel.Visible;

    Widget Panel => Node.Require<Widget>();

    protected override void OnCreate()
    {
        (filter, list) = (Node.Require<Text>("filter"), Node.Require<ListView>("list"));
        filter.Changed = Fill;
        list.Render = (row, shown) => shown.Title = names[matches[row]];
        list.Chosen = _ => Pick(list.Selected);
    }

    /// <summary>Opens the list. `pick` receives the index of the chosen name.</summary>
    internal void Open(string[] names, Action<int> pick)
    {
        (this.names, this.pick) = (names, pick);
        (Panel.Visible, filter.Value) = (true, "");
        // Needs the names and the emptied filter from above. Called directly, so that the rows are
        // right even if setting the filter's value raises no change.
        Fill();
        filter.Focused = true;
    }

    void Fill()
    {
        // Ignores case, and an empty filter keeps all names. The array is replaced before the row
        // count, as rows are rendered from it.
        matches = [.. Enumerable.Range(0, names.Length)
            .Where(i => names[i].Contains(filter.Value, StringComparison.OrdinalIgnoreCase))];
        list.Count = matches.Length;
        list.Scroll = default;
    }

    void Pick(int row)
    {
        Panel.Visible = false;
        // As uint, -1 turns into a huge number, so one comparison refuses both no selection and a
        // row past the end, such as Enter when nothing matches.
        if ((uint)row < (uint)matches.Length) pick(matches[row]);
    }

    protected override void OnUpdate()
    {
        if (!IsOpen) return;
        if (Input.Pressed("key:Escape")) Panel.Visible = false;
        else if (Input.Pressed("key:Enter") && Focus.Now == filter) Pick(0);
    }
}

/// <summary>Loops a clip of the library one clip frame at a time, slowly enough to see every flaw.</summary>
sealed class AnimatorStart : Component
{
    public SHumanoidInfo hi = null!;
    public AnimationLibrary library = null!;
    /// <summary>Index of the clip in the library.</summary>
    public int clip = 914;

    internal int currentFrame;
    /// <summary>Holds the current frame, for a screenshot.</summary>
    internal bool isPaused;

    readonly BodyPose pose = new();

    /// <summary>
    /// Not earlier, because hi is filled in by whoever adds this component.
    /// </summary>
    protected override void OnStart() => pose.Attach(hi);

    protected override void OnUpdate()
    {
        AnimClip shown = library.GetClip(clip);
        pose.ApplyPoseToBones(new(shown, currentFrame * 10, default));
        // When paused, the increment isn't evaluated at all, so the frame stays as it was set.
        if (!isPaused && ++currentFrame > shown.GetFrameCount()) currentFrame = 0;
    }
}
