using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>A user's keys, from the keyboard to the player on the pitch.</summary>
public sealed class ControlTests : HeadlessGameTest
{
    [Fact]
    public void ArrowKeysSteerThePlayerAndEscapePausesTheMatch()
    {
        MatchSimulation match = Start();
        // The kick-off waits for the user's pass.
        for (int i = 0; i < 600 && !match.IsClockRunning(); i++) Hold("key:S", i % 30 < 15 ? 1 : 0);
        Assert.True(match.IsClockRunning(), "There was no kick-off.");

        // The controlled player can change when the ball moves on.
        FixVector3 movement = default;
        Ticks(60, () => match.GetTeam(0)!.GetActiveSlotPlayer() != null);
        MatchPlayer controlled = Controlled(match);
        for (int i = 0; i < 240; i++)
        {
            FixVector3 before = controlled.GetPosition();
            Hold("key:Right", 1);
            if (Controlled(match) == controlled && i > 120) movement += controlled.GetPosition() - before;
            controlled = Controlled(match);
        }
        Assert.True(movement.x > 30000 && movement.x > Math.Abs(movement.y) * 2, $"The player moved by {movement}.");

        Hold("Pause", 2);
        ulong stopped = match.GetMatchTimeMs();
        Ticks(30);
        Assert.InRange(match.GetMatchTimeMs(), stopped, stopped + 20);
        Hold("Pause", 2);
        Ticks(30);
        Assert.True(match.GetMatchTimeMs() > stopped + 300, "The match did not continue.");
    }

    [Fact]
    public void InTheFollowViewUpLeadsAwayFromTheCamera()
    {
        MatchSimulation match = Start();
        CameraFollow.Instance!.ChangeViewType(ECameraMove.follow, true);
        for (int i = 0; i < 60; i++)
        {
            Hold("key:Up", 6);
            FixVector3 stick = match.GetLocalInputController().GetJoystick();
            Assert.Equal((10000L * match.GetLocalTeam().GetAttackDirection(), 0L), (stick.x, stick.y));
            // After a foul, the camera shows something else.
            if (i > 40 && !match.IsHoldFlagSet()) break;
            Assert.True(CameraFollow.Instance.Node.Forward.X * stick.x > 0);
        }
    }

    /// <summary>The follow view has to look in the direction of attack even before the corner is taken. Otherwise, "up" would
    /// lead towards the user's own goal until then.</summary>
    [Fact]
    public void TheFollowViewKeepsItsDirectionWhenDefendingACorner()
    {
        MatchSimulation match = Start();
        CameraFollow camera = CameraFollow.Instance!;
        MatchDirector director = camera.Node.Require<MatchDirector>();
        GameSettings.Instance.SetCameraMoveType((int)ECameraMove.follow);
        for (int i = 0; i < 600 && !match.IsClockRunning(); i++) Hold("key:S", i % 30 < 15 ? 1 : 0);
        Launch.Instance!.Queue(match =>
        {
            match.ClearHoldFlag();
            match.GetReferee().BeginStoryRestart(new() { StartSide = 1, StartRestartType = 3, StartMinute = 20 });
        });
        int before = 0, after = 0;
        for (int i = 0; i < 1500 && after < 2 * App.Rate; i++)
        {
            App.Tick();
            RestartState restart = match.GetReferee().GetRestartState();
            if (restart.active && match.GetMatchTimeMs() <= restart.startTime + 100 || director.IsCutaway) continue;
            if (restart.active) before++;
            else if (before > 0) after++;
            Assert.True(camera.Node.Forward.X * match.GetLocalTeam().GetAttackDirection() > 0);
        }
        Assert.True(before > 30 && after == 2 * App.Rate);
    }

    [Fact]
    public void AutoPlayTakesEffectInTheSameMatch()
    {
        MatchSimulation match = Start();
        GameSettings.Instance.SetAutoMode(true);
        for (int i = 0; i < 5; i++) App.Tick();
        Assert.True(match.GetLocalInputController().AutoMode);
    }

    /// <summary>The AI brings the ball forward, then the user takes over and shoots.</summary>
    [Fact, Trait("Speed", "slow")]
    public void UsersCanTakeOverFromTheAiAndShoot()
    {
        const int shootingRange = 240000;
        MatchSimulation match = Start();
        MatchTeam team = match.GetLocalTeam();
        GameSettings.Instance.SetAutoMode(true);
        Hold("AutoPlay", 2);
        int shots = 0;
        for (int tick = 0; tick < 60 * 280 && shots == 0 && !match.IsGameOver(); tick++)
        {
            MatchPlayer player = team.GetControlledPlayer();
            FixVector3 goal = new(match.Defines.pitchHalfWL * team.GetAttackDirection(), 0, 0);
            bool chance = match.IsClockRunning() && match.GetPossessionPlayer() == player && player.Reach.CanPlayBall
                && FixVector3.Distance(goal, player.GetPosition()) < shootingRange;
            if (!chance)
            {
                App.Tick();
                continue;
            }
            Assert.False(match.GetLocalInputController().IsManualControl(), "The AI did not play.");
            string directionKey = team.GetAttackDirection() > 0 ? "key:Right" : "key:Left";
            Input.Set(directionKey, 1);
            Ticks(6);
            Assert.True(match.GetLocalInputController().IsManualControl(), "The user could not take over.");
            Hold("key:D", 6);
            for (int i = 0; i < 60 && shots == 0; i++)
            {
                App.Tick();
                if (player.GetCurrentActionType() == PlayerActionType.Shot) shots++;
            }
            Input.Set(directionKey, 0);
            Hold("AutoPlay", 2);
        }
        Assert.True(shots > 0, "There was no shot in a whole match.");
    }

    /// <summary>Holds a key that means pressing without the ball and passing in possession, until the ball is won.</summary>
    [Fact]
    public void DefendersCanBeSwitchedAndDoNotPassTheBallTheyWin()
    {
        MatchSimulation match = Start();
        MatchTeam team = match.GetLocalTeam();
        int switched = 0, won = 0;
        for (int tick = 0; tick < 60 * 280 && (switched == 0 || won < 3) && !match.IsGameOver(); tick++)
        {
            // If the user was charging a pass when the ball was lost, that pass continues when the player wins the ball back
            // immediately.
            bool begun = team.GetActiveSlotPlayer()?.GetHumanController()?.ChargeMs > 0;
            if (!match.IsClockRunning() || team.ControlMode != ControlMode.Defence || begun || team.GetActiveSlotPlayer() == null)
            {
                // Takes restarts, and gives the ball away.
                Hold("key:S", tick % 30 < 15 ? 1 : 0);
                continue;
            }
            MatchPlayer before = Controlled(match);
            Hold("key:Q", 3);
            if (Controlled(match) != before) switched++;
            Input.Set("key:Left", 1);
            Input.Set("key:S", 1);
            App.Tick();
            // If the player already has the ball, or nobody else can reach it, the key means a pass.
            bool defends = !team.HasBallToPlay;
            Ticks(600, () => !match.IsClockRunning() || team.ControlMode != ControlMode.Defence);
            if (match.IsClockRunning() && defends)
            {
                won++;
                Ticks(20);
                Assert.Equal(0, team.GetActiveSlotPlayer()?.GetHumanController()?.ChargeMs ?? 0);
            }
            Input.Set("key:S", 0);
            Input.Set("key:Left", 0);
            App.Tick();
        }
        Assert.True(switched > 0, "The player could not be switched.");
        Assert.True(won > 0, "The ball was never won.");
    }

    /// <summary>Space presses the button of the player's skill, and adds the swipe that activates it. Two keys together play a
    /// chip pass.</summary>
    [Fact]
    public void SpaceActivatesTheSkillOfTheControlledPlayer()
    {
        MatchSimulation match = Start();
        MatchTeam team = match.GetTeam(0)!;
        int activated = 0, pressed = 0, chips = 0;
        for (int tick = 0; tick < 60 * 400 && (activated == 0 || chips == 0) && !match.IsGameOver(); tick++)
        {
            if (!match.IsClockRunning() || team.GetActiveSlotPlayer() is not { } controlled)
            {
                Hold("key:S", tick % 30 < 15 ? 1 : 0);
                continue;
            }
            Input.Set("key:Right", 1);
            if (activated == 0 && controlled.Skills.GetSkillComboTrigger() is { } skill
                && skill.GetButtonFunction() != ButtonFunction.e_ButtonFunction_Size
                && skill.GetCooldownProgress() == 0
                && team.HasBallToPlay == skill.ControlButton <= ControlButtonSlot.Through_Offense)
            {
                if (pressed++ == 0)
                {
                    // The key has just closed the pause menu, so it must not activate the skill.
                    Launch.Instance!.IsPaused = true;
                    Input.Set("key:Space", 1);
                    App.Tick();
                    App.Tick();
                    Launch.Instance.IsPaused = false;
                    Ticks(8);
                    Assert.False(skill.IsActive());
                    Input.Set("key:Space", 0);
                    App.Tick();
                    continue;
                }
                Hold("key:Space", 3);
                Ticks(8);
                if (skill.IsActive()) activated++;
            }
            else if (team.HasBallToPlay && match.GetPossessionPlayer() == controlled && controlled.Reach.CanPlayBall)
            {
                Input.Set("key:W", 1);
                App.Tick();
                Hold("key:A", 6);
                Input.Set("key:W", 0);
                for (int i = 0; i < 40; i++)
                {
                    App.Tick();
                    if (controlled.GetCurrentActionType() == PlayerActionType.ChipPass) chips++;
                }
            }
            App.Tick();
        }
        Input.Set("key:Right", 0);
        Assert.True(activated > 0, $"No skill was activated with {pressed} presses.");
        Assert.True(chips > 0, "There was no chip pass.");
    }

    static MatchSimulation Start()
    {
        // Release what a failed test may still hold.
        foreach (string key in new[] { "Left", "Right", "S", "D", "Q" }) Input.Set("key:" + key, 0);
        // Otherwise the AI would take over when nobody presses a key.
        GameSettings.Instance.SetAutoMode(false);
        OpenMatch(new() { UserSide = 0, Seed = 1, StartAt = 12000 });
        return Launch.Instance!.Match!;
    }

    static MatchPlayer Controlled(MatchSimulation match) => match.GetTeam(0)!.GetActiveSlotPlayer()!;

    static void Hold(string key, int ticks)
    {
        Input.Set(key, ticks > 0 ? 1 : 0);
        if (ticks == 0) App.Tick();
        Ticks(ticks);
        Input.Set(key, 0);
    }
}
