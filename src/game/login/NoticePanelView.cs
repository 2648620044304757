using System.Security.Cryptography;
using System.Text;

namespace Game;

/// <summary>News from the operator of the server, read from one file with entries like
/// "{&lt;name&gt;..&lt;/name&gt;&lt;title&gt;..&lt;/title&gt;&lt;content&gt;..&lt;/content&gt;}". The game's developers can add
/// signed entries that nobody else can create: "{&lt;signed&gt;..&lt;/signed&gt;}".</summary>
public sealed class NoticePanelView : View
{
    public readonly record struct NoticeEntry(string name, string title, string content, bool isSigned = false);

    const int sorting = 700;

    const string readKey = AppConst.AppPrefix + "NewsRead";

    List<NoticeEntry> notices = [];
    /// <summary>Whether the panel has opened automatically. If there is no news, it then closes instead of saying so.</summary>
    bool isAutomatic;
    Text titleField = null!, contentField = null!, makersField = null!, hostField = null!;
    Widget contentPane = null!, closeButton = null!, confirmButton = null!;
    ListView noticeList = null!;

    /// <summary>`null` while the panel is closed.</summary>
    public static NoticePanelView? Instance { get; private set; }

    public NoticePanelView() => MessageList = [NotiConst.Notice_Close];

    public override void Init(PanelGroup group)
    {
        Instance = this;
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        Node window = UIPanel!.Node.Require<Node>("n1");
        contentPane = window.Require<Widget>("n6");
        contentField = contentPane.Node.Require<Text>("n6");
        titleField = contentPane.Node.Require<Text>("n8");
        makersField = window.Require<Text>("makers");
        hostField = window.Require<Text>("host");
        closeButton = window.Require<Widget>("n13");
        confirmButton = window.Require<Widget>("n8");
        confirmButton.Title = LTLocalization.GetText("Confirm1");
        confirmButton.Focused = true;
        closeButton.Clicked = confirmButton.Clicked = CloseView;
        noticeList = window.Require<ListView>("n15");
        noticeList.Render = RenderNoticeItem;
        noticeList.Chosen = item =>
        {
            OnClickNoticeItem(item);
            // Keep the focus on the button, so that Enter still confirms.
            confirmButton.Focused = true;
        };
        // Moving the selection with the keyboard opens the entry, too.
        noticeList.Changed = () => OnClickNoticeItem(noticeList.RowAt(noticeList.Selected)!);
        LoadNotices();
    }

    /// <summary>Opens the panel at the first start (`always`), or if there is news that the user has not read yet.</summary>
    internal static IEnumerator<Wait> OpenAutomatically(UIManager panels, bool always, Func<bool> canOpen)
    {
        if (!always)
        {
            Task<string> news = ServerWeb.DownloadText(AppConst.NoticeUrl);
            yield return news;
            if (!news.IsCompletedSuccessfully || ParseNotices(news.Result).Count == 0 || IsRead(news.Result) || !canOpen())
                yield break;
        }
        if (panels.Creat<NoticePanelView>(PanelId.Notice) is { } opened) opened.isAutomatic = true;
    }

    static string GetHash(string text) => Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(text)));
    static string GetFingerprint(string news) => GetHash(news)[..16];
    static bool IsRead(string news) => Settings.Get(readKey, "") == GetFingerprint(news);

    public override void OnMessage(IMessage message)
    {
        if (message.Name == NotiConst.Notice_Close) CloseView();
    }

    void LoadNotices()
    {
        notices = [];
        Run(LoadNoticesRoutine());
    }

    IEnumerator<Wait> LoadNoticesRoutine()
    {
        Task<string?> response = ServerWeb.GetLatest("news", AppConst.NoticeUrl);
        yield return response;
        if (!response.IsCompletedSuccessfully || response.Result is not { } text)
        {
            Log.Error("读取公告文本失败"); // the news could not be read
            if (isAutomatic)
            {
                CloseView();
                yield break;
            }
            contentField.Value = LTLocalization.GetText("ConnectTips");
            contentField.FitHeight();
            yield break;
        }
        notices = ParseNotices(text);
        if (notices.Count == 0 && isAutomatic)
        {
            CloseView();
            yield break;
        }
        if (notices.Count > 0) Settings.Set(readKey, GetFingerprint(text));
        noticeList.Count = notices.Count;
        if (notices.Count > 0) MainManager.Instance.Alive()?.SetBanner(notices[0].name);
        if (noticeList.RowAt(0) is not { } first) yield break;
        noticeList.Selected = 0;
        OnClickNoticeItem(first);
    }

    /// <summary>Reads the entries of a news file. Skips those without a name or content.</summary>
    internal static List<NoticeEntry> ParseNotices(string text, RsaBlockDecoder? decoder = null)
    {
        List<NoticeEntry> found = [];
        text = ServerWeb.Truncate(text);
        for (int at = 0; (at = text.IndexOf('{', at)) >= 0 && text.IndexOf('}', at) is > 0 and var end; at = end)
        {
            string record = text[(at + 1)..end], signed = ReadSigned(record, decoder ?? RsaBlockDecoder.ForDeveloperNews);
            if (signed != "") record = signed;
            NoticeEntry notice = new(GetTagText(record, "name"), GetTagText(record, "title"), GetTagText(record, "content"));
            if (notice.name != "" && notice.content != "") found.Add(notice with { isSigned = signed != "" });
        }
        return found;
    }

    /// <summary>Verifies and decodes a signed entry, which ends with a hash of the text before it. Returns an empty string if the
    /// entry is unsigned, signed with another key, or damaged.</summary>
    static string ReadSigned(string record, RsaBlockDecoder decoder)
    {
        string text = string.Concat(GetTagText(record, "signed").Where(letter => !char.IsWhiteSpace(letter)));
        byte[] data = new byte[text.Length];
        if (!Convert.TryFromBase64String(text, data, out int length)) return "";
        string signed = decoder.Decode(data.AsSpan(0, length), true);
        int end = Math.Max(0, signed.Length - GetHash("").Length);
        return signed[end..] == GetHash(signed[..end]) ? signed[..end] : "";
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
        item.Node.Require<Text>("title").OneColor = !notices[index].isSigned;
        item.Data = index;
    }

    void OnClickNoticeItem(Widget item)
    {
        NoticeEntry notice = notices[(int)item.Data!];
        contentPane.Pages("c1").Index = notice.title == "" ? 1 : 0;
        titleField.Value = notice.title;
        // Signed entries can be recognised: by a label outside the text, and because only they can use colours.
        titleField.OneColor = contentField.OneColor = !notice.isSigned;
        Uri address = new(AppConst.NoticeUrl);
        makersField.Visible = notice.isSigned;
        hostField.Visible = !notice.isSigned && !address.IsLoopback;
        hostField.Value = string.Format(LTLocalization.GetText("NewsOf"), address.Host);
        contentField.Value = notice.content;
        contentField.FitHeight();
        contentPane.Scroll = default;
    }

    /// <summary>Closes the news. At the first start, then signs in.</summary>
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
