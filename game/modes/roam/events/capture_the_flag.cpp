#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/render/camera.h"
#include "game/data/store/game_units.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. For a participant, `aux` counts ticks with the flag and `aux2` their steals. kFlag:
// one of Place; kCarrier and kScorer: slot + 1; kDropped, kChangedHands and kScored: ticks; kCaptures: how many so far
enum Data { kFlag, kCarrier, kDropped, kChangedHands, kCaptures, kScorer, kScored };
enum Point { kHome, kDropZone };
enum Place { kAtHome, kCarried, kLoose };

constexpr int kToWin = 5;
constexpr float kZone = 9, kReturnsAfter = 8, kProofFor = 2.5f;  // metres; seconds

enum class Fx : uint8_t { Grab = 1, Steal, Capture, Return, Drop };  // a: who

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("capturetheflag_" + std::string(key), english, arguments...);
}

// One flag, and every player for themselves: whoever has it carries it to the drop zone, all others take it by coming near.
class CaptureTheFlagMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Grab the flag and drive it into the drop zone. Ram the carrier to steal it.");
    }
    std::string WinConditionText() const override {
        return Text("win", "First to 5 captures wins, or most captures when time runs out.");
    }
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 20; }

    void Setup(Context&) override;
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override { return TopCaptures(ctx) >= kToWin; }
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override {
        return std::to_string(p.score) + "/" + std::to_string(kToWin);
    }
    std::string ResultText(const Participant& p) const override { return Text("captures", "{0} CAPTURES", p.score); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return p.Has(Flag::IsIt) ? EventText("ctf_badge", "FLAG") : EventModeBase::BadgeOf(ctx, p);
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- Used by the visuals as well
    static NetworkEventProp* TheFlag(const Context& ctx) { return Objective<NetworkEventProp>(ctx, 0); }
    static std::optional<Participant> TryGetCarrier(const Context& ctx) {
        return ctx.GetModeData(kFlag) == kCarried ? ctx.TryGetParticipant(ctx.GetModeData(kCarrier) - 1) : std::nullopt;
    }
    static float LooseRemaining(const Context& ctx) {
        return ctx.GetModeData(kFlag) == kLoose ? std::max(kReturnsAfter - ctx.Since(ctx.GetModeData(kDropped)), 0.f) : 0;
    }

private:
    static int TopCaptures(const Context&);
    static float StealProofRemaining(const Context&);
    static void PlanDropZone(Context&);
    static void TryGrab(Context&, NetworkEventProp&);
    static void TrySteal(Context&, NetworkEventProp&, int carrier, Vec3 at);
    static void GiveFlag(Context&, NetworkEventProp&, int from, int to, Fx);
    static void Capture(Context&, NetworkEventProp&, int carrier);
    static void DropLoose(Context&, NetworkEventProp&, int carrier);
    static void ReturnHome(Context&, NetworkEventProp&);
    static void UpdateLine(EventWidget&, const std::string& line, const Participant&);
    static void UpdateRun(EventWidget&, const Context&, const Participant* self);
};

const FreeroamEventCatalog::Entry<CaptureTheFlagMode> entry(FreeroamEventType::CaptureTheFlag);

using Mode = CaptureTheFlagMode;

// ---- The game

void Mode::Setup(Context& ctx) {
    ctx.SetModePoint(kHome, ctx.StartAnchor());
    SpawnProp(ctx, ctx.StartAnchor(), EventPropKind::Flag, EventRole::Objective, 1.2f);
    PlanDropZone(ctx);
}

// Chooses a drop zone far from the flag's home, and not where the last one was.
void Mode::PlanDropZone(Context& ctx) {
    constexpr int kTries = 10;
    constexpr float kFromHome = 35, kFromLast = 25;
    const Vec3 home = ctx.GetModePoint(kHome), last = ctx.GetModePoint(kDropZone);
    Vec3 best = home;
    float highest = std::numeric_limits<float>::lowest();
    for (int i = 0; i < kTries; i++) {
        const Vec3 place = ctx.PickRandomGroundPoint(std::max(ctx.EventRadius(), 55.f));
        const float toHome = DistXZ(place, home), toLast = last == Vec3() ? kFromLast : DistXZ(place, last);
        const float value = toHome * 0.01f + std::min(toHome - kFromHome, 0.f) + std::min(toLast - kFromLast, 0.f);
        if (value > highest) highest = value, best = place;
        if (toHome >= kFromHome && toLast >= kFromLast) break;
    }
    ctx.SetModePoint(kDropZone, best);
}

void Mode::Tick(Context& ctx) {
    NetworkEventProp* const flag = TheFlag(ctx);
    if (!flag) return;
    const int carrier = ctx.GetModeData(kCarrier) - 1;
    if (ctx.GetModeData(kFlag) != kCarried) {
        if (ctx.GetModeData(kFlag) == kLoose && LooseRemaining(ctx) <= 0) {
            ReturnHome(ctx, *flag);
            ctx.BroadcastModeFx(uint8_t(Fx::Return), ctx.GetModePoint(kHome));
        } else TryGrab(ctx, *flag);
    } else {
        auto p = ctx.TryGetParticipant(carrier);
        const bool plays = p && p->Has(Flag::Joined) && !p->Has(Flag::Away | Flag::Eliminated);
        if (const auto at = plays ? TruckPos(ctx, *p) : std::nullopt) {
            p->aux++;
            ctx.SetParticipant(carrier, *p);
            if (DistXZ(*at, ctx.GetModePoint(kDropZone)) <= kZone) Capture(ctx, *flag, carrier);
            else TrySteal(ctx, *flag, carrier, *at);
        } else DropLoose(ctx, *flag, carrier);
    }
    UpdateJoined(ctx, [](Participant& p) { p.standing = p.score * 1'000'000 + p.aux; });
}

void Mode::TryGrab(Context& ctx, NetworkEventProp& flag) {
    constexpr float kReach = 4;
    int nearest = -1;
    float distance = kReach;
    for (const int slot : ctx.JoinedSlots())
        if (const auto at = TruckPos(ctx, *ctx.TryGetParticipant(slot)); at && DistXZ(*at, flag.position) <= distance)
            distance = DistXZ(*at, flag.position), nearest = slot;
    if (nearest >= 0) GiveFlag(ctx, flag, -1, nearest, Fx::Grab);
}

int Mode::TopCaptures(const Context& ctx) {
    int top = 0;
    for (const int slot : ctx.JoinedSlots()) top = std::max(top, ctx.TryGetParticipant(slot)->score);
    return top;
}
float Mode::StealProofRemaining(const Context& ctx) {
    return ctx.GetModeData(kFlag) == kCarried ? std::max(kProofFor - ctx.Since(ctx.GetModeData(kChangedHands)), 0.f) : 0;
}

// Players who have fewer captures than the best can steal from farther away.
void Mode::TrySteal(Context& ctx, NetworkEventProp& flag, int carrier, Vec3 from) {
    constexpr float kReach = 5, kReachBehind = 7.5f;
    if (StealProofRemaining(ctx) > 0) return;
    const int top = TopCaptures(ctx);
    int thief = -1;
    float nearest = std::numeric_limits<float>::max();
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto at = slot == carrier ? std::nullopt : TruckPos(ctx, p);
        const float distance = at ? DistXZ(*at, from) : kReachBehind + 1;
        if (distance <= (p.score < top ? kReachBehind : kReach) && distance < nearest) nearest = distance, thief = slot;
    }
    if (thief >= 0) GiveFlag(ctx, flag, carrier, thief, Fx::Steal);
}

void Mode::GiveFlag(Context& ctx, NetworkEventProp& flag, int from, int to, Fx how) {
    if (auto p = ctx.TryGetParticipant(from)) p->SetFlag(Flag::IsIt, false), ctx.SetParticipant(from, *p);
    Participant p = *ctx.TryGetParticipant(to);
    p.SetFlag(Flag::IsIt);
    p.aux2 += how == Fx::Steal;
    ctx.SetParticipant(to, p);
    flag.AttachTo(ctx.TryGetParticipantTruck(p));
    ctx.SetModeData(kFlag, kCarried);
    ctx.SetModeData(kCarrier, to + 1);
    ctx.SetModeData(kChangedHands, ctx.CurrentTick());
    ctx.BroadcastModeFx(uint8_t(how), TruckPos(ctx, p).value_or(flag.position), to, from);
}

void Mode::Capture(Context& ctx, NetworkEventProp& flag, int carrier) {
    Participant p = *ctx.TryGetParticipant(carrier);
    p.score++;
    p.SetFlag(Flag::IsIt, false);
    p.markTick = ctx.CurrentTick();
    ctx.SetParticipant(carrier, p);
    ReturnHome(ctx, flag);
    ctx.SetModeData(kCaptures, ctx.GetModeData(kCaptures) + 1);
    ctx.SetModeData(kScorer, carrier + 1);
    ctx.SetModeData(kScored, ctx.CurrentTick());
    ctx.BroadcastModeFx(uint8_t(Fx::Capture), ctx.GetModePoint(kDropZone), carrier);
    PlanDropZone(ctx);
}

void Mode::DropLoose(Context& ctx, NetworkEventProp& flag, int carrier) {
    if (auto p = ctx.TryGetParticipant(carrier)) p->SetFlag(Flag::IsIt, false), ctx.SetParticipant(carrier, *p);
    const Vec3 seen = flag.GetTransform().Position();
    const auto ground = Ground::Below(seen, 2, 40);
    const Vec3 place = ground ? ground->point : seen;
    flag.Drop(place);
    ctx.SetModeData(kFlag, kLoose);
    ctx.SetModeData(kCarrier, 0);
    ctx.SetModeData(kDropped, ctx.CurrentTick());
    ctx.BroadcastModeFx(uint8_t(Fx::Drop), place);
}

void Mode::ReturnHome(Context& ctx, NetworkEventProp& flag) {
    flag.MoveTo(ctx.GetModePoint(kHome));
    ctx.SetModeData(kFlag, kAtHome);
    ctx.SetModeData(kCarrier, 0);
    ctx.SetModeData(kChangedHands, ctx.CurrentTick());
}

// Half of the chasers try to cut off the carrier's way, the others follow behind.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kCutsIn = 0.35f, kAhead = 6;
    const Vec3 zone = ctx.GetModePoint(kDropZone);
    if (bot.Has(Flag::IsIt)) return zone;
    const auto carrier = TryGetCarrier(ctx);
    const auto prey = carrier ? ctx.TruckOf(*carrier) : std::nullopt;
    const NetworkEventProp* const flag = TheFlag(ctx);
    if (!prey) return flag ? flag->position : ctx.GetModePoint(kHome);
    const auto at = TruckPos(ctx, bot);
    if (bot.entity.raw & 1 && at && DistXZ(*at, zone) < DistXZ(prey->position, zone))
        return Lerp(prey->position, zone, kCutsIn);
    return BotTarget(prey->position + prey->Forward() * kAhead).Ramming();
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (const auto carrier = TryGetCarrier(ctx))
        return carrier->SameAs(self) ? Text("state_yours", "You have the flag! Get it to the drop zone")
                                     : Text("state_held", "{0} has the flag. Ram them!", ctx.GetParticipantName(*carrier));
    return ctx.GetModeData(kFlag) == kLoose ? Text("state_loose", "Flag dropped! Grab it before it returns")
                                            : Text("state_home", "Grab the flag!");
}

std::string Mode::NavLabel(const Context& ctx, const Participant& self) const {
    if (self.Has(Flag::IsIt)) return Text("nav_deliver", "Drop zone");
    return ctx.GetModeData(kFlag) == kCarried ? Text("nav_steal", "Steal the flag") : Text("nav_grab", "Grab the flag");
}
std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    if (self.Has(Flag::IsIt)) return ctx.GetModePoint(kDropZone);
    const NetworkEventProp* const flag = TheFlag(ctx);
    return flag ? flag->GetTransform().Position() : ctx.GetModePoint(kHome);
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.Has(Flag::IsIt)) return ctx.IsLocal(p) ? EventRole::You : EventRole::Enemy;
    return p.score >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

// A row of pips for the captures of the player or their rival.
void Mode::UpdateLine(EventWidget& w, const std::string& line, const Participant& p) {
    for (int i = 0; i < kToWin; i++) w.SetClass(line + "-pip" + std::to_string(i), "ctf__pip--on", i < p.score);
    w.SetText(line + "-count", std::to_string(p.score));
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kScoredShown = 3;
    w.SetText("ctf-goal", Text("first_to", "FIRST TO {0} CAPTURES", kToWin));
    w.SetHidden("ctf-you", !self);
    if (self) UpdateLine(w, "ctf-you", *self);
    const auto rival = Rival(ctx, self);
    w.SetHidden("ctf-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->standing > self->standing;
        UpdateLine(w, "ctf-rival", *rival);
        w.SetText("ctf-rival-name", ctx.GetParticipantName(*rival));
        w.SetClass("ctf-rival", "ctf__line--leads", leads);
        w.SetRole("ctf-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    UpdateRun(w, ctx, self);
    w.SetHidden("ctf-reach", !ctx.IsActive() || !self || self->Has(Flag::IsIt) || self->score >= TopCaptures(ctx));
    const auto scorer = ctx.TryGetParticipant(ctx.GetModeData(kScorer) - 1);
    const bool fresh = ctx.IsActive() && scorer && ctx.Since(ctx.GetModeData(kScored)) < kScoredShown;
    w.SetHidden("ctf-scored", !fresh);
    if (!fresh) return;
    const bool mine = self && scorer->SameAs(*self);
    w.SetText("ctf-scored",
              mine ? Text("you_scored", "YOU SCORED!") : Text("scored", "{0} SCORED!", ctx.GetParticipantName(*scorer)));
    w.SetRole("ctf-scored", mine ? EventRole::You : EventRole::Enemy);
}

// Tells how far the carrier has to go, or when a lost flag returns to its home.
void Mode::UpdateRun(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kClose = 15;
    const auto carrier = ctx.IsActive() ? TryGetCarrier(ctx) : std::nullopt;
    const auto at = carrier ? TruckPos(ctx, *carrier) : std::nullopt;
    const bool mine = carrier && self && carrier->SameAs(*self);
    const float returns = ctx.IsActive() ? LooseRemaining(ctx) : 0;
    w.SetHidden("ctf-proof", !mine || StealProofRemaining(ctx) <= 0);
    w.SetHidden("ctf-run", !at && returns <= 0);
    if (at) {
        const Vec3 zone = ctx.GetModePoint(kDropZone);
        const float left = std::max(DistXZ(*at, zone) - kZone, 0.f);
        const float whole = std::max(DistXZ(ctx.GetModePoint(kHome), zone) - kZone, 1.f);
        const std::string way = GameUnits::LengthFromMetres(std::ceil(left));
        w.SetText("ctf-run-text", mine ? Text("run_yours", "DROP ZONE {0}", way)
                                       : Text("run_enemy", "{0}: {1} FROM SCORING", ctx.GetParticipantName(*carrier), way));
        w.SetRole("ctf-run", mine ? EventRole::You : EventRole::Enemy);
        w.SetFill("ctf-run-fill", 1 - left / whole);
        w.SetClass("ctf-run", "ctf__run--close", left < kClose);
    } else if (returns > 0) {
        w.SetText("ctf-run-text", Text("returns", "FLAG RETURNS IN {0}s", int(std::ceil(returns))));
        w.SetRole("ctf-run", EventRole::Objective);
        w.SetFill("ctf-run-fill", returns / kReturnsAfter);
        w.SetClass("ctf-run", "ctf__run--close", false);
    }
}

// ---- What players see

class CaptureTheFlagVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        zone_ = &Kit().Ring({}, kZone, EventRole::Neutral);
        home_ = &Kit().Ring({}, 5, EventRole::Objective);
        home_->SetAlpha(0.5f);
        zoneBeam_ = &Kit().Beam({}, EventRole::You, 30);
        flagBeam_ = &Kit().Beam({}, EventRole::Objective, 24);
        name_ = &Kit().Label({}, Text("zone_label", "DROP ZONE"), EventRole::Neutral, 6);
        returns_ = &Kit().Label({}, "", EventRole::Objective, 8);
        route_ = &Kit().Line(EventRole::You, 0.5f);
        zone_->Fill();
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventProp* const flag = live ? Mode::TheFlag(Ctx()) : nullptr;
        const int place = Ctx().GetModeData(kFlag);
        zone_->SetVisible(flag);
        name_->SetVisible(flag);
        home_->SetVisible(flag && place == kAtHome);
        zoneBeam_->SetVisible(flag && place == kCarried);
        flagBeam_->SetVisible(flag && place != kCarried);
        const float returns = flag ? Mode::LooseRemaining(Ctx()) : 0;
        returns_->SetVisible(returns > 0);
        const auto carrier = flag ? Mode::TryGetCarrier(Ctx()) : std::nullopt;
        const bool mine = carrier && Ctx().IsLocal(*carrier);
        const Transform* const own = mine ? Kit().TruckOf(*carrier) : nullptr;
        route_->SetVisible(own);
        looks_.Tick(Ctx(), seconds, [this](NetworkEventProp& prop) { return BuildFlag(prop); });
        Wave(seconds, carrier.has_value());
        if (!flag) return;

        const Vec3 zone = Ctx().GetModePoint(kDropZone), at = flag->GetTransform().Position();
        const EventRole role = mine ? EventRole::You : carrier ? EventRole::Danger : EventRole::Neutral;
        zone_->Set(zone, kZone);
        zone_->SetAlpha(carrier ? 0.9f : 0.5f);
        zone_->SetPulsing(carrier && !mine);
        for (EventVisual* const part : std::initializer_list<EventVisual*>{zone_, name_, zoneBeam_}) part->SetRole(role);
        name_->SetPosition(zone + Vec3{0, 7, 0});
        zoneBeam_->SetPosition(zone);
        home_->Set(Ctx().GetModePoint(kHome), 5);
        flagBeam_->SetPosition(at);
        if (returns > 0)
            returns_->SetPosition(at + Vec3{0, 5, 0}), returns_->SetText(std::to_string(int(std::ceil(returns))));
        if (own) route_->SetPoints(own->Position() + kLift, zone + kLift);
        const int captures = Ctx().GetModeData(kCaptures);
        if (const int last = std::exchange(captures_, captures); last >= 0 && last != captures)
            Kit().Pulse(zone, kZone * 1.5f, EventRole::Objective, 0.8f);
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int) override {
        const auto who = Ctx().TryGetParticipant(slot);
        const bool mine = who && Ctx().IsLocal(*who);
        switch (Fx(code)) {
            case Fx::Grab: return Kit().Pulse(at, 7, mine ? EventRole::You : EventRole::Objective, 0.6f);
            case Fx::Steal: return Kit().Pulse(at, 9, mine ? EventRole::You : EventRole::Enemy, 0.7f);
            case Fx::Capture:
                Kit().Pulse(at, 18, mine ? EventRole::You : EventRole::Enemy, 1);
                return Kit().Fireworks(at + Vec3{0, 4, 0});
            case Fx::Return:
            case Fx::Drop: return Kit().Pulse(at, 6, EventRole::Objective, 0.6f);
        }
    }

private:
    static constexpr Vec3 kLift{0, 1.2f, 0};
    static constexpr int kStrips = 6;
    static constexpr float kStrip = 0.75f, kPole = 5.5f;  // metres

    // A banner as large as a truck, so that players see from afar who has the flag.
    SceneObject* BuildFlag(NetworkEventProp& prop) {
        constexpr Colour kCloth{0.97f, 0.97f, 0.94f}, kStripe{0.95f, 0.32f, 0.05f}, kWood{0.9f, 0.9f, 0.86f};
        SceneObject& flag = models_.Build("Flag", prop.GetTransform(),
                                          {{EventModels::kRod, {0, kPole / 2, 0}, {0.22f, kPole / 2, 0.22f}, kWood},
                                           {EventModels::kBall, {0, kPole, 0}, {0.6f, 0.6f, 0.6f}, kStripe, {}, 0.6f}});
        for (int i = 0; i < kStrips; i++) {
            const float out = 0.1f + kStrip * (float(i) + 0.5f), high = kPole - 1.6f;
            SceneObject& strip =
                models_.Build("Strip", flag.GetTransform(),
                              {{EventModels::kBlock, {out, high + 0.55f, 0}, {kStrip, 1.1f, 0.1f}, kCloth, {}, 0.6f},
                               {EventModels::kBlock, {out, high - 0.25f, 0}, {kStrip, 0.5f, 0.1f}, kStripe, {}, 0.6f},
                               {EventModels::kBlock, {out, high - 1.05f, 0}, {kStrip, 1.1f, 0.1f}, kCloth, {}, 0.6f}});
            strips_[std::size_t(i)] = &strip.GetTransform();
        }
        return &flag;
    }

    // Turns the flag's side to the player, so that it looks like a flag. On a truck it waves faster.
    void Wave(float seconds, bool carried) {
        wave_ = std::fmod(wave_ + seconds * (carried ? 9.f : 4.f), 2 * std::numbers::pi_v<float>);
        SceneObject* const flag = looks_.all[0].object.Get();
        if (!flag) return;
        if (const Camera* const camera = Camera::Main())
            if (const Vec3 ahead = Flat(camera->GetTransform().Forward()); Length(ahead) > 0.1f)
                flag->GetTransform().SetRotation(Quat::Look(ahead));
        for (int i = 0; i < kStrips; i++)
            if (strips_[std::size_t(i)])
                strips_[std::size_t(i)]->SetLocalPosition(Vec3{0, 0.05f, 0.12f} *
                                                          (float(i) * std::sin(wave_ - 0.9f * float(i))));
    }

    EventModels models_;
    EventPropLooks looks_;
    std::array<Ref<Transform>, kStrips> strips_;
    float wave_ = 0;

    EventRing *zone_ = nullptr, *home_ = nullptr;
    EventBeam *zoneBeam_ = nullptr, *flagBeam_ = nullptr;
    EventLabel *name_ = nullptr, *returns_ = nullptr;
    EventLine* route_ = nullptr;
    int captures_ = -1;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<CaptureTheFlagVisuals>(); }

}  // namespace
}  // namespace game
