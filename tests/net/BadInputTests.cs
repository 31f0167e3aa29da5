/*
 * Feeds the network code broken input at three levels: damaged messages between a server and its
 * clients, random bytes given straight to NetReader, and stray datagrams sent to the server's
 * port. Bad input must end in a counted drop or a false result and not in an exception. The drop
 * counters also prove that something bad did arrive. The random generators have fixed seeds, so
 * each run draws the same numbers.
 */
using System.Net;
using System.Net.Sockets;
using System.Numerics;

namespace Pelmora.Net;

public class BadInputTests
{
    /// Every message that there is, damaged on its way in both directions: nothing fails, nothing is logged, the frames go on.
    [Theory, InlineData(1), InlineData(2), InlineData(3)]
    public void DamagedMessagesAreDropped(int seed)
    {
        var random = new Random(seed);
        using var play = new Play(seed: seed);
        var server = play.Server;
        var clients = Enumerable.Range(0, 4).Select(_ => play.Connected()).ToList();
        // The clients join and run for half a second on a clean line; damage starts only then.
        play.Seconds(0.5);
        play.Medium.Damage = 0.3;
        // The handlers do nothing, as only the way to them is under test, but both sides need one
        // for "state" to be delivered.
        foreach (var side in clients.Append(server)) side.Network.Messages.Register("state", (_, data) => { });
        for (var frame = 0; frame < 1200; frame++)
        {
            // A change of scene in the middle puts the messages around it under damage too.
            if (frame == 300) server.Network.LoadScene("Hall");
            // With fewer clients connected than the index asks for, ElementAtOrDefault gives 0
            // instead of throwing.
            var made = server.Spawn(owner: server.Network.ConnectedClientIds.ElementAtOrDefault(random.Next(4)));
            made.Title.Value = frame.ToString();
            made.SceneObject.Position = new Vector3(frame, 0, 0);
            made.Answer(1);
            made.AnswerLoosely(random.Next(4000));
            made.Shout("hear");
            // Two of three objects go in the frame that made them; the 400 from frames 0, 3, 6 and
            // so on are not despawned here.
            if (frame % 3 > 0) made.Object.Despawn();
            foreach (var id in server.Network.ConnectedClientIds) server.Network.Messages.Send("state", id, new byte[random.Next(50)], Delivery.Reliable);
            foreach (var client in clients)
            {
                // A client that has stopped starts again, with 0 to 9 random bytes as its payload,
                // so joining is tried with nonsense as well.
                if (!client.Network.IsListening) client.Network.StartClient("127.0.0.1", play.Port, new byte[random.Next(10)]);
                client.Own?.Ask(1);
                client.Own?.AskLoosely(2);
                client.Network.Messages.Send("state", 0, new byte[random.Next(50)], Delivery.Unreliable);
            }
            play.Tick();
        }
        // Without these two checks the test would also pass if no damaged message had been noticed
        // on one of the sides.
        Assert.True(server.Network.Counters[Drop.Malformed] > 0);
        Assert.True(clients.Sum(client => client.Network.Counters[Drop.Malformed]) > 0);
    }

    /// One byte too much, in both directions, past all that the other side would check before it sends.
    [Theory, InlineData(true, 8, 32_768 + 5), InlineData(true, 6, 4_096), InlineData(false, 8, 49_156 + 5), InlineData(false, 6, 65_600)]
    public void WhatIsTooLargeIsDropped(bool toServer, byte kind, int most)
    {
        using var play = new Play();
        var client = play.Connected();
        var (from, to, link) = toServer ? (client, play.Server, 1) : (play.Server, client, 2);
        // "most" is the largest size that is still accepted, with the kind byte included. The
        // counter is checked at the start of each round, so the second round proves that the first
        // message passed; only the one a byte longer is counted.
        foreach (var size in new[] { most, most + 1 })
        {
            Assert.Equal(0, to.Network.Counters[Drop.TooLarge]);
            from.Wire!.Send(link, Channel.Bulk, [kind, .. new byte[size - 1]]);
            play.Tick(2);
        }
        Assert.Equal(1, to.Network.Counters[Drop.TooLarge]);
    }

    [Fact]
    public void NoReaderEverThrows()
    {
        var random = new Random(1);
        var bytes = new byte[64];
        for (var i = 0; i < 200_000; i++)
        {
            random.NextBytes(bytes);
            // Half of the buffers start with a value below 8, which pure chance would give in one
            // of 32. More reads thus get past a small first number.
            if (i % 2 == 0) bytes[0] = (byte)random.Next(8);
            // The length runs from 0 to 63; an empty reader is at its end at once and the loop is
            // skipped.
            var reader = new NetReader(bytes.AsSpan(0, random.Next(bytes.Length)));
            while (!reader.AtEnd)
            {
                var read = random.Next(14) switch
                {
                    0 => reader.Byte(out _),
                    1 => reader.Bool(out _),
                    2 => reader.UInt16(out _),
                    3 => reader.UInt32(out _),
                    4 => reader.UInt64(out _),
                    5 => reader.Int64(out _),
                    6 => reader.Float(out _),
                    7 => reader.Vector2(out _),
                    8 => reader.Packed(out _),
                    9 => reader.Packed32(out _),
                    10 => reader.Bytes(out _, 20),
                    11 => reader.Text(out _, 20),
                    12 => reader.MaybeBytes(out _, 20),
                    _ => reader.MaybeText(out _, 20),
                };
                // False is a proper answer to bad bytes and ends this buffer. Nothing is asserted:
                // an exception is what fails the test.
                if (!read) break;
            }
        }
    }

    [Fact]
    public void WhatIsWrittenIsRead()
    {
        // 127 and 16 383 are the largest numbers that fit in 7 and 14 bits; each is tried with its
        // successor, along with zero and the largest 32-bit and 64-bit values.
        foreach (var number in new ulong[] { 0, 127, 128, 16_383, 16_384, uint.MaxValue, ulong.MaxValue })
        {
            // Null bytes and empty text stand in one message because the reader must tell
            // "nothing" from "empty". The reads below have to follow the order of these writes.
            var writer = new NetWriter(1).Packed(number).Text("Ночь").MaybeBytes(null).MaybeBytes([1, 2]).MaybeText("").Int64(-5).Vector2(new(1, -2)).Bool(true);
            var reader = new NetReader(writer.Written);
            Assert.True(reader.Packed(out var same) && same == number);
            Assert.True(reader.Text(out var text) && text == "Ночь");
            Assert.True(reader.MaybeBytes(out var none) && none is null);
            Assert.True(reader.MaybeBytes(out var some) && some is [1, 2]);
            Assert.True(reader.MaybeText(out var empty) && empty == "");
            Assert.True(reader.Int64(out var negative) && negative == -5);
            Assert.True(reader.Vector2(out var place) && place == new Vector2(1, -2));
            Assert.True(reader.Bool(out var yes) && yes && reader.AtEnd);
        }
        // A lone 0x80 has its high bit set and so promises another byte that never comes.
        var cut = new NetReader([0x80]);
        Assert.False(cut.Packed(out _));
        // Length 2, then two bytes that are not UTF-8: 0xC3 opens a pair, and 0x28 cannot close
        // it.
        var broken = new NetReader([2, 0xC3, 0x28]);
        Assert.False(broken.Text(out _));
    }

    /// Garbage from outside, some of it dressed up as the real thing, while a client plays on.
    [Theory, InlineData(Wire.Udp), InlineData(Wire.Dtls)]
    public void StrayDatagramsDisturbNobody(Wire wire)
    {
        using var play = new Play(wire);
        var client = play.Connected();
        play.Until(() => client.Own is not null);
        using var stranger = new UdpClient();
        stranger.Connect(IPAddress.Loopback, play.Port);
        var random = new Random(1);
        for (var i = 0; i < 3000; i++)
        {
            var datagram = new byte[random.Next(1, 1300)];
            random.NextBytes(datagram);
            // One third of the datagrams get a first byte below 32, one third look like the start
            // of a DTLS 1.2 handshake (type 22, version 254.253, epoch 0, ClientHello at byte 13),
            // and the rest stay random. The length check keeps index 13 inside the array.
            if (i % 3 == 0) datagram[0] = (byte)random.Next(32);
            if (i % 3 == 1 && datagram.Length > 14) (datagram[0], datagram[1], datagram[2], datagram[3], datagram[4], datagram[13]) = (22, 254, 253, 0, 0, 1);
            stranger.Send(datagram);
            if (i % 50 == 0) play.Tick();
        }
        // The client that was there before must still get its message through, and no stranger may
        // have become a second client.
        client.Own!.Ask(5);
        play.Until(() => play.Server.Numbers(1).Contains(5));
        Assert.Equal([1ul], play.Server.Network.ConnectedClientIds);
    }
}
