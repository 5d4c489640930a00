#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

constexpr int kCandies = 14;

// What the event keeps in the context. Of a participant, `aux` is all damage he has done, `aux2` when he hit last, `aux3` when he
// rammed the target last, `markTick` when his latest moment was. `role` is that moment, doubled; its lowest bit is set from a
// hit until he has left the piñata.
enum Data {
    kHealth,
    kFull,
    kNumber,  // of the piñata, from 1
    kBurst,   // 1 until the next one drops
    kDropsAt,
    kTarget,         // who leads, for others to ram: slot + 1
    kTargetSafeFor,  // a tick
    kCandy           // and the next 13: from which tick it may be taken, times 8, and its worth. 0: there is none
};
enum Point { kPinata, kNext, kCandyAt };

enum Moment { kFinalBlow = 4, kRobbed, kKnockedLoose, kGold };  // 1 to 3: a hit of that damage

constexpr double kHitEvery = 0.6, kDropsAfter = 4, kCandyRests = 0.6, kRamEvery = 1.5, kTargetSafe = 2.5;  // seconds
constexpr float kReach = 8, kRearm = 10.5f, kSlowest = 7;
constexpr int kForFinalBlow = 3, kGoldWorth = 5, kLost = 2;
constexpr uint8_t kLatch = 1;

enum class Fx : uint8_t {
    Hit = 1,  // at the truck. a: who; b: damage
    Burst,    // a: who
    Spilled,  // a: a bit for each candy; b: the target's slot + 1, or 0 from a piñata
    Taken,    // a: who; b: worth
    Rammed,   // a: who; b: the target
    Dropped
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("pinatasmash_" + std::string(key), english, arguments...);
}
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
Vec3 Way(Vec3 v, Vec3 otherwise = Vec3::Forward()) {
    return Length(Flat(v)) < 0.1f ? Length(Flat(otherwise)) < 0.1f ? Vec3::Forward() : Normalise(Flat(otherwise))
                                  : Normalise(Flat(v));
}
Vec3 OnGround(Vec3 point) {
    const auto ground = Ground::Below(point, 30, 80);
    return ground ? ground->point : point;
}

// A piñata hangs there. Each hit spills candy, the last one bursts it, and the next drops elsewhere. Most candy wins.
class PinataSmashMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("brief", "Ram the piñata at speed. Every hit spills candy; the final blow bursts it open.");
    }
    std::string WinConditionText() const override {
        return Text("rule", "Most candy wins. Gold candy is worth 5. Ram the leader to knock candy loose.");
    }
    float ActiveSeconds() const override { return 150; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 24.5f; }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override { FillUp(ctx); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context& ctx, const Participant&) const override {
        return SecondsToNext(ctx) ? Text("nav_candy", "Grab the candy") : Text("smash", "Smash the piñata!");
    }
    std::optional<Vec3> NavPoint(const Context& ctx, const Participant&) const override {
        return ctx.GetModePoint(SecondsToNext(ctx) ? kNext : kPinata);
    }
    std::string ResultText(const Participant& p) const override { return Text("result", "{0} CANDY", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool HasPinata(const Context& ctx) { return ctx.GetModeData(kNumber) >= 1 && !ctx.GetModeData(kBurst); }
    static std::optional<float> SecondsToNext(const Context& ctx) {  // none: a piñata hangs there
        return ctx.GetModeData(kBurst) && ctx.IsActive() ? std::optional(ctx.Until(ctx.GetModeData(kDropsAt)))
                                                         : std::nullopt;
    }
    static float HealthShare(const Context& ctx) {
        return Clamp01(float(ctx.GetModeData(kHealth)) / float(std::max(ctx.GetModeData(kFull), 1)));
    }
    static int Worth(const Context& ctx, int candy) { return ctx.GetModeData(kCandy + candy) & 7; }  // 0: there is none
    static std::optional<Participant> TryGetTarget(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kTarget) - 1);
    }

private:
    static void FillUp(Context& ctx) {
        const int full = std::max(CountActive(ctx), 1) * 6 + 10;
        ctx.SetModeData(kFull, full);
        ctx.SetModeData(kHealth, full);
    }
    static Vec3 InArena(const Context&, Vec3);
    static void SetMoment(Context& ctx, Participant& p, int moment) {
        p.role = uint8_t(moment * 2 + (p.role & kLatch));
        p.markTick = ctx.CurrentTick();
    }
    static void TryHit(Context&, int slot, Participant&, const EventTruck&);
    static void Burst(Context&, int slot, Participant&);
    static void DropNext(Context&);
    static void CollectCandy(Context&, int slot, Participant&, Vec3 at);
    static void TryRamTarget(Context&);
    static int FindTarget(const Context&);

    struct Throw {
        int count, gold;
        float nearest, farthest;
    };
    static void Spill(Context&, Vec3 from, Vec3 way, Throw, int source);
    static std::string CalloutText(int moment);
};

const FreeroamEventCatalog::Entry<PinataSmashMode> entry(FreeroamEventType::PinataSmash);

using Mode = PinataSmashMode;

// ---- The game

void Mode::Setup(Context& ctx) {
    constexpr float kSmallest = 40;
    const Vec3 spot = OnGround(ctx.StartAnchor());
    ctx.SetEventArea(spot, std::max(ctx.EventRadius(), kSmallest));
    ctx.SetModePoint(kPinata, spot);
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

// Who has hit must leave before he can hit again.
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
    ctx.SetModePoint(kPinata, OnGround(InArena(ctx, pinata + way * float(damage) * kMovesBy)));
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
    ctx.SetModePoint(kNext, next);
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

// What finds no free place among the candy is not spilled.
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

// Who rams the leader at speed knocks candy out of him.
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

// The only leader, once he has three.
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

// Through the piñata, and back for the next run; candy on the way.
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

// ---- What players see

constexpr Colour kYellow = EventPalette::kHazardYellow, kOrange = EventPalette::kBurntOrange, kRed = EventPalette::kKrbRed,
                 kGrey = EventPalette::kSteelGrey, kBlack{0.03f, 0.03f, 0.03f};
constexpr Colour Shade(Colour c) { return {c.r * 0.7f, c.g * 0.7f, c.b * 0.7f}; }

// A value that swings back to where it rests.
struct Spring {
    float stiffness, damping, rest = 0, value = rest, speed = 0;
    void Step(float seconds) {
        speed += ((value - rest) * -stiffness - speed * damping) * seconds;
        value += speed * seconds;
    }
};

// A donkey of paper on a rope, below balloons.
class PinataVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        ring_ = &Kit().Ring({}, kRing, EventRole::Objective);
        beam_ = &Kit().Beam({}, EventRole::Objective, 45);
        health_ = &Kit().Label({}, "", EventRole::Objective, 8);
        nextRing_ = &Kit().Ring({}, kRing, EventRole::Objective);
        nextRing_->SetAlpha(0.45f);
        nextRing_->SetPulsing(true);
        nextBeam_ = &Kit().Beam({}, EventRole::Objective, 45);
        nextLabel_ = &Kit().Label({}, "", EventRole::Objective, 8);
        target_ = &Kit().Label({}, Text("bounty_tag", "BOUNTY"), EventRole::Danger, 5);
        rope_ = &Kit().Line(EventRole::Neutral, 0.2f);
        rope_->SetColour(Shade(kGrey));
        BuildPinata();
        for (Candy& candy : candies_) {
            candy.object = &SceneObject::Create("Candy", &Kit().Root());
            const Colour colour = kOrange;
            candy.plain = &BuildCandy(candy.object->GetTransform(), colour, Colour{1, 1, 1});
            candy.gold = &BuildCandy(candy.object->GetTransform(), kYellow, kYellow);
            candy.gold->GetTransform().SetLocalScale(Vec3::One() * 1.5f);
        }
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const bool shown = live && Mode::HasPinata(Ctx());
        const auto next = live ? Mode::SecondsToNext(Ctx()) : std::nullopt;
        for (EventVisual* const one : std::initializer_list<EventVisual*>{ring_, beam_, health_, rope_})
            one->SetVisible(shown);
        for (EventVisual* const one : std::initializer_list<EventVisual*>{nextRing_, nextBeam_, nextLabel_})
            one->SetVisible(next.has_value());
        pinata_->SetActive(shown);
        balloons_->SetActive(shown);
        if (!live) number_ = 0;
        if (shown) Animate(seconds);
        if (shown && Ctx().IsActive()) Bounce();
        if (next) {
            const Vec3 spot = Ctx().GetModePoint(kNext);
            nextRing_->Set(spot, kRing);
            nextBeam_->SetPosition(spot);
            nextLabel_->SetPosition(spot + Vec3::Up() * 6);
            nextLabel_->SetText(std::to_string(int(std::ceil(*next))));
        }
        ShowCandy(live);
        const auto target = Ctx().IsActive() ? Mode::TryGetTarget(Ctx()) : std::nullopt;
        const Transform* const truck = target && !Ctx().IsLocal(*target) ? Kit().TruckOf(*target) : nullptr;
        target_->Follow(truck, Vec3::Up() * 7);
        target_->SetVisible(truck);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        const EventRole who = a == Ctx().LocalSlot() ? EventRole::You : EventRole::Objective;
        const auto pop = [&](Vec3 where, const std::string& text, EventRole role) {
            Kit().Pop(where, text, role, {.size = 9, .seconds = 0.9f, .rise = 3});
        };
        switch (Fx(code)) {
            case Fx::Hit:
                if (Time::Now() - bounced_[std::size_t(a)] > kForeseen) Smack(Way(anchor_ - at), float(b));
                Kit().Pulse(anchor_, (1 + 0.3f * float(b)) * kRing, who, 0.5f);
                pop(anchor_ + Vec3::Up() * 9.5f, "-" + std::to_string(b), who);
                break;
            case Fx::Burst:
                BreakApart();
                Kit().Pulse(at, 2.5f * kRing, EventRole::Objective, 0.9f);
                Kit().Pulse(at, 1.5f * kRing, EventRole::You, 0.6f);
                Kit().Fireworks(at + Vec3::Up() * 8);
                pop(at + Vec3::Up() * 9, "+" + std::to_string(kForFinalBlow), who);
                break;
            case Fx::Spilled:
                for (int i = 0; i < kCandies; i++)
                    if (a & 1 << i)
                        candies_[std::size_t(i)].from = at + Vec3::Up() * (b ? 2.f : 4.f),
                        candies_[std::size_t(i)].flight = 0;
                break;
            case Fx::Taken: {
                const bool own = a == Ctx().LocalSlot(), gold = b >= kGoldWorth;
                Kit().Pulse(at, gold ? 5 : 2.5f, own ? EventRole::You : EventRole::Neutral, 0.4f);
                if (own || gold)
                    pop(at + Vec3::Up() * 2, "+" + std::to_string(b), own ? EventRole::You : EventRole::Neutral);
                break;
            }
            case Fx::Rammed:
                Kit().Pulse(at, 8.8f, EventRole::Danger, 0.6f);
                pop(at + Vec3::Up() * 5, "-" + std::to_string(kLost), EventRole::Danger);
                break;
            case Fx::Dropped: Kit().Pulse(at, 2 * kRing, EventRole::Objective, 0.8f); break;
        }
    }

private:
    static constexpr float kRing = 6.5f, kForeseen = 0.5f;
    static constexpr float kHangs = 4, kTop = 5.5f,
                           kRope = 10;  // its middle above the ground; from there to the rope; the rope
    struct Candy {
        SceneObject *object = nullptr, *plain = nullptr, *gold = nullptr;
        Vec3 from = {};
        float flight = kInfinity;
    };

    void BuildPinata() {
        const char* const block = EventModels::kBlock;
        pinata_ = &SceneObject::Create("Pinata", &Kit().Root());
        body_ = &models_.Build("PinataBody", pinata_->GetTransform(),
                               {{block, {-2.25f, 0, 0}, {1.5f, 3.2f, 3}, kYellow},
                                {block, {-0.75f, 0, 0}, {1.5f, 3.2f, 3}, kOrange},
                                {block, {0.75f, 0, 0}, {1.5f, 3.2f, 3}, kRed},
                                {block, {2.25f, 0, 0}, {1.5f, 3.2f, 3}, kOrange},
                                {block, {2.5f, 2.3f, 0}, {1.4f, 2, 1.6f}, Shade(kYellow)},
                                {block, {3.4f, 3.6f, 0}, {2.6f, 1.6f, 1.8f}, kOrange},
                                {block, {4.6f, 3.3f, 0}, {0.9f, 1, 1.4f}, Shade(kOrange)},
                                {block, {2.9f, 4.8f, 0.55f}, {0.5f, 1.4f, 0.45f}, kRed},
                                {block, {2.9f, 4.8f, -0.55f}, {0.5f, 1.4f, 0.45f}, kRed},
                                {block, {2.1f, -2.65f, 0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {2.1f, -2.65f, -0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-2.1f, -2.65f, 0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-2.1f, -2.65f, -0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-3.4f, 0.8f, 0}, {0.9f, 0.7f, 0.7f}, Shade(kRed)},
                                {EventModels::kBall, {3.9f, 3.9f, 0.9f}, {0.5f, 0.5f, 0.2f}, kBlack},
                                {EventModels::kBall, {3.9f, 3.9f, -0.9f}, {0.5f, 0.5f, 0.2f}, kBlack}});
        balloons_ = &models_.Build("Balloons", Kit().Root(),
                                   {{EventModels::kBall, {0, 2, 0}, {3, 3.6f, 3}, kRed},
                                    {EventModels::kBall, {2.2f, 1.2f, 0.8f}, {2.6f, 3.2f, 2.6f}, kYellow},
                                    {EventModels::kBall, {-2, 1.3f, -0.9f}, {2.6f, 3.2f, 2.6f}, kOrange}});
    }

    SceneObject& BuildCandy(Transform& parent, Colour sweet, Colour paper) {
        return models_.Build("Sweet", parent,
                             {{EventModels::kBall, {}, {0.9f, 0.9f, 0.9f}, sweet, {}, 0.5f},
                              {EventModels::kBlock, {0.62f, 0, 0}, {0.4f, 0.55f, 0.12f}, paper, {45, 0, 0}, 0.5f},
                              {EventModels::kBlock, {-0.62f, 0, 0}, {0.4f, 0.55f, 0.12f}, paper, {45, 0, 0}, 0.5f}});
    }

    void Smack(Vec3 way, float damage) {
        constexpr float kSwings = 45, kSquashes = 3;
        swingX_.speed += way.x * damage * kSwings;
        swingZ_.speed += way.z * damage * kSwings;
        squash_.speed -= damage * kSquashes;
    }

    // It hangs from above: the rope's upper end stays, and a hit swings it. The weaker it is, the more it trembles.
    void Animate(float seconds) {
        constexpr float kDropsFrom = 30, kMostSwing = 40, kSpin = 14, kFollows = 8;
        const Vec3 spot = Ctx().GetModePoint(kPinata);
        if (const int number = Ctx().GetModeData(kNumber); number != number_) {
            anchor_ = spot;
            swingX_.value = swingX_.speed = swingZ_.value = swingZ_.speed = drop_.speed = 0;
            drop_.value = number_ > 0 ? kDropsFrom : 0;  // the first one is there at once
            number_ = number;
        }
        const float step = std::min(seconds, 0.03f), health = Mode::HealthShare(Ctx());
        anchor_ = Lerp(anchor_, spot, 1 - std::exp(-kFollows * seconds));
        for (Spring* const spring : {&swingX_, &swingZ_, &squash_, &drop_}) spring->Step(step);
        squash_.value = std::clamp(squash_.value, 0.6f, 1.4f);
        Vec3 swing{swingX_.value, 0, swingZ_.value};
        if (Length(swing) > kMostSwing) swing = Normalise(swing) * kMostSwing;
        swingX_.value = swing.x, swingZ_.value = swing.z;
        yaw_ += kSpin * seconds;

        const Quat tilt =
            Length(swing) > 0.01f ? Quat::AngleAxis(Length(swing), Cross(-Vec3::Up(), Normalise(swing))) : Quat();
        const Vec3 pivot = anchor_ + Vec3::Up() * (kHangs + kTop + kRope + drop_.value);
        Transform& pinata = pinata_->GetTransform();
        pinata.SetPose(pivot + tilt * Vec3{0, -kTop - kRope, 0}, tilt * Quat::AngleAxis(yaw_, Vec3::Up()));
        const float wide = 1 + (1 - squash_.value) * 0.5f;
        body_->GetTransform().SetLocalScale({wide, squash_.value, wide});
        body_->GetTransform().SetLocalPosition(Random::Shared().InSphere() * (1 - health) * 0.18f);
        rope_->SetPoints(pivot, pinata.Position() + pinata.Up() * 1.6f);
        balloons_->GetTransform().SetPosition(pivot);
        ring_->Set(spot, kRing);
        ring_->SetPulsing(health <= 0.3f);
        beam_->SetPosition(spot);
        health_->SetPosition(pinata.Position() + Vec3::Up() * 8);
        health_->SetText(std::to_string(Ctx().GetModeData(kHealth)));
    }

    // Trucks of this peer bounce at once, without waiting for the host.
    void Bounce() {
        constexpr float kBack = 1.35f, kLift = 2, kPerDamage = 6;
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const NetworkTruck* const own = Ctx().TryGetParticipantTruck(p);
            const auto truck = own && own->IsMine() ? Ctx().TruckOf(p) : std::nullopt;
            if (!truck) continue;
            const Vec3 to = Flat(Ctx().GetModePoint(kPinata) - truck->position);
            bool& away = away_[std::size_t(slot)];
            if (Length(to) > kRearm) away = true;
            const float into = Length(to) > 0.01f ? Dot(truck->velocity, Normalise(to)) : 0;
            if (!away || Length(to) > kRing || truck->Speed() < kSlowest || into <= 0) continue;
            away = false;
            bounced_[std::size_t(slot)] = Time::Now();
            Kit().Push(own, Vec3::Up() * (0.1f * into + kLift) - Normalise(to) * into * kBack,
                       Vec3::Up() * Random::Shared().Range(-0.8f, 0.8f));
            Smack(Normalise(to), std::clamp(std::floor(into / kPerDamage), 1.f, 3.f));
        }
    }

    void ShowCandy(bool live) {
        constexpr float kFlight = 0.6f, kArc = 20;
        const float time = float(std::fmod(Time::Now(), 3600.0));
        for (int i = 0; i < kCandies; i++) {
            Candy& candy = candies_[std::size_t(i)];
            const int worth = live ? Mode::Worth(Ctx(), i) : 0;
            candy.object->SetActive(worth);
            candy.flight += Time::Delta();
            if (!worth) continue;
            candy.plain->SetActive(worth < kGoldWorth);
            candy.gold->SetActive(worth >= kGoldWorth);
            const Vec3 rest = Ctx().GetModePoint(kCandyAt + i) + Vec3::Up() * (0.9f + 0.2f * std::sin(3 * time + float(i)));
            const float share = candy.flight / kFlight;
            candy.object->GetTransform().SetPose(
                share < 1 ? Lerp(candy.from, rest, share) + Vec3::Up() * kArc * share * (1 - share) : rest,
                Quat::Euler({25, std::fmod(120 * time + 40 * float(i), 360.f), 25}));
        }
    }

    void BreakApart() {
        constexpr int kMore = 10;
        constexpr Colour kTones[] = {kYellow, kOrange, kRed, kGrey};
        Random& random = Random::Shared();
        const Vec3 middle = pinata_->GetTransform().Position();
        for (const Transform* const part : body_->GetTransform().Children())
            Fling(part->Position(), part->Rotation(), part->WorldScale() * 0.9f, *part->Get<Renderer>()->SharedMaterial());
        for (int i = 0; i < kMore; i++)
            Fling(middle + random.InSphere() * 2.5f, {}, Vec3::One() * random.Range(0.6f, 1.2f),
                  models_.Paint(kTones[i % 4]));
    }

    void Fling(Vec3 at, Quat rotation, Vec3 size, Material& paint) {
        constexpr double kLife = 4;
        Random& random = Random::Shared();
        SceneObject& piece = models_.Add(Kit().Root(), {EventModels::kBlock, {}, size, kRed}, true);
        piece.Get<Renderer>()->SetSharedMaterial(&paint);
        piece.GetTransform().SetPose(at, rotation);
        piece.SetLayer(2);  // rays pass: it is no ground
        Body& body = piece.Add<Body>();
        body.SetMass(0.3f);
        const Vec3 away = Flat(at - pinata_->GetTransform().Position());
        body.SetVelocity((Length(away) > 0.1f ? Normalise(away) : random.OnSphere()) * random.Range(7, 14) +
                         Vec3::Up() * random.Range(6, 11));
        body.SetSpin(random.InSphere() * 12);
        Destroy(&piece, kLife);
    }

    EventModels models_;
    EventRing *ring_ = nullptr, *nextRing_ = nullptr;
    EventBeam *beam_ = nullptr, *nextBeam_ = nullptr;
    EventLabel *health_ = nullptr, *nextLabel_ = nullptr, *target_ = nullptr;
    EventLine* rope_ = nullptr;
    SceneObject *pinata_ = nullptr, *body_ = nullptr, *balloons_ = nullptr;
    std::array<Candy, kCandies> candies_;
    Vec3 anchor_;
    Spring swingX_{30, 3}, swingZ_{30, 3}, squash_{180, 12, 1}, drop_{60, 8};
    float yaw_ = 0;
    int number_ = 0;  // of the piñata that was seen last
    std::array<bool, Context::kParticipants> away_ = {};
    std::array<double, Context::kParticipants> bounced_ = {};
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<PinataVisuals>(); }

}  // namespace
}  // namespace game
