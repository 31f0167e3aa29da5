/*
 * Follows the match of the local owner: OnUpdate binds to a new owner when it changes, then
 * advances or removes each running fall. Events arrive through OnEvent and OnMessage and either
 * begin a fall or play a sound, where the ledger and Once hold back repeats. Begin makes a scene
 * object and a CrewFigure for the fall and keeps them in a Fold. While that Fold lives, its body
 * id stands in the app's state, and SocialBodyArt hides the lying body; RemoveFold undoes all of
 * this together.
 */
using System.Numerics;
using Google.Protobuf;
using Hobrin.Protocol.Standard.Communication.V1;
using Pelmora.Engine;
using Pelmora.Engine.Audio;
using Pelmora.Engine.Drawing;
using Pelmora.HobrinProtocol.V1;

namespace Pelmora.Game;

/// Shows how somebody falls, to those who may see it, and lets the news of a match be heard.
public sealed class SocialKillPresentation : Component
{
    const double FadeIn = 0.045;
    const int MostCues = 256, Order = 3;

    sealed class Animated
    {
        public readonly HashSet<string> Bodies = new(StringComparer.Ordinal);
        /// <summary>
        /// A time of the real clock, in seconds.
        /// </summary>
        public double Until;
    }

    /// <summary>
    /// Match is kept so that the fall ends as soon as the owner's state names another match.
    /// Started is in seconds of the real clock.
    /// </summary>
    sealed record Fold(string BodyId, string Match, bool SelfVictim, SceneObject Root, SpriteRenderer Drawing, CrewFigure Figure, SoundSource? Sound, double Started);

    readonly PresentationLedger ledger = new();
    readonly HashSet<string> cueIds = new(StringComparer.Ordinal);
    readonly Queue<string> cueOrder = [];
    readonly List<Fold> folds = [];
    NetworkSocialMatch? owner;
    NetworkCooperation? communication;
    SocialPhase phase;
    /// <summary>
    /// The emergency last announced; a further change of the same one stays silent.
    /// </summary>
    string emergency = "";

    static HashSet<string> AnimatedBodies => App.Current.State<Animated>().Bodies;

    /// Somebody is falling before the player's eyes.
    public static bool Playing => App.Current.Clock.RealTime < App.Current.State<Animated>().Until;

    public static bool IsAnimating(string bodyId) => AnimatedBodies.Contains(bodyId);

    /// Whether the player himself could see that point of the world.
    public static bool LocallyVisible(NetworkSocialMatch? source, Vector2 point)
    {
        // Only a living player sees anything here; without a character there is no eye to look
        // from.
        if (source is not { IsSpawned: true, Own.Life: SocialLife.Alive } || source.SceneObject.Get<NetworkCharacter>() is not { } character) return false;
        var radius = source.State.VisibilityRadius;
        return radius > 0 && float.IsFinite(radius) && SocialVisibilitySystem.Sees(character.ShownMiddle, radius, point);
    }

    /// <summary>
    /// Asks the wardrobe first, then the spawned characters, then the body, so a victim whose
    /// character is gone can still be dressed. When it returns false, the index means nothing.
    /// </summary>
    public static bool ResolveCosmetic(string hobrin, string bodyId, out int index)
    {
        if (SocialAvatarArt.TryCosmetic(hobrin, out index)) return true;
        var scenes = App.Current.Scenes;
        if (scenes.All<NetworkCharacter>().Find(each => each.IsSpawned && each.AuthoritativeHobrinId == hobrin) is { } character) index = character.CosmeticIndex;
        else if (scenes.All<SocialBody>().Find(each => each.IsSpawned && each.BodyId == bodyId) is { } body) index = body.CosmeticIndex;
        else return false;
        return true;
    }

    /// True the first time that a key comes.
    public bool Once(string id)
    {
        // The set answers whether a key is known, the queue tells which is oldest. The 257th key
        // pushes out the first, which would then count as new again.
        if (id.Length == 0 || !cueIds.Add(id)) return false;
        cueOrder.Enqueue(id);
        if (cueOrder.Count > MostCues) cueIds.Remove(cueOrder.Dequeue());
        return true;
    }

    protected override void OnUpdate()
    {
        if (owner != NetworkSocialMatch.LocalOwner) Bind(NetworkSocialMatch.LocalOwner);
        // Backwards, because RemoveFold moves the later entries down by one.
        for (var i = folds.Count - 1; i >= 0; i--)
            if (GoesOn(folds[i])) Show(folds[i]);
            else RemoveFold(i);
    }

    protected override void OnDisable() => Bind(null);

    void Bind(NetworkSocialMatch? next)
    {
        // Must come before the fields are replaced, or the former match would go on calling in
        // here.
        if (owner is not null) owner.PermittedEvent -= OnEvent;
        if (communication is not null) communication.PermittedEvent -= OnMessage;
        while (folds.Count > 0) RemoveFold(folds.Count - 1);
        (owner, communication) = (next, next?.SceneObject.Get<NetworkCooperation>());
        if (owner is null) return;
        // Starts from the present phase, so binding in the middle of a discussion does not by
        // itself sound the meeting cue.
        phase = owner.State.Phase;
        owner.PermittedEvent += OnEvent;
        if (communication is not null) communication.PermittedEvent += OnMessage;
    }

    void OnEvent(IMessage message)
    {
        switch (message)
        {
            case SocialKillPresentationEvent kill: Begin(kill); break;
            // The key holds Completed, so one action can sound once when accepted and once more
            // when completed. CueOf is asked first: an action without a cue uses up no key.
            case SocialActionResultEvent { Accepted: true } result when CueOf(result) is { } cue && Once($"action:{result.CorrelationId}:{result.Completed}"): PelmoraAudio.PlayUI(cue); break;
            case SocialMatchChangedEvent changed:
                // Only the step into the discussion sounds, not later changes during it; so the
                // phase is stored after the comparison.
                if (changed.State.Phase == SocialPhase.Discussion && phase != SocialPhase.Discussion) PelmoraAudio.PlayUI(PelmoraAudio.Cue.Meeting);
                phase = changed.State.Phase;
                break;
            case SocialEmergencyChangedEvent { State: { Active: true } state } when state.EmergencyId != emergency:
                emergency = state.EmergencyId;
                PelmoraAudio.PlayUI(PelmoraAudio.Cue.Emergency);
                break;
            // The prefixes keep endings, messages and actions apart, as all share the one memory
            // of Once.
            case SocialMatchEndedEvent ended when Once("ended:" + ended.Summary?.MatchId): PelmoraAudio.PlayUI(PelmoraAudio.Cue.GameOver); break;
        }
    }

    void OnMessage(IMessage message)
    {
        if (message is MessageReceivedEvent received && Once("message:" + received.MessageId)) PelmoraAudio.PlayUI(PelmoraAudio.Cue.Message);
    }

    static PelmoraAudio.Cue? CueOf(SocialActionResultEvent result) => result.Action switch
    {
        SocialAction.CastVote => PelmoraAudio.Cue.VoteSubmitted,
        SocialAction.WorkTask or SocialAction.RepairEmergency => result.Completed ? PelmoraAudio.Cue.TaskCompleted : PelmoraAudio.Cue.TaskAccepted,
        _ => null,
    };

    void Begin(SocialKillPresentationEvent kill)
    {
        // The ledger remembers the id here, even if a check below then drops the fall. A repeat of
        // the same event is refused while it is remembered.
        if (!ledger.Accept(owner!.State.MatchId, owner.Self, kill.MatchId, kill.RecipientHobrinId, kill.PresentationId, kill.BodyId, kill.VictimHobrinId, kill.X, kill.Y, kill.ServerUnixMs, App.MatchTime)) return;
        var (at, own) = (new Vector2(kill.X, kill.Y), kill.VictimHobrinId == owner.Self);
        // The victim needs no line of sight to the own fall; anybody else must see the place. A
        // body that is already falling gets no second fall.
        if (AtmosphericArtCatalog.Load() is not { } art || IsAnimating(kill.BodyId) || !own && !LocallyVisible(owner, at)) return;
        if (!ResolveCosmetic(kill.VictimHobrinId, kill.BodyId, out var index)) return;

        var root = Scene.Create("Permitted mantle fold");
        root.Position = new(at, 0);
        // Begins transparent, as Show fades it in.
        var drawing = root.Add<SpriteRenderer>(drawn => (drawn.Order, drawn.Color) = (Order, Color.Clear));
        var figure = new CrewFigure(art, drawing, CrewFigure.Fallen);
        figure.Wear(index);
        // Sets the first picture at once, as the figure has none before the next update.
        figure.Fall(0);
        var sound = PelmoraAudio.PlayWitness(own ? PelmoraAudio.Cue.Death : PelmoraAudio.Cue.KillImpact, root.Position);
        folds.Add(new(kill.BodyId, kill.MatchId, own, root, drawing, figure, sound, App.Clock.RealTime));
        // From here on IsAnimating is true for this body, until RemoveFold takes the id out.
        AnimatedBodies.Add(kill.BodyId);
        // Playing ends by the clock, although the fall of the player himself may stay on screen
        // longer. A later fall moves the end further.
        App.State<Animated>().Until = App.Clock.RealTime + CrewFigure.FallSeconds;
        if (kill.AttackerHobrinId.Length > 0) PressAttacker(kill.AttackerHobrinId);
    }

    void PressAttacker(string attacker)
    {
        foreach (var character in App.Scenes.All<NetworkCharacter>())
        {
            if (!character.IsSpawned || character.AuthoritativeHobrinId != attacker) continue;
            // An attacker whom the player cannot see is not pressed; the player himself always is,
            // if he is the attacker.
            if (attacker == owner!.Self || LocallyVisible(owner, character.ShownMiddle)) character.SceneObject.Get<SocialAvatarArt>()?.Impulse();
        }
    }

    /// For a witness the body takes its place. The own one is shown to its owner by nothing else, nor anybody's once the match is over.
    bool GoesOn(Fold fold) => fold.Root.Exists && owner is { IsSpawned: true } && owner.State.MatchId == fold.Match
        && (App.Clock.RealTime - fold.Started < CrewFigure.FallSeconds || fold.SelfVictim || owner.State.Phase == SocialPhase.GameOver)
        && (fold.SelfVictim || LocallyVisible(owner, new(fold.Root.Position.X, fold.Root.Position.Y)));

    void Show(Fold fold)
    {
        var age = App.Clock.RealTime - fold.Started;
        fold.Figure.Fall(age);
        // Full after 0.045 s: at an age of 0.009 s the alpha is 0.2.
        fold.Drawing.Color = Color.White.WithAlpha((float)Math.Clamp(age / FadeIn, 0, 1));
    }

    void RemoveFold(int at)
    {
        var fold = folds[at];
        folds.RemoveAt(at);
        // Lets SocialBodyArt show the lying body again.
        AnimatedBodies.Remove(fold.BodyId);
        // The sound may have ended and gone before the fall does.
        if (fold.Sound is { Exists: true } sound) sound.SceneObject.Destroy();
        fold.Root.Destroy();
    }
}
