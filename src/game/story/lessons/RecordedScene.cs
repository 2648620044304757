using Simulation;

namespace Game;

/// <summary>Restores the recorded beginning of a scene, and plays its input for the user's team.</summary>
sealed class RecordedScene(InputRecord record, MatchSimulation match)
{
    readonly FrameInput neutral = new();
    /// <summary>Index of the next recorded frame. Written while no match steps run, read by the match thread.</summary>
    int nextFrame;

    /// <summary>Whether recorded input controls the user's team. A dialogue only interrupts it.</summary>
    public bool HasControl { get; private set; } = record.Inputs.Count > 0;
    public bool IsOver => nextFrame >= record.Inputs.Count;
    public bool BeginsWithRestart => record.SetPiece != SetPieceType.None;

    /// <summary>Returns the controller for recorded input, whichever team it is for.</summary>
    public static InputController GetPlaybackController(MatchSimulation match) => match.GetTeamController(0);

    /// <summary>Sets up the recorded situation. `tries`: number of earlier tries, which changes the random seed. `advance`:
    /// distance that the player with the ball starts closer to the goal, in metres * 10000.</summary>
    public void Restore(uint tries, long advance)
    {
        if (record.Clock != 0 || HasControl) match.Random.SetState(record.RandomState + tries);
        InputController controller = HasControl ? GetPlaybackController(match) : match.DeviceController;
        if (record.Clock == 0)
        {
            match.SetLocalSide(record.Side);
            TakeOver(record.Side, controller);
            return;
        }
        match.SetHoldFlag();
        match.EnableInput();
        if (BeginsWithRestart) match.BeginSetPiece(record.SetPiece);
        else match.GetReferee().ResumePlay();
        MatchPlayer? holder = record.Holder == 0 ? null : match.FindPlayerById(record.Holder - 1);
        FixVector3 ahead = new(advance * match.GetTeam(record.Side)!.GetAttackDirection(), 0, 0);
        FixVector3[] positions = [.. record.Positions];
        // With fewer than eleven players per team, a player's number is not his index.
        int index = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()).ToList().IndexOf(holder!);
        if ((uint)index < positions.Length) positions[index] += ahead;
        match.GetReferee().SetupRecordedSituation(record.Ball + ahead, holder, record.Clock, record.Side, positions, controller);
    }

    /// <summary>Feeds the next frame to the controller. Called for every 30 ms of match time, on the match thread.</summary>
    public void UpdateController()
    {
        // At the end all buttons are released; the scene continues in the next tick.
        InputController controller = GetPlaybackController(match);
        controller.SetInput(IsOver ? neutral : record.Inputs[nextFrame++]);
        controller.Sample(default);
        if (controller.GetDoubleTap(ButtonFunction.e_ButtonFunction_Shot)) controller.SetSwipeDirection(SwipeDirection.Up);
    }

    /// <summary>Gives the team back to the user.</summary>
    public void ReturnControl(int side, Action<Action<MatchSimulation>> queue)
    {
        if (!HasControl) return;
        HasControl = false;
        queue(_ => TakeOver(side, match.DeviceController));
    }

    void TakeOver(int side, InputController controller)
    {
        match.GetTeam(0)!.ResetControlSlots(true);
        match.GetTeam(1)!.ResetControlSlots(true);
        match.BindInputController(side, controller);
    }
}
