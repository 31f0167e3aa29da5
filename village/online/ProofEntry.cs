namespace Pelmora.Village;

/// Ends a guest that should prove something and never gets into its village: its proof would wait forever.
static class ProofEntry
{
    const double Limit = 100;

    /// One frame after another until the guest is in; nothing for a guest without a proof.
    public static IEnumerator<IWait> Guard(App app, QuarnNetSession session)
    {
        string? File(string proof) => app.Arguments.Value(proof) is { Length: > 0 } path ? path : null;
        var (game, craft, motion, screen) = (File("--quarn-game-proof"), File("--quarn-craft-proof"), File("--quarn-motion-proof"), File("--quarn-screen-proof"));
        if ((game ?? craft ?? motion ?? screen) is null) yield break;
        // The proofs of game and motion wait for company by themselves.
        var company = (craft ?? screen) is null ? 1 : 2;
        for (var deadline = app.Clock.RealTime + Limit; app.Clock.RealTime < deadline;)
        {
            if (app.Scenes.First<QuarnVillage>() is { Online.NetGuest: true } && session.Peers.Count >= company) yield break;
            yield return Wait.Frame;
        }
        var status = session.IsClientReady ? "Nobody else came into the village" : "Never got into the village: " + (session.Status.Length > 0 ? session.Status : "no room was asked for");
        if (game is not null) Save(game, new GameProofReceipt { status = status });
        if (craft is not null) Save(craft, new WorkshopReceipt { result = status });
        if (motion is not null) Save(motion, new MotionProof { status = status });
        if (screen is not null) Files.Replace(Path.Combine(Path.GetFullPath(screen), "failed.txt"), status);
        app.Log.Message("[Quarn proof] " + status);
        app.Quit(1);
    }

    static void Save(string path, object receipt) => Files.Replace(Path.GetFullPath(path), Json.Write(receipt, indented: true));
}
