/*
 * Dresses a character once its id is known, and again whenever its id or cosmetic index changes,
 * then squeezes, bobs and leans its picture in each late update. OnWake stores the frames,
 * material, scale and rotation of the child "Visual"; Move computes from the stored scale and
 * rotation, so nothing adds up over frames, and OnDestroy puts them all back. Dress also notes the
 * index by id in a wardrobe kept in the app's state, where TryCosmetic finds it without needing
 * the character itself.
 */
using System.Numerics;
using Pelmora.Engine;
using Pelmora.Engine.Drawing;

namespace Pelmora.Game;

/// Dresses a participant of a social match: cloth in a colour and a mark on the chest, the same for everybody who sees him.
public sealed class SocialAvatarArt : Component
{
    const int MostKnown = 64;
    /// <summary>
    /// In degrees, at full sideways speed.
    /// </summary>
    const float Lean = 2.2f;

    /// By which share of its height a figure rises in the middle of each step. Its place belongs to whoever moves it.
    const float Rise = 0.02f;
    const double ImpulseSeconds = 0.14;

    /// Who wears what, as last seen.
    sealed class Wardrobe
    {
        public readonly Dictionary<string, int> Worn = new(StringComparer.Ordinal);
        public string Match = "";
    }

    static readonly Color[] fabrics = [.. CrewDress.All.Select(dress => Color.FromHex(dress.Cloth))], hats = [.. CrewDress.All.Select(dress => Color.FromHex(dress.Hat))];

    NetworkCharacter? character;
    SceneObject? visual;
    SpriteAnimator? animator;
    SpriteRenderer? renderer;
    CrewFigure? figure;
    CharacterAnimationView? motionView;
    SpriteFrames? previousController;
    Material? previousMaterial;
    Vector3 originalScale;
    Quaternion restingRotation;
    string appliedId = "";
    int appliedIndex = -1;
    float lean;
    double impulseUntil;

    static Dictionary<string, int> Worn => App.Current.State<Wardrobe>().Worn;

    /// <summary>
    /// An index outside the list takes the nearest end: with six dresses, -1 gives the first and 9
    /// the last.
    /// </summary>
    public static Color Fabric(int index) => fabrics[Math.Clamp(index, 0, fabrics.Length - 1)];
    public static Color Hat(int index) => hats[Math.Clamp(index, 0, hats.Length - 1)];
    public static bool TryCosmetic(string hobrin, out int index) => Worn.TryGetValue(hobrin, out index);

    /// Forgets who wears what. Whoever comes back to the same match still knows the others.
    public static void ClearCosmetics(string match)
    {
        var wardrobe = App.Current.State<Wardrobe>();
        // An empty match clears each time; the same match named again clears nothing.
        if (match.Length == 0 || wardrobe.Match != match) wardrobe.Worn.Clear();
        wardrobe.Match = match;
    }

    /// The figure is pressed together for a moment.
    public void Impulse()
    {
        // A second call during a press starts the press anew, as only the end time is kept.
        if (!PelmoraUI.ReducedMotion) impulseUntil = App.Clock.RealTime + ImpulseSeconds;
    }

    protected override void OnWake()
    {
        character = SceneObject.Get<NetworkCharacter>();
        visual = SceneObject.Child("Visual");
        if (visual is null) return;
        (animator, renderer, motionView) = (visual.Get<SpriteAnimator>(), visual.Get<SpriteRenderer>(), visual.Get<CharacterAnimationView>());
        (previousController, previousMaterial) = (animator?.Frames, renderer?.Material);
        (originalScale, restingRotation) = (visual.LocalScale, visual.LocalRotation);
        OnLateUpdate(); // the first one comes after the first picture
    }

    protected override void OnLateUpdate()
    {
        if (character is not { IsSpawned: true } || renderer is null || animator is null || visual is null) return;
        // While the art is not there, nothing is marked as applied, so the next late update tries
        // again.
        if (!SocialVisibilitySystem.IsSocial(character.Object.Network) || AtmosphericArtCatalog.Load() is not { } art) return;
        var id = character.AuthoritativeHobrinId;
        if (id.Length == 0) return;
        // The applied id starts empty and an empty id never gets here, so the first pass always
        // dresses. That is why the figure below cannot be null.
        if (id != appliedId || character.CosmeticIndex != appliedIndex) Dress(art, id, character.CosmeticIndex);
        Move(visual, character);
        // The mark has a renderer of its own, so hiding the figure does not hide it: this must be
        // passed on in each late update.
        figure!.Mark.Enabled = renderer.Enabled && visual.ActiveInTree && CrewFigure.ShowsChest(character.Facing);
    }

    protected override void OnDestroy()
    {
        figure?.Mark.SceneObject.Destroy();
        // The visual may be gone before this component; then nothing is left to restore.
        if (visual is not { Exists: true }) return;
        if (animator is not null) animator.Frames = previousController;
        if (motionView is not null) motionView.RespectReducedIdleMotion = false;
        if (renderer is not null)
        {
            renderer.Material = previousMaterial;
            renderer.SetValues(null);
        }
        (visual.LocalScale, visual.LocalRotation) = (originalScale, restingRotation);
    }

    void Dress(AtmosphericArtCatalog art, string id, int index)
    {
        (appliedId, appliedIndex) = (id, index);
        var worn = Worn;
        // When 64 are known, a new id is no longer noted, but a known one still gets its new
        // index.
        if (worn.Count < MostKnown || worn.ContainsKey(id)) worn[id] = index;
        animator!.Frames = art.characterController;
        if (motionView is not null) motionView.RespectReducedIdleMotion = true;
        (figure ??= new(art, renderer!, CrewFigure.Upright)).Wear(index);
    }

    void Move(SceneObject visual, NetworkCharacter who)
    {
        // The time left runs from 1 to 0, so the sine rises from 0 to 1 and falls back. In the
        // middle, with 0.07 s left, the figure is 1.045 wide and 0.965 high; once the time is
        // over, the clamp keeps it at 0.
        var pressed = MathF.Sin(MathF.PI * (float)Math.Clamp((impulseUntil - App.Clock.RealTime) / ImpulseSeconds, 0, 1));
        // Two steps in each cycle of the pictures.
        var step = who.IsMoving && !PelmoraUI.ReducedMotion ? MathF.Abs(MathF.Sin(MathF.Tau * animator!.Share)) : 0;
        visual.LocalScale = originalScale * new Vector3(1 + 0.045f * pressed, 1 - 0.035f * pressed + Rise * step, 1);
        // The floor of 0.01 avoids a division by zero for a character without speed.
        var speed = Math.Clamp(who.Velocity.X / Math.Max(who.MaxSpeed, 0.01f), -1, 1);
        // Closes a part of the gap that depends on the time passed, so the lean looks alike at any
        // frame rate. At 1/60 s the part is about 0.18: from rest to full speed rightwards, the
        // first step goes to about -0.4 of -2.2 degrees.
        lean = PelmoraUI.ReducedMotion ? 0 : lean + (-Lean * speed - lean) * (float)Math.Clamp(1 - Math.Exp(-12 * App.Clock.Delta), 0, 1);
        visual.LocalRotation = restingRotation * Quaternion.CreateFromAxisAngle(Vector3.UnitZ, lean * MathF.PI / 180);
    }
}
