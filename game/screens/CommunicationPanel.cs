using System.Text;
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.Engine.Input;
using Pelmora.Engine.Ui;

namespace Pelmora.Game;

/// The chat of a match. Whatever is said counts as its sender's claim. A screen whose character an agent drives shows nobody's secrets.
sealed class CommunicationPanel : IDisposable
{
    const int MostLetters = 512, MostBytes = 512, MostSent = 16, LifeMs = 300_000;

    /// Whoever has scrolled up further than this is reading: new messages leave the log where it is.
    const float NearEnd = 28;
    const float BustHeight = 38;

    sealed class Outgoing
    {
        public required string Correlation, Text, Channel;
        public string MessageId = "", Status = "Pending";
        public long ExpiresAt, SentAtUnixMs, AcceptedAtUnixMs;
        public ulong ServerSequence;
    }

    sealed record Row(MessageReceivedEvent? Incoming, Outgoing? Own, long SentAtUnixMs, ulong Sequence, string Key);

    readonly NetworkCooperation owner;
    readonly bool social;
    readonly ScrollView log = new("chat-log");
    readonly Button newer, send;
    readonly DropDown channel = new("Channel", []), recipient = new("To", []);
    readonly Toggle sensitive = new("Private task content");
    readonly TextField composer = new("", "", MostLetters, manyLines: true);
    readonly Label receipt;
    readonly Element area;
    readonly List<Outgoing> sent = [];
    readonly List<string> recipients = [];

    /// Own words with a code or an id that others have. They count for longer than the log shows them.
    readonly List<string> arrived = [];

    /// The texts in the log by their messages' keys: a long one stays where somebody reads it.
    Dictionary<string, ScrollView> texts = [];
    string signature = "?", peersSignature = "?", preparedScope = "";

    /// Whom the writer chose for what he writes privately; empty as long as he did not. Who is out of reach stays chosen and gets nothing.
    string chosen = "";
    CommunicationPeersObservation? peersSeen;
    bool visible, human, writes, stale = true;
    long receivedSeen, nextEnd, earlier;
    int bytesShown = -1;

    public CommunicationPanel(NetworkCooperation endpoint, Element parent, bool socialMode)
    {
        (owner, social) = (endpoint, socialMode);
        Root = PelmoraUI.Element("chat", parent);
        Root.Add(log);
        newer = PelmoraUI.Button("New messages ↓", () => { ToBottom(); Unread = 0; }, "quiet", Root);
        PelmoraUI.Show(newer, false);

        area = PelmoraUI.Element("chat-composer", Root);
        var routing = PelmoraUI.Element("row wrap chat-routing", area);
        foreach (var choice in (DropDown[])[channel, recipient])
        {
            choice.Classes.Add("channel");
            choice.Arrows = false;
            routing.Add(choice);
        }
        channel.Changed += _ => UpdateSend();
        recipient.Changed += _ =>
        {
            chosen = recipient.Index is >= 0 and var at ? recipients[at] : "";
            UpdateSend();
        };
        if (!social) area.Add(sensitive);
        composer.Classes.Add("chat-compose-text");
        composer.Changed += _ => UpdateSend();
        composer.On<KeyDownEvent>(HearKey, EventPhase.Down);
        area.Add(composer);
        var row = PelmoraUI.Element("row wrap", area);
        receipt = PelmoraUI.Text("", "chat-receipt grow", row);
        send = PelmoraUI.Button("Send", Send, "primary", row);

        log.Arrows = false;
        owner.PermittedEvent += OnEvent;
    }

    public Element Root { get; }

    /// Whoever opens the chat by key wants to write here.
    public Element Composer => composer;

    /// Messages that came while nobody saw the panel.
    public int Unread { get; private set; }

    /// Another talk begins: what was said before steps back.
    public void BeginTalk()
    {
        earlier = owner.Inbox.Select(each => each.ServerUnixMs).Concat(sent.Select(each => each.AcceptedAtUnixMs)).DefaultIfEmpty(0).Max();
        (signature, stale) = ("", true);
    }

    /// Whoever is out of play reads his own words still, but writes no more.
    public void Tick(bool isVisible, bool isHuman, bool plays)
    {
        stale |= (isHuman, plays) != (human, writes) || owner.MessageCount != receivedSeen;
        (visible, human, writes) = (isVisible, isHuman, plays);
        RefreshPeers();
        // Whoever has wiped out what he had written begins anew. Undone, that would go to others than it was meant for.
        if (Blank && channel.Index < 0 && channel.Choices.Count > 0)
        {
            channel.SetSilently(channel.Choices[0]);
            composer.ForgetEdits();
        }
        Unread = visible ? 0 : Unread + (int)Math.Max(0, owner.MessageCount - receivedSeen);
        receivedSeen = owner.MessageCount;
        if (newer.Displayed && AtEnd) PelmoraUI.Show(newer, false);

        var now = App.Current.MatchTime;
        if (stale || now >= nextEnd) ShowMessages(now);
        composer.Enabled = channel.Enabled = recipient.Enabled = sensitive.Enabled = writes && channel.Choices.Count > 0;
        PelmoraUI.Show(area, composer.Enabled);
        PelmoraUI.Show(recipient, channel.Value == "direct");
        UpdateSend();
    }

    void ShowMessages(long now)
    {
        stale = false;
        sent.RemoveAll(each => each.ExpiresAt <= now);
        nextEnd = sent.Select(each => each.ExpiresAt).Concat(owner.Inbox.Select(each => each.ExpiresAtUnixMs)).Where(end => end > now).DefaultIfEmpty(long.MaxValue).Min();
        var rows = Rows(now);
        var text = new StringBuilder().Append(human).Append(writes);
        foreach (var row in rows) text.Append('|').Append(row.Key).Append(':').Append(row.SentAtUnixMs).Append(':').Append(row.Sequence).Append(':').Append(row.Own?.Status);
        if (text.ToString() is var seen && seen == signature) return;
        signature = seen;
        Redraw(rows);
    }

    /// Puts a private message to somebody into the composer.
    public void Prepare(string hobrinId, string text, bool privateContent, string? scope)
    {
        RefreshPeers();
        channel.SetSilently("direct");
        Choose(hobrinId);
        composer.SetSilently(text);
        sensitive.SetSilently(privateContent);
        preparedScope = scope ?? "";
        composer.Focus();
    }

    /// Its recipients' programs have confirmed an own message in which this stands.
    public bool HasArrived(string quoted) => arrived.Exists(text => text.Contains(quoted, StringComparison.OrdinalIgnoreCase));

    public void Dispose()
    {
        owner.PermittedEvent -= OnEvent;
        Root.Remove();
    }

    List<Row> Rows(long now)
    {
        var rows = new List<Row>();
        foreach (var message in owner.Inbox)
        {
            if (message.ExpiresAtUnixMs <= now) continue;
            if (message.SenderHobrinId == owner.Self && sent.Find(each => each.Correlation == message.CorrelationId) is { } echo)
            {
                if (message.ServerUnixMs > 0) echo.AcceptedAtUnixMs = message.ServerUnixMs;
                (echo.MessageId, echo.ServerSequence) = (message.MessageId, message.ServerSequence);
            }
            else rows.Add(new(message, null, message.ServerUnixMs, Late(message.ServerSequence), message.MessageId));
        }
        foreach (var own in sent)
            rows.Add(new(null, own, own.AcceptedAtUnixMs > 0 ? own.AcceptedAtUnixMs : own.SentAtUnixMs, Late(own.ServerSequence), own.MessageId.Length > 0 ? own.MessageId : own.Correlation));
        return [.. rows.OrderBy(row => row.SentAtUnixMs).ThenBy(row => row.Sequence).ThenBy(row => row.Key, StringComparer.Ordinal)];

        static ulong Late(ulong sequence) => sequence == 0 ? ulong.MaxValue : sequence;
    }

    void Redraw(List<Row> rows)
    {
        var reading = !AtEnd;
        log.Refill(() => ListMessages(rows));
        if (reading) PelmoraUI.Show(newer, visible);
        else ToBottom();
    }

    bool AtEnd => log.HighValue - log.Value <= NearEnd;

    void ListMessages(List<Row> rows)
    {
        var before = texts;
        texts = [];
        foreach (var (received, own, at, _, key) in rows)
        {
            var message = PelmoraUI.Element(own is null ? "message" : "message own", log);
            var past = at <= earlier && own is not { AcceptedAtUnixMs: 0 };
            message.Classes.Set("past", past);
            if (social)
            {
                int? dress = SocialAvatarArt.TryCosmetic(received?.SenderHobrinId ?? owner.Self, out var index) ? index : null;
                message.Classes.Add("portrayed");
                message.Paint = painter => CrewPortrait.DrawBust(painter, dress, BustHeight, past);
            }
            // Who only watches an agent play reads neither its own words nor what was meant for it alone.
            var (head, text) = own is not null
                ? ($"You · {own.Channel} · player claim · {own.Status}", human ? own.Text : "[Own submitted message]")
                : ($"{NameOf(received!.SenderHobrinId)} · {received.ChannelId} · player claim", received.Sensitive && !human ? "[Private task content]" : received.Text);
            PelmoraUI.Text(head, "muted", message);
            var words = texts[key] = new("message-words") { Arrows = false, Value = before.GetValueOrDefault(key)?.Value ?? 0 };
            message.Add(words);
            PelmoraUI.Text(text, "message-content", words);
        }
        if (rows.Count == 0) PelmoraUI.Text(writes ? "No messages yet. Share what you observed; distinguish evidence from suspicion." : "No messages yet.", "muted", log);
    }

    /// An agent also speaks in the name of its player.
    string NameOf(string sender) => sender == owner.Self ? "You" : owner.DisplayName(sender);

    void ToBottom()
    {
        log.ToEnd();
        PelmoraUI.Show(newer, false);
    }

    bool Blank => composer.Value.Length == 0 && !composer.Composing;

    void RefreshPeers()
    {
        var peers = owner.Peers;
        if (ReferenceEquals(peers, peersSeen)) return;
        peersSeen = peers;
        var seen = string.Join('|', peers.AllowedChannels) + "|" + string.Join('|', peers.Peers.Select(peer => peer.HobrinId + peer.DisplayName));
        if (seen == peersSignature) return;
        peersSignature = seen;

        // What is being written goes to nobody whom the writer did not choose: only an empty page gets another address by itself,
        // and not under the hands of somebody who is about to write.
        channel.Choices = [.. peers.AllowedChannels];
        if (channel.Index < 0) channel.SetSilently("");

        recipients.Clear();
        var labels = new List<string>();
        foreach (var peer in peers.Peers)
        {
            if (peer.HobrinId == owner.Self) continue;
            var label = $"{peer.DisplayName} · {Short(peer.HobrinId)}";
            recipients.Add(peer.HobrinId);
            labels.Add(labels.Contains(label) ? $"{peer.DisplayName} · {peer.HobrinId}" : label);
        }
        recipient.Choices = labels;
        var open = Blank && (chosen.Length == 0 || !composer.HasFocus);
        Choose(open && !recipients.Contains(chosen) ? recipients.FirstOrDefault() ?? "" : chosen);
    }

    void Choose(string id)
    {
        chosen = id;
        recipient.SetSilently(recipients.IndexOf(id) is >= 0 and var at ? recipient.Choices[at] : "");
    }

    public static string Short(string id) => id.Length >= 7 ? id[..6] : id;

    void UpdateSend()
    {
        var bytes = Encoding.UTF8.GetByteCount(composer.Value);
        var says = bytes is > 0 and <= MostBytes && !string.IsNullOrWhiteSpace(composer.Value);
        var reaches = channel.Index >= 0 && (channel.Value != "direct" || recipients.Contains(chosen));
        send.Enabled = writes && says && reaches;
        if (bytes == bytesShown) return;
        bytesShown = bytes;
        receipt.Text = $"{bytes}/{MostBytes} bytes · ⌘/Ctrl+Enter";
        receipt.Classes.Set("over", bytes > MostBytes);
    }

    void Send()
    {
        UpdateSend();
        if (!send.Enabled) return;
        var (correlation, now) = (Ids.New(), App.Current.MatchTime);
        if (!owner.Submit(new SendMessageCommand
        {
            MatchId = owner.Peers.MatchId, ChannelId = channel.Value, RecipientHobrinId = channel.Value == "direct" ? chosen : "", Text = composer.Value,
            CorrelationId = correlation, TtlMs = LifeMs, Sensitive = !social && sensitive.Value,
            TaskId = social ? "" : preparedScope.Length > 0 ? preparedScope : owner.TaskActive ? owner.TaskState.TaskId : "",
        }))
        {
            PelmoraUI.Toast("Message could not be submitted.");
            return;
        }
        sent.Add(new() { Correlation = correlation, Text = composer.Value, Channel = channel.Value, SentAtUnixMs = now, ExpiresAt = now + LifeMs });
        if (sent.Count > MostSent) sent.RemoveAt(0);
        if (preparedScope.Length > 0) sensitive.SetSilently(false);
        (composer.Value, preparedScope, stale) = ("", "", true);
        composer.Focus();
        ToBottom();
    }

    void OnEvent(IMessage message)
    {
        if (message is not MessageDeliveryResultEvent result || sent.Find(each => each.Correlation == result.CorrelationId) is not { } own) return;
        stale = true;
        if (result is { Stage: MessageDeliveryStage.ServerAccepted, ServerUnixMs: > 0 }) own.AcceptedAtUnixMs = result.ServerUnixMs;
        if (result.MessageId.Length > 0) own.MessageId = result.MessageId;
        if (result.Stage == MessageDeliveryStage.ClientReceived && Ids.In(own.Text).Length > 0) arrived.Add(own.Text);
        own.Status = result.Stage switch
        {
            MessageDeliveryStage.Rejected => "Rejected: " + result.ReasonCode,
            MessageDeliveryStage.ServerAccepted => "Server accepted",
            MessageDeliveryStage.ClientReceived => "Receiving client acknowledged",
            _ => "Pending",
        };
    }

    void HearKey(KeyDownEvent key)
    {
        if (key.Key is not (Key.Enter or Key.KeypadEnter) || !key.Control && !key.Command || PelmoraUI.IMEComposing) return;
        Send();
        key.Stop();
        key.PreventDefault();
    }
}
