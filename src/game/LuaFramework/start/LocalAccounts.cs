using System.Globalization;

namespace LuaFramework;

/// <summary>What signing in tells the rest of the game.</summary>
public sealed record LocalAccount(string uid, string userName, string token);

/// <summary>What is told of a club: it was founded, entered or has gone up.</summary>
public sealed record GameRoleInfo(string gameRoleID, string gameRoleName, string gameRoleLevel, string serverID,
    string serverName);

/// <summary>Who plays on this computer: up to four people, each with a secret and a club of his own. Nobody types
/// anything to be one of them.</summary>
public static class LocalAccounts
{
    public const int Most = 4;
    const string chosenKey = AppConst.AppPrefix + "Account", clubKey = AppConst.AppPrefix + "AccountClub";

    internal static QuickSDKListenManager? Listener { get; set; }

    /// <summary>From 0 on.</summary>
    public static int Now => Math.Clamp(Settings.Get(chosenKey, 0), 0, Most - 1);

    /// <summary>Behind the names of all that is his; the first one was there before there were others.</summary>
    internal static string Mark => Now == 0 ? "" : (Now + 1).ToString(CultureInfo.InvariantCulture);

    /// <summary>What his club is called; empty: he has none yet.</summary>
    public static string ClubOf(int account) => Settings.Get(clubKey + account, "");

    static LocalAccount Account => new(ServerTrust.Uid, ClubOf(Now),
        ServerTrust.SecretFor(ServerTrust.KeyOf(MainManager.Instance.IP)));

    /// <summary>Without his settings he would be somebody else, with a new club.</summary>
    internal static void Init()
    {
        if (Settings.IsUnread) Listener?.onInitFailed("the settings cannot be read");
        else Listener?.onInitSuccess();
    }

    internal static void Login() => Listener?.onLoginSuccess(Account);
    internal static void Logout() => Listener?.onLogoutSuccess();

    internal static void Switch(int account)
    {
        if (account is < 0 or >= Most)
        {
            Listener?.onLoginFailed($"this computer has no player {account}");
            return;
        }
        Settings.Set(chosenKey, account);
        Listener?.onSwitchAccountSuccess(Account);
    }

    internal static void Exit()
    {
        if (Listener == null) exitGame();
        else Listener.onExitSuccess();
    }

    internal static void exitGame() => App.Quit();

    internal static int ChannelType => LuaLoader.Sources == null ? 0 : 1;
    internal static string ChannelName => ChannelType == 0 ? "program" : "source";

    /// <summary>His club stands beside his number where players are changed.</summary>
    internal static void updateRole(GameRoleInfo role) => Settings.Set(clubKey + Now, role.gameRoleName);
}
