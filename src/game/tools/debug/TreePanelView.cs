namespace Game;

/// <summary>Lists the loaded bundles and packages and their users, as they were when the panel was opened.</summary>
public sealed class TreePanelView : View
{
    const string folderClosedIcon = "ui://TreeView/folder_closed", folderOpenedIcon = "ui://TreeView/folder_opened",
        fileIcon = "ui://TreeView/file";
    const int sorting = 2000, indent = 20;

    sealed class Item(string caption, bool isFolder)
    {
        public string Caption => caption;
        public bool IsFolder => isFolder;
        public bool IsOpen { get; set; }
        public List<Item> Children { get; } = [];

        public Item Folder(string caption) => Put(new(caption, true));
        public void File(string caption) => Put(new(caption, false));

        Item Put(Item child)
        {
            Children.Add(child);
            return child;
        }

        public IEnumerable<(Item Item, int Depth)> Shown(int depth = 0) =>
            Children.SelectMany(child =>
                (IEnumerable<(Item, int)>)[(child, depth), .. child.IsOpen ? child.Shown(depth + 1) : []]);
    }

    Item refTree = new("", true), allTree = new("", true);
    ListView refTreeList = null!, allTreeList = null!;
    Widget button = null!;
    Node? opener;

    public bool isShown { get; private set; }

    public static TreePanelView? Make()
    {
        PanelManager panels = AppFacade.Instance.GetManager<PanelManager>("PanelManager")
            ?? AppFacade.Instance.AddManager<PanelManager>("PanelManager");
        if (panels.onCreatPanel("TreeView", false, "", "Main") is not { } panel) return null;
        TreePanelView view = panel.Node.Add<TreePanelView>();
        view.UIPanel = panel;
        view.Init(PanelGroup.TreeView);
        return view;
    }

    public override void Init(PanelGroup group)
    {
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        button = Node.Require<Widget>("n3");
        button.Clicked = Toggle;
        button.Visible = false;
        (refTreeList, allTreeList) = (Node.Require<ListView>("tree"), Node.Require<ListView>("tree1"));
        HidePanel();
        // The button is visible while the panel is hidden, too.
        Node switches = new("Debug-Tree", App.Root);
        switches.Add<Canvas>().Sorting = sorting + 1;
        Assets.Make("ui://TreeView/Button", switches)!.Require<Widget>().Clicked = Toggle;
        opener = switches;
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        opener.Alive()?.Destroy();
    }

    public void Toggle()
    {
        if (isShown) HidePanel();
        else ShowPanel();
    }

    public void HidePanel() => isShown = UIPanel!.Visible = false;

    public void ShowPanel()
    {
        (refTree, allTree) = (new("", true), new("", true));
        Fill(refTree.Folder("Assetbundle"), AtlasManager?.AssetBundles);
        Fill(refTree.Folder("Package"), AtlasManager?.Packages);
        Item bundles = allTree.Folder("AllAssetbundle"), packages = allTree.Folder("AllPackages");
        foreach (string name in ResManager?.Bundles.Keys ?? []) bundles.File(name);
        foreach (string name in Assets.Loaded("ui").Select(address => address.Split('/')[1]).Distinct()) packages.File(name);
        foreach (Item folder in refTree.Children.Concat(allTree.Children)) folder.IsOpen = true;
        Show(refTreeList, refTree);
        Show(allTreeList, allTree);
        isShown = UIPanel!.Visible = true;
    }

    /// <summary>Adds a subfolder for each bundle with its packages, or for each package with its users. The count behind each
    /// name is always 1.</summary>
    static void Fill(Item folder, IReadOnlyDictionary<string, HashSet<string>>? table)
    {
        foreach (var (name, holders) in table ?? new Dictionary<string, HashSet<string>>())
        {
            Item inner = folder.Folder(name);
            foreach (string holder in holders) inner.File(holder + ":1");
        }
    }

    static void Show(ListView list, Item tree)
    {
        (Item Item, int Depth)[] rows = [.. tree.Shown()];
        list.Render = (i, row) =>
        {
            RenderNode(rows[i].Item, rows[i].Depth, row);
            row.Clicked = () => OnClickNode(rows[i].Item, list, tree);
        };
        list.Count = rows.Length;
    }

    static void RenderNode(Item item, int depth, Widget row)
    {
        (row.Title, row.Icon) = (item.Caption, !item.IsFolder ? fileIcon : item.IsOpen ? folderOpenedIcon : folderClosedIcon);
        Widget icon = row.Node.Require<Widget>("icon"), title = row.Node.Require<Widget>("title");
        icon.At = icon.At with { X = depth * indent };
        title.At = title.At with { X = icon.At.X + 24 };
    }

    /// <summary>Opens or closes a folder.</summary>
    static void OnClickNode(Item item, ListView list, Item tree)
    {
        if (!item.IsFolder) return;
        item.IsOpen = !item.IsOpen;
        Show(list, tree);
    }
}
