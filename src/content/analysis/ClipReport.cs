namespace Content;

/// <summary>Prints quality measurements of the animation clips.</summary>
static class ClipReport
{
    /// <summary>Prints all measurements: those of the clips alone, then those of trials in a match.</summary>
    public static void Print(string content, string build)
    {
        ClipCheck check = ClipBuild.Check(content, ClipBuild.Make(content), out Faults faults);
        foreach (var (clip, limb, distance) in check.Touches.OrderBy(t => t.Distance))
            Console.WriteLine(FormattableString.Invariant($"touch {distance:0.00} m  {clip}, {limb}"));
        foreach (var (clip, slip, where) in check.Slips.OrderBy(t => t.Slip).Where(t => t.Slip > 0.03))
            Console.WriteLine(FormattableString.Invariant($"slip {slip:0.00} m  {clip}, {where}"));
        foreach (var (clip, bone, frame, times) in check.Lags.OrderBy(t => t.Times))
            Console.WriteLine(FormattableString.Invariant($"fast {times:0.0} times  {clip}, {bone} at {frame}"));
        foreach (var (clip, frames, from) in check.Flights.OrderBy(t => t.Frames).Where(t => t.Frames > 10))
            Console.WriteLine($"flight {frames} frames  {clip} from {from}");
        foreach (var (clip, gap) in check.Transitions.OrderBy(t => t.Gap).Where(t => t.Gap > 0.1))
            Console.WriteLine(FormattableString.Invariant($"join {gap:0.000} m  {clip}"));
        foreach (string fault in faults.All) Console.WriteLine("missing: " + fault);
        TouchTrials.Run(build, check.Library, ContentFiles.ReadRig(content)).Print();
    }

    /// <summary>Prints how quickly dribblers change direction.</summary>
    public static void PrintTurns(string content, string build) =>
        TurnTrials.Print(build, ClipBuild.Check(content, ClipBuild.Make(content), out _).Library,
            ContentFiles.ReadRig(content));
}
