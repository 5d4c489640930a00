#include "game/modes/roam/events/raise_the_bar.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <fmt/format.h>

#include "engine/core/random.h"
#include "game/data/store/game_units.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {

static const FreeroamEventCatalog::Entry<HighestJump2MinMode> entry(FreeroamEventType::HighestJump2Min);

using Mode = HighestJump2MinMode;
using Context = IFreeroamEventContext;

// What the event keeps in the context. For a participant, `aux` counts ticks as the holder and `markTick` is when they last
// took the bar. A human's `aux2` is their lowest clearance before a flight and `aux3` the highest since, in centimetres,
// `role` the last placement of their truck, with which a flight is over, and `letterMask` for how many ticks they must drive on
// before the jump counts; a bot's `aux2` is the tick of its next jump.
enum Data { kHolder, kBar, kBarSince };  // slot + 1; dm; the tick at which it was set, or 0 if nobody has set it
enum Point { kSpot };

static constexpr int kFirstBar = 30, kLowestBar = 25;  // dm
static constexpr float kHangs = 4, kSinks = 1.2f;      // seconds that the bar stays; dm that it sinks each second after that
// a tenth of a second as the holder counts so much, a decimetre of the best jump counts 1
static constexpr int kHeldWeight = 1000;

// ---- The bar

int Mode::BarDm(const Context& ctx) {
    const int set = ctx.GetModeData(kBar), since = ctx.GetModeData(kBarSince);
    if (since == 0 || set < 1) return std::max(kFirstBar, set);
    const float sinking = ctx.Since(since) - kHangs;
    return sinking <= 0 ? set : std::max(set - int(std::floor(sinking * kSinks)), kLowestBar);
}

bool Mode::IsSinking(const Context& ctx) {
    const int since = ctx.GetModeData(kBarSince);
    return since && BarDm(ctx) > kLowestBar && ctx.Since(since) > kHangs;
}

std::optional<Vec3> Mode::TryGetBarSpot(const Context& ctx) {
    return ctx.GetModeData(kBarSince) ? std::optional(ctx.GetModePoint(kSpot)) : std::nullopt;
}
std::optional<EventParticipant> Mode::TryGetHolder(const Context& ctx) {
    return ctx.TryGetParticipant(ctx.GetModeData(kHolder) - 1);
}

EventRole Mode::BarRole(const Context& ctx) {
    const auto holder = TryGetHolder(ctx);
    return !holder ? EventRole::Objective : ctx.IsLocal(*holder) ? EventRole::You : EventRole::Enemy;
}

// ---- The game

void Mode::OnActiveStart(Context& ctx) {
    ctx.SetModeData(kHolder, 0);
    ctx.SetModeData(kBar, kFirstBar);
    ctx.SetModeData(kBarSince, 0);
    UpdateJoined(ctx, [&](Participant& p) {
        p.score = p.standing = p.aux = p.aux3 = p.markTick = 0;
        p.aux2 = p.IsBot() ? ctx.In(Random::Shared().Range(4.f, 9.f)) : 0;
    });
}

void Mode::Tick(Context& ctx) {
    constexpr int kBestCounted = 999;
    const auto holder = TryGetHolder(ctx);
    if (!holder || !holder->Has(Flag::Joined) || holder->Has(Flag::Away | Flag::Eliminated)) ctx.SetModeData(kHolder, 0);
    int bots = 0;
    for (const int slot : ctx.JoinedSlots()) bots += ctx.TryGetParticipant(slot)->IsBot();
    for (const int slot : ctx.JoinedSlots())
        ctx.TryGetParticipant(slot)->IsBot() ? TickBot(ctx, slot, bots) : TickFlight(ctx, slot);
    if (auto holds = TryGetHolder(ctx)) holds->aux++, ctx.SetParticipant(ctx.GetModeData(kHolder) - 1, *holds);
    UpdateJoined(ctx, [&](Participant& p) {
        p.standing = std::min(p.score, kBestCounted) + int(std::floor(ctx.TicksToSeconds(p.aux) * 10)) * kHeldWeight;
    });
}

// Rates a jump when the truck comes down again, by how far it rose above the lowest point before. Who has turned over on the way
// must land on the wheels and drive on for a moment, or driving into a wall at full speed would be the best jump.
void Mode::TickFlight(Context& ctx, int slot) {
    constexpr float kAbove = 0.5f, kReach = 80;
    constexpr float kUpright = 0.5f, kStands = 0.85f;  // cosines of 60 and 32 degrees
    constexpr int kFell = 120, kLeast = 200;           // cm
    constexpr double kDrivesOn = 1;                    // seconds
    constexpr int kLow = 300;                          // cm. A truck that is lower, and doesn't fall, has landed
    constexpr float kFalls = -2, kRolls = 4;           // m/s
    Participant p = *ctx.TryGetParticipant(slot);
    const auto truck = ctx.TruckOf(p);
    const auto ground = truck ? Ground::Under(truck->position, kAbove, kReach) : std::nullopt;
    if (!ground) return;
    const Vec3 at = truck->position;
    const int clearance = std::max(RoundToInt((at.y - ground->point.y) * 100), 1);
    int &lowest = p.aux2, &highest = p.aux3, rise = 0;
    const bool wasPlaced = std::exchange(p.role, uint8_t(truck->moves)) != uint8_t(truck->moves);
    const bool isUpright = truck->Up().y > kUpright, isFalling = truck->velocity.y < kFalls;
    uint8_t& mustDrive = p.letterMask;
    if (!isUpright) mustDrive = uint8_t(std::min(kDrivesOn / ctx.TickSeconds(), 255.));
    else if (mustDrive && !isFalling) mustDrive--;
    const bool hasFallen = highest - clearance >= kFell, hasLanded = hasFallen && !isFalling && clearance < kLow;
    const float speed = std::hypot(truck->velocity.x, truck->velocity.z);
    const bool crashes = mustDrive && hasLanded && (truck->Up().y < kStands || speed < kRolls);
    if (hasFallen && !mustDrive && !wasPlaced) rise = highest - lowest;
    // The springs give way to a hard landing, so the truck may be lower then than before the jump.
    if (wasPlaced || crashes || (lowest < 1 && mustDrive)) lowest = highest = 0;
    else if (lowest < 1 || (hasFallen ? !mustDrive : clearance < lowest)) lowest = highest = clearance;
    else highest = std::max(highest, clearance);
    ctx.SetParticipant(slot, p);
    if (rise >= kLeast) BankJump(ctx, slot, RoundToInt(float(rise) / 10), {at.x, ground->point.y, at.z});
}

// Bots drive about, and their jumps are drawn by lot: the more bots there are, and the higher the bar is, the more rarely
// one of them takes it.
void Mode::TickBot(Context& ctx, int slot, int bots) {
    Random& random = Random::Shared();
    Participant p = *ctx.TryGetParticipant(slot);
    if (ctx.CurrentTick() < p.aux2) return;
    p.aux2 = ctx.In(random.Range(8.f, 14.f));
    ctx.SetParticipant(slot, p);
    const auto at = TruckPos(ctx, p);
    if (!at) return;
    const int bar = BarDm(ctx);
    const float chance = std::min(0.35f, 0.9f / float(std::max(bots, 1))) * Clamp01(float(95 - bar) / 70);
    BankJump(ctx, slot, random.Share() < chance ? bar + random.Range(1, 20) : random.Range(20, std::max(bar, 21)), *at);
}

void Mode::BankJump(Context& ctx, int slot, int dm, Vec3 ground) {
    Participant p = *ctx.TryGetParticipant(slot);
    const bool takes = dm > BarDm(ctx);
    p.score = std::max(p.score, dm);
    if (takes) {
        p.markTick = ctx.CurrentTick();
        ctx.SetModeData(kHolder, slot + 1);
        ctx.SetModeData(kBar, dm);
        ctx.SetModeData(kBarSince, ctx.CurrentTick());
        ctx.SetModePoint(kSpot, ground);
    }
    ctx.SetParticipant(slot, p);
    ctx.BroadcastModeFx(uint8_t(takes ? Fx::Taken : Fx::Jumped), ground, slot, dm);
}

// Bots drive in a circle, each from another angle.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kApart = 2.399f, kRoundSeconds = 40, kPi2 = 2 * std::numbers::pi_v<float>;
    const uint32_t number = bot.IsBot() ? bot.entity.raw : uint32_t(bot.player.number);
    const float angle = float(number) * kApart + ctx.PhaseElapsedSeconds() / kRoundSeconds * kPi2;
    const float radius = std::max(12.f, ctx.EventRadius() * 0.6f);
    return ctx.EventCenter() + Vec3{std::cos(angle), 0, std::sin(angle)} * radius;
}

// ---- What players read

static std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("highestjump2min_" + std::string(key), english, arguments...);
}
static std::string BestText(int dm) { return Text("best", "BEST {0}", Mode::InUnits(dm)); }
static int HeldSeconds(const EventParticipant& p) { return p.standing / (10 * kHeldWeight); }

std::string Mode::InUnits(int dm) { return GameUnits::LengthFromMetres(float(dm) / 10, 1); }
int Mode::LiveDm(const Participant& p) { return p.IsBot() || p.aux2 < 1 ? 0 : std::max((p.aux3 - p.aux2) / 10, 0); }

std::string Mode::ObjectiveText() const {
    return Text("objective", "Jump higher than the bar to steal it. Hold it to score.");
}
std::string Mode::WinConditionText() const { return Text("win", "Most time holding the bar wins."); }

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const std::string bar = InUnits(BarDm(ctx));
    const auto holder = TryGetHolder(ctx);
    if (!holder) return Text("state_open", "Clear {0} to take the bar!", bar);
    if (holder->SameAs(self)) return Text("state_yours", "You hold the bar! It sinks, so go higher");
    return Text("state_held", "Clear {0} to steal the bar from {1}", bar, ctx.GetParticipantName(*holder));
}

std::string Mode::FormatRowValue(const Participant& p) const { return fmt::format("{}s", HeldSeconds(p)); }
std::string Mode::ResultText(const Participant& p) const {
    return Text("result", "HELD THE BAR {0}s · BEST JUMP {1}", HeldSeconds(p), InUnits(p.score));
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto holder = TryGetHolder(ctx);
    if (holder && holder->SameAs(p)) return BarRole(ctx);
    return p.aux >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kFlash = 1.5f, kHeadroom = 1.2f;
    constexpr int kLeastScale = 80;
    const auto holder = TryGetHolder(ctx);
    const bool mine = holder && self && holder->SameAs(*self);
    const int bar = BarDm(ctx), live = self ? LiveDm(*self) : 0, best = self ? self->score : 0;

    w.SetText("hj-bar-value", InUnits(bar));
    w.SetRole("hj-panel", BarRole(ctx));
    w.SetClass("hj-panel", "hj__panel--flash", holder && holder->markTick && ctx.Since(holder->markTick) < kFlash);
    w.SetText("hj-holder", mine     ? Language::GetTranslation(KeyText("YOU"))
                           : holder ? ctx.GetParticipantName(*holder)
                                    : Text("open", "OPEN"));
    w.SetHidden("hj-sinking", !ctx.IsActive() || !IsSinking(ctx));
    w.SetText("hj-sinking", mine ? Text("sinking_yours", "YOUR BAR IS SINKING") : Text("sinking", "BAR SINKING, GO!"));
    w.SetRole("hj-sinking", mine ? EventRole::Danger : EventRole::Safe);

    const float scale = float(std::max({kLeastScale, bar, live, best})) * kHeadroom;
    w.SetHidden("hj-alt", !self);
    w.SetFill("hj-alt-live", float(live) / scale);
    w.SetRole("hj-alt-live", live > bar ? EventRole::Safe : EventRole::You);
    w.SetFill("hj-alt-best", float(best) / scale);
    w.SetFill("hj-alt-bar", float(bar) / scale);
    w.SetRole("hj-alt-bar", BarRole(ctx));
    w.SetText("hj-live", InUnits(live));
    w.SetClass("hj-live", "hj__live--over", live > bar);

    w.SetHidden("hj-you", !self);
    if (self) {
        w.SetText("hj-you-held", FormatRowValue(*self));
        w.SetText("hj-you-best", BestText(best));
    }
    const auto rival = Rival(ctx, self);
    w.SetHidden("hj-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->standing > self->standing;
        w.SetClass("hj-rival", "hj__line--leads", leads);
        w.SetRole("hj-rival", leads ? EventRole::Enemy : EventRole::Neutral);
        w.SetText("hj-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("hj-rival-held", FormatRowValue(*rival));
        w.SetText("hj-rival-best", BestText(rival->score));
    }
}

// ---- What players see

namespace {

// Where the bar was set, it is shown as a label over a ring. Above the player's own truck it is a hoop to jump through.
class HighestJump2MinVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        hoop_ = &Kit().Line(EventRole::Objective, 0.14f);
        hoop_->SetLoop(true);
        spot_ = &Kit().Ring({}, kSpotRadius, EventRole::Objective);
        beam_ = &Kit().Beam({}, EventRole::Objective, 30);
        height_ = &Kit().Label({}, "", EventRole::Objective, 8);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const int bar = Mode::BarDm(Ctx());
        const auto spot = live ? Mode::TryGetBarSpot(Ctx()) : std::nullopt;
        for (EventVisual* const part : std::initializer_list<EventVisual*>{spot_, beam_, height_}) {
            part->SetVisible(spot.has_value());
            part->SetRole(Mode::BarRole(Ctx()));
        }
        if (spot) {
            spot_->Set(*spot, kSpotRadius);
            spot_->SetPulsing(Mode::IsSinking(Ctx()));
            beam_->SetPosition(*spot);
            height_->SetPosition(Above(*spot, bar));
            if (std::exchange(written_, bar) != bar) height_->SetText(Mode::InUnits(bar));
        }
        UpdateHoop(live, bar);
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int dm) override {
        constexpr int kGreat = 80;
        const bool taken = code == uint8_t(Mode::Fx::Taken);
        if (!taken && code != uint8_t(Mode::Fx::Jumped)) return;
        const auto who = Ctx().TryGetParticipant(slot);
        const EventRole role = !taken ? EventRole::Neutral : who && Ctx().IsLocal(*who) ? EventRole::You : EventRole::Enemy;
        if (taken) Kit().Pulse(at, 12, role, 0.9f);
        if (taken && dm >= kGreat) Kit().Fireworks(at + Vec3::Up() * (float(dm) / 10));
        constexpr float kTruck = 4;  // metres from its wheels, whose height counts, to its roof
        Kit().Pop(Above(at, dm) + Vec3::Up() * kTruck, Mode::InUnits(dm), role,
                  {.size = taken ? 9.f : 6.f, .seconds = 1.6f, .rise = 2.5f});
    }

private:
    static constexpr float kSpotRadius = 6;

    static Vec3 Above(Vec3 ground, int dm) { return ground + Vec3::Up() * (float(dm) / 10 + 1); }

    void UpdateHoop(bool live, int bar) {
        constexpr float kRadius = 3.5f, kUsualClearance = 1;
        const auto self = live ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        const auto ground = truck ? Ground::Under(truck->Position(), 1, 60) : std::nullopt;
        hoop_->SetVisible(ground.has_value());
        if (!ground) return;
        const float resting = !self->IsBot() && self->aux2 >= 1 ? float(self->aux2) / 100 : kUsualClearance;
        const Vec3 centre{truck->Position().x, ground->point.y + resting + float(bar) / 10, truck->Position().z};
        for (std::size_t i = 0; i < circle_.size(); i++) {
            const float angle = float(i) / float(circle_.size()) * 2 * std::numbers::pi_v<float>;
            circle_[i] = centre + Vec3{std::cos(angle), 0, std::sin(angle)} * kRadius;
        }
        hoop_->SetPoints(circle_);
        hoop_->SetRole(bar < Mode::LiveDm(*self) ? EventRole::Safe : Mode::BarRole(Ctx()));
    }

    EventLine* hoop_ = nullptr;
    EventRing* spot_ = nullptr;
    EventBeam* beam_ = nullptr;
    EventLabel* height_ = nullptr;
    std::array<Vec3, 32> circle_ = {};
    int written_ = -1;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<HighestJump2MinVisuals>(); }

}  // namespace game
