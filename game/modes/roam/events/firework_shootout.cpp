#include "game/modes/roam/events/firework_shootout.h"

#include <algorithm>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game::firework_shootout {

static const FreeroamEventCatalog::Entry<FireworkShootoutMode> entry(FreeroamEventType::FireworkShootout);

using Mode = FireworkShootoutMode;

// ---- The game

// Places the crates in two rings.
void Mode::Setup(Context& ctx) {
    const Vec3 centre = ctx.StartAnchor();
    const float radius = std::clamp(ctx.EventRadius(), 40.f, 70.f);
    ctx.SetEventArea(centre, radius);
    const struct {
        int count;
        float radius, turn;
    } rings[] = {{3, 0.3f, 0}, {5, 0.7f, 36}};
    for (const auto& ring : rings)
        for (int i = 0; i < ring.count; i++) {
            const Quat way = Quat::AngleAxis(float(i) * 360 / float(ring.count) + ring.turn, Vec3::Up());
            const Vec3 at = Ground::SnapToOpenGround(centre + way * Vec3::Forward() * ring.radius * radius, centre);
            SpawnProp(ctx, at - Vec3::Up() * 1.5f, EventPropKind::Crate, EventRole::Objective, 1.8f);
        }
}

void Mode::Tick(Context& ctx) {
    for (int i = 0; i < ctx.ObjectiveCount(); i++)
        if (auto* const crate = Objective<NetworkEventProp>(ctx, i);
            crate && crate->hidden && ctx.CurrentTick() >= crate->state)
            crate->SetHidden(false);
    for (const int slot : ctx.JoinedSlots()) TryPickup(ctx, slot);
    ctx.SetModeData(kBounty, FindBounty(ctx) + 1);
    BotsFire(ctx);
}

void Mode::TryPickup(Context& ctx, int slot) {
    constexpr float kReach = 2.5f;
    Participant p = *ctx.TryGetParticipant(slot);
    const auto at = IsArmed(p) ? std::nullopt : TruckPos(ctx, p);
    for (int i = 0; at && i < ctx.ObjectiveCount(); i++) {
        auto* const crate = Objective<NetworkEventProp>(ctx, i);
        if (!crate || !crate->Touches(*at, kReach)) continue;
        crate->SetHidden(true);
        crate->state = ctx.In(kCrateBack);
        const FireworkWeapon weapon = FireworkWeapons::Random();
        p.role = uint8_t(weapon);
        p.aux = FireworkWeapons::Stats(weapon).rounds;
        ctx.SetParticipant(slot, p);
        return ctx.BroadcastModeFx(uint8_t(Fx::Pickup), crate->position, slot, int(weapon));
    }
}

int Mode::FindBounty(const Context& ctx) {
    int bounty = -1, best = 1;
    for (const int slot : ctx.JoinedSlots()) {
        const int score = ctx.TryGetParticipant(slot)->score;
        if (score == best) bounty = -1;
        if (score > best) best = score, bounty = slot;
    }
    return bounty;
}

Mode::Targets Mode::FindTargets(const Context& ctx, const Participant& shooter, const EventTruck& truck) {
    const FireworkWeapon weapon = WeaponOf(shooter);
    Targets targets;
    float nearest = kInfinity;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto at = p.SameAs(shooter) || IsShielded(ctx, p) ? std::nullopt : TruckPos(ctx, p);
        const float distance = at ? FireworkWeapons::Hits(weapon, truck.position, truck.Forward(), *at) : -1;
        if (distance < 0) continue;
        targets.all |= 1 << slot;
        if (distance < nearest) nearest = distance, targets.nearest = slot;
    }
    if (FireworkWeapons::Stats(weapon).singleTarget && targets.all) targets.all = 1 << targets.nearest;
    return targets;
}

// Trucks that are hit are pushed by the visuals.
void Mode::Fire(Context& ctx, int slot, const EventTruck& truck) {
    constexpr float kMissesAt = 0.6f;  // share of the weapon's range at which a shot without a target lands
    Participant shooter = *ctx.TryGetParticipant(slot);
    const FireworkWeapon weapon = WeaponOf(shooter);
    const FireworkWeaponStats& stats = FireworkWeapons::Stats(weapon);
    const Targets targets = FindTargets(ctx, shooter, truck);
    const auto first = stats.singleTarget ? ctx.TryGetParticipant(targets.nearest) : std::nullopt;
    const Vec3 ahead = truck.position + FireworkWeapons::FlatForward(truck.Forward()) * stats.range * kMissesAt;
    const Vec3 impact = stats.lobbed ? FireworkWeapons::LobPoint(weapon, truck.position, truck.Forward())
                        : first      ? TruckPos(ctx, *first).value_or(ahead)
                                     : ahead;
    const int bounty = ctx.GetModeData(kBounty);
    for (int other = 0; other < Context::kParticipants; other++) {
        auto p = targets.all & 1 << other ? ctx.TryGetParticipant(other) : std::nullopt;
        if (!p) continue;
        p->markTick = ctx.CurrentTick();
        ctx.SetParticipant(other, *p);
        shooter.aux3++;
        shooter.score += other + 1 == bounty ? 2 : 1;
    }
    shooter.standing = shooter.score;
    shooter.aux2 = ctx.CurrentTick();
    if (--shooter.aux <= 0) shooter.aux = 0, shooter.role = uint8_t(FireworkWeapon::None);
    ctx.SetParticipant(slot, shooter);
    ctx.BroadcastModeFx(uint8_t(Fx::Shot), impact + Vec3::Up(), slot + 256 * int(weapon) + 65536 * bounty, targets.all);
}

void Mode::OnParticipantAction(Context& ctx, int slot, uint8_t action, int) {
    const auto p = ctx.TryGetParticipant(slot);
    if (action != kFire || !ctx.IsActive() || !p || !p->Has(Flag::Joined) || p->Has(Flag::Away | Flag::Eliminated)) return;
    const auto truck = IsArmed(*p) && !Rests(ctx, *p, kReload) ? ctx.TruckOf(*p) : std::nullopt;
    if (truck) Fire(ctx, slot, *truck);
}

// ---- Bots

void Mode::BotsFire(Context& ctx) {
    constexpr double kThinksEvery = 0.25, kRests = 1.4, kChance = 0.4;
    const int every = std::max(ctx.SecondsToTicks(kThinksEvery), 1);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant bot = *ctx.TryGetParticipant(slot);
        if ((slot + ctx.CurrentTick()) % every || !bot.IsBot() || !IsArmed(bot) || Rests(ctx, bot, kRests)) continue;
        const auto truck = ctx.TruckOf(bot);
        if (truck && FindTargets(ctx, bot, *truck).all && Random::Shared().Share() < kChance) Fire(ctx, slot, *truck);
    }
}

std::optional<Vec3> Mode::NearestCrate(const Context& ctx, Vec3 from) {
    std::optional<Vec3> best;
    for (int i = 0; i < ctx.ObjectiveCount(); i++)
        if (const auto* const crate = Objective<NetworkEventProp>(ctx, i);
            crate && !crate->hidden && (!best || Distance(from, crate->position) < Distance(from, *best)))
            best = crate->position;
    return best;
}

// Unarmed bots go to the nearest crate, others after the nearest rival, or after the bounty if that is not much farther.
Vec3 Mode::WhereTo(const Context& ctx, const Participant& p) {
    constexpr float kWorth = 1.5f;
    const auto at = TruckPos(ctx, p);
    if (!at) return ctx.EventCenter();
    if (!IsArmed(p)) return NearestCrate(ctx, *at).value_or(ctx.EventCenter());
    const auto rival =
        NearestTruck(ctx, *at, [&](const Participant& other) { return !other.SameAs(p) && !IsShielded(ctx, other); });
    if (!rival) return ctx.EventCenter();
    const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
    const auto prey = bounty && !bounty->SameAs(p) ? TruckPos(ctx, *bounty) : std::nullopt;
    return prey && DistXZ(*prey, *at) < kWorth * DistXZ(rival->truck.position, *at) ? *prey : rival->truck.position;
}

// With a rival in its sights, the bot keeps its distance and shoots. Else it would wedge itself under a truck that stands
// still.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kKeepsAway = 25;  // metres
    const BotTarget target(WhereTo(ctx, bot));
    const auto truck = IsArmed(bot) ? ctx.TruckOf(bot) : std::nullopt;
    return truck && FindTargets(ctx, bot, *truck).all ? target.Stopping(kKeepsAway) : target.Ramming();
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!IsArmed(self)) return Text("grab_crate", "Grab a crate for fireworks!");
    const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
    if (!bounty) return Text("status_aim", "Point your truck at a rival and FIRE!");
    return bounty->SameAs(self)
               ? Text("status_bounty_you", "You're the bounty! Rivals score double on you")
               : Text("status_bounty_target", "{0} is the bounty: hit them for double!", ctx.GetParticipantName(*bounty));
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr std::string_view kPips[] = {"fwk-pip-0", "fwk-pip-1", "fwk-pip-2", "fwk-pip-3"};
    constexpr std::string_view kIcons[] = {"fwk__icon--rocket", "fwk__icon--mortar", "fwk__icon--candle",
                                           "fwk__icon--spread"};
    w.SetHidden("fwk-root", !self);
    if (!self) return;
    const bool armed = IsArmed(*self);
    const auto truck = armed && ctx.IsActive() ? ctx.TruckOf(*self) : std::nullopt;
    const int aimed = truck ? FindTargets(ctx, *self, *truck).all : 0;
    w.SetClass("fwk-fire", "dimmed", !truck);
    w.SetRole("fwk-fire", aimed ? EventRole::Enemy : EventRole::You);
    w.SetHidden("fwk-lock", !aimed);
    w.SetHidden("fwk-bounty", !(aimed << 1 & 1 << ctx.GetModeData(kBounty)));
    w.SetHidden("fwk-wanted", !IsBounty(ctx, *self));
    w.SetText("fwk-weapon", armed ? FireworkWeapons::Name(WeaponOf(*self)) : Text("empty", "NO AMMO"));
    for (int i = 0; i < 4; i++) {
        w.SetClass("fwk-icon", kIcons[i], armed && self->role == i + 1);
        w.SetHidden(kPips[i], !armed || i >= FireworkWeapons::Stats(WeaponOf(*self)).rounds);
        w.SetClass(kPips[i], "fwk__pip--on", i < self->aux);
    }
    w.SetClass("fwk-ammo", "fwk__ammo--empty", !armed);
    w.SetFill("fwk-reload-fill", !armed ? 0 : !self->aux2 ? 1 : ctx.Since(self->aux2) / float(kReload));
}

}  // namespace game::firework_shootout
