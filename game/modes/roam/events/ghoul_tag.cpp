#include "game/modes/roam/events/ghoul_tag.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game::ghoul_tag {

static const FreeroamEventCatalog::Entry<GhoulTagMode> entry(FreeroamEventType::GhoulTag);

using Mode = GhoulTagMode;

// ---- Who is what

Mode::Sides Mode::CountSides(const Context& ctx) {
    Sides sides;
    for (const int slot : ctx.JoinedSlots()) (IsGhoul(*ctx.TryGetParticipant(slot)) ? sides.ghouls : sides.survivors)++;
    return sides;
}

float Mode::SecondsToCure(const Context& ctx) {
    const float left = ctx.IsActive() ? ctx.Until(ctx.GetModeData(kCureAt)) : 0;
    return left < ctx.PhaseSecondsRemaining() ? left : 0;
}

int Mode::RandomSurvivorSlot(const Context& ctx) {
    int chosen = -1, met = 0;
    for (const int slot : ctx.JoinedSlots())
        if (!IsGhoul(*ctx.TryGetParticipant(slot)) && Random::Shared().Range(0, ++met) == 0) chosen = slot;
    return chosen;
}

void Mode::Turn(Context& ctx, int slot, double hold) {
    auto p = ctx.TryGetParticipant(slot);
    if (!p) return;
    p->SetFlag(Flag::IsIt);
    p->aux3 = hold > 0 ? ctx.In(hold) : 0;
    p->aux2 = ctx.In(hold + kLungeAfter);
    p->markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, *p);
}

// ---- The game

void Mode::OnActiveStart(Context& ctx) {
    const int ghouls = CountActive(ctx) >= kTwoGhoulsFrom ? 2 : 1;
    for (int i = 0; i < ghouls; i++) Turn(ctx, RandomSurvivorSlot(ctx), kFirstHold);
    ScheduleCure(ctx);
}

void Mode::ScheduleCure(Context& ctx) {
    constexpr int kTries = 7;
    constexpr float kApart = 18;
    const Vec3 last = ctx.GetModePoint(kCure);
    Vec3 next = last;
    for (int i = 0; i < kTries && DistXZ(next, last) < kApart; i++)
        next = ctx.PickRandomGroundPoint(0.8f * ctx.EventRadius());
    ctx.SetModePoint(kCure, next);
    ctx.SetModeData(kCureAt, ctx.In(kCureEvery));
}

void Mode::Tick(Context& ctx) {
    Sides sides = CountSides(ctx);
    if (sides.ghouls == 0 && sides.survivors >= 2) {  // the last ghoul has left
        Turn(ctx, RandomSurvivorSlot(ctx), kFirstHold);
        sides.survivors--, sides.ghouls++;
    }
    for (const int slot : ctx.JoinedSlots())
        if (TryBite(ctx, slot)) sides.survivors--, sides.ghouls++;
    TickCure(ctx, sides);
    TickBots(ctx);

    const int gain = sides.survivors == 1 && sides.ghouls > 0 ? 2 : 1, second = std::max(ctx.SecondsToTicks(1), 1);
    UpdateJoined(ctx, [&](Participant& p) {
        const auto at = IsGhoul(p) ? std::nullopt : TruckPos(ctx, p);
        if (at && InArena(ctx, *at)) p.aux += gain;
        p.score = p.aux / second + kPerBite * (p.role / kOneBite);
        p.standing = 2 * p.score + !IsGhoul(p);
    });
}

bool Mode::TryBite(Context& ctx, int slot) {
    Participant ghoul = *ctx.TryGetParticipant(slot);
    const auto from = BiteReady(ctx, ghoul) ? TruckPos(ctx, ghoul) : std::nullopt;
    if (!from) return false;
    int victim = -1;
    float nearest = kBite;
    Vec3 where;
    for (const int other : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(other);
        const auto at = IsGhoul(p) || IsShielded(ctx, p) ? std::nullopt : TruckPos(ctx, p);
        if (!at || std::abs(at->y - from->y) > kBiteHeight) continue;
        if (const float distance = DistXZ(*at, *from); distance <= nearest) nearest = distance, victim = other, where = *at;
    }
    if (victim < 0) return false;
    ghoul.role = uint8_t(std::min<int>(ghoul.role, 253) + kOneBite);
    ghoul.markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, ghoul);
    Turn(ctx, victim, 0);
    ctx.BroadcastModeFx(uint8_t(Fx::Bitten), where, slot, victim);
    return true;
}

// Places a cure, which makes the first ghoul that reaches it human again. It comes only while it can change something.
void Mode::TickCure(Context& ctx, Sides& sides) {
    const Vec3 cure = ctx.GetModePoint(kCure);
    if (!ctx.GetModeData(kCureLive)) {
        const int due = ctx.GetModeData(kCureAt);
        if (!due || ctx.CurrentTick() < due) return;
        const bool late = ctx.PhaseSecondsRemaining() < kLastCure, now = !late && sides.ghouls >= 2 && sides.survivors >= 1;
        ctx.SetModeData(kCureLive, now);
        ctx.SetModeData(kCureAt, now || late ? 0 : ctx.In(kCureAgain));
        if (now) ctx.BroadcastModeFx(uint8_t(Fx::CureOut), cure);
        return;
    }
    if (sides.ghouls < 2) return;
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto at = IsGhoul(p) ? TruckPos(ctx, p) : std::nullopt;
        if (!at || DistXZ(*at, cure) > kCureReach) continue;
        p.SetFlag(Flag::IsIt, false);
        p.aux3 = ctx.In(kShield);
        p.markTick = ctx.CurrentTick();
        p.role = uint8_t(p.role & ~kFlareUsed);
        ctx.SetParticipant(slot, p);
        sides.survivors++, sides.ghouls--;
        ctx.SetModeData(kCureLive, 0);
        ScheduleCure(ctx);
        ctx.BroadcastModeFx(uint8_t(Fx::Cured), cure, slot);
        return;
    }
}

void Mode::OnParticipantAction(Context& ctx, int slot, uint8_t action, int) {
    const auto p = ctx.TryGetParticipant(slot);
    if (!ctx.IsActive() || !p || !p->Has(Flag::Joined) || p->Has(Flag::Away | Flag::Eliminated)) return;
    const auto at = TruckPos(ctx, *p);
    if (!at) return;
    if (action == kLunge) TryLunge(ctx, slot, *p, *at);
    if (action == kFire) TryFlare(ctx, slot, *p, *at);
}

// The truck is pushed by the visuals.
void Mode::TryLunge(Context& ctx, int slot, Participant p, Vec3 at) {
    if (!IsGhoul(p) || LungeSecondsLeft(ctx, p) > 0) return;
    p.aux2 = ctx.In(kLungeEvery);
    ctx.SetParticipant(slot, p);
    ctx.BroadcastModeFx(uint8_t(Fx::Lunge), at, slot);
}

void Mode::TryFlare(Context& ctx, int slot, Participant p, Vec3 at) {
    if (IsGhoul(p) || p.role & kFlareUsed) return;
    p.role |= kFlareUsed;
    ctx.SetParticipant(slot, p);
    int stunned = 0;
    UpdateJoined(ctx, [&](Participant& ghoul) {
        const auto there = IsGhoul(ghoul) ? TruckPos(ctx, ghoul) : std::nullopt;
        if (there && DistXZ(*there, at) <= kFlare) ghoul.aux3 = std::max(ghoul.aux3, ctx.In(kStun)), stunned++;
    });
    ctx.BroadcastModeFx(uint8_t(Fx::Flare), at, slot, stunned);
}

// ---- Bots

void Mode::TickBots(Context& ctx) {
    constexpr float kLungeFrom = 16, kLungeAngle = 20, kFlareFrom = 7;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant bot = *ctx.TryGetParticipant(slot);
        const auto truck = bot.IsBot() ? ctx.TruckOf(bot) : std::nullopt;
        if (!truck) continue;
        if (IsGhoul(bot)) {
            const auto prey = LungeSecondsLeft(ctx, bot) > 0 || Rests(ctx, bot)
                                  ? std::nullopt
                                  : NearestTruck(ctx, truck->position,
                                                 [&](const Participant& p) { return !IsGhoul(p) && !IsShielded(ctx, p); });
            if (!prey || DistXZ(prey->truck.position, truck->position) > kLungeFrom) continue;
            const Vec3 ahead = Flat(truck->Forward()), to = Flat(prey->truck.position - truck->position);
            if (Length(ahead) < 0.01f || Length(to) < 0.01f || Angle(ahead, to) <= kLungeAngle)
                TryLunge(ctx, slot, bot, truck->position);
        } else if (!(bot.role & kFlareUsed)) {
            const auto ghoul =
                NearestTruck(ctx, truck->position, [&](const Participant& p) { return IsGhoul(p) && !IsStunned(ctx, p); });
            if (ghoul && DistXZ(ghoul->truck.position, truck->position) <= kFlareFrom)
                TryFlare(ctx, slot, bot, truck->position);
        }
    }
}

// Whether a ghoul stands still after it has turned or bitten. The more ghouls there are, the longer each rests, so that
// about as many hunt at any time, and survivors last until there are cures.
bool Mode::Rests(const Context& ctx, const Participant& p) {
    constexpr float kLeast = 8, kEachOther = 10;  // seconds
    return p.IsBot() && ctx.Since(p.markTick) < std::max(kLeast, kEachOther * float(CountSides(ctx).ghouls - 1));
}

// Survivors run away, and turn inwards near the edge.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kFear = 30, kRun = 25, kCureWorth = 40;
    const Vec3 centre = ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at) return centre;
    if (IsGhoul(bot)) {
        if (const auto cure = TryGetCure(ctx); cure && DistXZ(*cure, *at) <= kCureWorth) return *cure;
        if (Rests(ctx, bot)) return BotTarget(*at).Stopping();
        const auto prey = NearestTruck(ctx, *at, [&](const Participant& p) { return !IsGhoul(p) && !IsShielded(ctx, p); });
        if (!prey) return centre;
        return BotTarget(prey->truck.position).Ramming();
    }
    const auto ghoul = NearestTruck(ctx, *at, IsGhoul);
    if (!ghoul || DistXZ(ghoul->truck.position, *at) > kFear) {
        const float angle = 0.785f * float(std::max(SlotOf(ctx, bot), 0)) + 0.13f * ctx.PhaseElapsedSeconds();
        return centre + Vec3{std::cos(angle), 0, std::sin(angle)} * 0.45f * ctx.EventRadius();
    }
    const Vec3 from = Flat(*at - ghoul->truck.position), home = Flat(centre - *at);
    const float edge = Clamp01(2 * Length(home) / std::max(ctx.EventRadius(), 1.f) - 1);
    return *at + Normalise((Length(from) < 0.1f ? Vec3::Forward() : Normalise(from)) + Normalise(home) * 1.5f * edge) * kRun;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (IsStunned(ctx, self)) return Text("state_stunned", "Flared! You're stunned");
    if (IsGhoul(self))
        return TryGetCure(ctx) ? Text("state_cure", "The CURE is out! Grab it to turn back")
                               : Text("youre_ghoul", "You're a GHOUL — infect them!");
    if (IsShielded(ctx, self)) return Text("state_shielded", "Cured! You're shielded for a moment");
    if (IsLastStand(ctx)) return Text("state_last", "LAST SURVIVOR! Double points");
    if (const auto at = TruckPos(ctx, self); ctx.IsActive() && at && !InArena(ctx, *at))
        return Text("state_outside", "Back in the arena to score!");
    return Text("state_survive", "Stay alive! 1 point every second");
}

std::string Mode::NavLabel(const Context& ctx, const Participant& self) const {
    if (!IsGhoul(self)) return Text("nav_run", "Run from ghouls!");
    return TryGetCure(ctx) ? Text("nav_cure", "Grab the cure!") : Text("nav_infect", "Infect a human!");
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = IsGhoul(self) ? TruckPos(ctx, self) : std::nullopt;
    if (!at) return {};  // survivors have no target
    if (const auto cure = TryGetCure(ctx)) return cure;
    const auto prey = NearestTruck(ctx, *at, [&](const Participant& p) { return !IsGhoul(p) && !IsShielded(ctx, p); });
    return prey ? std::optional(prey->truck.position) : std::nullopt;
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (IsGhoul(p)) return EventRole::It;
    if (IsLastStand(ctx)) return EventRole::Leader;
    if (ctx.IsLocal(p)) return EventRole::You;
    const auto self = ctx.TryGetLocalParticipant();
    if (!self || !IsGhoul(*self)) return EventRole::Neutral;
    return IsShielded(ctx, p) ? EventRole::Safe : EventRole::Objective;
}

void Mode::BindWidget(EventWidget& w, Context& ctx) {
    w.Click("ght-lunge", [&ctx] { ctx.SendModeAction(kLunge); });
    w.Click("ght-flare", [&ctx] { ctx.SendModeAction(kFire); });
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const Sides sides = CountSides(ctx);
    w.SetText("ght-survivors", std::to_string(sides.survivors));
    w.SetText("ght-ghouls", std::to_string(sides.ghouls));
    w.SetFill("ght-split-fill", float(sides.survivors) / float(std::max(sides.survivors + sides.ghouls, 1)));

    const bool live = TryGetCure(ctx).has_value();
    const float wait = live ? 0 : SecondsToCure(ctx);
    w.SetHidden("ght-cure", !live && wait <= 0);
    w.SetClass("ght-cure", "ght__cure--live", live);
    w.SetHidden("ght-cure-live", !live);
    w.SetHidden("ght-cure-in", live);
    if (wait > 0) w.SetText("ght-cure-in", Text("widget_cure_in", "CURE IN {0}s", int(std::ceil(wait))));
    if (live || wait > 0) w.SetFill("ght-cure-fill", live ? 1 : 1 - wait / float(kCureEvery));

    const bool ghoul = self && IsGhoul(*self), human = self && !ghoul, active = ctx.IsActive();
    const auto at = human ? TruckPos(ctx, *self) : std::nullopt;
    w.SetHidden("ght-chip-last", !human || !IsLastStand(ctx));
    w.SetHidden("ght-chip-shield", !human || !IsShielded(ctx, *self));
    w.SetHidden("ght-chip-stunned", !ghoul || !IsStunned(ctx, *self));
    w.SetHidden("ght-chip-outside", !active || !at || InArena(ctx, *at));

    const float lunge = ghoul ? LungeSecondsLeft(ctx, *self) : 0;
    w.SetHidden("ght-lunge", !ghoul || !active);
    w.SetClass("ght-lunge", "dimmed", lunge > 0);
    w.SetHidden("ght-lunge-ready", lunge > 0);
    w.SetHidden("ght-lunge-wait", lunge <= 0);
    w.SetText("ght-lunge-wait", std::to_string(int(std::ceil(lunge))) + "s");
    const bool used = human && self->role & kFlareUsed;
    w.SetHidden("ght-flare", !human || !active);
    w.SetClass("ght-flare", "dimmed", used);
    w.SetHidden("ght-flare-ready", used);
    w.SetHidden("ght-flare-used", !used);
}

}  // namespace game::ghoul_tag
