/*
 * Turns the table of servers from the scripts into the two lists of the login panel, groups and
 * servers, and keeps track of the selected server. BuildServerList reads the user's own servers
 * first, then the areas, which supply the names that the own entries lack and can change the
 * selection. After that, group 0 holds the user's own servers and the areas follow. SelectServer
 * also copies the choice to MainManager, while the panel reads SelectedID when it logs in.
 */
namespace Game;

/// <summary>The list of servers in the login panel, and the selected one: by default the last one used, else the one with the
/// user's best club, else the recommended one.</summary>
sealed class LoginServers
{
    readonly LoginPanelView panel;
    readonly List<LoginServerGroup> serverGroups = [];
    /// <summary>
    /// The same list object is the content of group 0, so whatever is added here later also appears
    /// in that group.
    /// </summary>
    List<LoginServerInfo> myServers = [];
    LoginServerInfo? selectedServer;
    LoginServerGroup currentGroup = new("", []);
    /// <summary>
    /// Kept beside the group because RenderServerItem has to know whether it is drawing group 0.
    /// </summary>
    int currentGroupIndex;
    readonly ListView groupList, serverList;

    /// <summary>
    /// Empty as long as nothing is selected, which in debug mode is the case throughout, since
    /// SelectServer then returns early.
    /// </summary>
    internal string SelectedID => selectedServer?.id ?? "";

    internal LoginServers(LoginPanelView panel)
    {
        this.panel = panel;
        panel.SetClick("n12/n16", OpenServerList);
        panel.SetClick("n42/n40", CloseServerList);
        groupList = panel.Require<ListView>("n42/n48");
        serverList = panel.Require<ListView>("n42/n55");
        groupList.Render = RenderGroupItem;
        groupList.Chosen = OnGroupClick;
        serverList.Render = RenderServerItem;
        serverList.Chosen = OnServerClick;
        CloseServerList();
    }

    void OpenServerList() => panel.UIPanel!.Pages("serverList").Index = 1;
    void CloseServerList() => panel.UIPanel!.Pages("serverList").Index = 0;

    /// <summary>Shows all servers, and selects one. If there is none, tells the user and returns false.</summary>
    internal bool BuildServerList(ScriptTable info)
    {
        // Forgets the choice from an earlier list, because the steps below select a recommended
        // server only while this is null.
        selectedServer = null;
        ReadOwnServers(info);
        // Without a recommended server, the last server of the last group is taken. ReadOwnServers
        // has added at least one group, so `[^1]` exists. If no area has a server, that group is
        // the user's own, and null remains only if it is empty as well.
        LoginServerInfo? recommended = ReadAreas(info) ?? serverGroups[^1].servers.LastOrDefault();
        if (recommended == null)
        {
            Log.Error("There are no servers to play on.");
            AppFacade.Instance.SendMessageCommand(NotiConst.Login_Show_Tips, LTLocalization.GetText("LoginNoServers"));
            return false;
        }
        if (selectedServer == null) SelectServer(recommended);
        // Gives users without a club one entry in the first group, which would otherwise open
        // empty.
        if (myServers.Count == 0) myServers.Add(recommended);
        groupList.Count = serverGroups.Count;
        groupList.Selected = 0;
        ShowGroup(0);
        return true;
    }

    /// <summary>Reads the servers on which the user has a club.</summary>
    void ReadOwnServers(ScriptTable info)
    {
        myServers = [];
        serverGroups.Clear();
        serverGroups.Add(new(LTLocalization.GetText("LoginMyServers"), myServers));
        foreach (object? entry in Entries(info, "userServerInfo"))
        {
            if (entry is not ScriptTable row)
            {
                Log.Error("我的服务器信息数据错误"); // invalid entry in the list of the user's servers
                continue;
            }
            // These entries come without name, state and tag. ReadAreas fills them in from the
            // area entry with the same ID.
            LoginServerInfo own = new()
            {
                id = row.Get<string>("serverID") ?? "", userName = row.Get<string>("userName") ?? "",
                userLevel = row.Get<int>("userLevel"), userIcon = row.Get<int>("userIcon"),
            };
            if (IsNumbered(own)) myServers.Add(own);
        }
        string remembered = GameSettings.Instance.GetDefaultServerID();
        // Must precede the selection, which takes the first entry as the best club: levels 12, 30
        // and 7 become 30, 12, 7. The remembered server wins over the level. With no own servers
        // the result is null, which SelectServer ignores.
        myServers.Sort();
        SelectServer(myServers.Find(own => own.id == remembered) ?? myServers.FirstOrDefault());
    }

    /// <summary>Reads the groups of all servers. Returns the recommended server.</summary>
    LoginServerInfo? ReadAreas(ScriptTable info)
    {
        LoginServerInfo? recommended = null;
        foreach (ScriptTable area in Entries(info, "serverAreaInfo").OfType<ScriptTable>())
        {
            List<LoginServerInfo> servers = [];
            foreach (ScriptTable row in Entries(area, "serverInfo").OfType<ScriptTable>())
            {
                LoginServerInfo server = new()
                {
                    id = row.Get<string>("id") ?? "", name = row.Get<string>("name") ?? "",
                    state = row.Get<int>("state"), tag = row.Get<int>("tag"),
                };
                if (!IsNumbered(server)) continue;
                // Select the last server used, even if the user has no club there yet.
                if (server.id == GameSettings.Instance.GetDefaultServerID()) SelectServer(server);
                if (server.tag == LoginServerInfo.Recommended)
                {
                    // Does not displace the remembered server or a club of the user. If the
                    // remembered server comes later in the areas, it still replaces this one.
                    if (selectedServer == null) SelectServer(server);
                    recommended = server;
                }
                // Compares the IDs as text, so "1" and "01" would not match. If the remembered
                // server was just selected as an area entry, the own entry replaces it here and
                // brings the club's name and level along.
                foreach (LoginServerInfo own in myServers.Where(own => own.id == server.id))
                {
                    (own.name, own.state, own.tag) = (server.name, server.state, server.tag);
                    // Select it again, now that its name is known.
                    if (selectedServer?.id == own.id) SelectServer(own);
                }
                MainManager.Instance.AddServerInfo(server);
                servers.Add(server);
            }
            // Areas without a usable server are left out, so no group from an area is empty.
            if (servers.Count > 0) serverGroups.Add(new(area.Get<string>("areaName") ?? "", servers));
        }
        return recommended;
    }

    static IEnumerable<object?> Entries(ScriptTable table, string key)
    {
        ScriptTable? list = table.Get<ScriptTable>(key);
        // Script tables count from 1. A missing table yields no entries instead of failing.
        for (int i = 1; i <= (list?.Count ?? 0); i++) yield return list![i];
    }

    /// <summary>
    /// Both readers drop servers that fail this test, because SelectServer needs a number for
    /// MainManager. "12" and "-3" pass; "", "12a" and " 12" do not.
    /// </summary>
    static bool IsNumbered(LoginServerInfo server)
    {
        if (server.Number != null) return true;
        Log.Error($"Server {server.name} is ignored: its ID \"{server.id}\" is not a number.");
        return false;
    }

    void SelectServer(LoginServerInfo? server)
    {
        // Null leaves the earlier selection in place. In debug mode no server is taken, and the ID
        // and name in MainManager are not changed from here.
        if (server == null || AppConst.DebugMode) return;
        selectedServer = server;
        MainManager.Instance.ServerID = server.Number ?? 0;
        MainManager.Instance.ServerName = server.name;
        MainManager.Instance.SetLogUserInfo(server);
    }

    /// <summary>Makes the selected server the default at the next start, if the user has played on it.</summary>
    internal void SetDefaultServer()
    {
        if (selectedServer == null || !MainManager.Instance.ConnectGameServerSuc) return;
        GameSettings.Instance.SetDefaultServerID(selectedServer.id);
    }

    /// <summary>
    /// Does not follow the selection by itself, so it has to be called after a change. The state
    /// serves directly as the page index of the symbol.
    /// </summary>
    internal void ShowSelectedServer()
    {
        panel.Require<Text>("n12/n16/n19").Value = selectedServer?.name ?? LTLocalization.GetText("LoginChooseServer");
        panel.Require<Widget>("n12/n16/n17").Pages("c1").Index = selectedServer?.state ?? 0;
    }

    /// <summary>
    /// RenderGroupItem stored the index as an int, and the cast works only with exactly that type.
    /// </summary>
    void OnGroupClick(Widget item) => ShowGroup((int)item.Data!);

    void ShowGroup(int index)
    {
        // Both fields are set before the count, since RenderServerItem reads them to fill the
        // rows.
        currentGroupIndex = index;
        currentGroup = serverGroups[index];
        serverList.Count = currentGroup.servers.Count;
    }

    void RenderGroupItem(int index, Widget item)
    {
        item.Data = index;
        item.Title = serverGroups[index].name;
    }

    void RenderServerItem(int index, Widget item)
    {
        LoginServerInfo server = currentGroup.servers[index];
        item.Data = server;
        bool hasClub = currentGroupIndex == 0 && server.userName != "";
        // Page 0 shows the club, 2 a recommended server, 1 any other. The server added to an empty
        // first group has no club name, so it gets page 2 or 1 even there.
        item.Pages("c1").Index = hasClub ? 0 : server.tag == LoginServerInfo.Recommended ? 2 : 1;
        if (hasClub)
        {
            item.Node.Require<Text>("name").Value = server.userName;
            item.Node.Require<Text>("Lv").Value = server.userLevel + LTLocalization.GetText("Level");
            item.Node.Require<Image>("n58").Source = panel.MatchDataManager?.GetTeamLogoUrl(server.userIcon) ?? "";
            item.Node.Require<Text>("severName1").Value = server.name;
        }
        item.Node.Require<Widget>("n54").Pages("c1").Index = server.state;
        item.Node.Require<Text>("severName2").Value = server.name;
    }

    void OnServerClick(Widget item)
    {
        // RenderServerItem stored the server in the row. It has to be selected before the next
        // call, which displays the selection.
        SelectServer((LoginServerInfo)item.Data!);
        ShowSelectedServer();
        CloseServerList();
        // Moves the focus to the Play button. Otherwise Enter would open the list again.
        panel.Require<Widget>("n12/n13").Focused = true;
    }
}
