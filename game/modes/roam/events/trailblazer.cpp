#include <algorithm>
#include <cmath>

#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. The last 12 rings of the trail are numbered from 1 on, and each has the place
// (number - 1) % 12: numbers 0 to 11 are when they were dropped (0: none is there), 12 to 23 who has claimed them, a bit
// for each participant; points 0 to 11 are where they lie. For a participant, `aux2` is the last ring they claimed, at
// `markTick`, `aux3` their streak, or the blazer's rings that were missed; `role` counts their shifts as the blazer.
constexpr int kRings = 12;
enum Data { kClaims = kRings, kTop = 2 * kRings, kShiftEnds, kShifts };
enum Point { kLastDrop = kRings };

constexpr float kLife = 7, kShift = 20, kReach = 5, kApart = 14, kClosing = 7;  // seconds; metres
constexpr int kMostStreak = 3;

enum class Fx : uint8_t {
    Claimed = 1,  // a: who; b: points
    Shift,        // a: the new blazer, who lays the trail
    Missed        // somebody has missed a ring. a: the blazer; b: the blazer's points
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("followtheleader_" + std::string(key), english, arguments...);
}

// One truck drops rings behind it, the others drive through them in turn. What they miss counts for whoever dropped it.
class FollowTheLeaderMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Follow the trailblazer's rings. When it's your turn, shake them off!");
    }
    std::string WinConditionText() const override { return Text("win", "Most points when time runs out wins."); }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 12; }

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), 55); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string ResultText(const Participant& p) const override { return Text("result", "SCORE {0}", p.score); }
    EventRole RoleOf(const Context&, const Participant& p) const override {
        return p.Has(Flag::IsIt) ? EventRole::Leader : EventRole::Neutral;
    }
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return EventText("trail_badge", "FOLLOW ME");
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- The trail, used by the visuals as well
    static int BlazerSlot(const Context& ctx) { return FlagHolderSlot(ctx, Flag::IsIt); }
    static int RingOf(int number) { return (number - 1) % kRings; }
    static int Newest(const Context& ctx) { return ctx.GetModeData(kTop); }
    static int Oldest(const Context& ctx) { return std::max(Newest(ctx) - kRings + 1, 1); }
    static float RingSecondsLeft(const Context&, int ring);
    static bool ClaimedBy(const Context& ctx, int ring, int slot) {
        return slot >= 0 && ctx.GetModeData(kClaims + ring) >> slot & 1;
    }

private:
    static void Settle(Context&, int ring, int blazer);
    static int NextBlazerSlot(const Context&, int current);
    static void BeginShift(Context&, int slot);
    static void TryDropRing(Context&, int blazer, Vec3 at);
    static void ClaimRings(Context&, int slot);
    static std::optional<Vec3> NextRing(const Context&, const Participant&);
    static int LiveStreak(const Context&, const Participant&);
    static void UpdateSwap(EventWidget&, const Context&, const Participant* self);
};

const FreeroamEventCatalog::Entry<FollowTheLeaderMode> entry(FreeroamEventType::FollowTheLeader);

using Mode = FollowTheLeaderMode;

float Mode::RingSecondsLeft(const Context& ctx, int ring) {
    const int dropped = ctx.GetModeData(ring);
    return dropped ? std::max(kLife - ctx.Since(dropped), 0.f) : 0;
}

void Mode::Tick(Context& ctx) {
    int blazer = BlazerSlot(ctx);
    const bool ends = blazer < 0 || ctx.CurrentTick() >= ctx.GetModeData(kShiftEnds);
    for (int ring = 0; ring < kRings; ring++)
        if (ctx.GetModeData(ring) && (ends || RingSecondsLeft(ctx, ring) <= 0)) Settle(ctx, ring, blazer);
    if (ends) {
        blazer = ctx.GetModeData(kShifts) ? NextBlazerSlot(ctx, blazer) : RandomActiveSlot(ctx);
        BeginShift(ctx, blazer);
        if (blazer < 0) return;
    }
    if (const auto at = TruckPos(ctx, *ctx.TryGetParticipant(blazer))) TryDropRing(ctx, blazer, *at);
    for (const int slot : ctx.JoinedSlots())
        if (slot != blazer) ClaimRings(ctx, slot);
    UpdateJoined(ctx, [](Participant& p) { p.standing = p.score; }, true);
}

// Ends a ring: the more players have missed it, the more the blazer earns.
void Mode::Settle(Context& ctx, int ring, int blazer) {
    int chasers = 0, missed = 0;
    for (const int slot : ctx.JoinedSlots())
        if (slot != blazer) chasers++, missed += !ClaimedBy(ctx, ring, slot);
    if (auto p = ctx.TryGetParticipant(blazer); p && missed > 0) {
        const int points = (3 * missed + chasers - 1) / chasers;
        p->aux3++;
        p->score += points;
        ctx.SetParticipant(blazer, *p);
        ctx.BroadcastModeFx(uint8_t(Fx::Missed), ctx.GetModePoint(ring), blazer, points);
    }
    ctx.SetModeData(ring, 0);
    ctx.SetModeData(kClaims + ring, 0);
}

// The next blazer is whoever has the fewest points; of several, the one with the fewest shifts.
int Mode::NextBlazerSlot(const Context& ctx, int current) {
    int next = current;
    std::pair lowest{std::numeric_limits<int>::max(), 0};
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        if (const std::pair his{p.score, int(p.role)}; slot != current && his < lowest) lowest = his, next = slot;
    }
    return next;
}

void Mode::BeginShift(Context& ctx, int blazer) {
    constexpr float kTooShort = 8;
    for (int slot = 0; slot < Context::kParticipants; slot++) {
        auto p = ctx.TryGetParticipant(slot);
        if (!p || (slot != blazer && !p->Has(Flag::IsIt))) continue;
        p->SetFlag(Flag::IsIt, slot == blazer);
        p->aux3 = 0;
        if (slot == blazer) p->role = uint8_t(std::min(int(p->role), 254) + 1);
        ctx.SetParticipant(slot, *p);
    }
    const float left = ctx.PhaseSecondsRemaining();
    ctx.SetModeData(kShiftEnds, ctx.In(left - kShift < kTooShort ? left + 1 : kShift));
    ctx.SetModeData(kShifts, ctx.GetModeData(kShifts) + 1);
    const auto p = ctx.TryGetParticipant(blazer);
    if (const auto at = p ? TruckPos(ctx, *p) : std::nullopt) {
        ctx.SetModePoint(kLastDrop, *at);
        ctx.BroadcastModeFx(uint8_t(Fx::Shift), *at, blazer);
    }
}

void Mode::TryDropRing(Context& ctx, int blazer, Vec3 at) {
    if (ctx.PhaseSecondsRemaining() <= kClosing || DistXZ(at, ctx.GetModePoint(kLastDrop)) < kApart) return;
    const int number = Newest(ctx) + 1, ring = RingOf(number);
    if (ctx.GetModeData(ring)) Settle(ctx, ring, blazer);
    ctx.SetModeData(kTop, number);
    ctx.SetModeData(ring, ctx.CurrentTick());
    ctx.SetModePoint(ring, at);
    ctx.SetModePoint(kLastDrop, at);
}

void Mode::ClaimRings(Context& ctx, int slot) {
    const Participant before = *ctx.TryGetParticipant(slot);
    const auto at = TruckPos(ctx, before);
    if (!at) return;
    Participant p = before;
    for (int number = Oldest(ctx); number <= Newest(ctx); number++) {
        const int ring = RingOf(number);
        if (!ctx.GetModeData(ring) || ClaimedBy(ctx, ring, slot) || DistXZ(*at, ctx.GetModePoint(ring)) > kReach) continue;
        ctx.SetModeData(kClaims + ring, ctx.GetModeData(kClaims + ring) | 1 << slot);
        p.aux3 = number == p.aux2 + 1 ? std::min(p.aux3 + 1, kMostStreak) : 1;
        p.aux2 = number;
        p.score += p.aux3;
        p.markTick = ctx.CurrentTick();
        ctx.BroadcastModeFx(uint8_t(Fx::Claimed), ctx.GetModePoint(ring), slot, p.aux3);
    }
    if (p != before) ctx.SetParticipant(slot, p);
}

std::optional<Vec3> Mode::NextRing(const Context& ctx, const Participant& p) {
    const int slot = SlotOf(ctx, p);
    for (int number = Oldest(ctx); number <= Newest(ctx); number++)
        if (const int ring = RingOf(number); RingSecondsLeft(ctx, ring) > 0 && !ClaimedBy(ctx, ring, slot))
            return ctx.GetModePoint(ring);
    return {};
}

// As the blazer, a bot drives over the whole area in loops.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    if (!bot.Has(Flag::IsIt)) {
        constexpr float kBehind = 20;  // nearer, they would hold the blazer up before the first ring is dropped
        const auto ring = NextRing(ctx, bot), self = TruckPos(ctx, bot), goal = NavPoint(ctx, bot);
        if (!ring && self && goal && DistXZ(*self, *goal) < kBehind) return BotTarget(*self).Stopping();
        return goal.value_or(ctx.EventCenter());
    }
    const float time = ctx.TicksToSeconds(ctx.CurrentTick()) + 4, shift = float(ctx.GetModeData(kShifts)) * 1.9f;
    const Vec3 way{std::sin(time * 0.21f + shift) * 0.75f, 0, std::sin(time * 0.34f + shift / 2) * 0.6f};
    return ctx.EventCenter() + way * ctx.EventRadius();
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    if (self.Has(Flag::IsIt)) return ctx.EventCenter();
    if (const auto ring = NextRing(ctx, self)) return ring;
    const auto blazer = ctx.TryGetParticipant(BlazerSlot(ctx));
    return blazer ? TruckPos(ctx, *blazer) : std::nullopt;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return "";
    if (self.Has(Flag::IsIt)) return Text("status_blazer", "You blaze the trail! Shake them off");
    if (ctx.PhaseSecondsRemaining() <= kClosing) return Text("status_closing", "Last rings! Grab them");
    const auto blazer = ctx.TryGetParticipant(BlazerSlot(ctx));
    return blazer ? Text("status_chase", "Follow {0}, ring by ring", ctx.GetParticipantName(*blazer)) : "";
}

std::string Mode::NavLabel(const Context&, const Participant& self) const {
    return self.Has(Flag::IsIt) ? Text("nav_blazer", "Lead them astray") : Text("nav_chase", "Next ring");
}

// A streak ends when the next ring after its last one has gone.
int Mode::LiveStreak(const Context& ctx, const Participant& p) {
    const int next = p.aux2 + 1;
    const bool missed = next <= Newest(ctx) && (next < Oldest(ctx) || RingSecondsLeft(ctx, RingOf(next)) <= 0);
    return p.aux2 == 0 || missed ? 0 : p.aux3;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const bool plays = ctx.IsActive() && self, blazes = plays && self->Has(Flag::IsIt), chases = plays && !blazes;
    w.SetHidden("ftl-wait", ctx.IsActive());
    w.SetHidden("ftl-me", !plays);
    w.SetHidden("ftl-streak", !chases);
    w.SetHidden("ftl-dodged", !blazes);
    if (plays) {
        w.SetClass("ftl-me", "ftl__me--blazer", blazes);
        w.SetRole("ftl-me", blazes ? EventRole::Leader : EventRole::You);
        w.SetText("ftl-role", blazes ? Text("role_blazer", "TRAILBLAZER") : Text("role_chaser", "CHASER"));
        w.SetText("ftl-score", std::to_string(self->score));
    }
    if (chases) {
        const int streak = LiveStreak(ctx, *self);
        w.SetClass("ftl-streak", "ftl__streak--max", streak >= kMostStreak);
        for (int i = 0; i < kMostStreak; i++) w.SetClass("ftl-pip-" + std::to_string(i), "ftl__pip--on", i < streak);
        w.SetText("ftl-streak-text", Text("next_ring", "Next ring +{0}", std::clamp(streak + 1, 1, kMostStreak)));
    }
    if (blazes) w.SetText("ftl-dodged", Text("dodged", "Rings missed: {0}", self->aux3));
    UpdateSwap(w, ctx, self);
}

void Mode::UpdateSwap(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kSoon = 5;
    const float left = ctx.Until(ctx.GetModeData(kShiftEnds));
    const bool swaps = ctx.IsActive() && left > 0 && left < ctx.PhaseSecondsRemaining();
    w.SetHidden("ftl-swap", !swaps);
    if (!swaps) return;
    w.SetClass("ftl-swap", "ftl__swap--soon", left <= kSoon);
    w.SetText("ftl-swap-text", Text("swap", "New trailblazer in {0}s", int(std::ceil(left))));
    w.SetFill("ftl-swap-fill", left / kShift);
    auto next = ctx.TryGetParticipant(NextBlazerSlot(ctx, BlazerSlot(ctx)));
    if (next && next->Has(Flag::IsIt)) next.reset();
    const bool isSelf = next && self && next->SameAs(*self);
    w.SetHidden("ftl-next-you", !isSelf);
    w.SetHidden("ftl-next", !next || isSelf);
    if (next) w.SetText("ftl-next", Text("next", "Next: {0}", ctx.GetParticipantName(*next)));
}

// ---- What players see

class FollowTheLeaderVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        for (EventRing*& ring : rings_) ring = &Kit().Ring({}, kReach, EventRole::Objective);
        line_ = &Kit().Line(EventRole::Objective, 0.45f);
        beam_ = &Kit().Beam({}, EventRole::You, 25);
        trail_.reserve(kRings + 1);
    }

    // Shows all rings except those that the player has taken; their next one has a beam. The line ends at the blazer.
    void Tick(float) override {
        constexpr Vec3 kLift{0, 0.6f, 0};
        for (EventRing* const ring : rings_) ring->SetVisible(false);
        trail_.clear();
        const auto self = Ctx().TryGetLocalParticipant();
        const bool blazes = self && self->Has(Flag::IsIt);
        bool mayMark = self && !blazes;
        beam_->SetVisible(false);
        if (Ctx().IsActive())
            for (int number = Mode::Oldest(Ctx()); number <= Mode::Newest(Ctx()); number++) {
                const int ring = Mode::RingOf(number);
                const float left = Mode::RingSecondsLeft(Ctx(), ring);
                if (left <= 0 || Mode::ClaimedBy(Ctx(), ring, Ctx().LocalSlot())) continue;
                const bool isNext = std::exchange(mayMark, false);
                Show(*rings_[std::size_t(ring)], Ctx().GetModePoint(ring), left, isNext, blazes);
                trail_.push_back(Ctx().GetModePoint(ring) + kLift);
            }
        const auto blazer = Ctx().IsActive() && !blazes ? Ctx().TryGetParticipant(Mode::BlazerSlot(Ctx())) : std::nullopt;
        if (const Transform* const truck = blazer ? Kit().TruckOf(*blazer) : nullptr)
            trail_.push_back(truck->Position() + kLift);
        line_->SetVisible(trail_.size() > 1);
        if (trail_.size() < 2) return;
        line_->SetRole(blazes ? EventRole::Neutral : EventRole::Objective);
        line_->SetPoints(trail_);
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int points) override {
        const auto who = Ctx().TryGetParticipant(slot);
        const bool local = who && Ctx().IsLocal(*who);
        const auto pop = [&](EventRole role) {
            Kit().Pop(at + Vec3{0, 2, 0}, "+" + std::to_string(points), role, {.size = 8, .seconds = 0.9f, .rise = 3});
        };
        if (code == uint8_t(Fx::Shift)) Kit().Pulse(at, 16, EventRole::Leader, 1);
        else if (code == uint8_t(Fx::Claimed)) {
            Kit().Pulse(at, local ? 8 : 5, local ? EventRole::You : EventRole::Objective, 0.5f);
            if (local) pop(EventRole::You);
        } else if (code == uint8_t(Fx::Missed) && local) {
            Kit().Pulse(at, 6, EventRole::Leader, 0.5f);
            pop(EventRole::Leader);
        }
    }

private:
    void Show(EventRing& ring, Vec3 at, float secondsLeft, bool isNext, bool blazes) {
        constexpr float kFaint = 0.35f, kFresh = 0.9f, kExpiring = 2;
        ring.SetVisible(true);
        ring.Set(at, kReach);
        ring.SetRole(blazes ? EventRole::Neutral : isNext ? EventRole::You : EventRole::Objective);
        ring.SetAlpha(Lerp(kFaint, kFresh, Clamp01(secondsLeft / kLife)));
        ring.SetPulsing(isNext || secondsLeft <= kExpiring);
        if (!isNext) return;
        beam_->SetPosition(at);
        beam_->SetVisible(true);
    }

    std::array<EventRing*, kRings> rings_ = {};
    EventLine* line_ = nullptr;
    EventBeam* beam_ = nullptr;
    std::vector<Vec3> trail_;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<FollowTheLeaderVisuals>(); }

}  // namespace
}  // namespace game
