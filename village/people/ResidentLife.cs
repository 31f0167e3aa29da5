/*
 * Animates residents between the decisions of players: poses, shivers, breath plumes, weather haze
 * and short strolls. UpdateResidents first asks IsBusy, which also dresses the acting player's
 * resident and draws idle villagers, and then runs FeelTheCold at night or ForgetTheCold by day.
 * The timers lie in each Resident, those of errands in its satchel record. ShowCondition has to
 * run after UpdateResidents, whose fading, idle clips and breath would otherwise paint over the
 * wounded and the fallen.
 */
namespace Pelmora.Village;

/// What people do by themselves: they breathe, freeze and warm themselves at night, and go on small errands.
public sealed class ResidentLife(QuarnVillage village)
{
    const double ShiverSeconds = 1.1;
    const float StrollSpeed = 15, StrollPace = 43;
    static readonly Color Fallen = new(0.6f, 0.58f, 0.64f);

    Random Weather => village.Dice.weather;

    public void UpdateResidents(double time, double dt)
    {
        // The night wraps round midnight, so 0.9 and 0.1 both count and 0.5 doesn't.
        var night = village.Sky.nightSelected && village.Clock.timeOfDay is >= 0.752 or <= 0.25;
        foreach (var person in village.Cast.residents)
        {
            // Asked by day too, because the call also sets clothes, facing and idle clips.
            var busy = IsBusy(person, time);
            if (night) FeelTheCold(person, busy, time, dt);
            else ForgetTheCold(person);
        }
    }

    /// Puts somebody into another figure; the cold starts anew with it.
    public void Dress(Resident person, Drawing role)
    {
        // IsBusy calls this at every update; without the early return the cold and the wait at a
        // fire would start anew each time.
        if (person.role == role) return;
        person.role = role;
        person.winter = village.Library[role.name + "Winter"];
        // A start 20 seconds before zero makes a shiver, which lasts 1.1 seconds, long over even
        // at time 0.
        person.coldAt = person.exhaleAt = -20;
        person.waitAtFire = 0;
    }

    /// Empties the hands of who cannot hold anything, and shows who lies wounded or has fallen.
    public void ShowCondition(Resident person, double time)
    {
        var owner = village.Satchels.Owner(person);
        if (!village.Conditions.CanHold(person)) owner.bag.Stow();
        // Somebody with only a bleeding patrol wound isn't incapacitated and keeps the ordinary
        // pose.
        if (!owner.lost && !village.Conditions.IsIncapacitated(person)) return;
        if ((person.role.Find("Wounded") ?? person.role.Find("IdleSouth")) is { } lying)
            village.Figures.SetDrawing(person.figure, lying.At(owner.lost ? lying.length - 0.001 : time - owner.hurtAt));
        person.breath.Enabled = false;
        // Replaces the tint but keeps the alpha, so that the haze set by Fade still hides the
        // body.
        if (owner.lost) person.figure.Color = Fallen.WithAlpha(person.figure.Color.Alpha);
    }

    /// A few slow steps round the place where a villager lives, then a rest.
    public void WalkVillageErrand(Resident person, double time, double dt)
    {
        var owner = village.Satchels.Owner(person);
        var way = owner.destination - person.at;
        // Nearer than one unit counts as arrived, which also keeps a zero vector away from
        // Normalize.
        if (village.Conditions.ResidentCanAct(person) && way.LengthSquared() >= 1)
        {
            // The step never passes the destination, and a long frame counts as 0.1 seconds at
            // most: 1.5 units at this speed.
            var step = Math.Min(way.Length(), (float)Math.Min(dt, 0.1) * StrollSpeed);
            var next = person.at + Vector2.Normalize(way) * step;
            if (!village.Ground.CanStand(next))
            {
                // A blocked way ends the errand on the spot; the resident then rests until
                // nextErrand.
                owner.destination = person.at;
                return;
            }
            person.at = next;
            person.facing = VillageView.FacingFire(village.View.ToScreen(way));
            // The clip advances with the ground covered, not with time, so a shortened step also
            // moves the legs less: 1.5 units add about 0.035 seconds.
            owner.walkingClock += step / StrollPace;
            if (person.role.Find(Gait.Walk.Of(person.facing)) is { } walk) village.Figures.SetDrawing(person.figure, walk.At(owner.walkingClock));
        }
        else if (village.Conditions.ResidentCanAct(person) && time >= owner.nextErrand) ChooseErrand(person, owner, time);
        village.Figures.PoseFigure(person.figure, person.at);
    }

    void ChooseErrand(Resident person, PocketOwner owner, double time)
    {
        // The pause runs from the choice, so the walk itself uses up part of it.
        owner.nextErrand = time + village.Dice.Between(5, 12);
        var (sine, cosine) = MathF.SinCos(village.Dice.Between(0, 360) * MathF.PI / 180);
        // Measured from home, not from where the resident stands, so that errands don't lead
        // further and further away. A spot without an open way means staying put.
        var spot = village.Ground.DropSpot(owner.home, new(cosine, sine), village.Dice.Between(15, 36));
        owner.destination = village.Ground.OpenSegment(person.at, spot) ? spot : person.at;
    }

    /// Brings a traveller's resident in line with its player, shows an idle villager, and says whether somebody moves or acts.
    bool IsBusy(Resident person, double time)
    {
        var acting = village.Cast.Acting;
        if (person == acting.localResident)
        {
            Dress(person, village.Steps.CurrentBody);
            person.facing = acting.heading;
            // Any shift of the feet of at least 0.00001 units counts as moving; the limit is
            // squared like the distance.
            return acting.action is not null || Vector2.DistanceSquared(acting.feet, acting.previousFeet) >= 1e-10f || acting.ChangingShape;
        }
        if (village.Online.NetOwnsResidentPose(person)) return village.Online.NetResidentMoving(person);
        if (person == village.Cast.secondTraveller?.localResident) return village.Steps.secondMoving;
        if (person == village.Cast.watchHunter) return village.Hunter.hunterMoving;
        // The resident's own offset shifts the clip, so residents with different offsets don't
        // move in step.
        if (person.usual is not null) village.Figures.SetDrawing(person.figure, person.usual.At(person.offset + time));
        return false;
    }

    /// While somebody changes form its colour belongs to the change.
    void Fade(Resident person, float alpha)
    {
        var changes = person == village.Cast.watchHunter ? village.Hunter.ChangingShape : village.Cast.TravellerOf(person) is { ChangingShape: true };
        person.figure.Color = (changes ? person.figure.Color : Color.White).WithAlpha(alpha);
    }

    void ForgetTheCold(Resident person)
    {
        person.breath.Enabled = false;
        person.hearth = null;
        // Zero in nextBreath tells FeelTheCold to draw new times when the next night begins.
        person.waitAtFire = person.nextBreath = person.nextShiver = 0;
        person.exhaleAt = person.coldAt = -20;
        Fade(person, 1);
    }

    void FeelTheCold(Resident person, bool busy, double time, double dt)
    {
        if (person.nextBreath == 0)
        {
            // The first breath comes after 0.8 to 4.5 seconds and the first shiver after 4 to 15,
            // spread by chance so that the village doesn't do both at once.
            person.nextBreath = time + 0.8 + 3.7 * Weather.NextDouble();
            person.nextShiver = time + 4 + 11 * Weather.NextDouble();
        }
        var fire = busy ? null : village.Fires.HeatAt(person.at);
        // Changing from one fire to another starts the wait again, as does leaving or being busy.
        if (fire != person.hearth) person.waitAtFire = 0;
        person.hearth = fire;
        if (fire is not null) person.waitAtFire += dt;
        else person.waitAtFire = 0;
        if (fire is not null || busy) person.coldAt = -20;

        var blizzard = village.Sky.weatherWeights.Z;
        if (time >= person.nextShiver)
        {
            // The next chance is set whether or not a shiver follows. The odds rise from 0.66 to
            // 0.86 as the blizzard's weight goes from 0 to 1.
            person.nextShiver = time + 10 + 13 * Weather.NextDouble();
            if (!busy && fire is null && Weather.NextDouble() < 0.66 + 0.2 * blizzard) person.coldAt = time;
        }
        var face = person.facing;
        if (fire is not null && person.waitAtFire >= Conditions.WarmAfter)
        {
            // Only the local face turns to the fire; person.facing stays, and the breath follows
            // the face that is shown. The clip starts at its beginning: a wait of 3.0 seconds
            // shows it at 0.2.
            face = VillageView.FacingFire(village.View.ToScreen(fire.position - person.at));
            village.Figures.SetDrawing(person.figure, person.winter.Clip(Gait.Warm.Of(face)).At(person.waitAtFire - Conditions.WarmAfter));
        }
        else if (!busy && time - person.coldAt < ShiverSeconds)
            village.Figures.SetDrawing(person.figure, person.winter.Clip(Gait.Cold.Of(face)).At(time - person.coldAt));

        var obscured = Obscured(person);
        Fade(person, 1 - obscured);
        UpdateBreath(person, time, face, obscured);
    }

    /// How much the weather hides somebody from whom the view follows, and from a companion at the same keyboard.
    float Obscured(Resident person)
    {
        var apart = ApartFrom(village.Watched ?? village.Cast.Acting.localResident);
        // The nearer of the two viewers decides, so somebody beside either player stays visible to
        // both; a fallen companion no longer counts.
        if (village.Cast.secondTraveller is { localResident: var second } && !village.Conditions.ResidentFallen(second)) apart = Math.Min(apart, ApartFrom(second));
        var thickness = Vector4.Dot(village.Sky.weatherWeights, new(0.42f, 1, 0.9f, 0.78f));
        return thickness * VillageView.Ramp(48, 119, apart);

        float ApartFrom(Resident viewer) => Vector2.Distance(viewer.at, person.at);
    }

    void UpdateBreath(Resident person, double time, string face, float obscured)
    {
        var breath = person.breath;
        if (time >= person.nextBreath)
        {
            var blizzard = village.Sky.weatherWeights.Z;
            person.nextBreath = time + 2.8 + 3.4 * Weather.NextDouble();
            // A breath without a plume still moves nextBreath on, and an earlier plume runs to its
            // end.
            if (Weather.NextDouble() < 0.76 + 0.16 * blizzard)
            {
                // The vampire has the shape of a man.
                var monster = person.role.name is "Wolf" or "Werewolf";
                var (mouth, drift) = face switch
                {
                    "East" => (monster ? new Vector2(32, -20) : new(12, -17), 6),
                    "West" => (monster ? new Vector2(-32, -20) : new(-12, -17), -6),
                    "North" => (monster ? new Vector2(18, -30) : new(4, -17), 2),
                    _ => (monster ? new Vector2(7, -11) : new(7, -17), 2),
                };
                // Origin and drift are fixed at the moment of breathing out, so the plume stays
                // behind when its owner walks on. In a full blizzard the sideways drift goes from
                // 6 to 9 facing east and from -6 to -3 facing west.
                person.plumeOrigin = person.at + village.View.FromScreen(mouth);
                person.drift = village.View.FromScreen(new(drift + 3 * blizzard, -4));
                person.exhaleAt = time;
                breath.FlipX = face == "West";
            }
        }
        var age = time - person.exhaleAt;
        breath.Enabled = age >= 0 && age < village.Cast.exhale.length && obscured < 0.99f;
        if (!breath.Enabled) return;
        var behind = face == "North";
        village.Figures.SetDrawing(breath, village.Cast.exhale.At(age));
        // Facing north, the mouth is on the far side, so the plume is drawn behind the figure. The
        // order must be set before the position, whose depth offset is taken from it.
        breath.Order = person.figure.Order + (behind ? -1 : 1);
        breath.SceneObject.LocalPosition = village.View.World(person.plumeOrigin + person.drift * (float)age) + VillageView.DepthOffset(breath.Order);
        breath.SceneObject.LocalRotation = village.View.upright;
        breath.Color = Color.White.WithAlpha(1 - obscured);
    }
}
