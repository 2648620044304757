namespace Game;

/// <summary>News of whoever runs the server, from one file on it:
/// "{&lt;name&gt;..&lt;/name&gt;&lt;title&gt;..&lt;/title&gt;&lt;content&gt;..&lt;/content&gt;}" for each.</summary>
public sealed class NoticePanelView : View
{
    public readonly record struct NoticeEntry(string name, string title, string content);

    const int sorting = 700;

    List<NoticeEntry> notices = [];
    Text titleField = null!, contentField = null!;
    Widget contentPane = null!, closeButton = null!, confirmButton = null!;
    ListView noticeList = null!;

    /// <summary>The panel while it is open.</summary>
    public static NoticePanelView? Instance { get; private set; }

    public NoticePanelView() => MessageList = [NotiConst.Notice_Close];

    public override void Init(PanelGroup group)
    {
        Instance = this;
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        Node window = UIPanel!.Node.Need<Node>("n1");
        contentPane = window.Need<Widget>("n6");
        contentField = contentPane.Node.Need<Text>("n6");
        titleField = contentPane.Node.Need<Text>("n8");
        closeButton = window.Need<Widget>("n13");
        confirmButton = window.Need<Widget>("n8");
        confirmButton.Title = LTLocalization.GetText("Confirm1");
        confirmButton.Focused = true;
        closeButton.Clicked = confirmButton.Clicked = CloseView;
        noticeList = window.Need<ListView>("n15");
        noticeList.Render = RenderNoticeItem;
        noticeList.Chosen = item =>
        {
            OnClickNoticeItem(item);
            // Enter alone goes on from here, too.
            confirmButton.Focused = true;
        };
        // To walk over them is to read them.
        noticeList.Changed = () => OnClickNoticeItem(noticeList.RowAt(noticeList.Selected)!);
        Run(LoadNotices());
    }

    public override void OnMessage(IMessage message)
    {
        if (message.Name == NotiConst.Notice_Close) CloseView();
    }

    IEnumerator<Wait> LoadNotices()
    {
        notices = [];
        Task<string?> answer = ServerWeb.Last("news", AppConst.NoticeUrl);
        yield return answer;
        if (!answer.IsCompletedSuccessfully || answer.Result is not { } text)
        {
            Log.Error("读取公告文本失败"); // the news could not be read
            contentField.Value = LTLocalization.GetText("ConnectTips");
            yield break;
        }
        notices = Read(text);
        noticeList.Count = notices.Count;
        if (noticeList.RowAt(0) is not { } first) yield break;
        noticeList.Selected = 0;
        OnClickNoticeItem(first);
    }

    /// <summary>One without a name or without content is left out.</summary>
    internal static List<NoticeEntry> Read(string text)
    {
        List<NoticeEntry> found = [];
        for (int at = 0; (at = text.IndexOf('{', at)) >= 0 && text.IndexOf('}', at) is > 0 and var end; at = end)
        {
            string record = text[(at + 1)..end];
            NoticeEntry notice = new(GetTagText(record, "name"), GetTagText(record, "title"), GetTagText(record, "content"));
            if (notice.name != "" && notice.content != "") found.Add(notice);
        }
        return found;
    }

    static string GetTagText(string text, string tag)
    {
        int from = text.IndexOf($"<{tag}>", StringComparison.Ordinal) + tag.Length + 2,
            to = text.IndexOf($"</{tag}>", StringComparison.Ordinal);
        return from < tag.Length + 2 || to < from ? "" : LTLocalization.Half(text[from..to]);
    }

    void RenderNoticeItem(int index, Widget item)
    {
        item.Title = notices[index].name;
        item.Data = index;
    }

    void OnClickNoticeItem(Widget item)
    {
        NoticeEntry notice = notices[(int)item.Data!];
        contentPane.Pages("c1").Index = notice.title == "" ? 1 : 0;
        titleField.Value = notice.title;
        contentField.Value = notice.content;
        contentField.FitHeight();
        contentPane.Scroll = default;
    }

    /// <summary>Behind the first news the player signs in.</summary>
    public void CloseView()
    {
        Instance = null;
        if (GameSDKManager is { isFirstTimeShowLogin: true } account && AppConst.Is_QUICK_SDK_Module) account.Login();
        closeButton.Clicked = confirmButton.Clicked = null;
        UIManager?.Close(PanelId.Notice);
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (Instance == this) Instance = null;
    }
}
