namespace Server.Tests;

/// <summary>Authentication of datagrams: an eavesdropper can replay the datagrams of a match, but not forge any.</summary>
public sealed class SealTests
{
    static byte[] Key => [.. Enumerable.Range(0, DatagramSeal.KeySize).Select(i => (byte)i)];

    static byte[] Close(DatagramSeal seal, params byte[] content)
    {
        byte[] datagram = [.. content, .. new byte[DatagramSeal.Size]];
        Assert.Equal(datagram.Length, seal.Close(datagram, content.Length));
        return datagram;
    }

    static (bool IsHis, bool IsNewest, byte[] Content) Open(DatagramSeal seal, ReadOnlySpan<byte> datagram)
    {
        bool isHis = seal.Open(ref datagram, out bool isNewest);
        return (isHis, isNewest, datagram.ToArray());
    }

    /// <summary>Test vector published by the authors of SipHash.</summary>
    [Fact]
    public void TheHashIsSipHash() => Assert.Equal(0xa129ca6149be45e5,
        DatagramSeal.SipHash(0x0706050403020100, 0x0f0e0d0c0b0a0908, [.. Enumerable.Range(0, 15).Select(i => (byte)i)]));

    [Fact]
    public void OnlyTheOtherEndIsHeardAndACopyLeadsNowhere()
    {
        DatagramSeal game = new(Key, false), server = new(Key, true), stranger = new(new byte[16], false);
        byte[] first = Close(game, 1, 2, 3), second = Close(game, 4);
        var (isHis, isNewest, content) = Open(server, second);
        Assert.Equal((true, true), (isHis, isNewest));
        Assert.Equal([4], content);
        // Late and replayed datagrams are accepted, but do not show the peer's current address.
        foreach (byte[] late in new[] { first, second })
            Assert.Equal((true, false), (Open(server, late).IsHis, Open(server, late).IsNewest));
        for (int i = 0; i < first.Length; i++)
        {
            byte[] changed = [.. first];
            changed[i] ^= 1;
            Assert.False(Open(server, changed).IsHis);
        }
        Assert.False(Open(server, Close(stranger, 1, 2, 3)).IsHis);
        Assert.False(Open(server, Close(server, 1, 2, 3)).IsHis);
        Assert.False(Open(server, first.AsSpan(0, 5)).IsHis);
    }
}
