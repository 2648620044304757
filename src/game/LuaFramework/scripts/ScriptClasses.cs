using System.Reflection;
using Simulation;

namespace LuaFramework;

/// <summary>The game's classes that scripts reach, each with all its public members.
///
/// A new class: add one line here. Its name is what scripts write. A new member: write it in its class.
/// What a script is to call takes and gives plain types: numbers, texts, lists, ScriptTable for records, delegates for
/// call-backs, enumerations for kinds (a script writes the name or the number). Give a list back, never fill one.
/// Spans, tuples and ref do not travel. List managers, not tools: whatever such a class can do, every script can.</summary>
static class ScriptClasses
{
    static readonly Type[] all =
    [
        // The engine
        typeof(Input), typeof(Focus), typeof(Maths),
        typeof(Node), typeof(Component), typeof(Routine), typeof(Tween), typeof(Motions), typeof(Ease),
        typeof(Widget), typeof(Canvas), typeof(Text), typeof(Image), typeof(Slider), typeof(ListView), typeof(Pages),
        typeof(Engine.Pointer), typeof(PointerStep),
        typeof(Camera), typeof(Texture), typeof(Speaker), typeof(Sound),
        typeof(Vector2), typeof(Vector3), typeof(Color),

        // The frame of the game
        typeof(AppConst), typeof(NotiConst), typeof(LuaHelper), typeof(LuaManager), typeof(LuaLooper), typeof(Util),
        typeof(ConfigManager), typeof(ObjectPoolManager),

        // The next match and what is kept of line-ups
        typeof(GameSettings), typeof(GameFlowState), typeof(MatchDataManager), typeof(TeamdataFileMgr), typeof(MatchStatistics),
        typeof(MatchEndType), typeof(TeamData), typeof(PlayerData), typeof(CoachData), typeof(FormationEntry), typeof(TechInfo),
        typeof(TechSlotInfo), typeof(TeamExtraData), typeof(TacticParamTable), typeof(TeamTacticParam),
        typeof(CoachTacticRoutineInfo), typeof(PlayerRole), typeof(PlayerRoleDefine), typeof(SFix), typeof(SVector3),

        // Panels and what they need
        typeof(KeyChoice),
        typeof(PanelManager), typeof(UIManager), typeof(View), typeof(MessageBox), typeof(LuaBehaviour), typeof(AtlasManager),
        typeof(ResourceManager), typeof(SoundManager),
        typeof(TimerManager), typeof(TimerInfo), typeof(LTLocalization), typeof(CardDragDropManager), typeof(UGUISelector),
        typeof(TweenUtils),

        // Signing in, and the line to the server
        typeof(MainManager), typeof(GameSDKManager), typeof(GameManager), typeof(NetworkManager), typeof(ByteBuffer),
        typeof(Server.MessageId), typeof(FriendCode),
        typeof(LevelManager), typeof(ServerInfo), typeof(ThreadManager), typeof(ThreadEvent), typeof(DrawCardVideo),

        // The club
        typeof(MenuStage), typeof(PlayerModelManager), typeof(PlayerModelInfo), typeof(PlayerHumanoidInfo), typeof(TeamLook),
        typeof(ClubLineUp),
        typeof(MapView), typeof(MapWayPoint), typeof(LeagueMap),

        // Guides and evenings
        typeof(GuideManager), typeof(GuideDataInfo), typeof(DialogueHelper), typeof(ActorAnimatorController), typeof(Director),
        typeof(PlayTimeline),
    ];

    /// <summary>Static operations that join a class for scripts only.</summary>
    static readonly Dictionary<Type, Type> more = new()
    {
        [typeof(TeamData)] = typeof(LineUpScripts.ForTeamData), [typeof(PlayerData)] = typeof(LineUpScripts.ForPlayerData),
        [typeof(CoachData)] = typeof(LineUpScripts.ForCoachData),
    };

    static readonly Dictionary<string, Type> names = all.ToDictionary(NameOf);
    static readonly HashSet<Type> listed = [.. all];

    internal static IReadOnlyList<Type> All => all;
    /// <summary>Tables and their rows, too. They have no names for scripts: ConfigManager gives them out.</summary>
    internal static bool Has(Type type) => listed.Contains(type) || type is { Namespace: nameof(Config), IsGenericType: false };
    internal static Type? Find(string name) => names.GetValueOrDefault(name);
    internal static string NameOf(Type type) => type == typeof(Color) ? "Color" : type.Name;

    internal static IEnumerable<MethodInfo> More(Type type)
    {
        for (Type? at = type; at != null; at = at.BaseType)
            if (more.TryGetValue(at, out Type? joined))
                foreach (MethodInfo one in joined.GetMethods(BindingFlags.Static | BindingFlags.Public)) yield return one;
    }
}
