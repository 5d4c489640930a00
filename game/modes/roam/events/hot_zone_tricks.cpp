#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/events/bot_tricks.h"
#include "game/modes/roam/events/moving_zone.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` is how much of their truck's score has been counted
// already, or -1; a bot's is the tick of its next trick. `aux2` is what they last banked, at `markTick`; `aux3` when they
// were last in the zone, and `role` is 1 while they are.
enum Data { kHeat, kMoves };
enum Point { kNext };

constexpr float kRadius = 20, kHeatEvery = 10;
constexpr int kMostHeat = 3, kMostGain = 100'000;
constexpr MovingZone kZone{.moveData = kMoves, .nextPoint = kNext, .apart = 30};
constexpr uint8_t kBankedFx = 1;  // at the truck. a: points; b: the player

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("hotzonetricks_" + std::string(key), english, arguments...);
}

// Only tricks that end in the zone count, or right after leaving it. The longer it stays in one place the hotter it is, and
// the more they count.
class HotZoneTricksMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Land tricks INSIDE the hot zone. The longer it burns, the bigger the multiplier!");
    }
    std::string WinConditionText() const override { return Text("win", "Most zone points wins."); }
    bool CountsCombos() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 32; }

    void Setup(Context& ctx) override { MovingZone::Place(ctx, kRadius), ctx.SetModeData(kHeat, 1); }
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override {
        return EventText("points", "{0} pts", Number(p.score));
    }
    std::string ResultText(const Participant& p) const override { return Text("result", "{0} PTS IN THE ZONE", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static int Heat(const Context& ctx) { return std::clamp(ctx.GetModeData(kHeat), 1, kMostHeat); }

private:
    static bool InZone(const Participant& p) { return p.role == 1; }
    static int PendingCombo(const Context&, const Participant&);
    static int TakeGain(Context&, int slot, Participant&, const EventTruck&, bool counts);
    static void UpdateSelf(EventWidget&, const Context&, const Participant& self, int top);
};

const FreeroamEventCatalog::Entry<HotZoneTricksMode> entry(FreeroamEventType::HotZoneTricks);

using Mode = HotZoneTricksMode;

void Mode::OnActiveStart(Context& ctx) {
    kZone.Begin(ctx);
    ctx.SetModeData(kHeat, 1);
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        p.score = p.standing = p.aux2 = p.aux3 = p.markTick = p.role = 0;
        p.aux = p.IsBot() ? ctx.In(Random::Shared().Range(2.f, 4.f)) : truck ? truck->tricks.total : -1;
    });
}

void Mode::Tick(Context& ctx) {
    constexpr float kGrace = 2;
    const NetworkEventZone* const zone = Zone(ctx);
    if (!zone) return;
    ctx.SetModeData(kHeat, std::clamp(int(kZone.Tick(ctx) / kHeatEvery) + 1, 1, kMostHeat));
    int leader = 0;
    for (const int slot : ctx.JoinedSlots()) leader = std::max(leader, ctx.TryGetParticipant(slot)->score);

    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        const auto truck = ctx.TruckOf(before);
        if (!truck) continue;
        Participant p = before;
        p.role = zone->Contains(truck->position);
        if (InZone(p)) p.aux3 = ctx.CurrentTick();
        if (const int gain = TakeGain(ctx, slot, p, *truck, p.aux3 > 0 && ctx.Since(p.aux3) <= kGrace); gain >= 1) {
            p.aux2 = Heat(ctx) * gain * (p.score < leader ? 5 : 4) / 4;
            p.markTick = ctx.CurrentTick();
            p.score += p.aux2;
            ctx.BroadcastModeFx(kBankedFx, truck->position, p.aux2, slot);
        }
        p.standing = p.score;
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

// Points that the participant has earned since the last call; 0 during a combo, since its points come all at once.
int Mode::TakeGain(Context& ctx, int slot, Participant& p, const EventTruck& truck, bool counts) {
    if (p.IsBot()) {
        if (ctx.CurrentTick() < p.aux) return 0;
        p.aux = ctx.In(Random::Shared().Range(3.f, 6.f));
        return InZone(p) ? RoundToInt(float(Random::Shared().Range(150, 700)) * BotSkill(ctx, slot, 1, 6)) : 0;
    }
    if (RunningCombo(ctx, truck)) return 0;
    const int before = std::exchange(p.aux, truck.tricks.total);
    return counts && before >= 0 ? std::clamp(p.aux - before, 0, kMostGain) : 0;
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kCircle = 12, kTurn = 0.01f;
    const Vec3 goal = kZone.ForBots(ctx, 2.5f);
    if (!InZone(bot) || !Zone(ctx) || goal != Zone(ctx)->center.Get()) return goal;
    const float angle = float(ctx.CurrentTick()) * kTurn + float(bot.entity.raw & 7);
    return goal + Vec3{std::cos(angle), 0, std::sin(angle)} * kCircle;
}

// ---- What players read

int Mode::PendingCombo(const Context& ctx, const Participant& p) {
    const auto truck = !ctx.IsActive() || p.IsBot() || p.aux < 0 ? std::nullopt : ctx.TruckOf(p);
    return truck && truck->tricks.currentMultiplier ? std::max(truck->tricks.total - p.aux, 0) : 0;
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (ctx.IsActive()) {
        if (InZone(self)) return Text("state_in", "In the zone at x{0}. Land a trick!", Heat(ctx));
        if (kZone.Preview(ctx)) return Text("state_moving", "Zone moving! Head for the beam");
        if (PendingCombo(ctx, self) >= 1) return Text("state_land", "Combo live! Land it IN the zone");
    }
    return Text("get_in", "Get in the HOT ZONE!");
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    return p.score >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const int heat = Heat(ctx);
    const float left = kZone.SecondsToMove(ctx);
    const float burnt = heat == kMostHeat ? 1 : (MovingZone::kEvery - left) / kHeatEvery - float(heat - 1);
    w.SetText("hzt-heat-value", "x" + std::to_string(heat));
    w.SetClass("hzt-heat", "hzt__heat--max", ctx.IsActive() && heat == kMostHeat);
    w.SetFill("hzt-heat-fill", ctx.IsActive() ? burnt : 0);
    for (int i = 1; i <= kMostHeat; i++) w.SetClass("hzt-pip-" + std::to_string(i), "hzt__pip--on", heat >= i);
    w.SetHidden("hzt-move", !kZone.WillMove(ctx));
    w.SetText("hzt-move", Text("moves", "ZONE MOVES IN {0}s", int(std::ceil(left))));
    w.SetClass("hzt-move", "hzt__move--soon", left <= MovingZone::kPreview);

    const auto rival = Rival(ctx, self);
    const int top = std::max({self ? self->score : 0, rival ? rival->score : 0, 1});
    w.SetHidden("hzt-self", !self);
    if (self) UpdateSelf(w, ctx, *self, top);
    w.SetHidden("hzt-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->score > self->score;
        w.SetText("hzt-rival-name", ctx.GetParticipantName(*rival));
        w.SetFill("hzt-rival-fill", float(rival->score) / float(top));
        w.SetText("hzt-rival-score", Number(rival->score));
        w.SetClass("hzt-rival", "hzt__line--leads", leads);
        w.SetRole("hzt-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    const auto leader = ctx.TryGetParticipant(LeaderSlot(ctx));
    w.SetHidden("hzt-catchup", !ctx.IsActive() || !self || !leader || leader->score <= self->score);
}

void Mode::UpdateSelf(EventWidget& w, const Context& ctx, const Participant& self, int top) {
    constexpr float kPop = 1.5f;
    const int pending = PendingCombo(ctx, self);
    w.SetText("hzt-zone-chip", InZone(self) ? Text("chip_in", "IN THE ZONE") : Text("chip_out", "OUT OF ZONE"));
    w.SetRole("hzt-zone-chip", InZone(self) ? EventRole::Safe : EventRole::Danger);
    w.SetHidden("hzt-combo", pending < 1);
    w.SetText("hzt-combo", Text("combo", "COMBO {0}", pending * Heat(ctx)));
    w.SetRole("hzt-combo", InZone(self) ? EventRole::You : EventRole::Danger);
    const bool pops = self.markTick >= 1 && ctx.Since(self.markTick) < kPop;
    w.SetClass("hzt-pop", "hzt__pop--show", pops);
    if (pops) w.SetText("hzt-pop", "+" + std::to_string(self.aux2));
    w.SetFill("hzt-you-fill", float(self.score) / float(top));
    w.SetText("hzt-you-score", Number(self.score));
}

// ---- What players see

class HotZoneTricksVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        zone_ = &Kit().Ring({}, kRadius, EventRole::Objective);
        for (std::size_t i = 0; i < inner_.size(); i++) inner_[i] = &Kit().Ring({}, InnerRadius(i), EventRole::Objective);
        beam_ = &Kit().Beam({}, EventRole::Objective, 30);
        heat_ = &Kit().Label({}, "x1", EventRole::Objective, 9);
        moves_.emplace(Kit(), kRadius);
    }

    void OnPhaseChanged(Phase phase) override {
        if (phase == Phase::Active) shownHeat_ = -1;
    }

    // The hotter the zone, the more rings it has.
    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        const int heat = Mode::Heat(Ctx());
        moves_->Tick(zone, kZone.Preview(Ctx()));
        zone_->SetVisible(zone);
        heat_->SetVisible(zone);
        beam_->SetVisible(zone && IsFar(zone->center));
        for (std::size_t i = 0; i < inner_.size(); i++) inner_[i]->SetVisible(zone && heat >= int(i) + 2);
        if (!zone) return;
        const Vec3 centre = zone->center;
        zone_->Set(centre, zone->radius);
        for (std::size_t i = 0; i < inner_.size(); i++) inner_[i]->Set(centre, InnerRadius(i));
        beam_->SetPosition(centre);
        heat_->SetPosition(centre + Vec3{0, 7, 0});
        if (const int last = std::exchange(shownHeat_, heat); last != heat) {
            if (last > 0 && last < heat) Kit().Pulse(centre, zone->radius * 1.2f, EventRole::Objective, 0.7f);
            heat_->SetText(Text("world_heat", "HOT ZONE x{0}", heat));
            zone_->SetPulsing(heat == kMostHeat);
        }
    }

    void OnModeFx(uint8_t code, Vec3 at, int amount, int slot) override {
        if (code != kBankedFx) return;
        const auto who = Ctx().TryGetParticipant(slot);
        const bool local = who && Ctx().IsLocal(*who);
        const EventRole role = local ? EventRole::You : EventRole::Neutral;
        Kit().Pulse(at, 8, role, 0.6f);
        Kit().Pop(at + Vec3{0, 3, 0}, "+" + std::to_string(amount), role,
                  {.size = local ? 8.f : 6.f, .seconds = 1.5f, .rise = 5, .most = 6});
    }

private:
    static float InnerRadius(std::size_t i) { return kRadius * (1 - float(i + 1) / kMostHeat); }

    bool IsFar(Vec3 centre) const {
        constexpr float kFar = 45;
        const auto self = Ctx().TryGetLocalParticipant();
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        return !truck || EventModeBase::DistXZ(truck->Position(), centre) > kFar;
    }

    EventRing* zone_ = nullptr;
    std::array<EventRing*, kMostHeat - 1> inner_ = {};
    EventBeam* beam_ = nullptr;
    EventLabel* heat_ = nullptr;
    std::optional<MovingZoneVisuals> moves_;
    int shownHeat_ = -1;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<HotZoneTricksVisuals>(); }

}  // namespace
}  // namespace game
