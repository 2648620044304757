namespace Game;

/// <summary>The user agreement, the privacy notice, and the checkbox that users have to tick before playing.</summary>
sealed class LoginAgreement
{
    readonly LoginPanelView panel;
    readonly Widget agreementBox;
    readonly Pages agreedFocus;
    /// <summary>Continues signing in, when a user who clicked Play has accepted the agreement.</summary>
    readonly Action accepted;
    string agreementText = "", privacyText = "";
    /// <summary>Width of the checkbox without the words beside it.</summary>
    readonly float boxWidth;

    internal bool IsAccepted => agreementBox.Selected;

    internal LoginAgreement(LoginPanelView panel, Action accepted)
    {
        (this.panel, this.accepted) = (panel, accepted);
        agreementBox = panel.Require<Widget>("n43/btn1");
        agreedFocus = agreementBox.Pages("focus");
        boxWidth = agreementBox.Size.X;
        agreementBox.Selected = GameSettings.Instance.GetAgreenmentState();
        ShowAgreed();
        agreementBox.Clicked = () =>
        {
            agreementBox.Selected = !agreementBox.Selected;
            OnAgreementToggled();
        };
        foreach (string place in (ReadOnlySpan<string>)["n43", "n56"])
        {
            panel.SetClick(place + "/btn2", ShowUserAgreement);
            panel.SetClick(place + "/btn3", ShowPrivacyPolicy);
        }
        panel.SetClick("n55/n40", CloseAgreementText);
        panel.SetClick("n56/n40", CloseAgreementPrompt);
        panel.SetClick("n56/n58", CloseAgreementPrompt);
        panel.SetClick("n56/n59", AcceptAgreement);
        panel.Require<Widget>("n43").Visible = false;
    }

    /// <summary>Lays out a sentence with two links. Its length depends on the language and, because letters are rendered at
    /// whole pixels, also on the size of the window.</summary>
    void LayOutAgreement()
    {
        const float margin = 6;
        Node row = panel.Require<Node>("n43");
        float at = agreementBox.At.X + boxWidth + margin;
        foreach (string name in (ReadOnlySpan<string>)["say1", "btn2", "say2", "btn3"])
        {
            Widget part = row.Require<Widget>(name);
            bool link = part is not Text;
            float width = (part as Text ?? row.Require<Text>(name + "/title")).Extent.X;
            part.At = part.At with { X = at };
            if (link) part.Size = part.Size with { X = width + 2 * margin };
            at += width + (link ? 2 * margin : 0);
            // Clicking the words beside the checkbox ticks it, too.
            if (name == "say1") agreementBox.Size = agreementBox.Size with { X = at - agreementBox.At.X };
        }
    }

    void OnAgreementToggled()
    {
        GameSettings.Instance.SetAgreenmentState(agreementBox.Selected);
        ShowAgreed();
    }

    void ShowAgreed() => agreementBox.Node.Require<Widget>("icon").Visible = agreementBox.Selected;

    /// <summary>Call in each tick while the panel is visible.</summary>
    internal void Update()
    {
        LayOutAgreement();
        agreedFocus.Index = agreementBox.Focused ? 1 : 0;
    }

    internal void OpenAgreementPrompt() => panel.UIPanel!.Pages("win").Index = 1;
    void CloseAgreementPrompt() => panel.UIPanel!.Pages("win").Index = 0;

    void AcceptAgreement()
    {
        agreementBox.Selected = true;
        OnAgreementToggled();
        CloseAgreementPrompt();
        accepted();
    }

    void ShowUserAgreement()
    {
        if (agreementText == "") panel.Run(ReadAgreement());
        else ShowText("LoginRules", agreementText);
    }

    void ShowPrivacyPolicy()
    {
        if (privacyText == "") panel.Run(ReadPrivacy());
        else ShowText("LoginPrivacy", privacyText);
    }

    void ShowText(string title, string text)
    {
        panel.Require<Text>("n55/title").Value = LTLocalization.GetText(title);
        Text words = panel.Require<Text>("n55/text/n6");
        words.Value = text;
        words.FitHeight();
        panel.Require<Widget>("n55/text").Scroll = default;
        panel.UIPanel!.Pages("tips").Index = 1;
    }

    void CloseAgreementText() => panel.UIPanel!.Pages("tips").Index = 0;

    IEnumerator<Wait> ReadAgreement() => Download(0, "OnShowAgreement", "Read Agreement Error", text =>
    {
        agreementText = text;
        ShowUserAgreement();
    });

    IEnumerator<Wait> ReadPrivacy() => Download(1, "OnShowPrivate", "Read Privacy Error", text =>
    {
        privacyText = text;
        ShowPrivacyPolicy();
    });

    /// <summary>Downloads a text, and passes it to `show`. An empty response counts as a failure, so that the next click tries
    /// again. `wait`: name of this download, by which the waiting symbol is opened and closed.</summary>
    IEnumerator<Wait> Download(int which, string wait, string errorText, Action<string> show)
    {
        panel.UIManager?.ShowWait(wait);
        Task<string> response = ServerWeb.DownloadAgreement(which);
        yield return response;
        panel.UIManager?.CloseWait(wait);
        if (response.IsCompletedSuccessfully && response.Result is { Length: > 0 } text)
        {
            show(text);
            yield break;
        }
        Log.Error(response.Exception == null ? errorText : $"{errorText}: {response.Exception.InnerException!.Message}");
        panel.UIManager?.ShowTips(LTLocalization.GetText("ConnectTips"));
    }
}
