#include <algorithm>
#include <cmath>

#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` is their armour and `role` a State, which ends at `aux2`;
// `aux3` is who hit them last (slot + 1), at `markTick`; `standing` is their points times 100, plus their wrecks.
enum Data { kBounty };  // slot + 1
enum State : uint8_t { kInPlay, kWrecked, kRebuilt };

constexpr int kFullArmour = 100, kLowArmour = 36, kBountyFrom = 40, kWreckPoints = 50;
constexpr float kArena = 36, kSmallArena = 20;
constexpr float kWreckedFor = 4, kRebuiltFor = 3, kCreditFor = 4;  // seconds

// shown where the hit was. a: who hit, or -1 for nobody; b: points, and 1000 for each place of the victim
enum class Fx : uint8_t { Hit = 1, Wreck, Bounty, Rebuilt };  // the last two are shown at the truck of player a

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("destructionderby_" + std::string(key), english, arguments...);
}

// Ramming takes armour, and gives as many points. Who has none left is rebuilt after a while. The arena shrinks, and the
// leader counts twice.
class DestructionDerbyMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective_v2", "Ram rivals at speed to smash their armour. Stay in the arena!");
    }
    std::string WinConditionText() const override { return Text("win_v2", "Most points when time runs out wins."); }
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 0.6f * kArena; }

    void Setup(Context& ctx) override { SetupZone(ctx, ctx.StartAnchor(), kArena, EventPalette::Of(EventRole::Objective)); }
    Quat GetStartRotation(const Context&, int joinIndex, int joinCount) const override;
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} PTS · {1} WRECKS", p.score, WrecksOf(p));
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return "";  // no badge, since the bounty has a sign of its own
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- Used by the visuals as well
    static bool IsShrinking(const Context& ctx) { return ShrinkProgress(ctx) > 0 && ShrinkProgress(ctx) < 1; }
    static bool IsOutside(const Context&, const Participant&);
    static std::optional<Participant> TryGetBounty(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
    }

private:
    struct Rammer {
        int slot;
        Vec3 position, velocity;
    };
    static float ShrinkProgress(const Context&);
    static int WrecksOf(const Participant& p) { return std::max(p.standing, 0) % 100; }
    static bool IsBounty(const Context&, const Participant&);
    static void AddPoints(Context&, int slot, int points, int wrecks);
    static void AdvanceStates(Context&, const NetworkEventZone&);
    static void ResolveRams(Context&);
    static void Ram(Context&, const Rammer&, const Rammer&);
    static void ApplyHit(Context&, int attacker, int victim, int damage, Vec3 at);
    static void Wreck(Context&, int victim, int attacker, Vec3 at);
    static void UpdateBounty(Context&);
    static void UpdateSelf(EventWidget&, const Context&, const Participant& self);
};

const FreeroamEventCatalog::Entry<DestructionDerbyMode> entry(FreeroamEventType::DestructionDerby);

using Mode = DestructionDerbyMode;

// ---- The arena

float Mode::ShrinkProgress(const Context& ctx) {
    constexpr float kBegins = 0.45f, kLasts = 0.45f;  // shares of the event's time
    if (!ctx.IsActive()) return 0;
    const float elapsed = ctx.PhaseElapsedSeconds(), all = std::max(elapsed + ctx.PhaseSecondsRemaining(), 1.f);
    return Clamp01((elapsed / all - kBegins) / kLasts);
}

bool Mode::IsOutside(const Context& ctx, const Participant& p) {
    const NetworkEventZone* const zone = Zone(ctx);
    const auto at = TruckPos(ctx, p);
    return zone && ctx.IsActive() && at && !zone->Contains(*at);
}

Quat Mode::GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const {
    return Towards(GetStartPosition(ctx, joinIndex, joinCount), ctx.EventCenter());
}

// ---- The game

void Mode::OnActiveStart(Context& ctx) {
    ctx.SetModeData(kBounty, 0);
    UpdateJoined(ctx, [](Participant& p) {
        p.aux = kFullArmour;
        p.score = p.standing = p.aux2 = p.aux3 = p.markTick = p.role = 0;
    });
}

void Mode::Tick(Context& ctx) {
    NetworkEventZone* const zone = Zone(ctx);
    if (!zone) return;
    zone->SetRadius(Lerp(kArena, kSmallArena, ShrinkProgress(ctx)));
    AdvanceStates(ctx, *zone);
    ResolveRams(ctx);
    UpdateBounty(ctx);
}

void Mode::AdvanceStates(Context& ctx, const NetworkEventZone& zone) {
    constexpr int kDrain = 3;
    const int now = ctx.CurrentTick(), drainEvery = std::max(ctx.SecondsToTicks(0.2), 1);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        const auto at = TruckPos(ctx, p);
        if (p.role == kRebuilt && now >= p.aux2) p.role = kInPlay, p.aux2 = 0;
        if (p.role == kWrecked && now >= p.aux2) {
            p.role = kRebuilt;
            p.aux = kFullArmour;
            p.aux2 = ctx.In(kRebuiltFor);
            p.aux3 = 0;
            if (at) ctx.BroadcastModeFx(uint8_t(Fx::Rebuilt), *at, slot);
        }
        const bool drains = now % drainEvery == 0 && p.role == kInPlay && at && !zone.Contains(*at);
        if (drains) p.aux = std::max(p.aux - kDrain, 0);
        if (p != before) ctx.SetParticipant(slot, p);
        if (drains && p.aux == 0) Wreck(ctx, slot, ctx.Since(p.markTick) <= kCreditFor ? p.aux3 - 1 : -1, *at);
    }
}

void Mode::ResolveRams(Context& ctx) {
    std::array<Rammer, Context::kParticipants> all;
    int count = 0;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto truck = p.role == kWrecked ? std::nullopt : ctx.TruckOf(p);
        if (truck) all[std::size_t(count++)] = {slot, truck->position, truck->velocity};
    }
    for (int i = 0; i < count; i++)
        for (int j = i + 1; j < count; j++) Ram(ctx, all[std::size_t(i)], all[std::size_t(j)]);
}

// The faster truck hits the other. If both come fast, both are damaged, but less.
void Mode::Ram(Context& ctx, const Rammer& a, const Rammer& b) {
    constexpr float kReach = 5.5f, kLeastSpeed = 6, kLeastOwn = 3.6f, kHeadOn = 0.7f;
    constexpr int kLeast = 8, kMost = 45;
    const Vec3 way{b.position.x - a.position.x, 0, b.position.z - a.position.z};
    const float distance = Length(way);
    if (distance > kReach || distance < 0.01f) return;
    const float aComes = Dot(a.velocity, way) / distance, bComes = -Dot(b.velocity, way) / distance;
    const float speed = aComes + bComes, faster = std::max(aComes, bComes);
    if (speed < kLeastSpeed || faster < kLeastOwn) return;
    const int damage = std::clamp(RoundToInt((speed - kLeastSpeed) * 2.2f + kLeast), kLeast, kMost);
    const Vec3 at = (a.position + b.position) / 2;
    if (std::min(aComes, bComes) >= kHeadOn * faster) {
        const int shared = std::max(RoundToInt(float(damage) * 0.6f), kLeast);
        ApplyHit(ctx, a.slot, b.slot, shared, at);
        ApplyHit(ctx, b.slot, a.slot, shared, at);
    } else if (aComes >= bComes) ApplyHit(ctx, a.slot, b.slot, damage, at);
    else ApplyHit(ctx, b.slot, a.slot, damage, at);
}

void Mode::ApplyHit(Context& ctx, int attacker, int victim, int damage, Vec3 at) {
    constexpr float kPause = 0.75f;
    Participant p = *ctx.TryGetParticipant(victim);
    if (p.role != kInPlay || (p.markTick && ctx.Since(p.markTick) < kPause)) return;
    damage = std::min(damage, p.aux);
    p.aux -= damage;
    p.markTick = ctx.CurrentTick();
    p.aux3 = attacker + 1;
    ctx.SetParticipant(victim, p);
    const int points = IsBounty(ctx, p) ? 2 * damage : damage;
    AddPoints(ctx, attacker, points, 0);
    ctx.BroadcastModeFx(uint8_t(Fx::Hit), at, attacker, points + 1000 * victim);
    if (p.aux < 1) Wreck(ctx, victim, attacker, at);
}

void Mode::Wreck(Context& ctx, int victim, int attacker, Vec3 at) {
    Participant p = *ctx.TryGetParticipant(victim);
    p.aux = 0;
    p.role = kWrecked;
    p.aux2 = ctx.In(kWreckedFor);
    ctx.SetParticipant(victim, p);
    const int points = attacker < 0 || attacker == victim ? 0 : IsBounty(ctx, p) ? 2 * kWreckPoints : kWreckPoints;
    if (points) AddPoints(ctx, attacker, points, 1);
    ctx.BroadcastModeFx(uint8_t(Fx::Wreck), at, attacker, points + 1000 * victim);
}

void Mode::AddPoints(Context& ctx, int slot, int points, int wrecks) {
    auto p = ctx.TryGetParticipant(slot);
    if (!p) return;
    p->score += points;
    p->standing = p->score * 100 + std::min(WrecksOf(*p) + wrecks, 99);
    ctx.SetParticipant(slot, *p);
}

// The bounty moves to another player only if they have more points than the present one, not just as many.
void Mode::UpdateBounty(Context& ctx) {
    const int current = ctx.GetModeData(kBounty) - 1;
    int holder = -1, best = kBountyFrom - 1;
    for (const int slot : ctx.JoinedSlots())
        if (const int score = ctx.TryGetParticipant(slot)->score; score > best || (score == best && slot == current))
            best = score, holder = slot;
    if (holder == current) return;
    ctx.SetModeData(kBounty, holder + 1);
    const auto p = ctx.TryGetParticipant(holder);
    if (const auto at = p ? TruckPos(ctx, *p) : std::nullopt) ctx.BroadcastModeFx(uint8_t(Fx::Bounty), *at, holder);
}

bool Mode::IsBounty(const Context& ctx, const Participant& p) {
    const auto bounty = TryGetBounty(ctx);
    return bounty && bounty->SameAs(p);
}

// Bots aim beyond their target, so that they hit it at full speed.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kEdge = 4, kBountyWithin = 45, kLead = 0.4f, kBeyond = 8;
    const NetworkEventZone* const zone = Zone(ctx);
    const Vec3 centre = zone ? zone->center : ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at || bot.role == kWrecked || (zone && DistXZ(*at, centre) > zone->radius - kEdge)) return centre;
    const auto bounty = TryGetBounty(ctx);
    auto prey = bounty && !bounty->SameAs(bot) && bounty->role == kInPlay ? ctx.TruckOf(*bounty) : std::nullopt;
    if (!prey || DistXZ(prey->position, *at) >= kBountyWithin) {
        const auto near = NearestTruck(ctx, *at, [&](const Participant& p) { return p.role == kInPlay && !p.SameAs(bot); });
        if (!near) return centre;
        prey = near->truck;
    }
    const Vec3 aim = prey->position + prey->velocity * kLead, way{aim.x - at->x, 0, aim.z - at->z};
    return BotTarget(Length(way) > 0.1f ? aim + Normalise(way) * kBeyond : aim).Ramming();
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return Text("state_ready", "Get ready to ram!");
    if (self.role == kRebuilt) return Text("state_rebuilt", "Rebuilt! You can't be hurt for a moment");
    if (self.role == kWrecked)
        return Text("state_wrecked", "WRECKED! Rebuilding in {0}s", int(std::ceil(ctx.Until(self.aux2))));
    if (IsOutside(ctx, self)) return Text("state_outside", "Outside the arena! Your armour is draining");
    if (IsBounty(ctx, self)) return Text("state_you_bounty", "You're the bounty! Hits on you count double");
    if (self.aux < kLowArmour) return Text("state_low", "Armour low! Hit them, don't get hit");
    if (const auto bounty = TryGetBounty(ctx))
        return Text("state_bounty", "Ram {0}, the bounty, for double points!", ctx.GetParticipantName(*bounty));
    return Text("state_ram", "Ram rivals at speed to wreck them!");
}

std::string Mode::NavLabel(const Context& ctx, const Participant& self) const {
    if (IsOutside(ctx, self)) return Text("nav_arena", "Back to the arena");
    return TryGetBounty(ctx) && !IsBounty(ctx, self) ? Text("nav_bounty", "Ram the bounty") : Text("nav_ram", "Ram a rival");
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = IsOutside(ctx, self) ? std::nullopt : TruckPos(ctx, self);
    if (!at) return ctx.EventCenter();
    const auto inPlay = [&](const Participant& p) { return !p.SameAs(self) && p.role != kWrecked; };
    const auto bounty = NearestTruck(ctx, *at, [&](const Participant& p) { return inPlay(p) && IsBounty(ctx, p); });
    const auto rival = bounty ? bounty : NearestTruck(ctx, *at, inPlay);
    return rival ? rival->truck.position : ctx.EventCenter();
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.role == kWrecked || !IsBounty(ctx, p)) return EventRole::Neutral;
    return ctx.IsLocal(p) ? EventRole::You : EventRole::Enemy;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const bool wrecked = self && self->role == kWrecked;
    w.SetHidden("dd-armour", !self || wrecked);
    w.SetHidden("dd-wrecked", !wrecked);
    w.SetHidden("dd-score", !self);
    w.SetHidden("dd-shield", !self || self->role != kRebuilt);
    w.SetHidden("dd-outside", !self || wrecked || !IsOutside(ctx, *self));
    if (self) UpdateSelf(w, ctx, *self);
    const auto bounty = TryGetBounty(ctx);
    const bool mine = bounty && self && bounty->SameAs(*self);
    w.SetHidden("dd-bounty", !bounty || mine);
    w.SetHidden("dd-bounty-self", !mine);
    if (bounty) w.SetText("dd-bounty-name", ctx.GetParticipantName(*bounty));
    w.SetHidden("dd-shrink", !IsShrinking(ctx));
}

void Mode::UpdateSelf(EventWidget& w, const Context& ctx, const Participant& self) {
    const int armour = ctx.IsActive() ? self.aux : kFullArmour;
    const bool outside = IsOutside(ctx, self);
    w.SetFill("dd-armour-fill", float(armour) / kFullArmour);
    w.SetText("dd-armour-value", std::to_string(armour));
    w.SetRole("dd-armour", self.role == kRebuilt            ? EventRole::Safe
                           : armour < kLowArmour || outside ? EventRole::Danger
                                                            : EventRole::You);
    w.SetClass("dd-armour", "dd__armour--warn", outside);
    if (self.role == kWrecked) {
        const float left = ctx.Until(self.aux2);
        w.SetText("dd-wrecked-time", std::to_string(int(std::ceil(left))));
        w.SetFill("dd-wrecked-fill", 1 - left / kWreckedFor);
    }
    w.SetText("dd-score-value", std::to_string(self.score));
    const auto rival = Rival(ctx, &self);
    w.SetHidden("dd-gap", !rival);
    if (!rival) return;
    const int gap = self.score - rival->score;
    w.SetText("dd-gap", (gap > 0 ? "+" : "") + std::to_string(gap));
    w.SetRole("dd-gap", gap > 0 ? EventRole::You : gap == 0 ? EventRole::Neutral : EventRole::Enemy);
}

// ---- What players see

class DestructionDerbyVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        arena_ = &Kit().Ring({}, kArena, EventRole::Objective);
        final_ = &Kit().Ring({}, kSmallArena, EventRole::Neutral);
        final_->SetAlpha(0.35f);
        bounty_ = &Kit().Label({}, Text("tag_bounty", "BOUNTY x2"), EventRole::Enemy, 7);
        for (EventLabel*& tag : wrecked_) tag = &Kit().Label({}, Text("tag_wrecked", "WRECKED"), EventRole::Neutral, 6);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        const bool shrinks = zone && Mode::IsShrinking(Ctx());
        const auto self = Ctx().TryGetLocalParticipant();
        arena_->SetVisible(zone);
        final_->SetVisible(shrinks);
        if (zone) {
            const bool outside = self && Mode::IsOutside(Ctx(), *self);
            arena_->Set(zone->center, zone->radius);
            arena_->SetRole(outside ? EventRole::Danger : EventRole::Objective);
            arena_->SetPulsing(outside || shrinks);
            if (shrinks) final_->Set(zone->center, kSmallArena);
        }
        const auto bounty = zone ? Mode::TryGetBounty(Ctx()) : std::nullopt;
        Tag(*bounty_, bounty && !Ctx().IsLocal(*bounty) && bounty->role != kWrecked ? bounty : std::nullopt);
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto p = zone ? Ctx().TryGetParticipant(slot) : std::nullopt;
            Tag(*wrecked_[std::size_t(slot)], p && p->role == kWrecked ? p : std::nullopt);
        }
    }

    void OnModeFx(uint8_t code, Vec3 at, int attacker, int b) override {
        const int points = b % 1000;
        const bool byMe = IsLocal(attacker), onMe = IsLocal(b / 1000);
        const EventRole mine = byMe ? EventRole::You : EventRole::Neutral;
        const auto pop = [&](float above) {
            if (points < 1) return;
            Kit().Pop(at + Vec3{0, above, 0}, "+" + std::to_string(points), mine,
                      {.size = byMe ? 8.f : 5.f, .seconds = 1.1f, .rise = 2.75f});
        };
        switch (Fx(code)) {
            case Fx::Hit: Kit().Pulse(at, 5, onMe ? EventRole::Danger : mine, 0.5f); return pop(4);
            case Fx::Wreck:
                Kit().Pulse(at, 10, EventRole::Danger, 0.9f);
                Kit().Pulse(at, 6, byMe ? EventRole::You : EventRole::Danger, 0.6f);
                return pop(5.5f);
            case Fx::Bounty: return Kit().Pulse(at, 12, byMe ? EventRole::You : EventRole::Enemy, 1);
            case Fx::Rebuilt: return Kit().Pulse(at, 7, EventRole::Safe, 0.7f);
        }
    }

private:
    bool IsLocal(int slot) const {
        const auto p = Ctx().TryGetParticipant(slot);
        return p && Ctx().IsLocal(*p);
    }
    void Tag(EventLabel& label, const std::optional<Participant>& over) {
        const Transform* const truck = over ? Kit().TruckOf(*over) : nullptr;
        label.Follow(truck, {0, 6.5f, 0});
        label.SetVisible(truck);
    }

    EventRing *arena_ = nullptr, *final_ = nullptr;
    EventLabel* bounty_ = nullptr;
    std::array<EventLabel*, Context::kParticipants> wrecked_ = {};
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<DestructionDerbyVisuals>(); }

}  // namespace
}  // namespace game
