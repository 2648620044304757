using System.Globalization;

namespace LuaFramework;

// Waits (with a spinner) and input blocks, each ended by its flag. Ending one that has not begun has no effect.
partial class CmWaitView
{
    const double timeout = 5;

    readonly List<(string Flag, double Deadline)> waits = [];
    readonly List<(string Flag, Block State)> blocks = [];

    public void AddShowWait(string flag) => waits.Add((flag, App.Now + timeout));
    public void AddShowWait(ushort msgID, ushort value) => AddShowWait(msgID.ToString(CultureInfo.InvariantCulture));
    public void AddShowBlock(string flag, int blockState) => blocks.Add((flag, (Block)Math.Clamp(blockState, 0, 2)));

    public void RemoveShowWait(string flag)
    {
        if (waits.FindIndex(wait => wait.Flag == flag) is >= 0 and var index) waits.RemoveAt(index);
    }

    public void RemoveBlock(string flag)
    {
        if (blocks.FindIndex(block => block.Flag == flag) is >= 0 and var index) blocks.RemoveAt(index);
    }

    void ProcessWaitsAndBlocks()
    {
        while (waits.Count > 0 && App.Now >= waits[0].Deadline)
        {
            string flag = waits[0].Flag;
            waits.RemoveAt(0);
            // Without these two responses nobody can sign in.
            if (flag == "OnSendConnect") AskAgain("ConnectTips", () => Util.CallMethod("Network", "OnSendConnectLogin"));
            else if (flag == "OnCSServerInfo")
                AskAgain("ConnectTips1", () => Util.CallMethod("Network", "OnCSServerInfo", GameSDKManager?.GetChannelType()));
        }
        if (waits.Count > 0)
        {
            if (Shown is Page.Nothing or Page.LightTip) SetBlockState(Block.Invisible);
            // Don't replace a tip or a question: the spinner appears once it has closed.
            if (Shown != Page.Nothing) return;
            Shown = Page.Spinner;
            spinner.Play("in");
            return;
        }
        CloseWait();
        if (blocks.Count > 0) SetBlockState(blocks[0].State);
        else if (Shown is Page.Nothing or Page.LightTip) SetBlockState(Block.Open);
    }

    void AskAgain(string key, Action retry) =>
        OpenTips(LTLocalization.GetText("Tips"), LTLocalization.GetText(key), LTLocalization.GetText("Rerequest"), retry);
}
