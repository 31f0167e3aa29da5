namespace Pelmora.Village;

/// Ends a guest that should prove something and has no village to do it in: its proof would wait forever. Whether it never
/// got in or lost the village on the way stands in its receipt.
static class ProofEntry
{
    const double Limit = 100;

    /// One frame after another until the proof is over; nothing for a guest without one.
    public static IEnumerator<IWait> Guard(App app, QuarnNetSession session)
    {
        string? Path(string proof) => app.Arguments.Value(proof) is { Length: > 0 } path ? System.IO.Path.GetFullPath(path) : null;
        var (game, craft, motion, screen) = (Path("--quarn-game-proof"), Path("--quarn-craft-proof"), Path("--quarn-motion-proof"), Path("--quarn-screen-proof"));
        if ((game ?? craft ?? motion ?? screen) is null) yield break;
        var end = game ?? craft ?? motion ?? System.IO.Path.Combine(screen!, ScreenProof.Ready);
        // What an earlier run has proved is not this one's.
        if (File.Exists(end)) File.Delete(end);

        // The proofs of game and motion wait for company by themselves.
        var company = (craft ?? screen) is null ? 1 : 2;
        bool Entered() => app.Scenes.First<QuarnVillage>() is { Online.NetGuest: true } && session.Peers.Count >= company;
        for (var deadline = app.Clock.RealTime + Limit; app.Clock.RealTime < deadline && !Entered();) yield return Wait.Frame;
        var status = session.IsClientReady ? "Nobody else came into the village" : "Never got into the village: " + (session.Status.Length > 0 ? session.Status : "no room was asked for");
        if (Entered())
        {
            while (session.RoomCode.Length > 0) yield return Wait.Frame;
            if (File.Exists(end)) yield break;
            status = "Lost the village: " + session.Status;
        }
        if (game is not null) Save(game, new GameProofReceipt { status = status });
        if (craft is not null) Save(craft, new WorkshopReceipt { result = status });
        if (motion is not null) Save(motion, new MotionProof { status = status });
        if (screen is not null) Files.Replace(System.IO.Path.Combine(screen, "failed.txt"), status);
        app.Log.Message("[Quarn proof] " + status);
        app.Quit(1);
    }

    static void Save(string path, object receipt) => Files.Replace(path, Json.Write(receipt, indented: true));
}
