/*
 * Plays a match in which one admitted client also sends forged packets, while three others take
 * part as usual. A Tap around his transport sends what Words makes up: calls that carry randomly
 * filled commands, and sometimes plain noise. Afterwards the server's log must hold no exception,
 * and the others must still be connected and able to chat. The dice are seeded for each mode.
 */
using System.Collections;
using Google.Protobuf;
using Google.Protobuf.Reflection;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.HobrinProtocol.V1;
using Pelmora.Match;
using Pelmora.Net;

namespace Pelmora.Game;

/// Somebody who was let in plays with a program that he has changed.
public class InsiderTests
{
    /// <summary>
    /// Takes every message whose name ends in "Command" from the files that declare these four. A
    /// command added to one of those files is tried without further work; one in another file needs
    /// a descriptor from it here. Distinct is needed because several of the four may share a file.
    /// </summary>
    static readonly MessageDescriptor[] commands = [.. new[] { SendMessageCommand.Descriptor, StartCalibrationCommand.Descriptor, SelectRoleCommand.Descriptor, SocialKillCommand.Descriptor }
        .SelectMany(each => each.File.MessageTypes).Distinct().Where(each => each.Name.EndsWith("Command"))];

    /// Whatever he says, in well-formed commands or not, through his own objects or others': the server takes it in without a fault, and the others play on.
    [Theory]
    [InlineData(MatchSession.Sandbox, 1)]
    [InlineData(MatchSession.Social, 2)]
    public void HisWordsCostNobodyElse(string mode, int seed)
    {
        // Starts empty, because the insider's transport must be wrapped before he joins.
        using var play = new SocialPlay(players: 0, mode: mode);
        var station = play.Station;
        var insider = station.Client();
        var tap = new Tap(insider.Network.Settings.Transport!);
        insider.Network.Settings.Transport = tap;
        // He is added first, so Players[0] is the insider and Players[1..] are the others.
        play.Players.Add(station.Join(insider, "Insider"));
        // Makes four players in all, the number from which Value draws when it picks somebody's
        // id.
        for (var i = 0; i < 3; i++) play.Players.Add(station.Joined("Player " + (char)('A' + i)));
        if (mode == MatchSession.Social) play.Begin();
        else station.Seconds(1);

        var words = new Words(new(seed), play);
        // Five packets in each of 1800 frames make 9000 in all.
        for (var frame = 0; frame < 1800; frame++)
        {
            for (var i = 0; i < 5; i++) tap.Forge(words.Next(insider));
            station.Tick();
        }
        Assert.DoesNotContain("Exception", station.Server.Log);
        foreach (var other in play.Players[1..])
        {
            Assert.True(other.Session.IsConnected);
            // Whatever he did may have decided the match.
            if (mode == MatchSession.Social && SocialPlay.Of(other).State.Phase != SocialPhase.Exploration) continue;
            var chat = SocialPlay.ChatOf(other);
            // The count before sending is kept, so that only a message accepted after the flood
            // satisfies the wait.
            var accepted = chat.ServerAcceptedCount;
            other.App.Do(() => chat.Submit(new SendMessageCommand { MatchId = Station.MatchId, CorrelationId = Ids.New(), ChannelId = mode == MatchSession.Social ? "proximity" : "station", Text = "Hello?", TtlMs = 5000 }));
            station.Until(() => chat.ServerAcceptedCount > accepted, 3);
        }
    }

    sealed class Words(Random dice, SocialPlay play)
    {
        /// How a call begins on the wire.
        const byte Call = 6;

        /// <summary>
        /// Next clears this one writer each time, so a packet has to be sent before the next is
        /// made.
        /// </summary>
        readonly NetWriter writer = new();
        /// <summary>
        /// Real channel names stand beside awkward texts. The 900 Cyrillic letters take 1800 bytes
        /// in UTF-8, so a limit on characters and one on bytes judge them differently.
        /// </summary>
        readonly string[] known = ["", "a", "a:b", "direct", "station", "proximity", "discussion", "alpha", "\0", "\u202e", new('x', 64), new('ж', 900), Station.MatchId];

        public ReadOnlySpan<byte> Next(Side insider)
        {
            var things = play.Server.Network.Spawned.ToArray();
            // One call in four goes to any spawned object, which may be another player's. The rest
            // go to his own character, or to id 1 while he has none.
            var thing = dice.Next(4) == 0 ? things[dice.Next(things.Length)].Id : insider.Network.LocalPlayerObject?.Id ?? 1;
            // One packet in twenty is only a random first byte and up to 99 bytes of noise.
            if (dice.Next(20) == 0) return writer.Clear().Byte((byte)dice.Next(12)).Raw(Noise()).Written;
            writer.Clear().Byte(Call).Packed(thing).Byte((byte)dice.Next(12)).Byte((byte)(dice.Next(100) == 0 ? dice.Next(5) : 0));
            // One call in five has noise for a body, so the server also meets a proper beginning
            // with nonsense after it.
            return (dice.Next(5) == 0 ? writer.Raw(Noise()) : writer.Byte((byte)dice.Next(12)).MaybeBytes(Command(insider).ToByteArray())).Written;
        }

        byte[] Noise()
        {
            var bytes = new byte[dice.Next(100)];
            dice.NextBytes(bytes);
            return bytes;
        }

        /// Half of it makes sense.
        IMessage Command(Side insider) => Fill(commands[dice.Next(commands.Length)], insider);

        IMessage Fill(MessageDescriptor kind, Side insider)
        {
            // Three times in four the context is the one his program would really send, so that
            // many commands get past a check of it. Without a character there is none to take.
            if (kind == SocialActionContext.Descriptor && dice.Next(4) > 0 && insider.Own is not null) return insider.App.Do(SocialPlay.Of(insider).Context);
            // Parsing no bytes gives an empty message of whatever kind the descriptor names.
            var made = kind.Parser.ParseFrom(ByteString.Empty);
            foreach (var field in kind.Fields.InFieldNumberOrder())
            {
                // Lists get 0 to 11 entries. For single fields, match_id is the real one at least
                // four times in five, since a wrong match could hide everything behind that check.
                if (field.IsRepeated) for (var i = dice.Next(12); i > 0; i--) ((IList)field.Accessor.GetValue(made)).Add(Value(field, insider));
                else field.Accessor.SetValue(made, field.Name == "match_id" && dice.Next(5) > 0 ? Station.MatchId : Value(field, insider));
            }
            return made;
        }

        /// <summary>
        /// Picks plain values and the extremes of each type. Half the texts are known ones, a
        /// quarter new ids and a quarter ids of real players. Nested messages go back to Fill, so a
        /// type that held itself in a single field would never end. A field type not listed throws,
        /// so that a change of the protocol is noticed here.
        /// </summary>
        object Value(FieldDescriptor field, Side insider) => field.FieldType switch
        {
            FieldType.Message => Fill(field.MessageType, insider),
            FieldType.String => dice.Next(2) == 0 ? known[dice.Next(known.Length)] : dice.Next(2) == 0 ? Ids.New() : SocialPlay.Of(play.Players[dice.Next(4)]).Self,
            FieldType.Bool => dice.Next(2) == 0,
            FieldType.Float => new[] { 0, -1, float.NaN, float.PositiveInfinity, float.MaxValue }[dice.Next(5)],
            FieldType.Double => new[] { 0, -1, double.NaN, double.PositiveInfinity, double.MaxValue }[dice.Next(5)],
            FieldType.Int64 => new[] { 0, -1, long.MinValue, long.MaxValue, play.Station.Time.UtcMs + 4000 }[dice.Next(5)],
            FieldType.UInt64 => new ulong[] { 0, 1, ulong.MaxValue }[dice.Next(3)],
            FieldType.UInt32 => new uint[] { 0, 1, 5000, uint.MaxValue }[dice.Next(4)],
            FieldType.Int32 => new[] { 0, -1, int.MinValue, int.MaxValue }[dice.Next(4)],
            FieldType.Enum => dice.Next(-1, 12),
            _ => throw new InvalidOperationException($"Nobody has said what a {field.FieldType} may be."),
        };
    }
}
