using Engine;
using Simulation;
using static Simulation.ButtonFunction;

namespace Game.Tests;

/// <summary>The input that each device reports while its controls are held.</summary>
public sealed class DeviceTests : HeadlessGameTest
{
    readonly List<string> heldControls = [];

    public override void Dispose()
    {
        foreach (string name in heldControls) Input.Set(name, 0);
        App.Tick();
        base.Dispose();
    }

    FrameInput Sample(LocalController device, ControlMode mode, params (string Name, float Value)[] controls)
    {
        foreach (var (name, value) in controls)
        {
            heldControls.Add(name);
            Input.Set(name, value);
        }
        App.Tick();
        FrameInput record = new();
        device.Sample(record, mode);
        return record;
    }

    /// <summary>The same key passes in possession and presses without the ball, never both.</summary>
    [Theory]
    [InlineData("key:S", ControlMode.Attack, e_ButtonFunction_ShortPass)]
    [InlineData("key:S", ControlMode.OwnRestart, e_ButtonFunction_ShortPass)]
    [InlineData("key:S", ControlMode.Defence, e_ButtonFunction_Pressure)]
    [InlineData("key:A", ControlMode.AttackFromOwnHalf, e_ButtonFunction_HighPass)]
    [InlineData("key:A", ControlMode.Defence, e_ButtonFunction_Sliding)]
    [InlineData("key:D", ControlMode.Attack, e_ButtonFunction_Shot)]
    [InlineData("key:D", ControlMode.OpponentKickOff, null)]
    [InlineData("key:W", ControlMode.Attack, e_ButtonFunction_LongPass)]
    [InlineData("key:W", ControlMode.Defence, e_ButtonFunction_KeeperRush)]
    [InlineData("key:Two", ControlMode.Attack, e_ButtonFunction_Tech1)]
    [InlineData("key:C", ControlMode.Defence, null)]
    [InlineData("key:E", ControlMode.Defence, e_ButtonFunction_Sprint)]
    public void KeysDependOnTheSituation(string key, ControlMode mode, ButtonFunction? button)
    {
        FrameInput record = Sample(new KeyboardInputController(), mode, (key, 1));
        Assert.Equal(button is { } only ? 1 << (int)only : 0, record.buttons);
    }

    /// <summary>If the new key already does something in the same situation, the two actions swap keys, so that none is left
    /// without one.</summary>
    [Fact]
    public void KeysCanBeReassignedAndReset()
    {
        GameSettings.Instance.Init();
        KeyboardInputController keyboard = new();
        try
        {
            // Sliding and shooting never happen in the same situation, so sliding keeps its key.
            Assert.True(KeyChoice.Choose("Shoot", "key:A"));
            Assert.Equal((1 << (int)e_ButtonFunction_Shot, 1 << (int)e_ButtonFunction_HighPass),
                (Sample(keyboard, ControlMode.Attack, ("key:A", 1)).buttons, Pressed("key:D", ControlMode.Attack)));
            Assert.True(KeyChoice.Choose("Sprint", "key:L"));
            Assert.Equal((1 << (int)e_ButtonFunction_Sprint, 0),
                (Pressed("key:L", ControlMode.Attack), Pressed("key:E", ControlMode.Attack)));
            Assert.True(KeyChoice.Choose("Pass", "key:P"));
            Assert.Equal((1 << (int)e_ButtonFunction_ShortPass, 1 << (int)e_ButtonFunction_Pressure),
                (Pressed("key:P", ControlMode.Attack), Pressed("key:P", ControlMode.Defence)));
            foreach (var (name, part) in new[] { ("Up", "key:W"), ("Left", "key:A"), ("Down", "key:S"), ("Right", "key:D") })
                Assert.True(KeyChoice.Choose(name, part));
            Assert.Equal(10000, Sample(keyboard, ControlMode.Attack, ("key:D", 1)).joystickX);
            string[] all =
                ["Up", "Left", "Down", "Right", "Pass", "Through", "LongPass", "Shoot", "Dribble", "Sprint", "Switch", "Skill"];
            Assert.Equal(all.Length, all.Select(name => KeyChoice.Of("key:", name)).Distinct().Count());
            // The gamepad has bindings of its own.
            Assert.Equal("pad:B", KeyChoice.Of("pad:", "Shoot"));
            foreach (string refused in (string[])["key:Escape", "key:F11", "key:Enter", "pad:Start", "mouse:Left", "key:No", ""])
                Assert.False(KeyChoice.Choose("Shoot", refused));
        }
        finally { KeyChoice.ResetToDefaults(); }
        Assert.Equal((1 << (int)e_ButtonFunction_Shot, 0),
            (Pressed("key:D", ControlMode.Attack), Pressed("key:L", ControlMode.Attack)));

        int Pressed(string key, ControlMode mode)
        {
            foreach (string name in heldControls) Input.Set(name, 0);
            return Sample(keyboard, mode, (key, 1)).buttons;
        }
    }

    [Theory]
    [InlineData("pad:RB", ControlMode.Attack, e_ButtonFunction_Dribble)]
    [InlineData("pad:RB", ControlMode.Defence, e_ButtonFunction_TeamPressure)]
    [InlineData("pad:A", ControlMode.Defence, e_ButtonFunction_Pressure)]
    [InlineData("pad:B", ControlMode.Defence, e_ButtonFunction_Sliding)]
    [InlineData("pad:LT", ControlMode.Attack, e_ButtonFunction_Skill)]
    public void GamepadButtonsDependOnTheSituation(string control, ControlMode mode, ButtonFunction button) =>
        Assert.Equal(1 << (int)button, Sample(new DeviceInputController(), mode, (control, 1)).buttons);

    [Theory]
    [InlineData(0.2f, 0.1f, 8944, 0)]
    [InlineData(-0.1f, -0.9f, 0, -9938)]
    [InlineData(0.5f, 0.5f, 7071, 7071)]
    public void AStickCloseToAnAxisSnapsToIt(float x, float y, int expectedX, int expectedY)
    {
        FrameInput record = Sample(new DeviceInputController(), ControlMode.Attack, ("Horizontal", x), ("Vertical", y));
        Assert.InRange(record.joystickX, expectedX - 1, expectedX + 1);
        Assert.InRange(record.joystickY, expectedY - 1, expectedY + 1);
    }
}
