namespace Game;

/// <summary>The user agreement, the privacy notice, and the checkbox that users have to tick before playing.</summary>
partial class LoginPanelView
{
    Widget agreementBox = null!;
    Pages agreedFocus = null!;
    string agreementText = "", privacyText = "";

    void InitAgreement()
    {
        agreementBox = Require<Widget>("n43/btn1");
        agreedFocus = agreementBox.Pages("focus");
        agreementBox.Selected = GameSettings.Instance.GetAgreenmentState();
        ShowAgreed();
        agreementBox.Clicked = () =>
        {
            agreementBox.Selected = !agreementBox.Selected;
            OnAgreementToggled();
        };
        foreach (string place in (ReadOnlySpan<string>)["n43", "n56"])
        {
            SetClick(place + "/btn2", ShowUserAgreement);
            SetClick(place + "/btn3", ShowPrivacyPolicy);
        }
        SetClick("n55/n40", CloseAgreementText);
        SetClick("n56/n40", CloseAgreementPrompt);
        SetClick("n56/n58", CloseAgreementPrompt);
        SetClick("n56/n59", AcceptAgreement);
        Require<Widget>("n43").Visible = false;
        LayOutAgreement();
    }

    /// <summary>Lays out a sentence with two links, whose length depends on the language.</summary>
    void LayOutAgreement()
    {
        const float margin = 6;
        Node row = Require<Node>("n43");
        float at = agreementBox.At.X + agreementBox.Size.X + margin;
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

    void OpenAgreementPrompt() => root.Pages("win").Index = 1;
    void CloseAgreementPrompt() => root.Pages("win").Index = 0;

    void AcceptAgreement()
    {
        agreementBox.Selected = true;
        OnAgreementToggled();
        CloseAgreementPrompt();
        // The user was already signing in.
        OnLoginClick();
    }

    public void ShowUserAgreement()
    {
        if (agreementText == "") Run(ReadAgreement());
        else ShowText("LoginRules", agreementText);
    }

    public void ShowPrivacyPolicy()
    {
        if (privacyText == "") Run(ReadPrivacy());
        else ShowText("LoginPrivacy", privacyText);
    }

    void ShowText(string title, string text)
    {
        Require<Text>("n55/title").Value = LTLocalization.GetText(title);
        Text words = Require<Text>("n55/text/n6");
        words.Value = text;
        words.FitHeight();
        Require<Widget>("n55/text").Scroll = default;
        root.Pages("tips").Index = 1;
    }

    void CloseAgreementText() => root.Pages("tips").Index = 0;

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

    /// <summary>An empty response counts as a failure, so that the next click tries again.</summary>
    IEnumerator<Wait> Download(int which, string wait, string errorText, Action<string> show)
    {
        UIManager?.ShowWait(wait);
        Task<string> response = ServerWeb.Agreement(which);
        yield return response;
        UIManager?.CloseWait(wait);
        if (response.IsCompletedSuccessfully && response.Result is { Length: > 0 } text)
        {
            show(text);
            yield break;
        }
        Log.Error(response.Exception == null ? errorText : $"{errorText}: {response.Exception.InnerException!.Message}");
        UIManager?.ShowTips(LTLocalization.GetText("ConnectTips"));
    }
}
