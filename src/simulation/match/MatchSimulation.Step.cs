namespace Simulation;

public sealed partial class MatchSimulation
{
    /// <summary>Number of steps so far. It identifies the reports that two machines compare.</summary>
    int stepCount;
    /// <summary>Whether the first half of a step has run. The second half must follow, even if slow motion has started in
    /// between.</summary>
    [Scratch] bool hasStepBegun;

    public int GetStepCount() => stepCount;

    /// <summary>Runs the first half of a step: the referee judges the previous one, the ball moves, and the players see where it
    /// is now. Applies no input, despite the name: `MatchRunner` sets the input between the two halves.</summary>
    public void ApplyFrameInput()
    {
        if (gameOver) ballInPlay = false;
        if (celebration.IsReplaying || !Pace.IsStepDue) return;
        if (isPredicting)
        {
            if (teams[0].IsExitDue() || teams[1].IsExitDue())
            {
                // A player who has left cannot be brought back onto the pitch, so he must not leave in a predicted step.
                isPredictionAllowed = false;
                hasExitStoppedPrediction = true;
                return;
            }
        }
        else if (hasExitStoppedPrediction)
        {
            isPredictionAllowed = true;
            hasExitStoppedPrediction = false;
        }

        hasStepBegun = true;
        Scratch.skillChain.BeginHalfStep();
        if (ballInPlay) deflections.ResolveAccidentalBallContact();
        goalDetector.CheckGoal(ballPositionBefore);
        PendingSave.UpdatePairEvent(null, SetPieceType.None);
        referee.Tick();
        if (isPredicting && !isPredictionAllowed) return;

        ballPositionBefore = ball.PredictL(0);
        ball.Process();
        Perception.Capture();
        teams[0].RotateSlots();
        teams[1].RotateSlots();
        teams[0].Step();
        teams[1].Step();
        Possession.UpdateAttackingSide();
    }

    /// <summary>Runs the second half of a step: players move, the ball changes hands, bodies collide, the clocks
    /// advance.</summary>
    public void Step()
    {
        if (!celebration.IsReplaying)
        {
            if (!Pace.IsStepDue && !hasStepBegun) return;
            hasStepBegun = false;
            Play();
        }
        celebration.StartDueReplay();
        storyDirector?.Step();
        Difficulty.UpdateDynamicDifficulty();
        FrameClock.Tick();
    }

    void Play()
    {
        Scratch.skillChain.BeginHalfStep();
        Events.Step();
        teams[0].StepPlayers();
        teams[1].StepPlayers();
        officialsCrew.Step();
        UpdateReachTime();
        teams[0].UpdateControlledPlayer();
        teams[1].UpdateControlledPlayer();

        Possession.Update();
        collisions.ResolveBodyCollisions();

        bool isTimed = IsClockRunning() && !IsClockPaused && !statistics.ShootOut.IsOn;
        if (isTimed && Possession.Owner is { } owner) statistics.AddPossessionTime_10ms(owner.GetTeamIndex(), this);
        clock.Advance(isTimed);
        statistics.Process(this);
        celebration.Advance();
        PlayBalance.Update();
        Notifier.NotifyMinuteMarks();
        stepCount++;
        if (netplayMode) SyncReports.RecordStep();
    }
}
