using static Simulation.ButtonFunction;

namespace Simulation.Tests;

public class InputControllerTests
{
    static void Hold(InputController controller, bool down, int samples, Action? afterSample = null)
    {
        for (int i = 0; i < samples; i++)
        {
            var input = new FrameInput();
            if (down) input.Press(e_ButtonFunction_ShortPass);
            controller.SetInput(input);
            controller.Sample(default);
            afterSample?.Invoke();
        }
    }

    [Theory]
    [InlineData(1, true)]
    [InlineData(7, true)]
    [InlineData(8, false)]
    public void ASecondPressIsADoubleTapOnlyWithinAShortTimeAndOnlyAtItsStart(int samplesUp, bool isDoubleTap)
    {
        var controller = new InputController();
        Hold(controller, false, 1);
        var held = new List<int>();
        Hold(controller, true, 3, afterSample: () => held.Add(controller.GetHoldTime(e_ButtonFunction_ShortPass)));
        Assert.Equal([30, 60, 90], held);
        Assert.False(controller.GetDoubleTap(e_ButtonFunction_ShortPass));

        Hold(controller, false, samplesUp);
        Hold(controller, true, 1);
        Assert.Equal(isDoubleTap, controller.GetDoubleTap(e_ButtonFunction_ShortPass));
        Hold(controller, true, 1);
        Assert.False(controller.GetDoubleTap(e_ButtonFunction_ShortPass));
    }

    [Fact]
    public void ASwipeCountsForTheButtonPressDuringWhichItWasMade()
    {
        var controller = new InputController();
        Hold(controller, true, 1);
        controller.SetSwipeDirection(SwipeDirection.Up);
        var input = new FrameInput { swipe = SwipeDirection.Up };
        input.Press(e_ButtonFunction_ShortPass);
        controller.SetInput(input);
        controller.Sample(default);
        Assert.Equal(SwipeDirection.Up, controller.GetSwipeDirection());
        input.buttons = 0;
        controller.SetInput(input);
        controller.Sample(default);
        Assert.Equal(SwipeDirection.None, controller.GetSwipeDirection());
    }

    [Fact]
    public void AllFieldsExceptScratchFieldsAreRolledBack()
    {
        var controller = new RemoteInputController();
        Hold(controller, true, 2);
        controller.SetJoystick(6000, 8000);
        controller.SetSwipeDirection(SwipeDirection.Down);
        controller.TakeSnapshot();
        var before = StateImage.Of(controller);

        Hold(controller, false, 3);
        controller.RequestManualMode(true);
        controller.AppliedManualControl = false;
        controller.RestoreSnapshot(false);
        Assert.Empty(before.DifferencesTo(StateImage.Of(controller), "controller"));
    }
}
