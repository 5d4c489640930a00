#include "game/modes/roam/events/pinata_smash.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game::pinata_smash {

static const FreeroamEventCatalog::Entry<PinataSmashMode> entry(FreeroamEventType::PinataSmash);

using Mode = PinataSmashMode;

static Vec3 OnGround(Vec3 point) {
    const auto ground = Ground::Below(point, 30, 80);
    return ground ? ground->point : point;
}

// metres around the donkey's middle that must be free, or trucks that ram it would hit something else
static constexpr float kRoom = 4.5f;

// ---- The game

void Mode::Setup(Context& ctx) {
    constexpr float kSmallest = 40;
    const Vec3 spot = OnGround(ctx.StartAnchor());
    ctx.SetEventArea(spot, std::max(ctx.EventRadius(), kSmallest));
    ctx.SetModePoint(kPinata, Ground::NearestWithRoomFor(kRoom, spot));
    ctx.SetModeData(kNumber, 1);
    FillUp(ctx);
}

Vec3 Mode::InArena(const Context& ctx, Vec3 p) {
    const Vec3 centre = ctx.EventCenter(), out = Flat(p - centre);
    const float most = 0.8f * ctx.EventRadius();
    if (Length(out) <= most) return p;
    const Vec3 edge = centre + Normalise(out) * most;
    return {edge.x, p.y, edge.z};
}

void Mode::Tick(Context& ctx) {
    if (ctx.GetModeData(kBurst) && ctx.CurrentTick() >= ctx.GetModeData(kDropsAt)) DropNext(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        const auto truck = ctx.TruckOf(p);
        if (!truck) continue;
        TryHit(ctx, slot, p, *truck);
        CollectCandy(ctx, slot, p, truck->position);
        if (p != before) ctx.SetParticipant(slot, p);
    }
    TryRamTarget(ctx);
    ctx.SetModeData(kTarget, FindTarget(ctx) + 1);
    UpdateJoined(ctx, [](Participant& p) { p.standing = p.score * 1024 + std::min(p.aux, 1023); });
}

// Players who have hit the piñata must move away before they can hit it again.
void Mode::TryHit(Context& ctx, int slot, Participant& p, const EventTruck& truck) {
    constexpr float kFast = 13, kFastest = 19, kMovesBy = 1.2f;
    if (ctx.GetModeData(kBurst)) return;
    const Vec3 pinata = ctx.GetModePoint(kPinata);
    const float distance = DistXZ(truck.position, pinata), speed = truck.Speed();
    if (distance > kRearm) p.role = uint8_t(p.role & ~kLatch);
    const bool rests = p.aux2 && ctx.CurrentTick() - p.aux2 < ctx.SecondsToTicks(kHitEvery);
    if (distance > kReach || speed < kSlowest || p.role & kLatch || rests) return;

    const int damage = speed >= kFastest ? 3 : speed >= kFast ? 2 : 1, left = ctx.GetModeData(kHealth) - damage;
    ctx.SetModeData(kHealth, std::max(left, 0));
    p.aux2 = ctx.CurrentTick();
    p.aux += damage;
    p.role |= kLatch;
    SetMoment(ctx, p, damage);
    ctx.BroadcastModeFx(uint8_t(Fx::Hit), truck.position, slot, damage);
    if (left <= 0) return Burst(ctx, slot, p);
    const Vec3 way = Way(pinata - truck.position, truck.velocity);
    const Vec3 pushed = OnGround(InArena(ctx, pinata + way * float(damage) * kMovesBy));
    if (Ground::HasRoomFor(kRoom, pushed)) ctx.SetModePoint(kPinata, pushed);
    Spill(ctx, pinata, way, {.count = damage, .gold = 0, .nearest = 6, .farthest = 11}, 0);
}

void Mode::Burst(Context& ctx, int slot, Participant& p) {
    constexpr int kTries = 9;
    constexpr float kApart = 25;
    const Vec3 pinata = ctx.GetModePoint(kPinata);
    SetMoment(ctx, p, kFinalBlow);
    p.score += kForFinalBlow;
    ctx.SetModeData(kBurst, 1);
    ctx.SetModeData(kDropsAt, ctx.In(kDropsAfter));
    Vec3 next = pinata;
    for (int i = 0; i < kTries && DistXZ(next, pinata) < kApart; i++)
        next = ctx.PickRandomGroundPoint(0.75f * ctx.EventRadius());
    ctx.SetModePoint(kNext, Ground::NearestWithRoomFor(kRoom, next));
    ctx.BroadcastModeFx(uint8_t(Fx::Burst), pinata, slot);
    Spill(ctx, pinata, {}, {.count = 8, .gold = 1, .nearest = 6, .farthest = 16}, 0);
}

void Mode::DropNext(Context& ctx) {
    const Vec3 spot = ctx.GetModePoint(kNext);
    ctx.SetModePoint(kPinata, spot);
    FillUp(ctx);
    ctx.SetModeData(kNumber, ctx.GetModeData(kNumber) + 1);
    ctx.SetModeData(kBurst, 0);
    ctx.BroadcastModeFx(uint8_t(Fx::Dropped), spot);
}

// Candy that finds no free place isn't spilled.
void Mode::Spill(Context& ctx, Vec3 from, Vec3 way, Throw thrown, int source) {
    constexpr float kSpread = 0.6f;
    Random& random = Random::Shared();
    int spilled = 0;
    for (int candy = 0; candy < kCandies && thrown.count > 0; candy++) {
        if (Worth(ctx, candy)) continue;
        const Vec2 by = random.InCircle();
        const Vec3 towards = way == Vec3() ? Vec3{by.x, 0, by.y} : way + Vec3{by.x, 0, by.y} * kSpread;
        const Vec3 at = from + Way(towards) * random.Range(thrown.nearest, thrown.farthest);
        ctx.SetModePoint(kCandyAt + candy, OnGround(InArena(ctx, at)));
        ctx.SetModeData(kCandy + candy, ctx.In(kCandyRests) * 8 + (thrown.gold-- > 0 ? kGoldWorth : 1));
        thrown.count--;
        spilled |= 1 << candy;
    }
    if (spilled) ctx.BroadcastModeFx(uint8_t(Fx::Spilled), from, spilled, source);
}

void Mode::CollectCandy(Context& ctx, int slot, Participant& p, Vec3 truck) {
    constexpr float kNear = 3.5f, kHeight = 6;
    for (int candy = 0; candy < kCandies; candy++) {
        const int worth = Worth(ctx, candy);
        const Vec3 at = ctx.GetModePoint(kCandyAt + candy);
        if (!worth || ctx.CurrentTick() < ctx.GetModeData(kCandy + candy) >> 3) continue;
        if (DistXZ(truck, at) > kNear || std::abs(truck.y - at.y) > kHeight) continue;
        ctx.SetModeData(kCandy + candy, 0);
        p.score += worth;
        if (worth >= kGoldWorth) SetMoment(ctx, p, kGold);
        ctx.BroadcastModeFx(uint8_t(Fx::Taken), at, slot, worth);
    }
}

// Whoever rams the leader at speed knocks candy out of them.
void Mode::TryRamTarget(Context& ctx) {
    constexpr float kFast = 9, kNear = 5.5f, kStraight = 0.5f;
    const int targetSlot = ctx.GetModeData(kTarget) - 1;
    auto target = ctx.TryGetParticipant(targetSlot);
    const auto at = target ? TruckPos(ctx, *target) : std::nullopt;
    if (!at || target->score < 1 || ctx.CurrentTick() < ctx.GetModeData(kTargetSafeFor)) return;
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto truck = ctx.TruckOf(p);
        const bool rests = p.aux3 && ctx.CurrentTick() - p.aux3 < ctx.SecondsToTicks(kRamEvery);
        if (slot == targetSlot || rests || !truck) continue;
        const Vec3 moves = Flat(truck->velocity), to = Flat(*at - truck->position);
        if (Length(moves) < kFast || Length(to) > kNear || Dot(moves, Normalise(to)) < kStraight * Length(moves)) continue;
        const int lost = std::min(target->score, kLost);
        SetMoment(ctx, *target, kRobbed);
        target->score -= lost;
        ctx.SetParticipant(targetSlot, *target);
        SetMoment(ctx, p, kKnockedLoose);
        p.aux3 = ctx.CurrentTick();
        ctx.SetParticipant(slot, p);
        ctx.SetModeData(kTargetSafeFor, ctx.In(kTargetSafe));
        ctx.BroadcastModeFx(uint8_t(Fx::Rammed), *at, slot, targetSlot);
        return Spill(ctx, *at, Normalise(moves), {.count = lost, .gold = 0, .nearest = 5, .farthest = 10}, targetSlot + 1);
    }
}

// Whoever can be rammed for candy: the only leader, once they have three points.
int Mode::FindTarget(const Context& ctx) {
    int target = -1, best = 2, second = std::numeric_limits<int>::min();
    for (const int slot : ctx.JoinedSlots()) {
        const int score = ctx.TryGetParticipant(slot)->score;
        if (score > best) second = std::max(second, best), best = score, target = slot;
        else second = std::max(second, score);
    }
    return best > second ? target : -1;
}

// ---- Bots

// Drives through the piñata, and back for the next run; takes candy on the way.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kRamFrom = 18, kCandyWorth = 22, kThrough = 10, kRunUp = 18.5f;
    const auto at = TruckPos(ctx, bot);
    if (!at) return ctx.EventCenter();
    const auto target = TryGetTarget(ctx);
    const auto prey = target && !target->SameAs(bot) && target->score > bot.score ? TruckPos(ctx, *target) : std::nullopt;
    if (prey && DistXZ(*prey, *at) < kRamFrom && ctx.CurrentTick() >= ctx.GetModeData(kTargetSafeFor))
        return BotTarget(*prey).Ramming();

    std::optional<Vec3> candy;
    for (int i = 0; i < kCandies; i++)
        if (const Vec3 one = ctx.GetModePoint(kCandyAt + i);
            Worth(ctx, i) && (!candy || DistXZ(one, *at) < DistXZ(*candy, *at)))
            candy = one;
    if (!HasPinata(ctx)) return BotTarget(candy.value_or(ctx.GetModePoint(kNext))).Ramming();
    if (candy && DistXZ(*candy, *at) < kCandyWorth) return BotTarget(*candy).Ramming();
    const Vec3 pinata = ctx.GetModePoint(kPinata), side = Way(*at - pinata);
    return BotTarget(pinata + side * (bot.role & kLatch ? kRunUp : -kThrough)).Ramming();
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (const auto left = SecondsToNext(ctx))
        return Text("state_respawn", "Grab the candy! Next piñata in {0}s", int(std::ceil(*left)));
    if (const auto target = TryGetTarget(ctx); target && target->SameAs(self))
        return Text("state_target", "You're the target! Smash and stay out of reach");
    return Text("state_live", "Ram the piñata at speed! {0} HP left", ctx.GetModeData(kHealth));
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto target = TryGetTarget(ctx);
    return !target || !target->SameAs(p) ? EventRole::Neutral : ctx.IsLocal(p) ? EventRole::You : EventRole::Enemy;
}

std::string Mode::CalloutText(int moment) {
    switch (moment) {
        case kFinalBlow: return Text("callout_final", "FINAL BLOW +{0}", kForFinalBlow);
        case kRobbed: return Text("callout_robbed", "RAMMED! -{0} CANDY", kLost);
        case kKnockedLoose: return Text("callout_knocked", "CANDY KNOCKED LOOSE!");
        case kGold: return Text("callout_gold", "GOLD CANDY +{0}", kGoldWorth);
        default: return Text("callout_smash", "SMASH x{0}", moment);
    }
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr double kCallout = 1.1;
    const auto left = SecondsToNext(ctx);
    w.SetHidden("pnt-health", left.has_value());
    w.SetHidden("pnt-next", !left);
    if (left) {
        w.SetText("pnt-next-text", Text("next", "NEXT PIÑATA IN {0}s", int(std::ceil(*left))));
        w.SetFill("pnt-next-fill", 1 - *left / float(kDropsAfter));
    } else {
        w.SetText("pnt-number", Text("number", "PIÑATA {0}", std::max(ctx.GetModeData(kNumber), 1)));
        w.SetText("pnt-hp", std::to_string(ctx.GetModeData(kHealth)));
        w.SetFill("pnt-hp-fill", HealthShare(ctx));
        w.SetClass("pnt-health", "pnt__health--low", HealthShare(ctx) <= 0.3f);
    }
    w.SetHidden("pnt-you", !self);
    if (self) w.SetText("pnt-you-candy", std::to_string(self->score));
    const auto rival = Rival(ctx, self);
    w.SetHidden("pnt-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->standing > self->standing;
        w.SetText("pnt-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("pnt-rival-candy", std::to_string(rival->score));
        w.SetClass("pnt-rival", "pnt__score--leads", leads);
        w.SetRole("pnt-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    const auto target = ctx.IsActive() ? TryGetTarget(ctx) : std::nullopt;
    w.SetHidden("pnt-bounty", !target);
    if (target)
        w.SetText("pnt-bounty", ctx.IsLocal(*target)
                                    ? Text("chip_target", "YOU'RE THE TARGET")
                                    : Text("chip_bounty", "RAM {0} TO SPILL CANDY", ctx.GetParticipantName(*target)));
    const int moment = self ? self->role / 2 : 0;
    const bool fresh = moment && ctx.IsActive() && ctx.Since(self->markTick) < kCallout;
    w.SetClass("pnt-callout", "pnt__callout--on", fresh);
    if (!fresh) return;
    w.SetText("pnt-callout", CalloutText(moment));
    w.SetRole("pnt-callout", moment == kFinalBlow || moment == kGold ? EventRole::You
                             : moment == kRobbed                     ? EventRole::Danger
                                                                     : EventRole::Objective);
}

}  // namespace game::pinata_smash
