/*
 * Drives the body in steps of 10 ms. `Process` first measures motion from the current frame, then
 * advances the clip, and, if `interruption` holds a reason, asks for commands and tries them in
 * order until `SelectAnim` accepts one. Heading blend and publishing come last, so they already
 * apply to a newly started clip. `interruption` carries the reason through the step and is cleared
 * near its end, whether or not a clip was found.
 */
namespace Simulation;

public partial class HumanoidBase
{
    /// <summary>
    /// Refilled for each selection; `LogRefusedCommands` reads what the last one left.
    /// </summary>
    [Scratch] protected readonly PlayerCommandList commands = new();

    /// <summary>
    /// Full exertion of 1 fades within 500 steps, or 5 seconds.
    /// </summary>
    static readonly SFix exertionDecay = new(2, 1000);

    /// <summary>Advances the body by one step of 10 ms. Both parameters are ignored.</summary>
    internal virtual void Process(int phase, int index)
    {
        const int interruptCooldownSteps = 32, idleCheckInterval = 25;
        FadeImpulse(49);
        FadeExertion();
        UpdateMotionFromClip();
        // Cleared only now, because `UpdateMotionFromClip` has just used it to take the push out
        // of the velocity.
        motion.pushVelocity = default;
        currentAnim.frame++;
        currentAnim.time = currentAnim.frame * GameDefines.kAnimIntervalMS;
        // A pending reason such as a trip takes precedence over the end of the clip. If no clip is
        // found, the frame stays past the end, so the next step asks again.
        if (currentAnim.frame >= currentAnim.anim.EffectiveFrameCount && interruption == InterruptionReason.None)
            interruption = InterruptionReason.Switch;
        // Idle clips are long: check from time to time whether the player should move.
        else if (interruption == InterruptionReason.None && motion.gait == Gait.Idle
            && currentAnim.actionType == PlayerActionType.Movement && currentAnim.frame % idleCheckInterval == 0)
            interruption = InterruptionReason.Interruption;
        if (interruption != InterruptionReason.None) SelectNextClip(interruptCooldownSteps);
        interruptCooldown = SFixMath.ClampInt(interruptCooldown - 1, 0, 10000);
        interruption = InterruptionReason.None;
        if (clipStartPosition.z != 0) MatchDebugLog.LogTrace("body above the ground: {0}", clipStartPosition.z);
        BlendHeadingOffset();
        PublishPlayback();
        if (!animPlayback.hasPosition) MatchDebugLog.Log("current animation positions < current animation frame num");
        AfterProcess();
    }

    /// <summary>Called at the end of each step.</summary>
    protected virtual void AfterProcess() { }

    /// <summary>
    /// Keeps about 95% per step. Such a decay would only creep towards zero, so lengths up to
    /// `restThreshold` are cut to nothing. From 1000, a threshold of 49 is reached in just under 60
    /// steps.
    /// </summary>
    protected void FadeImpulse(long restThreshold)
    {
        if (impulse == default) return;
        impulse = impulse * 9499 / 10000;
        if (impulse.Magnitude() <= restThreshold) impulse = default;
    }

    protected void FadeExertion() => exertion = SFix.Clamp(exertion - exertionDecay, SFix.kZero, SFix.kOne);

    /// <summary>
    /// The order of the commands is their priority: the first one accepted ends the search.
    /// </summary>
    void SelectNextClip(int interruptCooldownSteps)
    {
        FillCommands();
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            SelectionHeading = motion.heading;
            if (!SelectAnim(command, interruption, false)) continue;
            SetClipStart(interruptCooldownSteps);
            return;
        }
        // A refused interruption is normal, since the current clip continues, so only other
        // reasons are logged.
        if (interruption != InterruptionReason.Interruption) LogRefusedCommands();
    }

    /// <summary>Fills `commands`: with a pending trip if there is one, otherwise through the player's controller.</summary>
    protected void FillCommands()
    {
        commands.ReleaseAll();
        if (interruption == InterruptionReason.Trip && tripType != 0)
        {
            AddTripCommands(commands, tripType);
            // Clears the request so that it is used once. For type 3 the list is now 3, 2, 1, and
            // the movement command added next is the last resort.
            tripType = 0;
            FillContinueMovementCommand(commands.AcquireCommand(), motion.speed);
        }
        else
        {
            player.PassCommandsToController(commands);
        }
    }

    protected void LogRefusedCommands()
    {
        MatchDebugLog.Log("body: no clip fits any request");
        MatchDebugLog.Log("body: current action: {0}", currentAnim.actionType);
        MatchDebugLog.Log("body: current clip: {0}", currentAnim.anim.GetName());
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            MatchDebugLog.Log("body: requested action: {0}", command.actionType);
            MatchDebugLog.Log("body: requested speed: {0}", command.desiredVelocity);
            MatchDebugLog.Log("body: requested direction: {0}", command.desiredDirection);
        }
    }

    /// <summary>Updates `headingOffset`, which changes steadily from the correction at the start of the clip to that at its
    /// end.</summary>
    void BlendHeadingOffset()
    {
        // Adds 1 so that the last frame reaches the full end correction. In a clip of 50 frames,
        // frame 24 gives 0.5, so offsets of 0.1 and 0.3 blend to 0.2.
        SFix progress = SFix.FromInt(currentAnim.frame + 1) / SFix.FromInt(currentAnim.anim.GetFrameCount());
        currentAnim.headingOffset = currentAnim.headingOffsets.first * (SFix.kOne - progress)
            + currentAnim.headingOffsets.second * progress;
    }
}
