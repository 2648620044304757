namespace Simulation;

/// Named tactic settings: texts as the line-up gives them, numbers as the match works with them.
public partial class TacticParamTable
{
    public SFix GetFix(string name, SFix fallback = default) => Missing.Value<SFix>();
    public int GetInt(string name, int fallback) => Missing.Value<int>();
    public void SetFix(string name, SFix value) => Missing.Body();
    public void SetText(string name, string value) => Missing.Body();
    public void ClearText() => Missing.Body();
    public void CopyFrom(TacticParamTable source) => Missing.Body();
}
