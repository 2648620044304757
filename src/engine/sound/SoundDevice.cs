using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>The sound device, which is opened for the first sound. It asks the mixer for samples on its own thread.</summary>
static unsafe class SoundDevice
{
    /// <summary>Seconds without a request after which the device counts as lost. One that is unplugged, or whose driver ends,
    /// stops asking for samples without reporting an error.</summary>
    const double timeout = 1;

    static AudioStream stream;
    static bool hasTried;
    /// <summary>Time of the last request for samples.</summary>
    static long lastRequest;

    internal static bool IsOpen { get; set; }
    internal static bool IsAlive =>
        IsOpen && Stopwatch.GetElapsedTime(Volatile.Read(ref lastRequest)).TotalSeconds < timeout;

    [DllImport("libc")] static extern int dup(int file);
    [DllImport("libc")] static extern int dup2(int file, int to);
    [DllImport("libc")] static extern int open([MarshalAs(UnmanagedType.LPStr)] string name, int how);
    [DllImport("libc")] static extern int close(int file);

    internal static void Open()
    {
        if (hasTried) return;
        hasTried = true;
        // Without a sound device the audio library prints a page of useless errors.
        int savedErrorStream = -1;
        if (OperatingSystem.IsLinux() && open("/dev/null", 1) is >= 0 and var devNull)
        {
            savedErrorStream = dup(2);
            dup2(devNull, 2);
            close(devNull);
        }
        Raylib.InitAudioDevice();
        if (savedErrorStream >= 0)
        {
            dup2(savedErrorStream, 2);
            close(savedErrorStream);
        }
        if (!Raylib.IsAudioDeviceReady()) return;
        stream = Raylib.LoadAudioStream(Mixer.Rate, 32, 2);
        Raylib.SetAudioStreamCallback(stream, &FillBuffer);
        Raylib.PlayAudioStream(stream);
        Volatile.Write(ref lastRequest, Stopwatch.GetTimestamp());
        IsOpen = true;
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void FillBuffer(void* buffer, uint frames)
    {
        Volatile.Write(ref lastRequest, Stopwatch.GetTimestamp());
        Span<float> mix = new(buffer, (int)frames * 2);
        mix.Clear();
        Mixer.Mix(mix);
    }

    internal static void Close()
    {
        if (!hasTried) return;
        // Raylib waits for the device's last callback, and would wait for ever if the device is gone. In that case it stays open
        // until the program ends, and there is no more sound.
        hasTried = !Task.Run(Unload).Wait(TimeSpan.FromSeconds(timeout));
        (IsOpen, lastRequest) = (false, 0);

        static void Unload()
        {
            if (IsOpen) Raylib.UnloadAudioStream(stream);
            if (Raylib.IsAudioDeviceReady()) Raylib.CloseAudioDevice();
        }
    }
}
