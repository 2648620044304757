namespace Server.Tests;

/// <summary>Authentication of datagrams: an eavesdropper can replay the datagrams of a match, but not forge any.</summary>
public sealed class DatagramSealTests
{
    static byte[] Key => [.. Enumerable.Range(0, DatagramSeal.KeySize).Select(i => (byte)i)];

    static byte[] Sign(DatagramSeal seal, params byte[] content)
    {
        byte[] datagram = [.. content, .. new byte[DatagramSeal.Size]];
        Assert.Equal(datagram.Length, seal.Close(datagram, content.Length));
        return datagram;
    }

    static (bool IsAuthentic, bool IsFresh, byte[] Content) Verify(DatagramSeal seal, ReadOnlySpan<byte> datagram)
    {
        bool isAuthentic = seal.Open(ref datagram, out bool isFresh);
        return (isAuthentic, isFresh, datagram.ToArray());
    }

    /// <summary>Test vector published by the authors of SipHash.</summary>
    [Fact]
    public void TheHashIsSipHash() => Assert.Equal(0xa129ca6149be45e5,
        DatagramSeal.SipHash(0x0706050403020100, 0x0f0e0d0c0b0a0908, [.. Enumerable.Range(0, 15).Select(i => (byte)i)]));

    [Fact]
    public void ForgeriesAreRejectedAndReplaysAreNotFresh()
    {
        DatagramSeal game = new(Key, false), server = new(Key, true), stranger = new(new byte[16], false);
        byte[] first = Sign(game, 1, 2, 3), second = Sign(game, 4);
        var (isAuthentic, isFresh, content) = Verify(server, second);
        Assert.Equal((true, true), (isAuthentic, isFresh));
        Assert.Equal([4], content);
        // Late and replayed datagrams are accepted, but do not show the peer's current address.
        foreach (byte[] late in new[] { first, second })
            Assert.Equal((true, false), (Verify(server, late).IsAuthentic, Verify(server, late).IsFresh));
        for (int i = 0; i < first.Length; i++)
        {
            byte[] changed = [.. first];
            changed[i] ^= 1;
            Assert.False(Verify(server, changed).IsAuthentic);
        }
        Assert.False(Verify(server, Sign(stranger, 1, 2, 3)).IsAuthentic);
        Assert.False(Verify(server, Sign(server, 1, 2, 3)).IsAuthentic);
        Assert.False(Verify(server, first.AsSpan(0, 5)).IsAuthentic);
    }
}
