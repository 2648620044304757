namespace LuaFramework;

/// <summary>Functions for scripts: access to the managers, messages, and simple shapes.</summary>
public static class LuaHelper
{
    const float cos30 = 0.8660254f;

    static T? Manager<T>(string name) where T : Manager => AppFacade.Instance.GetManager<T>(name);

    public static MainManager? GetMainManager() => MainManager.Instance;
    public static PanelManager? GetPanelManager() => Manager<PanelManager>("PanelManager");
    public static AtlasManager? GetAtalsManager() => Manager<AtlasManager>("AtalsManager");
    public static ResourceManager? GetResManager() => Manager<ResourceManager>("ResourceManager");
    public static NetworkManager? GetNetManager() => Manager<NetworkManager>("NetworkManager");
    public static SoundManager? GetSoundManager() => Manager<SoundManager>("SoundManager");
    public static ObjectPoolManager? GetObjectPoolManager() => Manager<ObjectPoolManager>("ObjectPoolManager");
    public static ConfigManager? GetConfigManager() => Manager<ConfigManager>("ConfigManager");
    public static GuideManager? GetGuideManager() => Manager<GuideManager>("GuideManager");
    public static GameSDKManager? GetGameSDKManager() => Manager<GameSDKManager>("GameSDKManager");
    public static PlayerModelManager? GetPlayerModelManager() => Manager<PlayerModelManager>("PlayerModelManager");
    public static MatchDataManager? GetMatchDataManager() => Manager<MatchDataManager>("MatchDataManager");
    public static LevelManager? GetLevelManager() => Manager<LevelManager>("LevelManager");
    public static GameSettings GetMatchSetting() => GameSettings.Instance;
    public static CardDragDropManager GetDragDropManagerInst() => CardDragDropManager.inst;
    public static CardDragDropManager GetCardDragDropManagerInst() => CardDragDropManager.inst;

    /// <summary>Returns a class by its name, or null if scripts cannot use it.</summary>
    public static Type? GetType(string name) => ScriptClasses.Find(name[(name.LastIndexOf('.') + 1)..]);

    /// <summary>Returns the parent of all panels.</summary>
    public static Node? GetGRootInst() => App.FindByTag("GuiCamera");

    /// <summary>Loads a layout, a texture or a sound.</summary>
    public static object? ResourcesLoad(string path) =>
        Assets.Has<Layout>(path) ? Assets.Load<Layout>(path) : Assets.Has<Texture>(path) ? Assets.Load<Texture>(path)
        : Assets.Has<Sound>(path) ? Assets.Load<Sound>(path) : null;

    /// <summary>Creates what a layout describes. In a panel, it is fitted to the window as the panel is.</summary>
    public static Node Instantiate(Layout template, Node? parent = null) => template.Make(parent);

    public static void SendMessageCommand(string name) => AppFacade.Instance.SendMessageCommand(name);
    public static void SendMessageCommand(string name, int body) => AppFacade.Instance.SendMessageCommand(name, body);
    public static void SendMessageCommand(string name, ScriptTable body) => AppFacade.Instance.SendMessageCommand(name, body);

    /// <summary>Fetches the user agreement (0) or the privacy notice (1). Empty if the server does not respond.</summary>
    public static void ReadAgreement(int which, Action<string> read)
    {
        GetPanelManager()?.Run(Read());

        IEnumerator<Wait> Read()
        {
            const string wait = "ReadAgreement";
            AppFacade.Instance.SendMessageCommand(NotiConst.Show_Wait, wait);
            Task<string> response = ServerWeb.DownloadAgreement(which);
            yield return response;
            AppFacade.Instance.SendMessageCommand(NotiConst.Close_Wait, wait);
            read(response.IsCompletedSuccessfully ? response.Result : "");
        }
    }

    public static void OnCallLuaFunc(ByteBuffer data, Action<ByteBuffer>? func)
    {
        func?.Invoke(data);
        Log.Warn($"OnCallLuaFunc length:>>{data.ToBytes().Length}");
    }

    public static void OnJsonCallFunc(string text, Action<string>? func)
    {
        Log.Warn($"OnJsonCallback data:>>{text} lenght:>>{text.Length}");
        func?.Invoke(text);
    }

    /// <summary>Binds the second track of the timeline to this head.</summary>
    public static void ChangePlayerShowHead(Director director, Node head)
    {
        if (director.Timeline?.Tracks is [_, { } second, ..]) director.Bind(second, head);
    }

    static readonly System.Runtime.CompilerServices.ConditionalWeakTable<Widget, Portrait> portraits = [];

    /// <summary>Shows a player's portrait, as large as its widget.</summary>
    public static void ShowPortrait(Widget widget, Simulation.PlayerData player, Color teamColor) =>
        portraits.GetValue(widget, static at => new(at.Node, at.Size.Y)).Show(player, teamColor);

    /// <summary>Draws a radar chart of six values from 0 to 1, in the children "n1" to "n6". `size`: its radius.</summary>
    public static void DrawRadarChart(Widget parent, float size, float[] values, Color startColor, Color endColor)
    {
        if (values.Length < 6) throw new ArgumentException($"A radar chart has six values, not {values.Length}.");
        Vector2[] directions =
            [new(0, -1), new(cos30, -0.5f), new(cos30, 0.5f), new(0, 1), new(-cos30, 0.5f), new(-cos30, -0.5f)];
        for (int i = 0; i < 6; i++)
        {
            int next = (i + 1) % 6;
            DrawTriangle(parent, default, directions[i] * values[i] * size, directions[next] * values[next] * size, startColor,
                endColor, endColor, i + 1);
        }
    }

    /// <summary>Draws a triangle in the child "n" + `index`.</summary>
    public static void DrawTriangle(Widget parent, Vector2 a, Vector2 b, Vector2 c, Color colorA, Color colorB, Color colorC,
        int index) =>
        parent.Node.Require<Image>($"n{index}").Shape = [(a, colorA), (b, colorB), (c, colorC)];

    /// <summary>Draws a polygon. `distances`: from the centre to each corner, relative to the radius. `rotation` in
    /// degrees.</summary>
    public static void DrawRegularPolygon(Image shape, int sides, float lineSize, Color centerColor, Color lineColor,
        Color fillColor, float rotation, float[] distances)
    {
        if (sides < 3) throw new ArgumentException($"A polygon has at least three sides, not {sides}.");
        Vector2 middle = shape.Size / 2;
        float radius = MathF.Min(middle.X, middle.Y);
        Vector2[] corners = new Vector2[sides];
        for (int i = 0; i < sides; i++)
        {
            float angle = rotation * MathF.PI / 180 + i * MathF.Tau / sides;
            corners[i] =
                middle + new Vector2(MathF.Cos(angle), MathF.Sin(angle)) * radius * (i < distances.Length ? distances[i] : 1);
        }
        shape.Shape = [(middle, centerColor), .. corners.Select(corner => (corner, fillColor)), (corners[0], fillColor)];
        for (int i = 0; i < sides; i++)
        {
            string name = "line" + i;
            Image? line = shape.Node.Find<Image>(name);
            if (lineSize <= 0) line?.Node.Destroy();
            else
            {
                line ??= new Node(name, shape.Node).Add<Image>(image => (image.At, image.Touchable) = (default, false));
                line.Color = lineColor;
                DrawLine(line, corners[i], corners[(i + 1) % sides], lineSize);
            }
        }
    }

    /// <summary>Draws a line with round ends.</summary>
    public static void DrawLine(Image graph, Vector2 from, Vector2 to, float width)
    {
        const int steps = 6;
        float direction = MathF.Atan2(to.Y - from.Y, to.X - from.X) - MathF.PI / 2;
        var shape = new (Vector2, Color)[2 * (steps + 1)];
        for (int i = 0; i < shape.Length; i++)
        {
            bool isEnd = i <= steps;
            float angle = direction + (isEnd ? i : i - 1) * MathF.PI / steps;
            shape[i] = ((isEnd ? to : from) + new Vector2(MathF.Cos(angle), MathF.Sin(angle)) * width / 2, Color.One);
        }
        graph.Shape = shape;
    }
}
