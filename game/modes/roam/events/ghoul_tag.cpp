#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. Of a participant, `aux` is his time alive in ticks, `aux2` from when he may lunge, `aux3`
// until when a ghoul is held or a survivor shielded, and `markTick` when he last turned, bit or was cured. `role` counts his
// bites in twos; its lowest bit says that his flare is used.
enum Data { kCureAt, kCureLive };  // a tick, 0: none will come; 0 or 1
enum Point { kCure };

constexpr double kFirstHold = 3, kLungeAfter = 1.5, kLungeEvery = 6, kBiteEvery = 1.5, kStun = 2.5, kShield = 4;  // seconds
constexpr double kCureEvery = 25, kCureAgain = 5, kLastCure = 8;
constexpr float kBotRests = 8;
constexpr float kBite = 5.5f, kBiteHeight = 3.5f, kFlare = 14, kCureReach = 3.5f;
constexpr int kPerBite = 15, kTwoGhoulsFrom = 6;
constexpr uint8_t kFlareUsed = 1, kOneBite = 2;

enum Action : uint8_t { kLunge = 1, kFire };
enum class Fx : uint8_t {
    Bitten = 1,  // at the victim. a: the ghoul; b: the victim
    Lunge,       // a: the ghoul
    Flare,       // a: who fired it
    Cured,       // a: who
    CureOut
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("ghoultag_" + std::string(key), english, arguments...);
}
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }

// Whom a ghoul bites becomes one. Points come by the second alive, and by bites.
class GhoulTagMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override { return Text("objective_v2", "Dodge the ghouls. Bitten? Hunt the rest."); }
    std::string WinConditionText() const override {
        return Text("win_v2", "Most points wins: 1 a second alive, 15 per bite.");
    }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context& ctx) const override { return 0.6f * ctx.EventRadius(); }

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), std::clamp(ctx.EventRadius(), 32.f, 55.f)); }
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override {
        const Sides sides = CountSides(ctx);
        return sides.survivors == 0 && sides.ghouls > 0;
    }
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} PTS, {1} BITES", p.score, p.role / kOneBite);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void BindWidget(EventWidget&, Context&) override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsGhoul(const Participant& p) { return p.Has(Flag::IsIt); }
    static bool IsShielded(const Context& ctx, const Participant& p) { return !IsGhoul(p) && ctx.CurrentTick() < p.aux3; }
    static bool IsStunned(const Context& ctx, const Participant& p) { return IsGhoul(p) && ctx.CurrentTick() < p.aux3; }
    static bool BiteReady(const Context& ctx, const Participant& p) {
        return IsGhoul(p) && !IsStunned(ctx, p) && ctx.CurrentTick() - p.markTick >= ctx.SecondsToTicks(kBiteEvery);
    }
    static bool InArena(const Context& ctx, Vec3 at) { return DistXZ(at, ctx.EventCenter()) <= ctx.EventRadius(); }
    static std::optional<Vec3> TryGetCure(const Context& ctx) {
        return ctx.IsActive() && ctx.GetModeData(kCureLive) ? std::optional(ctx.GetModePoint(kCure)) : std::nullopt;
    }
    static std::optional<Vec3> TryGetCurePreview(const Context& ctx) {
        const float left = SecondsToCure(ctx);
        return left > 0 && left <= 5 ? std::optional(ctx.GetModePoint(kCure)) : std::nullopt;
    }

private:
    struct Sides {
        int survivors = 0, ghouls = 0;
    };
    static Sides CountSides(const Context&);
    static bool IsLastStand(const Context& ctx) {
        const Sides sides = CountSides(ctx);
        return ctx.IsActive() && sides.survivors == 1 && sides.ghouls > 0;
    }
    static float SecondsToCure(const Context&);  // 0: none comes
    static float LungeSecondsLeft(const Context& ctx, const Participant& p) { return ctx.Until(std::max(p.aux2, p.aux3)); }
    static int RandomSurvivorSlot(const Context&);
    static void Turn(Context&, int slot, double hold);
    static void ScheduleCure(Context&);
    static bool TryBite(Context&, int ghoul);
    static void TickCure(Context&, Sides&);
    static void TickBots(Context&);
    static bool Rests(const Context& ctx, const Participant& p) { return p.IsBot() && ctx.Since(p.markTick) < kBotRests; }
    static void TryLunge(Context&, int slot, Participant, Vec3 at);
    static void TryFlare(Context&, int slot, Participant, Vec3 at);
};

const FreeroamEventCatalog::Entry<GhoulTagMode> entry(FreeroamEventType::GhoulTag);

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
    if (sides.ghouls == 0 && sides.survivors >= 2) {  // he has left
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

// The first ghoul that reaches it is human again. It comes only while it can matter.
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

// The push itself is up to the visuals.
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

// A ghoul that has bitten or turned rests, or all were ghouls before the first cure. A survivor runs, and bends inwards near the edge.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kFear = 30, kRun = 25, kCureWorth = 40;
    const Vec3 centre = ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at) return centre;
    if (IsGhoul(bot)) {
        if (const auto cure = TryGetCure(ctx); cure && DistXZ(*cure, *at) <= kCureWorth) return *cure;
        if (Rests(ctx, bot)) return BotTarget(centre).At(0.3f);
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
    if (!at) return {};  // who runs may go where he likes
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

// ---- What players see

class GhoulTagVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        arena_ = &Kit().Ring({}, 30, EventRole::Neutral);
        cureRing_ = &Kit().Ring({}, 4.5f, EventRole::Objective);
        cureRing_->SetPulsing(true);
        beam_ = &Kit().Beam({}, EventRole::Objective, 30);
        reach_ = &Kit().Ring({}, kBite, EventRole::It);
        shield_ = &Kit().Ring({}, kShieldRadius, EventRole::Safe);
        shield_->SetPulsing(true);
        threat_ = &Kit().Line(EventRole::Danger, 0.5f);
        constexpr Colour kWhite{0.95f, 0.95f, 0.95f}, kGreen{0.2f, 0.85f, 0.25f};
        cure_ = &models_.Build("Cure", Kit().Root(),
                               {{EventModels::kBlock, {}, {2.6f, 2.6f, 0.7f}, kWhite, {}, 0.5f},
                                {EventModels::kBlock, {}, {1.8f, 0.6f, 0.9f}, kGreen, {}, 0.6f},
                                {EventModels::kBlock, {}, {0.6f, 1.8f, 0.9f}, kGreen, {}, 0.6f}});
    }

    void Tick(float seconds) override {
        time_ += seconds;
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        if (live) arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        ShowCure();
        ShowGhosts(live);

        const auto self = live ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        const bool ghoul = truck && Mode::IsGhoul(*self), active = Ctx().IsActive();
        const bool shielded = truck && Mode::IsShielded(Ctx(), *self);
        const bool outside = truck && !ghoul && active && !Mode::InArena(Ctx(), truck->Position());
        arena_->SetRole(outside ? EventRole::Danger : EventRole::Neutral);
        arena_->SetPulsing(outside);
        arena_->SetAlpha(outside ? 0.9f : 0.6f);
        reach_->SetVisible(ghoul && active);
        shield_->SetVisible(shielded);
        ShowThreat(active && !ghoul ? truck : nullptr);
        if ((untilRings_ -= seconds) > 0 || !truck) return;
        untilRings_ = 0.05f;  // their points lie on the ground, which costs
        if (ghoul) reach_->Set(truck->Position(), kBite), reach_->SetAlpha(Mode::BiteReady(Ctx(), *self) ? 0.85f : 0.3f);
        if (shielded) shield_->Set(truck->Position(), kShieldRadius);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        const auto who = Ctx().TryGetParticipant(a);
        const bool own = who && Ctx().IsLocal(*who);
        const Transform* const truck = who ? Kit().TruckOf(*who) : nullptr;
        const EventWorldKit::PopLook look{.size = 7, .seconds = 1.3f, .rise = 4};
        switch (Fx(code)) {
            case Fx::Bitten: {
                const bool hurt = b == Ctx().LocalSlot();
                Kit().Pulse(at, 8.8f, EventRole::It, 0.7f);
                if (hurt) Kit().Pulse(at, 16.5f, EventRole::Danger, 1.1f);
                Kit().Pop(at + kAbove, Text("pop_bitten", "BITTEN!"), hurt ? EventRole::Danger : EventRole::It, look);
                if (truck)
                    Kit().Pop(truck->Position() + kAbove + Vec3{0, 2, 0}, "+" + std::to_string(kPerBite),
                              own ? EventRole::You : EventRole::It, look);
                break;
            }
            case Fx::Lunge:
                if (!truck) break;
                Kit().Pulse(truck->Position(), 4, EventRole::It, 0.4f);
                if (const Vec3 ahead = Flat(truck->Forward()); Length(ahead) > 0.1f)
                    Start(a, {.way = Normalise(ahead), .gain = 13, .fastest = 34}, 1.2f);
                break;
            case Fx::Flare:
                Kit().Pulse(at, kFlare, EventRole::Safe, 0.9f);
                Kit().Pulse(at, kFlare / 2, EventRole::Safe, 0.5f);
                PushAway(at, a);
                break;
            case Fx::Cured:
                Kit().Pulse(at, 10.5f, EventRole::Objective, 0.9f);
                Kit().Pop(at + kAbove, Text("pop_cured", "CURED!"), own ? EventRole::You : EventRole::Safe, look);
                break;
            case Fx::CureOut: Kit().Pulse(at, 14, EventRole::Objective, 1); break;
        }
    }

    // Strongest at first, and never beyond a speed.
    void OnPhysics(float seconds) override {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            Surge& surge = surges_[std::size_t(slot)];
            if (surge.elapsed >= kSurge) continue;
            const auto who = Ctx().TryGetParticipant(slot);
            const auto truck = who ? Ctx().TruckOf(*who) : std::nullopt;
            const float from = std::exchange(surge.elapsed, std::min(surge.elapsed + seconds, kSurge));
            const float room = truck ? surge.fastest - Dot(truck->velocity, surge.way) : 0;
            const float push = surge.gain * (EaseOut(surge.elapsed / kSurge) - EaseOut(from / kSurge));
            if (room > 0) Kit().Push(Ctx().TryGetParticipantTruck(*who), surge.way * std::min(room, push));
        }
    }

private:
    static constexpr float kShieldRadius = 4, kSurge = 0.35f;
    static constexpr Vec3 kAbove{0, 4, 0};
    struct Surge {
        Vec3 way = {};
        float gain = 0, fastest = 0, elapsed = 0;  // m/s; seconds
    };
    static float EaseOut(float x) { return 1 - (1 - x) * (1 - x); }

    void Start(int slot, const Surge& surge, float lift) {
        surges_[std::size_t(slot)] = surge;
        if (const auto who = Ctx().TryGetParticipant(slot))
            Kit().Push(Ctx().TryGetParticipantTruck(*who), Vec3::Up() * lift);
    }

    void PushAway(Vec3 from, int except) {
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const Transform* const truck = slot != except && Mode::IsGhoul(p) ? Kit().TruckOf(p) : nullptr;
            const Vec3 away = truck ? Flat(truck->Position() - from) : Vec3();
            if (truck && Length(away) <= kFlare)
                Start(slot, {.way = Length(away) < 0.1f ? -truck->Forward() : Normalise(away), .gain = 9, .fastest = 22}, 2);
        }
    }

    void ShowCure() {
        const auto live = Mode::TryGetCure(Ctx()), next = Mode::TryGetCurePreview(Ctx());
        const auto at = live ? live : next;
        cureRing_->SetVisible(at.has_value());
        beam_->SetVisible(at.has_value());
        cure_->SetActive(live.has_value());
        if (!at) return;
        cureRing_->Set(*at, 4.5f);
        cureRing_->SetAlpha(live ? 0.85f : 0.4f);
        beam_->SetPosition(*at);
        cure_->GetTransform().SetPose(*at + Vec3::Up() * (2.6f + 0.3f * std::sin(3 * time_)),
                                      Quat::AngleAxis(90 * time_, Vec3::Up()));
    }

    // A ghost rides on each ghoul.
    void ShowGhosts(bool live) {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto who = live ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const Transform* const truck = who && Mode::IsGhoul(*who) ? Kit().TruckOf(*who) : nullptr;
            SceneObject*& ghost = ghosts_[std::size_t(slot)];
            if (ghost) ghost->SetActive(truck);
            if (!truck) continue;
            if (!ghost) ghost = &BuildGhost();
            const bool own = Ctx().IsLocal(*who);  // his camera is near
            const float wave = std::sin(4 * time_ + float(slot));
            const float size = (own ? 0.4f : 0.9f) * (Mode::IsStunned(Ctx(), *who) ? 0.6f : 1);
            ghost->GetTransform().SetPose(
                truck->Position() + Vec3::Up() * ((own ? 2.7f : 3.9f) + 0.2f * wave),
                Quat::Look(Length(Flat(truck->Forward())) > 0.1f ? Flat(truck->Forward()) : Vec3::Forward()) *
                    Quat::Euler({8, 12 * wave, 0}));
            ghost->GetTransform().SetLocalScale(Vec3::One() * size);
        }
    }

    SceneObject& BuildGhost() {
        constexpr Colour kSheet{0.45f, 1, 0.5f}, kDark{0.03f, 0.06f, 0.04f};
        constexpr float kGlow = 0.55f;
        const char* const ball = EventModels::kBall;
        return models_.Build("Ghoul", Kit().Root(),
                             {{EventModels::kPill, {0, 0.3f, 0}, {1.7f, 1.2f, 1.6f}, kSheet, {}, kGlow},
                              {ball, {-0.55f, -0.75f, 0.1f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {0.55f, -0.75f, 0.1f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {0, -0.85f, -0.4f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {-1, 0.25f, 0.4f}, {0.5f, 0.5f, 1.1f}, kSheet, {-30, -20, 0}, kGlow},
                              {ball, {1, 0.25f, 0.4f}, {0.5f, 0.5f, 1.1f}, kSheet, {-30, 20, 0}, kGlow},
                              {ball, {-0.33f, 0.8f, 0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0.33f, 0.8f, 0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0, 0.25f, 0.72f}, {0.45f, 0.35f, 0.3f}, kDark, {}, 0},
                              {ball, {-0.33f, 0.8f, -0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0.33f, 0.8f, -0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0}});
    }

    void ShowThreat(const Transform* truck) {
        constexpr float kSeenFrom = 24;
        const auto ghoul = truck ? EventModeBase::NearestTruck(Ctx(), truck->Position(), Mode::IsGhoul) : std::nullopt;
        const bool near = ghoul && Distance(ghoul->truck.position, truck->Position()) < kSeenFrom;
        threat_->SetVisible(near);
        if (near) threat_->SetPoints(truck->Position() + Vec3::Up(), ghoul->truck.position + Vec3::Up());
    }

    EventModels models_;
    EventRing *arena_ = nullptr, *cureRing_ = nullptr, *reach_ = nullptr, *shield_ = nullptr;
    EventBeam* beam_ = nullptr;
    EventLine* threat_ = nullptr;
    SceneObject* cure_ = nullptr;
    std::array<SceneObject*, Context::kParticipants> ghosts_ = {};
    std::array<Surge, Context::kParticipants> surges_;
    float untilRings_ = 0, time_ = 0;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<GhoulTagVisuals>(); }

}  // namespace
}  // namespace game
