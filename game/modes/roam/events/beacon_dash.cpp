#include <algorithm>
#include <cmath>

#include "game/data/store/game_units.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` counts their beacons and `markTick` is when they took the
// last; `standing` is their points times 100,000, less the metres to the beacon.
enum Data { kOpens, kExpires };  // ticks
enum Point { kLastBeacon };

constexpr int kToWin = 6, kPerPoint = 100'000, kFar = 99'999;
constexpr float kReach = 9, kWaits = 28, kArms = 2.5f, kNear = 36;  // metres; seconds
enum class Fx : uint8_t { Claimed = 1, Expired };                   // a: the player; b: points

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("reachapoint_" + std::string(key), english, arguments...);
}

// Whoever reaches the beacon first scores. Then it moves, rather nearer to those who are behind.
class ReachAPointMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override { return Text("objective", "Race to each beacon. First truck in scores."); }
    std::string WinConditionText() const override {
        return Text("win", "First to {0} points wins. Behind? Beacons score double.", kToWin);
    }
    float ActiveSeconds() const override { return 150; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void Setup(Context&) override;
    Vec3 GetStartPosition(const Context&, int joinIndex, int joinCount) const override;
    Quat GetStartRotation(const Context&, int joinIndex, int joinCount) const override;
    void OnActiveStart(Context& ctx) override {
        ctx.SetModeData(kOpens, ctx.CurrentTick());
        ctx.SetModeData(kExpires, ctx.In(kWaits));
    }
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override { return TopScore(ctx) >= kToWin; }
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant&) const override { return Text("nav", "Reach the beacon"); }
    std::optional<Vec3> NavPoint(const Context& ctx, const Participant&) const override {
        const NetworkEventZone* const beacon = Zone(ctx);
        return beacon ? beacon->center : ctx.EventCenter();
    }
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} PTS · {1} BEACONS", p.score, p.aux);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- Used by the visuals as well
    static int TopScore(const Context&);
    static int GapOf(const Participant& p) {  // metres to the beacon
        return p.score == 0 && p.standing == 0 ? kFar : p.score * kPerPoint - p.standing;
    }
    static bool IsArming(const Context& ctx) { return !ctx.IsActive() || ctx.Until(ctx.GetModeData(kOpens)) > 0; }
    static std::optional<Participant> TryGetClosest(const Context&);

private:
    static int FindClaimer(const Context&, Vec3 beacon);
    static void Award(Context&, int slot, Vec3 beacon);
    static void DropNextBeacon(Context&, NetworkEventZone&);
    static float Rate(const Context&, Vec3 candidate, Vec3 last);
    static void UpdateSelf(EventWidget&, const Context&, const Participant& self);
};

const FreeroamEventCatalog::Entry<ReachAPointMode> entry(FreeroamEventType::ReachAPoint);

using Mode = ReachAPointMode;

// ---- The start

void Mode::Setup(Context& ctx) {
    const Vec3 anchor = ctx.StartAnchor();
    const auto ground = Ground::Below(anchor);
    const Vec3 beacon = ground ? ground->point : anchor;
    const float area = ctx.StrokePointCount() >= 2 ? std::max(ctx.EventRadius(), 40.f) : 110;
    SetupZone(ctx, beacon, kReach, EventPalette::Of(EventRole::Objective));
    ctx.SetEventArea(anchor, area);
    ctx.SetModePoint(kLastBeacon, beacon);
}

Vec3 Mode::GetStartPosition(const Context& ctx, int joinIndex, int joinCount) const {
    constexpr float kRing = 50;
    return OnRing(ctx.StartAnchor(), kRing, joinIndex, joinCount);
}
Quat Mode::GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const {
    return Towards(GetStartPosition(ctx, joinIndex, joinCount), ctx.StartAnchor());
}

// ---- The game

int Mode::TopScore(const Context& ctx) {
    int top = 0;
    for (const int slot : ctx.JoinedSlots()) top = std::max(top, ctx.TryGetParticipant(slot)->score);
    return top;
}

void Mode::Tick(Context& ctx) {
    NetworkEventZone* const beacon = Zone(ctx);
    if (!beacon) return;
    if (ctx.CurrentTick() >= ctx.GetModeData(kOpens)) {
        const Vec3 at = beacon->center;
        const int claimer = FindClaimer(ctx, at);
        const bool expires = claimer < 0 && ctx.CurrentTick() >= ctx.GetModeData(kExpires);
        if (claimer >= 0) Award(ctx, claimer, at);
        if (expires) ctx.BroadcastModeFx(uint8_t(Fx::Expired), at);
        if (claimer >= 0 || expires) DropNextBeacon(ctx, *beacon);
    }
    UpdateJoined(ctx, [&](Participant& p) {
        const auto at = TruckPos(ctx, p);
        p.standing = p.score * kPerPoint - (at ? std::min(RoundToInt(DistXZ(*at, beacon->center)), kFar) : kFar);
    });
}

int Mode::FindClaimer(const Context& ctx, Vec3 beacon) {
    constexpr float kHeight = 6;
    int claimer = -1;
    float nearest = kReach + 0.001f;
    for (const int slot : ctx.JoinedSlots()) {
        const auto at = TruckPos(ctx, *ctx.TryGetParticipant(slot));
        if (at && std::abs(at->y - beacon.y) <= kHeight && DistXZ(*at, beacon) < nearest)
            nearest = DistXZ(*at, beacon), claimer = slot;
    }
    return claimer;
}

void Mode::Award(Context& ctx, int slot, Vec3 beacon) {
    Participant p = *ctx.TryGetParticipant(slot);
    const int points = p.score < TopScore(ctx) ? 2 : 1;
    p.score += points;
    p.aux++;
    p.markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, p);
    ctx.BroadcastModeFx(uint8_t(Fx::Claimed), beacon, slot, points);
}

void Mode::DropNextBeacon(Context& ctx, NetworkEventZone& beacon) {
    constexpr int kCandidates = 8;
    const Vec3 last = beacon.center;
    Vec3 best;
    float highest = std::numeric_limits<float>::lowest();
    for (int i = 0; i < kCandidates; i++) {
        const Vec3 place = ctx.PickRandomGroundPoint(ctx.EventRadius());
        if (const float value = Rate(ctx, place, last); value > highest) highest = value, best = place;
    }
    ctx.SetModePoint(kLastBeacon, last);
    beacon.Relocate(best, beacon.segment + 1);
    ctx.SetModeData(kOpens, ctx.In(kArms));
    ctx.SetModeData(kExpires, ctx.In(kArms + kWaits));
}

// Prefers places that are a good drive away, and nearer to those who are behind than to the leaders; while all have the same
// points, places that are equally far for everybody.
float Mode::Rate(const Context& ctx, Vec3 candidate, Vec3 last) {
    constexpr float kTooNear = 45, kMostHelp = 60, kNone = std::numeric_limits<float>::max();
    const int top = TopScore(ctx);
    float nearest = kNone, farthest = 0, leader = kNone, other = kNone;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto at = TruckPos(ctx, p);
        if (!at) continue;
        const float distance = DistXZ(*at, candidate);
        nearest = std::min(nearest, distance);
        farthest = std::max(farthest, distance);
        float& group = p.score == top ? leader : other;
        group = std::min(group, distance);
    }
    const float way = DistXZ(candidate, last), ideal = std::min(1.2f * ctx.EventRadius(), 85.f);
    const float value = -0.4f * std::abs(way - ideal) - (way < kTooNear ? 1000 : 0);
    if (top > 0 && leader < kNone && other < kNone) return value + std::clamp(leader - other, -kMostHelp, kMostHelp);
    return farthest > 0 ? value - 0.5f * (farthest - nearest) : value;
}

// Each bot notices a new beacon after a delay of its own, and drives there with a slight weave.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kWeavesFrom = 18;
    const NetworkEventZone* const beacon = Zone(ctx);
    if (!beacon) return ctx.EventCenter();
    const float since = ctx.Since(ctx.GetModeData(kOpens)) + kArms;
    if (beacon->segment > 0 && since < 0.4f + 0.15f * float(bot.entity.raw % 10)) return ctx.GetModePoint(kLastBeacon);
    const Vec3 goal = beacon->center;
    const auto at = TruckPos(ctx, bot);
    if (!at || DistXZ(*at, goal) < kWeavesFrom) return goal;
    const Vec3 side = Cross(Vec3::Up(), Normalise(Vec3{goal.x - at->x, 0, goal.z - at->z}));
    const float phase = 0.01f * float(bot.entity.raw % 628) + 0.7f * ctx.TicksToSeconds(ctx.CurrentTick());
    return goal + side * std::min(0.15f * DistXZ(*at, goal), 8.f) * std::sin(phase);
}

// ---- What players read

std::optional<EventParticipant> Mode::TryGetClosest(const Context& ctx) {
    std::optional<Participant> closest;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        if (GapOf(p) < (closest ? GapOf(*closest) : kFar)) closest = p;
    }
    return closest;
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return ObjectiveText();
    if (IsArming(ctx)) return Text("status_incoming", "Beacon incoming. Get moving!");
    const auto closest = TryGetClosest(ctx);
    if (closest && closest->SameAs(self)) return Text("status_closest", "You're closest. Grab the beacon!");
    return self.score >= TopScore(ctx) ? Text("status_race", "Race to the beacon!")
                                       : Text("status_underdog", "You're behind. Your next beacon scores double!");
}

std::string Mode::FormatRowValue(const Participant& p) const {
    const std::string score = std::to_string(p.score);
    return GapOf(p) < kFar ? score + " · " + GameUnits::LengthFromMetres(float(GapOf(p))) : score;
}

// Marks the one who leads alone, and whoever is about to get the beacon.
EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const int top = TopScore(ctx);
    int leaders = 0;
    for (const int slot : ctx.JoinedSlots()) leaders += ctx.TryGetParticipant(slot)->score == top;
    if (top > 0 && p.score == top && leaders == 1) return EventRole::Leader;
    const auto closest = TryGetClosest(ctx);
    const bool isThreat = !ctx.IsLocal(p) && !IsArming(ctx) && closest && closest->SameAs(p) && float(GapOf(p)) < kNear;
    return isThreat ? EventRole::Enemy : EventRole::Neutral;
}

void SetPips(EventWidget& w, const std::string& prefix, int score) {
    for (int i = 0; i < kToWin; i++) w.SetClass(prefix + std::to_string(i), "rap__pip--on", i < score);
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    w.SetHidden("rap-you", !self);
    w.SetHidden("rap-dash", !self);
    if (self) UpdateSelf(w, ctx, *self);
    const auto rival = Rival(ctx, self);
    w.SetHidden("rap-rival", !rival);
    if (rival) {
        const bool ahead = self && self->score >= rival->score;
        w.SetText("rap-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("rap-rival-score", std::to_string(rival->score));
        SetPips(w, "rap-rival-pip-", rival->score);
        w.SetClass("rap-rival", "rap__line--leads", rival->score >= 1 && !ahead);
        w.SetRole("rap-rival", ahead ? EventRole::Neutral : EventRole::Enemy);
    }
    w.SetHidden("rap-underdog", !self || !ctx.IsActive() || self->score >= TopScore(ctx));
}

void Mode::UpdateSelf(EventWidget& w, const Context& ctx, const Participant& self) {
    constexpr float kScale = 120;
    const int gap = GapOf(self);
    const auto closest = TryGetClosest(ctx);
    const bool first = closest && closest->SameAs(self), arming = IsArming(ctx);
    SetPips(w, "rap-you-pip-", self.score);
    w.SetText("rap-you-score", std::to_string(self.score));
    w.SetText("rap-dist", gap < kFar ? GameUnits::LengthFromMetres(float(gap)) : "--");
    w.SetFill("rap-dash-fill", 1 - float(gap) / kScale);
    w.SetText("rap-dash-state",
              !ctx.IsActive() ? Text("dash_ready", "FIRST BEACON")
              : arming        ? Text("dash_incoming", "OPENS IN {0}", int(std::ceil(ctx.Until(ctx.GetModeData(kOpens)))))
              : first         ? Text("dash_closest", "CLOSEST")
                              : Text("dash_rival", "RIVAL CLOSER"));
    w.SetRole("rap-dash", arming ? EventRole::Objective : first ? EventRole::You : EventRole::Enemy);
}

// ---- What players see

class ReachAPointVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        ring_ = &Kit().Ring({}, kReach, EventRole::Objective);
        ring_->Fill();
        beam_ = &Kit().Beam({}, EventRole::Objective, 60);
        value_ = &Kit().Label({}, "+1", EventRole::Objective, 7);
        aim_ = &Kit().Line(EventRole::You, 0.5f);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const beacon = live ? EventModeBase::Zone(Ctx()) : nullptr;
        for (EventVisual* const part : std::initializer_list<EventVisual*>{ring_, beam_, value_}) part->SetVisible(beacon);
        const auto self = Ctx().TryGetLocalParticipant();
        ShowAim(beacon, self);
        if (!beacon) return;

        const Vec3 at = beacon->center;
        const bool arming = Mode::IsArming(Ctx());
        const auto closest = arming ? std::nullopt : Mode::TryGetClosest(Ctx());
        const EventRole role = !closest                               ? EventRole::Objective
                               : Ctx().IsLocal(*closest)              ? EventRole::You
                               : float(Mode::GapOf(*closest)) < kNear ? EventRole::Danger
                                                                      : EventRole::Objective;
        ring_->Set(at, kReach);
        ring_->SetRole(role);
        ring_->SetAlpha(arming ? 0.4f : 0.9f);
        ring_->SetPulsing(arming || role == EventRole::Danger);
        beam_->SetPosition(at);
        beam_->SetRole(role);
        value_->SetPosition(at + Vec3{0, 7, 0});
        const int worth = self && self->score < Mode::TopScore(Ctx()) ? 2 : 1;
        if (std::exchange(worth_, worth) == worth) return;
        value_->SetText(Text("world_value", "BEACON +{0}", worth));
        value_->SetRole(worth == 2 ? EventRole::Safe : EventRole::Objective);
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int points) override {
        if (code == uint8_t(Fx::Expired)) return Kit().Pulse(at, 14.4f, EventRole::Neutral, 0.7f);
        if (code != uint8_t(Fx::Claimed)) return;
        const auto who = Ctx().TryGetParticipant(slot);
        const bool mine = who && Ctx().IsLocal(*who);
        const EventRole role = mine ? EventRole::You : EventRole::Enemy;
        Kit().Pulse(at, 19.8f, role, 0.9f);
        Kit().Pop(at + Vec3{0, 3, 0}, "+" + std::to_string(points), role, {.size = 9, .seconds = 1.3f, .rise = 5});
        if (mine) Kit().Fireworks(at + Vec3{0, 4, 0});
    }

private:
    // Shows a line in front of the truck that points to the beacon.
    void ShowAim(const NetworkEventZone* beacon, const std::optional<Participant>& self) {
        constexpr float kFrom = 13, kLength = 14, kLift = 1.2f;
        const Transform* const truck = beacon && self && Ctx().IsActive() ? Kit().TruckOf(*self) : nullptr;
        const float distance = truck ? EventModeBase::DistXZ(truck->Position(), beacon->center) : 0;
        aim_->SetVisible(distance > kFrom);
        if (distance <= kFrom) return;
        const Vec3 from = truck->Position() + Vec3::Up() * kLift, to = beacon->center;
        const Vec3 way = Normalise(Vec3{to.x - from.x, 0, to.z - from.z});
        aim_->SetPoints(from, from + way * std::min(distance - kReach, kLength));
    }

    EventRing* ring_ = nullptr;
    EventBeam* beam_ = nullptr;
    EventLabel* value_ = nullptr;
    EventLine* aim_ = nullptr;
    int worth_ = 0;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<ReachAPointVisuals>(); }

}  // namespace
}  // namespace game
