using System.Numerics;

namespace Simulation.Tests;

public class AnimClipTests
{
    const string full = """
        player,0,0,0,0,1,0,-0.05,0,24,0,-1.2,0.5
        body,0,0,0,0,1,24,0,0,0,1
        left_knee,0,0.5,0,0,0.5
        right_knee,0,0,0,0,0
        extension,football,12,-0.1,-0.9,0.16,10,0.12345,-0.8,0.16
        extension,unknown,3,0,0,0
        ikclip,left,10,20,Left,30,40
        <prop><type>catch</type><leftfoot>false</leftfoot><steps> 3 </steps><balldirection>3,-4</balldirection>
        <touch_maxpowerfactor>0.3</touch_maxpowerfactor><incoming_retain_state>right_elbow</incoming_retain_state></prop>
        """;

    static FixVector3 Root(AnimClip clip, int frame) => clip.SampleRoot(frame);

    [Fact]
    public void AllPartsOfAClipAreReadFromItsFile()
    {
        AnimClip clip = TestClips.Parse("a", full.ReplaceLineEndings("\r\n"));

        Assert.Equal(25, clip.GetFrameCount());
        Assert.Equal(["player", "body", "left_knee", "right_knee"], clip.GetTracks().Select(track => track.name));
        Assert.Equal(new FixVector3(0, -11999, 5000), Root(clip, 24));
        // Rotations are normalised, and an empty one becomes the identity.
        Assert.Equal(new FixQuaternion(7070, 0, 0, 7070), clip.FindTrack("left_knee")!.RotationAt(0), RotationsWithin(2));
        Assert.Equal(FixQuaternion.identity, clip.FindTrack("right_knee")!.RotationAt(0));

        Assert.Equal(2, clip.BallPoints.GetCount());
        Assert.True(clip.BallPoints.TryGetFirstEntry(out FixVector3 ball, out int frame));
        Assert.Equal((10, new FixVector3(1234, -7999, 1599)), (frame, ball));
        Assert.Equal([new(AnimIkFoot.Left, 10, 20), new(AnimIkFoot.Right, 30, 40)], clip.IkClips);

        Assert.Equal(AnimActionType.catchs, clip.GetActionType());
        Assert.Equal(FootSide.Left, clip.Foot);
        Assert.True(clip.EndsOnRightFoot());
        Assert.Equal(new FixVector3(6000, -8000, 0), clip.Info.ballDirection, VectorsWithin(2));
        Assert.Equal(SFix.kDotThree, clip.Info.touchMaxPowerFactor);
        Assert.Equal("right_elbow", clip.Info.incomingRetainState);
        Assert.Equal((-1, -1, -1, 1), (clip.Info.specialVar1, clip.Info.specialVar2, clip.Info.tripType, clip.Info.failedSave));
    }

    static Func<FixQuaternion, FixQuaternion, bool> RotationsWithin(int max) => (a, b) =>
        Math.Abs(a.x - b.x) <= max && Math.Abs(a.y - b.y) <= max && Math.Abs(a.z - b.z) <= max && Math.Abs(a.w - b.w) <= max;

    static Func<FixVector3, FixVector3, bool> VectorsWithin(int max) => (a, b) => FixVector3.Distance(a, b) <= max;

    /// <summary>Errors in a clip have to be found when it is loaded. Unnoticed, they would disturb a match much later.</summary>
    [Theory]
    [InlineData("0,-0.05,0,24", "x,-0.05,0,24", "\"x\" is not a number")]
    [InlineData("player,0,0,0,0", "player,a,0,0,0", "wrong key frame number: a")]
    [InlineData("-1.2,0.5", "-1.2", "\"\" is not a number")]
    [InlineData("player,0,0,0,0,1,0,-0.05,0,24,0,-1.2,0.5", "player,0,0,0,0", "at least two keys")]
    [InlineData("<steps> 3", "<steps> three", "\"three\" is not a whole number")]
    [InlineData("ikclip,left,10", "ikclip,left,ten", "\"ten\"")]
    [InlineData("</prop>", "", "not valid XML")]
    [InlineData("<prop>", "<!DOCTYPE prop [<!ENTITY a \"b\">]><prop>", "not valid XML")]
    [InlineData(",24,0,0,0,1", ",2000000000,0,0,0,1", "key at frame 2000000000")]
    public void ErrorsDescribeWhatIsWrongWithTheFile(string validText, string faultyText, string message)
    {
        Assert.Contains(validText, full);
        var error = Assert.Throws<FormatException>(() => TestClips.Parse("a", full.Replace(validText, faultyText)));
        Assert.Contains(message, error.Message);
    }

    [Fact]
    public void StandingClipsStartFacingAheadAndRunningOnesAsAuthored()
    {
        const string ball = "12,0,-1,0.16";
        AnimClip standing = TestClips.Parse("a",
            TestClips.Text("trap", facing: 30, extension: ball, properties: "<balldirection>0,-1,0</balldirection>"));
        AnimClip running = TestClips.Parse("b", TestClips.Text("trap", start: 5, end: 5, facing: 30, extension: ball));

        // The match's arc tangent is accurate to a quarter of a degree.
        Assert.InRange(standing.GetStartFacingRaw(), -50, 50);
        Assert.InRange(running.GetStartFacingRaw(), 5186, 5286);
        // Turning the clip back by 30 degrees moves what was straight ahead to the right.
        standing.BallPoints.TryGetFirstEntry(out FixVector3 turned, out _);
        Assert.Equal(new FixVector3(-5000, -8660, 1599), turned, VectorsWithin(60));
        Assert.Equal(new FixVector3(-5000, -8660, 0), standing.Info.ballDirection, VectorsWithin(60));
        running.BallPoints.TryGetFirstEntry(out FixVector3 kept, out _);
        Assert.Equal(new FixVector3(0, -10000, 1599), kept);
    }

    [Fact]
    public void MirroringSwapsLeftAndRightAndKeepsTheOriginal()
    {
        AnimClip clip = TestClips.Parse("run", TestClips.Text("trap", 5, 5, 45, extension: "12,0.3,-1,0.16",
            properties: "<touchfoot>left</touchfoot><outgoing_retain_state>right_elbow</outgoing_retain_state>"
                + "<forcedfoot>left</forcedfoot>"));
        FixVector3 end = Root(clip, 24);
        long direction = clip.GetEndMoveDirectionRaw();
        var mirror = new AnimClip(clip);
        mirror.Mirror();

        Assert.Equal("run_mirror", mirror.GetName());
        Assert.Equal(end.WithX(-end.x), Root(mirror, 24));
        Assert.Equal(end, Root(clip, 24));
        Assert.InRange(direction + mirror.GetEndMoveDirectionRaw(), -3, 3);
        Assert.InRange(direction, 7800, 7900);
        Assert.Equal(clip.FindTrack("left_knee")!.RotationAt(1), mirror.FindTrack("right_knee")!.RotationAt(1));
        Assert.NotEqual(clip.FindTrack("left_knee")!.RotationAt(1), mirror.FindTrack("left_knee")!.RotationAt(1));
        mirror.BallPoints.TryGetFirstEntry(out FixVector3 ball, out _);
        Assert.Equal(new FixVector3(-3000, -10000, 1599), ball, VectorsWithin(2));
        Assert.Equal(("right", "left_elbow", "left"),
            (mirror.Info.touchFoot, mirror.Info.outgoingRetainState, mirror.Info.forcedFoot));
        Assert.Equal((FootSide.Left, FootSide.Right), (mirror.Foot, clip.Foot));
    }

    [Theory]
    [InlineData("left_in_left", "right_in_right")]
    [InlineData("right_left", "left_left")]
    [InlineData("Left", "Left")]
    [InlineData("", "")]
    public void OnlyTextsThatBeginWithLeftOrRightAreSwapped(string text, string swapped) =>
        Assert.Equal(swapped, AnimClip.SwapLeftRightPrefix(text));

    /// <summary>Creates a clip of 12 frames with keys of the root at 2, 5 and 9.</summary>
    static AnimClip CreateClip()
    {
        var clip = new AnimClip("sampled");
        clip.AddKey("player", 9, FixQuaternion.identity, new(40000, 0, 0));
        clip.AddKey("player", 2, FixQuaternion.identity, new(10000, 0, 0));
        clip.AddKey("player", 5, FixQuaternion.identity, new(99, 0, 0));
        clip.AddKey("player", 5, FixQuaternion.identity, new(20000, 0, 0));
        clip.AddKey("body", 0, FixQuaternion.identity, default);
        clip.AddKey("body", 11, FixQuaternion.SetAngleAxis(SFix.kOne, SVector3.SV001), default);
        clip.BuildKeyFrameLists();
        return clip;
    }

    [Theory]
    [InlineData(-3, 10000)]
    [InlineData(0, 10000)]
    [InlineData(2, 10000)]
    // At a third of the way between two keys, the rounded weights 0.6667 and 0.3334 add up to more than 1.
    [InlineData(3, 13335)]
    [InlineData(5, 20000)]
    [InlineData(9, 40000)]
    // Within the clip the last key holds. Past its end the movement continues.
    [InlineData(11, 40000)]
    [InlineData(12, 55000)]
    public void TheRootIsInterpolatedBetweenItsKeys(int frame, long x)
    {
        AnimClip clip = CreateClip();
        Assert.Equal(x, Root(clip, frame).x);

        clip.SampleTrackKeysView(clip.GetTracks()[0], frame, out _, out Vector3 seen, false, true);
        Assert.Equal(x / 10000f, seen.X, 3);

        FixQuaternion rotation = default;
        FixVector3 timed = default;
        Assert.True(clip.SampleTrackAtTime("player", frame * 10, ref rotation, ref timed));
        // Sampled by time, the movement already continues at the last frame.
        Assert.Equal(frame == 11 ? 50000 : x, timed.x, 3.0);
    }

    [Fact]
    public void TheBodyKeepsTurningPastItsLastKey()
    {
        AnimClip clip = CreateClip();
        AnimClipTrack body = clip.GetTracks()[1];
        SFix YawAt(int frame)
        {
            clip.SampleTrackKeys(body, frame, out FixQuaternion rotation, out _, true, false);
            rotation.ToEulerAngles(out _, out _, out SFix yaw);
            return yaw;
        }
        Assert.Equal(0.5, (float)YawAt(5) * 11 / 10, 0.01);
        Assert.Equal(1.0, (float)YawAt(11), 0.01);
        Assert.Equal(2.0, (float)YawAt(22), 0.01);

        clip.SampleTrackKeysView(body, 5, out Quaternion seen, out _, true, false);
        clip.SampleTrackKeys(body, 5, out FixQuaternion exact, out _, true, false);
        Assert.Equal(1, Math.Abs(Quaternion.Dot(seen, exact.ToFloatQuaternion())), 0.001);

        FixQuaternion untouched = new(1, 2, 3, 4);
        FixVector3 position = new(5, 6, 7);
        Assert.False(clip.SampleTrack("no such bone", 3, ref untouched, ref position));
        Assert.Equal((new(1, 2, 3, 4), new(5, 6, 7)), (untouched, position));
    }

    static AnimClip CreateMovingClip(FixVector3 lastStep, double yaw)
    {
        var clip = new AnimClip("moving");
        clip.AddKey("player", 0, FixQuaternion.identity, default);
        clip.AddKey("player", 10, FixQuaternion.identity, lastStep);
        clip.AddKey("body", 0, FixQuaternion.SetAngleAxis((float)yaw, SVector3.SV001), default);
        clip.BuildKeyFrameLists();
        return clip;
    }

    [Theory]
    [InlineData(1799, 0)]
    [InlineData(1800, 35000)]
    [InlineData(4199, 35000)]
    [InlineData(4200, 50000)]
    [InlineData(5999, 50000)]
    [InlineData(6000, 80000)]
    public void SpeedsSnapToTheGaits(long lengthIn100Ms, long speed)
    {
        AnimClip clip = CreateMovingClip(new(0, -lengthIn100Ms, 300), 0);
        Assert.Equal((speed, speed), (clip.GetStartSpeedRaw(), clip.GetEndSpeedRaw()));
        Assert.Equal(new FixVector3(0, -lengthIn100Ms * 10, 0), clip.GetEndVelocity());
    }

    /// <summary>A turn to run backwards can go to either side. The direction of the body decides, or players would turn the long
    /// way round.</summary>
    [Theory]
    [InlineData(3.0, 31101)]
    [InlineData(-3.0, -31101)]
    public void RunningBackwardsTurnsToTheSideThatTheBodyFaces(double yaw, long direction)
    {
        AnimClip clip = CreateMovingClip(new(0, 5000, 0), yaw);
        Assert.Equal(direction, clip.GetEndMoveDirectionRaw());
        Assert.Equal(Math.Sign(direction) * 0.99 * Math.PI, (float)clip.GetEndMoveDirection(), 0.001);
    }

    [Fact]
    public void ClipsThatStopEndInTheDirectionOfTheBody()
    {
        AnimClip clip = CreateMovingClip(new(0, -100, 0), 1);
        Assert.Equal(1, (float)clip.GetEndMoveDirection(), 0.01);
        Assert.Equal(0, clip.GetEndFacingOffsetRaw());
    }
}
