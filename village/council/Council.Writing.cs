using Pelmora.Engine.Input;

namespace Pelmora.Village;

/// The line that the player at this keyboard writes for the fire.
public sealed partial class Council
{
    const int CouncilDraftLimit = 80;

    IDisposable? councilPen;

    public string councilDraft = "";

    /// The frame in which somebody began or ended a line, -1 for none: its key does nothing else.
    int councilTextKeyFrame = -1;

    PhoneKeyboard Phone => village.Hud.Writing;

    bool Writing => councilPen is not null || Phone.ForCouncil;

    /// Somebody writes a line, or began or ended one in this frame: the keys are his.
    public bool CouncilTyping => Writing || councilTextKeyFrame == village.Clock.Frame;

    public void BeginCouncilDraft(Keyboard? keys, string opening)
    {
        CloseCouncilDraft();
        if (!Phone.OpenPhoneKeyboard(opening, "Реплика у костра", CouncilDraftLimit, council: true)) councilPen = keys?.Type(WriteCouncilCharacter);
        if (!Writing) return;
        councilDraft = opening;
        councilTextKeyFrame = village.Clock.Frame;
    }

    /// True while the phone's keyboard is there; `finished` once it has left a line that is to be said.
    public bool PollPhoneLine(out bool finished)
    {
        finished = false;
        if (!Phone.PollPhoneKeyboard(council: true, out var ended, out var text)) return false;
        if (!ended) return true;
        councilTextKeyFrame = village.Clock.Frame;
        councilDraft = "";
        foreach (var letter in text ?? "") WriteCouncilCharacter(letter);
        finished = councilDraft.Length > 0;
        return true;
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
        if (Writing) councilTextKeyFrame = village.Clock.Frame;
        Phone.ClosePhoneKeyboard(council: true);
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
