#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/render/camera.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. Numbers and points 0 to 3 are the gates: when each was placed, and where. For a
// participant, `aux` is their chain, `aux2` and `markTick` when they took their last gate, `aux3` how many they have taken.
constexpr int kGates = 4, kPlaced = kGates;

constexpr float kLife = 22, kChainFor = 6;  // seconds
constexpr float kReach = 5.5f, kHeight = 7;
constexpr int kMostChain = 3, kFarBehind = 3;

enum class Fx : uint8_t {
    Taken = 1,  // at the gate. a: the player; b: points
    Expired     // at the gate
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("boostgaterush_" + std::string(key), english, arguments...);
}

// Four gates. Each gives points and a push, and then moves; gates that are taken within seconds of each other count more.
class BoostGateRushMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override { return Text("objective", "Blast through boost gates. Chain them for x3!"); }
    std::string WinConditionText() const override { return Text("win", "Most points when time runs out wins."); }
    float ActiveSeconds() const override { return 90; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 32; }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override {
        for (int gate = 0; gate < kGates; gate++) ctx.SetModeData(gate, ctx.CurrentTick());
    }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant&) const override { return Text("nav", "Hit a gate"); }
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} PTS · {1} GATES", p.score, p.aux3);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool GatesLive(const Context& ctx) {
        return ctx.GetModeData(kPlaced) && (ctx.Phase() == FreeroamEventPhase::Countdown || ctx.IsActive());
    }
    static float GateSecondsLeft(const Context& ctx, int gate) {
        return ctx.IsActive() ? kLife - ctx.Since(ctx.GetModeData(gate)) : kLife;
    }
    static int NextGateValue(const Context&, const Participant&);

private:
    static int TopScore(const Context&);
    static bool IsCatchUp(const Context& ctx, const Participant& p) { return TopScore(ctx) - p.score > kFarBehind; }
    static float ComboSecondsLeft(const Context&, const Participant&);
    static void TakeGate(Context&, int slot, Participant&, int gate, Vec3 truck, bool catchUp);
    static void Relocate(Context&, int gate, Vec3 awayFrom);
    static int BestGate(const Context&, const Participant&, Vec3 from);
};

const FreeroamEventCatalog::Entry<BoostGateRushMode> entry(FreeroamEventType::BoostGateRush);

using Mode = BoostGateRushMode;

void Mode::Setup(Context& ctx) {
    constexpr float kApart = 10;
    const Vec3 centre = ctx.StartAnchor();
    if (ctx.StrokePointCount() < 2) ctx.SetEventArea(centre, std::max(ctx.EventRadius(), 55.f));
    for (int gate = 0; gate < kGates; gate++) {
        const float angle = (float(gate) + 0.5f) * 2 * std::numbers::pi_v<float> / kGates;
        ctx.SetModePoint(gate,
                         Ground::SnapToOpenGround(centre + Vec3{std::cos(angle), 0, std::sin(angle)} * kApart, centre));
        ctx.SetModeData(gate, ctx.CurrentTick());
    }
    ctx.SetModeData(kPlaced, 1);
}

int Mode::TopScore(const Context& ctx) {
    int top = 0;
    for (const int slot : ctx.JoinedSlots()) top = std::max(top, ctx.TryGetParticipant(slot)->score);
    return top;
}

void Mode::Tick(Context& ctx) {
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        if (p.aux >= 1 && ctx.Since(p.aux2) > kChainFor) p.aux = 0;
        if (const auto at = TruckPos(ctx, p))
            for (int gate = 0; gate < kGates; gate++) {
                const Vec3 where = ctx.GetModePoint(gate);
                if (std::abs(at->y - where.y) > kHeight || DistXZ(*at, where) > kReach) continue;
                TakeGate(ctx, slot, p, gate, *at, IsCatchUp(ctx, p));
                break;
            }
        p.standing = p.score * 1000 + std::min(p.aux3, 999);
        if (p != before) ctx.SetParticipant(slot, p);
    }
    for (int gate = 0; gate < kGates; gate++)
        if (ctx.Since(ctx.GetModeData(gate)) >= kLife) {
            const Vec3 where = ctx.GetModePoint(gate);
            Relocate(ctx, gate, where);
            ctx.BroadcastModeFx(uint8_t(Fx::Expired), where);
        }
}

void Mode::TakeGate(Context& ctx, int slot, Participant& p, int gate, Vec3 truck, bool catchUp) {
    p.markTick = p.aux2 = ctx.CurrentTick();
    p.aux3++;
    p.aux = std::min(p.aux + 1, kMostChain);
    const int points = p.aux + catchUp;
    p.score += points;
    const Vec3 where = ctx.GetModePoint(gate);
    Relocate(ctx, gate, truck);
    ctx.BroadcastModeFx(uint8_t(Fx::Taken), where, slot, points);
}

// Moves a gate away from whoever took it, and from the other gates.
void Mode::Relocate(Context& ctx, int gate, Vec3 awayFrom) {
    constexpr int kTries = 6;
    constexpr float kFromTruck = 30, kFromGates = 22;
    Vec3 best = ctx.GetModePoint(gate);
    float room = std::numeric_limits<float>::lowest();
    for (int i = 0; i < kTries && room < 0; i++) {
        const Vec3 place = ctx.PickRandomGroundPoint(std::max(ctx.EventRadius(), 20.f));
        float found = DistXZ(place, awayFrom) - kFromTruck;
        for (int other = 0; other < kGates; other++)
            if (other != gate) found = std::min(found, DistXZ(place, ctx.GetModePoint(other)) - kFromGates);
        if (found > room) room = found, best = place;
    }
    ctx.SetModePoint(gate, best);
    ctx.SetModeData(gate, ctx.CurrentTick());
}

// The nearest gate. One that is about to move, or that another truck is nearer to, counts as farther away.
int Mode::BestGate(const Context& ctx, const Participant& p, Vec3 from) {
    constexpr float kAboutToMove = 2, kMovesCost = 40, kRivalCost = 25, kClearlyNearer = 0.7f;
    int best = 0;
    float lowest = std::numeric_limits<float>::max();
    for (int gate = 0; gate < kGates; gate++) {
        const Vec3 where = ctx.GetModePoint(gate);
        const float distance = DistXZ(from, where);
        float cost = distance + (GateSecondsLeft(ctx, gate) < kAboutToMove ? kMovesCost : 0);
        for (const int slot : ctx.JoinedSlots()) {
            const Participant other = *ctx.TryGetParticipant(slot);
            const auto at = other.SameAs(p) ? std::nullopt : TruckPos(ctx, other);
            if (at && DistXZ(*at, where) < kClearlyNearer * distance) {
                cost += kRivalCost;
                break;
            }
        }
        if (cost < lowest) lowest = cost, best = gate;
    }
    return best;
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kThrough = 8;
    const auto at = TruckPos(ctx, bot);
    if (!at) return ctx.EventCenter();
    const Vec3 gate = ctx.GetModePoint(BestGate(ctx, bot, *at)), way{gate.x - at->x, 0, gate.z - at->z};
    return Length(way) > 0.1f ? gate + Normalise(way) * kThrough : gate;
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = TruckPos(ctx, self);
    return at ? ctx.GetModePoint(BestGate(ctx, self, *at)) : ctx.EventCenter();
}

// ---- What players read

float Mode::ComboSecondsLeft(const Context& ctx, const Participant& p) {
    return p.aux < 1 ? 0 : std::max(kChainFor - ctx.Since(p.aux2), 0.f);
}
int Mode::NextGateValue(const Context& ctx, const Participant& p) {
    return (ComboSecondsLeft(ctx, p) > 0 ? std::min(p.aux + 1, kMostChain) : 1) + IsCatchUp(ctx, p);
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return Text("state_ready", "Gates score points and boost you");
    if (const float left = ComboSecondsLeft(ctx, self); left > 0)
        return Text("state_chain", "Chain it! Next gate +{0} ({1}s)", NextGateValue(ctx, self), int(std::ceil(left)));
    return IsCatchUp(ctx, self) ? Text("state_catchup", "Catch-up! Every gate +1")
                                : Text("state_hunt", "Blast through any boost gate");
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    return p.score >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    w.SetHidden("bgr-you", !self);
    if (self) {
        const float left = ComboSecondsLeft(ctx, *self);
        const int chain = left > 0 ? self->aux : 0;
        w.SetText("bgr-score", std::to_string(self->score));
        w.SetText("bgr-chain", "x" + std::to_string(std::max(chain, 1)));
        w.SetRole("bgr-combo", chain >= 1 ? EventRole::You : EventRole::Neutral);
        w.SetClass("bgr-combo", "bgr__combo--max", chain >= kMostChain);
        w.SetFill("bgr-combo-fill", left / kChainFor);
        w.SetText("bgr-next", "+" + std::to_string(NextGateValue(ctx, *self)));
    }
    const auto rival = Rival(ctx, self);
    w.SetHidden("bgr-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->standing > self->standing;
        w.SetClass("bgr-rival", "bgr__rival--leads", leads);
        w.SetRole("bgr-rival", leads ? EventRole::Enemy : EventRole::Neutral);
        w.SetText("bgr-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("bgr-rival-score", std::to_string(rival->score));
    }
    w.SetHidden("bgr-catchup", !self || !ctx.IsActive() || !IsCatchUp(ctx, *self));
}

// ---- What players see

float EaseOut(float x) { return 1 - (1 - x) * (1 - x); }

class BoostGateRushVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        for (Gate& gate : gates_) {
            gate.ring = &Kit().Ring({}, kReach, EventRole::Objective);
            gate.beam = &Kit().Beam({}, EventRole::Objective, 28);
            gate.frame = &Kit().Line(EventRole::Objective, 0.6f);
            gate.value = &Kit().Label({}, "+1", EventRole::Objective, 7);
        }
    }
    void OnPhaseChanged(Phase phase) override {
        if (phase == Phase::Countdown)
            for (Gate& gate : gates_) gate.placed = false;
    }

    void Tick(float) override {
        const bool live = Mode::GatesLive(Ctx());
        for (Gate& gate : gates_)
            for (EventVisual* const part : std::initializer_list<EventVisual*>{gate.ring, gate.beam, gate.frame, gate.value})
                part->SetVisible(live);
        if (!live) return;
        const auto self = Ctx().TryGetLocalParticipant();
        const int worth = self ? Mode::NextGateValue(Ctx(), *self) : 1;
        const Vec3 viewer = Viewer(self);
        for (int i = 0; i < kGates; i++) Show(gates_[std::size_t(i)], i, viewer);
        if (std::exchange(worth_, worth) == worth) return;
        for (Gate& gate : gates_) {
            gate.value->SetText(Text("world_value", "BOOST +{0}", worth));
            gate.value->SetRole(worth < 2 ? EventRole::Objective : EventRole::You);
        }
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int points) override {
        if (code == uint8_t(Fx::Expired)) return Kit().Pulse(at, 7.7f, EventRole::Neutral, 0.6f);
        const auto who = Ctx().TryGetParticipant(slot);
        if (code != uint8_t(Fx::Taken) || !who) return;
        const EventRole role = Ctx().IsLocal(*who) ? EventRole::You : EventRole::Objective;
        Kit().Pulse(at, 12.1f, role, 0.6f);
        Kit().Pop(at + Vec3{0, 6.5f, 0}, "+" + std::to_string(points), role, {.size = 10, .seconds = 0.9f, .rise = 4});
        Surge& surge = surges_[std::size_t(slot)];
        const float gain = 6 + 2 * float(points);  // m/s
        surge = {.elapsed = 0, .gain = surge.elapsed < kSurge ? std::max(surge.gain, gain) : gain};
    }

    // The push of a gate: strongest at first, in the direction in which the truck moves rather than looks, and only up to a
    // certain speed.
    void OnPhysics(float seconds) override {
        constexpr float kFastest = 34;
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            Surge& surge = surges_[std::size_t(slot)];
            if (surge.elapsed >= kSurge) continue;
            const float from = std::exchange(surge.elapsed, std::min(surge.elapsed + seconds, kSurge));
            const auto who = Ctx().TryGetParticipant(slot);
            const auto truck = who ? Ctx().TruckOf(*who) : std::nullopt;
            if (!truck) continue;
            const Vec3 way = Way(*truck);
            const float room = kFastest - Dot(truck->velocity, way);
            const float push = surge.gain * (EaseOut(surge.elapsed / kSurge) - EaseOut(from / kSurge));
            if (room > 0) Kit().Push(Ctx().TryGetParticipantTruck(*who), way * std::min(room, push));
        }
    }

private:
    struct Gate {
        EventRing* ring = nullptr;
        EventBeam* beam = nullptr;
        EventLine* frame = nullptr;
        EventLabel* value = nullptr;
        Vec3 seenAt = {}, base = {};
        bool placed = false;
    };
    static constexpr float kSurge = 0.55f;
    struct Surge {
        float elapsed = kSurge, gain = 0;
    };

    Vec3 Viewer(const std::optional<Participant>& self) const {
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        const Camera* const camera = Camera::Main();
        return truck ? truck->Position() : camera ? camera->GetTransform().Position() : Vec3();
    }

    // Shows a gate as two posts and a bar, which turn towards the player.
    void Show(Gate& gate, int index, Vec3 viewer) {
        constexpr float kPosts = 6.5f, kSeenFrom = 24, kWarns = 3;
        const Vec3 at = Ctx().GetModePoint(index);
        if (!gate.placed || Distance(at, gate.seenAt) > 1) {
            const auto ground = Ground::Below(at, 20, 60);
            gate.seenAt = at;
            gate.base = ground ? ground->point : at;
            if (std::exchange(gate.placed, true)) Kit().Pulse(gate.base, 8.8f, EventRole::Objective, 0.7f);
            gate.ring->Set(gate.base, kReach);
            gate.beam->SetPosition(gate.base);
            gate.value->SetPosition(gate.base + Vec3{0, kPosts + 2, 0});
        }
        const bool warns = Mode::GateSecondsLeft(Ctx(), index) <= kWarns;
        gate.ring->SetPulsing(warns);
        gate.ring->SetAlpha(warns ? 0.55f : 0.9f);
        const Vec3 to{gate.base.x - viewer.x, 0, gate.base.z - viewer.z}, up{0, kPosts, 0};
        const Vec3 side = (Length(to) < 0.1f ? Vec3{1, 0, 0} : Cross(Vec3::Up(), Normalise(to))) * kReach;
        const Vec3 frame[] = {gate.base - side, gate.base - side + up, gate.base + side + up, gate.base + side};
        gate.frame->SetPoints(frame);
        gate.beam->SetVisible(Length(to) > kSeenFrom);
    }

    static Vec3 Way(const EventTruck& truck) {
        constexpr float kMoves = 3, kTurnsToVelocity = 0.6f;
        const Vec3 ahead{truck.Forward().x, 0, truck.Forward().z}, moves{truck.velocity.x, 0, truck.velocity.z};
        const Vec3 nose = Length(ahead) < 0.03f ? Vec3::Forward() : Normalise(ahead);
        return Length(moves) < kMoves ? nose : Normalise(Lerp(nose, Normalise(moves), kTurnsToVelocity));
    }

    std::array<Gate, kGates> gates_;
    std::array<Surge, Context::kParticipants> surges_;
    int worth_ = 0;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<BoostGateRushVisuals>(); }

}  // namespace
}  // namespace game
