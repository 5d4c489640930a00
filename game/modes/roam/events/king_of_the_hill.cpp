#include <algorithm>
#include <cmath>

#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/events/moving_zone.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` is their time alone on the hill, in quarters of a tick.
enum Data { kHill, kMoves };  // kHill: 0 if nobody is on it, else the holder's slot + 1, or kContested
enum Point { kNext };

constexpr int kContested = -1;
constexpr int kPerTick = 4, kPerTickBehind = 5;
constexpr float kHillRadius = 14;
constexpr MovingZone kZone{.moveData = kMoves, .nextPoint = kNext, .apart = 22};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("kingofthehill_" + std::string(key), english, arguments...);
}

// Whoever is alone on the hill gains time, and the hill moves. Who is behind gains more.
class KingOfTheHillMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Hold the glowing zone — but only while you're alone in it.");
    }
    std::string WinConditionText() const override { return Text("win", "Most time held alone wins."); }
    float ActiveSeconds() const override { return 150; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 26; }

    void Setup(Context& ctx) override { MovingZone::Place(ctx, kHillRadius); }
    void OnActiveStart(Context& ctx) override { kZone.Begin(ctx); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant&) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override { return std::to_string(p.score) + "s"; }
    std::string ResultText(const Participant& p) const override { return Text("held", "Held {0}s", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        const auto holder = TryGetHolder(ctx);
        return holder && holder->SameAs(p) ? EventText("koth_badge", "KING") : EventModeBase::BadgeOf(ctx, p);
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static std::optional<Participant> TryGetHolder(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kHill) - 1);
    }
    static EventRole HillRole(const Context&);
};

const FreeroamEventCatalog::Entry<KingOfTheHillMode> entry(FreeroamEventType::KingOfTheHill);

using Mode = KingOfTheHillMode;

void Mode::Tick(Context& ctx) {
    const NetworkEventZone* const zone = Zone(ctx);
    if (!zone) return;
    kZone.Tick(ctx);
    int best = 0, there = 0, holder = -1;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        best = std::max(best, p.aux);
        if (const auto at = TruckPos(ctx, p); at && zone->Contains(*at)) there++, holder = slot;
    }
    ctx.SetModeData(kHill, there == 0 ? 0 : there == 1 ? holder + 1 : kContested);
    if (there == 1) {
        Participant p = *ctx.TryGetParticipant(holder);
        p.aux += p.aux < best ? kPerTickBehind : kPerTick;
        ctx.SetParticipant(holder, p);
    }
    UpdateJoined(ctx, [&](Participant& p) {
        p.score = int(std::floor(double(p.aux) * ctx.TickSeconds() / kPerTick));
        p.standing = p.aux;
    });
}

// Whose turn it is to go for the hill. With all bots on it, nobody would gain time. So one goes for it, or two if a player
// leads. The others circle until it is their turn, and then come at full speed.
static bool IsHisTurn(const IFreeroamEventContext& ctx, const EventParticipant& bot) {
    constexpr float kTurn = 6;  // seconds
    const auto leader = ctx.TryGetParticipant(EventModeBase::LeaderSlot(ctx));
    const bool playerLeads = leader && !leader->IsBot();
    int bots = 0, place = 0;
    for (const int slot : ctx.JoinedSlots()) {
        const EventParticipant one = *ctx.TryGetParticipant(slot);
        if (one.SameAs(bot)) place = bots;
        bots += one.IsBot();
    }
    return !bot.IsBot() || (place + int(ctx.PhaseElapsedSeconds() / kTurn)) % bots < (playerLeads ? 2 : 1);
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kLeaveEarly = 3, kAhead = 0.4f, kWait = kHillRadius + 11, kOnward = 40;  // seconds; metres; degrees
    const Vec3 hill = kZone.ForBots(ctx, kLeaveEarly), at = TruckPos(ctx, bot).value_or(hill);
    if (!IsHisTurn(ctx, bot)) {
        const Vec3 out = Length(Flat(at - hill)) < 1 ? Vec3::Forward() : Normalise(Flat(at - hill));
        return hill + Quat::AngleAxis(kOnward, Vec3::Up()) * out * kWait;
    }
    const auto rival = NearestTruck(ctx, at, [&](const Participant& p) {
        return !p.SameAs(bot) && DistXZ(TruckPos(ctx, p).value_or(Vec3::One() * 1e6f), hill) <= kHillRadius;
    });
    if (rival) return BotTarget(rival->truck.position + rival->truck.velocity * kAhead).Ramming();
    return hill;
}

EventRole Mode::HillRole(const Context& ctx) {
    const int hill = ctx.GetModeData(kHill);
    if (hill == 0) return EventRole::Objective;
    if (hill == kContested) return EventRole::Danger;
    const auto holder = TryGetHolder(ctx);
    return holder && ctx.IsLocal(*holder) ? EventRole::You : EventRole::Enemy;
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const int hill = ctx.GetModeData(kHill);
    if (hill == 0) return Text("state_empty", "The hill is free. Take it!");
    if (hill == kContested) return Text("state_contested", "Contested! Push them off the hill");
    const auto holder = TryGetHolder(ctx);
    if (!holder) return "";
    if (holder->SameAs(self)) return Text("state_yours", "You hold the hill!");
    return Text("state_held", "{0} holds the hill. Knock them off!", ctx.GetParticipantName(*holder));
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto holder = TryGetHolder(ctx);
    if (holder && holder->SameAs(p)) return HillRole(ctx);
    return p.aux > 0 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const auto rival = Rival(ctx, self);
    const int best = std::max({self ? self->aux : 0, rival ? rival->aux : 0, 1});
    w.SetHidden("koth-you", !self);
    if (self) {
        w.SetFill("koth-you-fill", float(self->aux) / float(best));
        w.SetText("koth-you-time", FormatRowValue(*self));
    }
    w.SetHidden("koth-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->aux > self->aux;
        w.SetText("koth-rival-name", ctx.GetParticipantName(*rival));
        w.SetFill("koth-rival-fill", float(rival->aux) / float(best));
        w.SetText("koth-rival-time", FormatRowValue(*rival));
        w.SetClass("koth-rival", "koth__line--leads", leads);
        w.SetRole("koth-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    const float left = kZone.SecondsToMove(ctx);
    w.SetHidden("koth-move", !kZone.WillMove(ctx));
    w.SetText("koth-move-text", Text("moving", "HILL MOVES IN {0}s", int(std::ceil(left))));
    w.SetFill("koth-move-fill", left / MovingZone::kEvery);
    w.SetClass("koth-move", "koth__move--soon", left <= MovingZone::kPreview);
    const auto holder = TryGetHolder(ctx);
    w.SetHidden("koth-boost", !self || !holder || !holder->SameAs(*self) || self->aux >= best);
}

class KingOfTheHillVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        hill_ = &Kit().Ring({}, kHillRadius, EventRole::Objective);
        name_ = &Kit().Label({}, Text("world_hill", "THE HILL"), EventRole::Objective, 12);
        name_->StaySteady();
        moves_.emplace(Kit(), kHillRadius);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        hill_->SetVisible(zone);
        name_->SetVisible(zone);
        moves_->Tick(zone, kZone.Preview(Ctx()));
        if (!zone) return;
        const EventRole role = Mode::HillRole(Ctx());
        hill_->Set(zone->center, zone->radius);
        hill_->SetRole(role);
        name_->SetPosition(zone->center + Vec3{0, 9, 0});
        name_->SetRole(role);
        hill_->SetPulsing(role == EventRole::Danger);
    }

private:
    EventRing* hill_ = nullptr;
    EventLabel* name_ = nullptr;
    std::optional<MovingZoneVisuals> moves_;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<KingOfTheHillVisuals>(); }

}  // namespace
}  // namespace game
