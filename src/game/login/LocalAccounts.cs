using System.Globalization;

namespace LuaFramework;

/// <summary>The account that has been signed in, or to which the user has switched.</summary>
public sealed record LocalAccount(string uid, string userName, string token);

/// <summary>A club that has been created, entered or promoted.</summary>
public sealed record GameRoleInfo(string gameRoleID, string gameRoleName, string gameRoleLevel, string serverID,
    string serverName);

/// <summary>The accounts on this computer: up to four, each with its own secret and club. Nothing has to be typed to use
/// one.</summary>
public static class LocalAccounts
{
    public const int MaxAccounts = 4;
    const string chosenKey = AppConst.AppPrefix + "Account", clubKey = AppConst.AppPrefix + "AccountClub";

    internal static QuickSDKListenManager? Listener { get; set; }

    /// <summary>Index of the current account, from 0.</summary>
    public static int CurrentIndex => Math.Clamp(Settings.Get(chosenKey, 0), 0, MaxAccounts - 1);

    /// <summary>Suffix of the keys and folders that belong to the current account. The first account has none, since it is older
    /// than the others.</summary>
    internal static string Suffix => CurrentIndex == 0 ? "" : (CurrentIndex + 1).ToString(CultureInfo.InvariantCulture);

    /// <summary>The name of an account's club. Empty if it has none yet.</summary>
    public static string GetClubName(int account) => Settings.Get(clubKey + account, "");

    static LocalAccount Current => new(UserIdentity.Uid, GetClubName(CurrentIndex),
        UserIdentity.GetToken(ServerTrust.GetKnownKey(MainManager.Instance.IP)));

    /// <summary>Reports whether accounts can be used. They cannot if the settings are unreadable: without the secret in them, the
    /// user would get a new account and a new club.</summary>
    internal static void Init()
    {
        if (Settings.IsUnreadable) Listener?.onInitFailed("the settings cannot be read");
        else Listener?.onInitSuccess();
    }

    internal static void Login() => Listener?.onLoginSuccess(Current);
    internal static void Logout() => Listener?.onLogoutSuccess();

    internal static void Switch(int account)
    {
        if (account is < 0 or >= MaxAccounts)
        {
            Listener?.onLoginFailed($"this computer has no account {account}");
            return;
        }
        Settings.Set(chosenKey, account);
        Listener?.onSwitchAccountSuccess(Current);
    }

    internal static void Exit()
    {
        if (Listener == null) exitGame();
        else Listener.onExitSuccess();
    }

    internal static void exitGame() => App.Quit();

    internal static int ChannelType => LuaLoader.Sources == null ? 0 : 1;
    internal static string ChannelName => ChannelType == 0 ? "program" : "source";

    /// <summary>Stores the name of the club, which is shown where users switch accounts.</summary>
    internal static void updateRole(GameRoleInfo role) => Settings.Set(clubKey + CurrentIndex, role.gameRoleName);
}
