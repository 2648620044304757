using System.Reflection;
using Simulation;

namespace LuaFramework;

/// <summary>The classes of the game that scripts can use, with all their public members.
///
/// To add a class, add one line here. To add a member, declare it in its class. Scripts use the same names.
/// Methods for scripts take and return plain types: numbers, strings, lists, ScriptTable for records, delegates for callbacks,
/// enums (a script passes the name or the number). They return lists instead of filling them. Spans, tuples and ref parameters
/// are not supported. Prefer managers to general utility classes: every script can do whatever a listed class can do.</summary>
static class ScriptClasses
{
    static readonly Type[] all =
    [
        // Engine
        typeof(Input), typeof(Focus), typeof(Maths),
        typeof(Node), typeof(Component), typeof(Routine), typeof(Tween), typeof(Motions), typeof(Ease),
        typeof(Widget), typeof(Canvas), typeof(Text), typeof(Image), typeof(Slider), typeof(ListView), typeof(Pages),
        typeof(Engine.Pointer), typeof(PointerStep),
        typeof(Camera), typeof(Texture), typeof(Speaker), typeof(Sound),
        typeof(Vector2), typeof(Vector3), typeof(Color),

        // Application framework
        typeof(AppConst), typeof(NotiConst), typeof(LuaHelper), typeof(LuaManager), typeof(LuaLooper), typeof(Util),
        typeof(ConfigManager), typeof(ObjectPoolManager),

        // The next match, and line-ups
        typeof(GameSettings), typeof(GameFlowState), typeof(MatchDataManager), typeof(TeamdataFileMgr), typeof(MatchStatistics),
        typeof(MatchEndType), typeof(TeamData), typeof(PlayerData), typeof(CoachData), typeof(FormationEntry), typeof(TechInfo),
        typeof(TechSlotInfo), typeof(TeamExtraData), typeof(TacticParamTable), typeof(TeamTacticParam),
        typeof(CoachTacticRoutineInfo), typeof(PlayerRole), typeof(PlayerRoleDefine), typeof(SFix), typeof(SVector3),

        // Panels
        typeof(KeyChoice),
        typeof(PanelManager), typeof(UIManager), typeof(View), typeof(MessageBox), typeof(LuaBehaviour), typeof(AtlasManager),
        typeof(ResourceManager), typeof(SoundManager),
        typeof(TimerManager), typeof(TimerInfo), typeof(LTLocalization), typeof(CardDragDropManager), typeof(UGUISelector),
        typeof(TweenUtils),

        // Start, updates, the connection to the server, and changes of the scene
        typeof(MainManager), typeof(GameSDKManager), typeof(GameManager), typeof(ProgramUpdate), typeof(NetworkManager),
        typeof(ByteBuffer), typeof(Server.MessageId), typeof(FriendCode),
        typeof(LevelManager), typeof(ServerInfo), typeof(ThreadManager), typeof(ThreadEvent),

        // The club
        typeof(MenuStage), typeof(PlayerModelManager), typeof(PlayerModelInfo), typeof(PlayerHumanoidInfo), typeof(TeamLook),
        typeof(ClubLineUp), typeof(LineUpCheck), typeof(CoachMoves), typeof(TeamReport),
        typeof(MapView), typeof(MapWayPoint), typeof(LeagueMap), typeof(DrawCardVideo),

        // Guides and story
        typeof(GuideManager), typeof(GuideDataInfo), typeof(DialogueHelper), typeof(ActorAnimatorController), typeof(Director),
        typeof(PlayTimeline),
    ];

    /// <summary>Static methods that a class has for scripts only.</summary>
    static readonly Dictionary<Type, Type> scriptMethods = new()
    {
        [typeof(TeamData)] = typeof(LineUpScripts.ForTeamData), [typeof(PlayerData)] = typeof(LineUpScripts.ForPlayerData),
        [typeof(CoachData)] = typeof(LineUpScripts.ForCoachData),
    };

    static readonly Dictionary<string, Type> names = all.ToDictionary(NameOf);
    static readonly HashSet<Type> listed = [.. all];

    /// <summary>Whether scripts can use a class. Tables and their rows are included: scripts have no names for these types, but
    /// get them from `ConfigManager`.</summary>
    internal static bool Has(Type type) => listed.Contains(type) || type is { Namespace: nameof(Config), IsGenericType: false };
    internal static Type? Find(string name) => names.GetValueOrDefault(name);
    internal static string NameOf(Type type) => type == typeof(Color) ? "Color" : type.Name;

    internal static IEnumerable<MethodInfo> GetScriptMethods(Type type)
    {
        for (Type? at = type; at != null; at = at.BaseType)
            if (scriptMethods.TryGetValue(at, out Type? joined))
                foreach (MethodInfo method in joined.GetMethods(BindingFlags.Static | BindingFlags.Public)) yield return method;
    }
}
