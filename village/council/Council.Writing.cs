using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The line that the player at this keyboard writes for the fire.
public sealed partial class Council
{
    const int CouncilDraftLimit = 80;

    IDisposable? councilPen;

    public string councilDraft = "";

    /// The frame in which somebody began or ended a line, -1 for none: its key does nothing else.
    public int councilTextKeyFrame = -1;

    /// Somebody writes a line: the keys are his.
    public bool Writing => councilPen is not null;

    public void BeginCouncilDraft(Keyboard? keys, string opening)
    {
        if (keys is null) return;
        CloseCouncilDraft();
        councilDraft = opening;
        councilPen = keys.Type(WriteCouncilCharacter);
        councilTextKeyFrame = village.Clock.Frame;
    }

    /// Only what the village's letters can show.
    void WriteCouncilCharacter(char letter)
    {
        if (councilPhase == CouncilPhase.Discussion && councilDraft.Length < CouncilDraftLimit && !char.IsControl(letter) && village.Hud.Kit.Knows(letter))
            councilDraft += letter;
    }

    public void EraseCouncilCharacter()
    {
        if (councilDraft.Length > 0) councilDraft = councilDraft[..^1];
    }

    public void CloseCouncilDraft()
    {
        if (councilPen is not null) councilTextKeyFrame = village.Clock.Frame;
        councilPen?.Dispose();
        councilPen = null;
        councilDraft = "";
    }

    /// The room server cleans the line.
    void SendLine(string text)
    {
        using var line = new MemoryStream();
        using (var writer = new BinaryWriter(line)) writer.Write(text);
        village.Online.NetSendCommand(NetSpeak, line.ToArray());
    }
}
