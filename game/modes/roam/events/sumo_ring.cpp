#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// The event keeps everything in the participants' records: `aux` is lives lost, `aux2` who last touched them (slot + 1),
// `aux3` when they may shove again, `markTick` when they were touched or left the ring; `role` is 1 while they are a ghost,
// who has just come back and is neither touched nor shoved.
struct Stage {
    float begins, radius;  // seconds; metres
};
constexpr Stage kStages[] = {{0, 24}, {40, 19}, {80, 14}, {115, 10}};
constexpr int kLastStage = int(std::size(kStages)) - 1;
constexpr float kShrinksFor = 4, kWarns = 6, kEdge = 4;

constexpr int kLives = 3;
constexpr float kShoveEvery = 8, kShoveEveryBehind = 4, kShoveReach = 10, kCreditFor = 5;

constexpr uint8_t kShoveAction = 1;
enum class Fx : uint8_t {
    Shove = 1,  // a: who shoves; b: a bit for each player who is shoved
    RingOut     // a: who, and 256 if they are out for good; b: who gets the credit, slot + 1
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("sumoring_" + std::string(key), english, arguments...);
}

// Push the others out of a ring that shrinks. Three lives each, and a knockout wins one back.
class SumoRingMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Shove rivals out of the shrinking ring. 3 lives each.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Last truck standing, or most lives when time runs out.");
    }
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void Setup(Context& ctx) override {
        SetupZone(ctx, ctx.StartAnchor(), kStages[0].radius, EventPalette::Of(EventRole::Objective));
    }
    Vec3 GetStartPosition(const Context&, int joinIndex, int joinCount) const override;
    Quat GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const override {
        return Towards(GetStartPosition(ctx, joinIndex, joinCount), ctx.EventCenter());
    }
    void Tick(Context&) override;
    bool IsComplete(Context&) const override;
    void OnParticipantAction(Context&, int slot, uint8_t action, int argument) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant& p) const override { return Text("result", "{0} KNOCKOUTS", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void BindWidget(EventWidget& w, Context& ctx) override {
        w.Click("sumo-shove", [&ctx] { ctx.SendModeAction(kShoveAction); });
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- Used by the visuals as well
    struct Shrink {
        float seconds, radius;
    };
    static int StageNow(const Context& ctx) { return ctx.IsActive() ? StageAt(ctx.PhaseElapsedSeconds()) : 0; }
    static bool IsShrinking(const Context&);
    static std::optional<Shrink> NextShrink(const Context&);

private:
    static int StageAt(float seconds);
    static float RadiusAt(float seconds);
    static bool IsGhost(const Participant& p) { return p.role == 1; }
    static int Lives(const Participant& p) { return std::max(kLives - p.aux, 0); }
    static bool IsUnderdog(const Context&, const Participant&);
    static bool IsNearEdge(const Context&, const Participant&);
    static void TrackContacts(Context&);
    static void RingOut(Context&, const NetworkEventZone&, int slot, Vec3 at, bool credit);
    static void Respawn(Context&, const NetworkEventZone&, const Participant&, Vec3 exit);
    static void Shove(Context&, int slot);
    static bool HasShoveTarget(const Context&, const Participant& bot, Vec3 at, Vec3 centre);
    static BotTarget WhereToPush(const Context&, const Participant& bot, Vec3 at, Vec3 centre, float radius);
    static float SafeSpeed(const EventTruck&, Vec3 centre, float radius);
    static void UpdateSelf(EventWidget&, const Context&, const Participant& self);
};

const FreeroamEventCatalog::Entry<SumoRingMode> entry(FreeroamEventType::SumoRing);

using Mode = SumoRingMode;

// ---- The ring

int Mode::StageAt(float seconds) {
    int stage = kLastStage;
    while (stage > 0 && seconds < kStages[stage].begins) stage--;
    return stage;
}
float Mode::RadiusAt(float seconds) {
    const int stage = StageAt(seconds);
    if (stage == 0) return kStages[0].radius;
    return Lerp(kStages[stage - 1].radius, kStages[stage].radius, Clamp01((seconds - kStages[stage].begins) / kShrinksFor));
}
bool Mode::IsShrinking(const Context& ctx) {
    const int stage = StageNow(ctx);
    return stage > 0 && ctx.PhaseElapsedSeconds() - kStages[stage].begins < kShrinksFor;
}
std::optional<Mode::Shrink> Mode::NextShrink(const Context& ctx) {
    const int next = StageNow(ctx) + 1;
    if (!ctx.IsActive() || next > kLastStage) return {};
    const Shrink shrink{kStages[next].begins - ctx.PhaseElapsedSeconds(), kStages[next].radius};
    return shrink.seconds < ctx.PhaseSecondsRemaining() ? std::optional(shrink) : std::nullopt;
}

Vec3 Mode::GetStartPosition(const Context& ctx, int joinIndex, int joinCount) const {
    return OnRing(ctx.EventCenter(), 0.6f * kStages[0].radius, joinIndex, joinCount);
}

// ---- The game

void Mode::Tick(Context& ctx) {
    constexpr float kOverEdge = 1.5f, kGhostFor = 2.5f, kGhostOutside = 8;
    constexpr double kBotShoves = 0.08;  // for each tick
    NetworkEventZone* const zone = Zone(ctx);
    if (!zone) return;
    if (const float radius = RadiusAt(ctx.PhaseElapsedSeconds()); radius != zone->radius) zone->SetRadius(radius);
    TrackContacts(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto at = TruckPos(ctx, p);
        if (!at) continue;
        const bool outside = DistXZ(*at, zone->center) > zone->radius + kOverEdge;
        if (IsGhost(p)) {
            if (outside && ctx.Since(p.markTick) >= kGhostOutside) RingOut(ctx, *zone, slot, *at, false);
            else if (!outside && ctx.Since(p.markTick) >= kGhostFor) p.role = 0, p.aux2 = 0, ctx.SetParticipant(slot, p);
        } else if (outside) RingOut(ctx, *zone, slot, *at, true);
        else if (p.IsBot() && ctx.CurrentTick() >= p.aux3 && Random::Shared().Share() < kBotShoves &&
                 HasShoveTarget(ctx, p, *at, zone->center))
            Shove(ctx, slot);
    }
    UpdateJoined(ctx, [](Participant& p) { p.standing = Lives(p) * 1000 + p.score * 10; });
}

// Remembers who last touched each participant, since that player gets the credit for a knockout.
void Mode::TrackContacts(Context& ctx) {
    constexpr float kTouch = 4.5f, kAgain = 0.25f, kAnother = 1;
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto at = IsGhost(p) ? std::nullopt : TruckPos(ctx, p);
        if (!at) continue;
        int nearest = -1;
        float distance = kTouch;
        for (const int other : ctx.JoinedSlots()) {
            const Participant q = *ctx.TryGetParticipant(other);
            const auto there = other == slot || IsGhost(q) ? std::nullopt : TruckPos(ctx, q);
            if (there && DistXZ(*at, *there) < distance) distance = DistXZ(*at, *there), nearest = other;
        }
        if (nearest < 0 || ctx.Since(p.markTick) < (p.aux2 == nearest + 1 ? kAgain : kAnother)) continue;
        p.aux2 = nearest + 1;
        p.markTick = ctx.CurrentTick();
        ctx.SetParticipant(slot, p);
    }
}

void Mode::RingOut(Context& ctx, const NetworkEventZone& zone, int slot, Vec3 at, bool credit) {
    // Keeps players who are out below all others. Among themselves, they rank by how long they have lasted
    constexpr int kBelowAll = 100'000;
    Participant p = *ctx.TryGetParticipant(slot);
    const int hitter = p.aux2 - 1;
    auto by = credit && hitter != slot && ctx.Since(p.markTick) <= kCreditFor ? ctx.TryGetParticipant(hitter) : std::nullopt;
    if (by && (!by->Has(Flag::Joined) || by->Has(Flag::Eliminated))) by.reset();
    if (by) {
        by->score++;
        by->aux = std::max(by->aux - 1, 0);
        ctx.SetParticipant(hitter, *by);
    }
    p.aux2 = 0;
    p.aux++;
    p.markTick = ctx.CurrentTick();
    const bool isOut = p.aux >= kLives;
    p.role = !isOut;
    if (isOut) p.SetFlag(Flag::Eliminated), p.standing = p.score + 10 * int(ctx.PhaseElapsedSeconds()) - kBelowAll;
    ctx.SetParticipant(slot, p);
    if (!isOut) Respawn(ctx, zone, p, at);
    ctx.BroadcastModeFx(uint8_t(Fx::RingOut), at, slot + 256 * isOut, by ? hitter + 1 : 0);
}

// Puts the truck on the other side of the centre, facing it.
void Mode::Respawn(Context& ctx, const NetworkEventZone& zone, const Participant& p, Vec3 exit) {
    const Vec3 centre = zone.center, way{centre.x - exit.x, 0, centre.z - exit.z};
    const Vec3 offset = (Length(way) < 0.1f ? Vec3::Forward() : Normalise(way)) * 0.4f * zone.radius;
    const Vec3 place = Ground::SnapToOpenGround(centre + offset, centre) + Vec3::Up();
    ctx.MoveTruck(p, place, Towards(place, centre));
}

// The truck is pushed by the visuals, on the peer that simulates it.
void Mode::Shove(Context& ctx, int slot) {
    Participant p = *ctx.TryGetParticipant(slot);
    const auto at = TruckPos(ctx, p);
    if (IsGhost(p) || p.Has(Flag::Eliminated) || ctx.CurrentTick() < p.aux3 || !at) return;
    p.aux3 = ctx.In(IsUnderdog(ctx, p) ? kShoveEveryBehind : kShoveEvery);
    ctx.SetParticipant(slot, p);
    int shoved = 0;
    for (const int other : ctx.JoinedSlots()) {
        Participant victim = *ctx.TryGetParticipant(other);
        const auto there = other == slot || IsGhost(victim) ? std::nullopt : TruckPos(ctx, victim);
        if (!there || DistXZ(*at, *there) > kShoveReach) continue;
        victim.aux2 = slot + 1;
        victim.markTick = ctx.CurrentTick();
        ctx.SetParticipant(other, victim);
        shoved |= 1 << other;
    }
    ctx.BroadcastModeFx(uint8_t(Fx::Shove), *at, slot, shoved);
}

void Mode::OnParticipantAction(Context& ctx, int slot, uint8_t action, int) {
    const auto p = ctx.TryGetParticipant(slot);
    if (action == kShoveAction && ctx.IsActive() && p && p->Has(Flag::Joined) && !p->Has(Flag::Bot | Flag::Away))
        Shove(ctx, slot);
}

bool Mode::IsComplete(Context& ctx) const {
    if (ctx.PhaseElapsedSeconds() < 1) return false;
    int humans = 0;
    for (const int slot : ctx.JoinedSlots()) humans += !ctx.TryGetParticipant(slot)->IsBot();
    return humans == 0 || CountActive(ctx) < 2;
}

// ---- Bots

bool Mode::HasShoveTarget(const Context& ctx, const Participant& bot, Vec3 at, Vec3 centre) {
    constexpr float kNear = 7, kFurtherIn = 2;
    const auto near = NearestTruck(ctx, at, [&](const Participant& p) { return !p.SameAs(bot) && !IsGhost(p); });
    return near && DistXZ(near->truck.position, at) <= kNear &&
           DistXZ(near->truck.position, centre) >= DistXZ(at, centre) - kFurtherIn;
}

// Goes for the nearest rival from the middle, so as to push them outwards. From the edge it goes back in, if need be backwards.
BotTarget Mode::WhereToPush(const Context& ctx, const Participant& bot, Vec3 at, Vec3 centre, float radius) {
    constexpr float kMargin = 5, kBehind = 5, kBackIn = 11;
    const Vec3 home = Flat(centre - at);
    if (Length(home) > radius - kMargin) return BotTarget(at + Normalise(home) * kBackIn).Stopping(kMargin);
    if (IsGhost(bot)) return centre;
    const auto near = NearestTruck(ctx, at, [&](const Participant& p) { return !p.SameAs(bot) && !IsGhost(p); });
    if (!near) return centre;
    const Vec3 rival = near->truck.position, out = Flat(rival - centre);
    return BotTarget(Length(out) < 0.1f ? rival : rival + Normalise(out) * kBehind).Ramming();
}

// How fast a truck may be, in m/s, to stop before it leaves the ring in the direction in which it moves.
float Mode::SafeSpeed(const EventTruck& truck, Vec3 centre, float radius) {
    constexpr float kBrakes = 6, kRests = 0.5f;  // m/s2; m/s
    const Vec3 from = Flat(truck.position - centre), moves = Flat(truck.velocity);
    if (Length(moves) < kRests) return kInfinity;
    const float along = Dot(from, Normalise(moves)), inside = radius * radius - Dot(from, from);
    const float room = std::sqrt(std::max(along * along + inside, 0.f)) - along;
    return std::sqrt(2 * kBrakes * std::max(room, 0.f));
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kPrepares = 3;
    const NetworkEventZone* const zone = Zone(ctx);
    const Vec3 centre = zone ? zone->center : ctx.EventCenter();
    float radius = zone ? float(zone->radius) : kStages[0].radius;
    if (const auto next = NextShrink(ctx); next && next->seconds < kPrepares) radius = std::min(radius, next->radius);
    const auto truck = ctx.TruckOf(bot);
    if (!truck) return centre;
    return WhereToPush(ctx, bot, truck->position, centre, radius).NoFasterThan(SafeSpeed(*truck, centre, radius));
}

// ---- What players read

bool Mode::IsUnderdog(const Context& ctx, const Participant& p) {
    for (const int slot : ctx.JoinedSlots())
        if (Lives(*ctx.TryGetParticipant(slot)) > Lives(p)) return true;
    return false;
}
bool Mode::IsNearEdge(const Context& ctx, const Participant& p) {
    const NetworkEventZone* const zone = Zone(ctx);
    const auto at = TruckPos(ctx, p);
    return zone && at && DistXZ(*at, zone->center) > zone->radius - kEdge;
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (self.Has(Flag::Eliminated)) return Text("status_out", "Out of lives. Watch the finish!");
    if (IsGhost(self)) return Text("status_respawn", "Back in! Ghosted for a moment");
    if (ctx.IsActive() && IsNearEdge(ctx, self)) return Text("status_edge", "On the edge! Get back to the centre");
    if (const auto next = NextShrink(ctx); next && next->seconds <= kWarns)
        return Text("status_shrink", "Ring shrinks in {0}s! Get inside", int(std::ceil(next->seconds)));
    if (Lives(self) == 1) return Text("status_lastlife", "LAST LIFE! A KO wins one back");
    return Text("push", "PUSH 'EM OUT!");
}

std::string Mode::NavLabel(const Context&, const Participant& self) const {
    return IsGhost(self) ? EventText("nav_reach_zone", "Reach the zone") : Text("nav_push", "Shove a rival out");
}
std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = IsGhost(self) ? std::nullopt : TruckPos(ctx, self);
    const auto rival =
        at ? NearestTruck(ctx, *at, [&](const Participant& p) { return !p.SameAs(self) && !IsGhost(p); }) : std::nullopt;
    return rival ? rival->truck.position : ctx.EventCenter();
}
std::string Mode::FormatRowValue(const Participant& p) const {
    return p.Has(Flag::Eliminated) ? EventText("out", "OUT") : Text("row", "x{0} · {1} KO", Lives(p), p.score);
}

// Marks the leader, and whoever has just touched the player.
EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.Has(Flag::Eliminated) || IsGhost(p)) return EventRole::Neutral;
    const auto self = ctx.TryGetLocalParticipant();
    if (self && !self->SameAs(p) && !IsGhost(*self) && ctx.Since(self->markTick) <= kCreditFor)
        if (const auto hunter = ctx.TryGetParticipant(self->aux2 - 1); hunter && hunter->SameAs(p)) return EventRole::Enemy;
    for (const int slot : ctx.JoinedSlots())
        if (const Participant other = *ctx.TryGetParticipant(slot); !other.SameAs(p) && other.standing >= p.standing)
            return EventRole::Neutral;
    return EventRole::Leader;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const bool isIn = self && !self->Has(Flag::Eliminated);
    w.SetHidden("sumo-you", !self);
    w.SetHidden("sumo-shove-col", !isIn);
    w.SetClass("sumo-you", "sumo__you--last", isIn && Lives(*self) == 1);
    if (self) {
        for (int i = 0; i < kLives; i++) w.SetClass("sumo-life-" + std::to_string(i), "sumo__life--lost", i >= Lives(*self));
        w.SetText("sumo-ko", std::to_string(self->score));
    }
    const bool plays = isIn && ctx.IsActive() && !IsGhost(*self);
    w.SetHidden("sumo-chip-edge", !plays || !IsNearEdge(ctx, *self));
    w.SetHidden("sumo-chip-underdog", !plays || !IsUnderdog(ctx, *self));
    w.SetHidden("sumo-chip-ghost", !isIn || !IsGhost(*self));
    if (isIn) UpdateSelf(w, ctx, *self);

    const auto next = NextShrink(ctx);
    const bool shrinks = IsShrinking(ctx);
    const float left = !ctx.IsActive() ? kStages[1].begins : next ? next->seconds : 0;
    w.SetText("sumo-ring-text", shrinks    ? Text("ring_shrinking", "SHRINKING!")
                                : left > 0 ? Text("ring_shrinks", "SHRINKS IN {0}s", int(std::ceil(left)))
                                           : Text("ring_final", "FINAL RING"));
    const int stage = StageNow(ctx);
    const float length = stage < kLastStage ? kStages[stage + 1].begins - kStages[stage].begins : 1;
    w.SetFill("sumo-ring-fill", shrinks ? 0 : left / length);
    const bool soon = shrinks || (next && next->seconds <= kWarns);
    w.SetRole("sumo-ring", soon ? EventRole::Danger : EventRole::Objective);
    w.SetClass("sumo-ring", "sumo__ring--soon", soon);
}

void Mode::UpdateSelf(EventWidget& w, const Context& ctx, const Participant& self) {
    const bool blocked = !ctx.IsActive() || IsGhost(self), behind = !blocked && IsUnderdog(ctx, self);
    const float left = ctx.Until(self.aux3);
    const bool ready = left <= 0 && !blocked;
    w.SetClass("sumo-shove", "dimmed", !ready);
    w.SetRole("sumo-shove", ready ? EventRole::You : EventRole::Neutral);
    w.SetText("sumo-shove-sub", ready || blocked ? Text("ready", "READY") : std::to_string(int(std::ceil(left))) + "s");
    w.SetFill("sumo-shove-fill", ready ? 1 : 1 - left / (behind ? kShoveEveryBehind : kShoveEvery));
    w.SetRole("sumo-shove-meter", behind ? EventRole::Safe : EventRole::You);
}

// ---- What players see, and the shove itself

class SumoRingVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        edge_ = &Kit().Ring({}, 10, EventRole::Objective);
        edge_->SetAlpha(0.9f);
        next_ = &Kit().Ring({}, 10, EventRole::Danger);
        next_->SetAlpha(0.45f);
        next_->SetPulsing(true);
        beam_ = &Kit().Beam({}, EventRole::Objective, 35);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        const auto shrink = zone ? Mode::NextShrink(Ctx()) : std::nullopt;
        const bool soon = shrink && shrink->seconds <= kWarns;
        const auto self = Ctx().TryGetLocalParticipant();
        const bool ghost = self && !self->Has(Flag::Eliminated) && self->role == 1;
        edge_->SetVisible(zone);
        next_->SetVisible(soon);
        beam_->SetVisible(zone && (Ctx().Phase() == Phase::Countdown || ghost));
        if (!zone) return;
        const bool warns = soon || Mode::IsShrinking(Ctx());
        edge_->Set(zone->center, zone->radius);
        edge_->SetRole(warns ? EventRole::Danger : EventRole::Objective);
        edge_->SetPulsing(warns);
        beam_->SetPosition(zone->center);
        if (soon) next_->Set(zone->center, shrink->radius);
        const int stage = Mode::StageNow(Ctx());
        if (const int last = std::exchange(stage_, stage); last >= 0 && stage > last)
            Kit().Pulse(zone->center, zone->radius * 1.3f, EventRole::Danger, 0.9f);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        if (code == uint8_t(Fx::Shove)) OnShove(at, a, b);
        else if (code == uint8_t(Fx::RingOut)) OnRingOut(at, a & 255, a >> 8 & 1, b - 1);
    }

private:
    void OnShove(Vec3 from, int shover, int shoved) {
        constexpr float kLunge = 4;
        const auto who = Ctx().TryGetParticipant(shover);
        const EventRole role = who && Ctx().IsLocal(*who) ? EventRole::You : EventRole::Enemy;
        Kit().Pulse(from, kShoveReach, role, 0.45f);
        Kit().Pulse(from, kShoveReach / 2, role, 0.25f);
        const auto truck = who ? Ctx().TruckOf(*who) : std::nullopt;
        if (truck) {
            const Vec3 ahead{truck->Forward().x, 0, truck->Forward().z};
            if (Length(ahead) > 0.1f) Kit().Push(Ctx().TryGetParticipantTruck(*who), Normalise(ahead) * kLunge);
        }
        const NetworkEventZone* const zone = EventModeBase::Zone(Ctx());
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto victim = shoved >> slot & 1 ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const auto hit = victim ? Ctx().TruckOf(*victim) : std::nullopt;
            if (!hit) continue;
            Kit().Pulse(hit->position, 3, EventRole::Danger, 0.35f);
            Kit().Push(Ctx().TryGetParticipantTruck(*victim), Knock(*hit, from, zone ? zone->center : from));
        }
    }

    // The speed of a shoved truck: away from the shover, and a little out of the ring. At the end of the shover's reach it
    // is half as much.
    static Vec3 Knock(const EventTruck& truck, Vec3 from, Vec3 centre) {
        constexpr float kSpeed = 12, kOutward = 0.35f, kUp = 0.22f;
        const Vec3 away{truck.position.x - from.x, 0, truck.position.z - from.z};
        const Vec3 out{truck.position.x - centre.x, 0, truck.position.z - centre.z};
        const Vec3 first = Length(away) > 0.1f ? Normalise(away) : Vec3{truck.Forward().x, 0, truck.Forward().z};
        const Vec3 way = first * (1 - kOutward) + (Length(out) > 0.1f ? Normalise(out) : Vec3()) * kOutward;
        const float share = Clamp01(Length(away) / kShoveReach), smooth = share * share * (3 - 2 * share);
        return ((Length(way) > 0.001f ? Normalise(way) : Vec3()) * (1 - kUp) + Vec3::Up() * kUp) * kSpeed * (1 - smooth / 2);
    }

    void OnRingOut(Vec3 at, int slot, bool isOut, int hitter) {
        const auto who = Ctx().TryGetParticipant(slot), by = Ctx().TryGetParticipant(hitter);
        const EventRole role = by && Ctx().IsLocal(*by)     ? EventRole::You
                               : who && Ctx().IsLocal(*who) ? EventRole::Danger
                                                            : EventRole::Neutral;
        Kit().Pulse(at, 8, EventRole::Danger, 0.9f);
        Kit().Pop(at + Vec3{0, 3, 0}, isOut ? EventText("out", "OUT") : Text("ko", "KO!"), role,
                  {.size = 8, .seconds = 1.4f, .rise = 4});
    }

    EventRing *edge_ = nullptr, *next_ = nullptr;
    EventBeam* beam_ = nullptr;
    int stage_ = -1;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<SumoRingVisuals>(); }

}  // namespace
}  // namespace game
