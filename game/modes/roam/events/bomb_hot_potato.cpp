#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/render/renderer.h"
#include "game/driving/hud/controls.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. IT holds the bomb. Of a participant, `aux` counts how often he was blown up, `aux2` his
// clutch passes, `role` is 1 once he has thrown the bomb he holds, and `markTick` when the bomb last concerned him.
enum Data {
    kState,    // of Bomb
    kBlowsAt,  // ticks, like the next two
    kFuse,
    kArmsAt,
    kBombs,      // so far
    kGiver,      // who handed it on last: slot + 1
    kHandedAt,   // a tick
    kFinal,      // this one is the last
    kClutchFor,  // the bomb that has paid its clutch bonus
    kNext        // whom the next one is meant for: slot + 1
};
enum class Bomb { Arming, Live, Done };

constexpr double kFirstArms = 1.5, kArmsAfter = 2.5, kHold = 0.75, kNoTagBack = 3;  // seconds
constexpr float kArena = 35, kBlast = 9, kRam = 5, kThrow = 16, kClutch = 3;
constexpr uint8_t kThrown = 1, kThrowAction = 1;

enum class Fx : uint8_t {
    Armed = 1,  // a: on whom
    Rammed,     // at the receiver. a: the giver; b: the receiver
    Thrown,     // the same
    Clutch,     // at the giver
    Blast       // a: on whom; b: how many more it caught
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("bombhotpotato_" + std::string(key), english, arguments...);
}
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
int Up(float seconds) { return int(std::ceil(seconds)); }

// Who holds the bomb passes it on by ramming or throwing, until it blows. All who are clear of it then score.
class BombHotPotatoMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Ram a truck to pass the bomb before it blows. One THROW per bomb.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Score every time the bomb blows somewhere else. Most points wins.");
    }
    float ActiveSeconds() const override { return 150; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 12; }

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), kArena); }
    void OnActiveStart(Context& ctx) override {
        ctx.SetModeData(kArmsAt, ctx.In(kFirstArms));
        ctx.SetModeData(kNext, RandomActiveSlot(ctx) + 1);
    }
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override { return State(ctx) == Bomb::Done; }
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return self.Has(Flag::IsIt) ? Text("nav_pass", "Pass the bomb!") : Text("nav_dodge", "Dodge the bomb!");
    }
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override { return Text("points", "{0} pts", p.score); }
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} pts · blown up {1}x", p.score, p.aux);
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void BindWidget(EventWidget& w, Context& ctx) override {
        w.Click("bhp-throw", [&ctx] { ctx.SendModeAction(kThrowAction); });
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsLive(const Context& ctx) { return ctx.IsActive() && State(ctx) == Bomb::Live; }
    static bool IsArming(const Context& ctx) { return ctx.IsActive() && State(ctx) == Bomb::Arming; }
    static float FuseLeft(const Context& ctx) { return ctx.Until(ctx.GetModeData(kBlowsAt)); }
    static float FuseFraction(const Context& ctx) {
        return FuseLeft(ctx) / std::max(ctx.TicksToSeconds(ctx.GetModeData(kFuse)), 0.01f);
    }
    static int HolderSlot(const Context& ctx) { return IsLive(ctx) ? FlagHolderSlot(ctx, Flag::IsIt) : -1; }
    static std::optional<Participant> TryGetNext(const Context& ctx) {
        return ctx.TryGetParticipant(ctx.GetModeData(kNext) - 1);
    }
    static bool CanThrow(const Participant& p) { return p.Has(Flag::IsIt) && p.role != kThrown; }
    static int FindThrowTarget(const Context&, int holder);  // -1: none

private:
    static Bomb State(const Context& ctx) { return Bomb(ctx.GetModeData(kState)); }
    static void SetState(Context& ctx, Bomb bomb) { ctx.SetModeData(kState, int(bomb)); }
    static bool MayPass(const Context& ctx) {
        return ctx.CurrentTick() - ctx.GetModeData(kHandedAt) >= ctx.SecondsToTicks(kHold);
    }
    static bool ClutchOpen(const Context& ctx) {
        return IsLive(ctx) && FuseLeft(ctx) <= kClutch && ctx.GetModeData(kClutchFor) != ctx.GetModeData(kBombs);
    }
    static bool InBlastRing(const Context&, const Participant& self);
    static int TagBackBlockedSlot(const Context& ctx) {
        return ctx.CurrentTick() - ctx.GetModeData(kHandedAt) < ctx.SecondsToTicks(kNoTagBack) ? ctx.GetModeData(kGiver) - 1
                                                                                               : -1;
    }
    static std::optional<Near> NearestReceiver(const Context&, const Participant& holder, Vec3 from);
    static int BountyTarget(const Context&);
    static Vec3 FxPoint(const Context& ctx, const Participant& p) { return TruckPos(ctx, p).value_or(ctx.EventCenter()); }

    static void ArmBomb(Context&);
    static int Rehome(Context&);
    static void GiveBomb(Context&, int slot);
    static int TryBotThrow(Context&, int holder);
    static int TryRamPass(Context&, int holder);
    static void Throw(Context&, int from, int to);
    static void Transfer(Context&, int from, int to, Fx);
    static void Detonate(Context&, int holder);
    static std::string NameOrYou(const Context& ctx, const Participant& p) {
        return ctx.IsLocal(p) ? Language::GetTranslation({"YOU", "YOU"}) : ctx.GetParticipantName(p);
    }
};

const FreeroamEventCatalog::Entry<BombHotPotatoMode> entry(FreeroamEventType::BombHotPotato);

using Mode = BombHotPotatoMode;

// ---- The game

void Mode::Tick(Context& ctx) {
    const bool live = State(ctx) == Bomb::Live;
    int holder = live ? FlagHolderSlot(ctx, Flag::IsIt) : -1;
    for (int slot = 0; slot < Context::kParticipants; slot++)  // nobody else has it, nor who has left
        if (auto p = ctx.TryGetParticipant(slot); p && slot != holder && p->Has(Flag::IsIt)) {
            p->SetFlag(Flag::IsIt, false);
            ctx.SetParticipant(slot, *p);
        }
    if (live) {
        if (holder < 0) holder = Rehome(ctx);
        if (holder >= 0) holder = TryRamPass(ctx, TryBotThrow(ctx, holder));
        if (holder >= 0 && FuseLeft(ctx) <= 0) Detonate(ctx, holder);
    } else if (State(ctx) == Bomb::Arming && ctx.CurrentTick() >= ctx.GetModeData(kArmsAt)) ArmBomb(ctx);
    UpdateJoined(ctx, [](Participant& p) { p.standing = p.score * 1000 - p.aux * 10 + std::min(p.aux2, 9); });
}

// Each fuse is shorter than the last. The final one ends with the event.
void Mode::ArmBomb(Context& ctx) {
    constexpr float kLongest = 14, kShortest = 7, kRoomForNext = 9.5f, kTooLate = 4, kMargin = 0.5f;
    const auto meant = TryGetNext(ctx);
    const bool plays = meant && meant->Has(Flag::Joined) && !meant->Has(Flag::Away | Flag::Eliminated);
    const int target = plays ? ctx.GetModeData(kNext) - 1 : BountyTarget(ctx);
    if (target < 0) return;
    const float left = ctx.PhaseSecondsRemaining() - kMargin;
    float fuse = std::max(kLongest - float(ctx.GetModeData(kBombs)), kShortest);
    const bool final = left - fuse < kRoomForNext;
    if (final) fuse = left;
    if (final && left < kTooLate) return SetState(ctx, Bomb::Done);
    ctx.SetModeData(kBombs, ctx.GetModeData(kBombs) + 1);
    ctx.SetModeData(kFinal, final);
    ctx.SetModeData(kFuse, ctx.SecondsToTicks(fuse));
    ctx.SetModeData(kBlowsAt, ctx.In(fuse));
    ctx.SetModeData(kNext, 0);
    SetState(ctx, Bomb::Live);
    ctx.SetModeData(kGiver, 0);
    GiveBomb(ctx, target);
    ctx.BroadcastModeFx(uint8_t(Fx::Armed), FxPoint(ctx, *ctx.TryGetParticipant(target)), target);
}

// Its holder has left. The next one gets some time.
int Mode::Rehome(Context& ctx) {
    constexpr double kAtLeast = 3;
    const int target = BountyTarget(ctx);
    if (target < 0) return -1;
    ctx.SetModeData(kBlowsAt, std::max(ctx.GetModeData(kBlowsAt), ctx.In(kAtLeast)));
    ctx.SetModeData(kGiver, 0);
    GiveBomb(ctx, target);
    ctx.BroadcastModeFx(uint8_t(Fx::Armed), FxPoint(ctx, *ctx.TryGetParticipant(target)), target);
    return target;
}

void Mode::GiveBomb(Context& ctx, int slot) {
    Participant p = *ctx.TryGetParticipant(slot);
    p.role = 0;
    p.SetFlag(Flag::IsIt);
    p.markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, p);
    ctx.SetModeData(kHandedAt, ctx.CurrentTick());
}

int Mode::BountyTarget(const Context& ctx) {
    int target = -1, best = std::numeric_limits<int>::min(), tied = 0;
    for (const int slot : ctx.JoinedSlots()) {
        const int score = ctx.TryGetParticipant(slot)->score;
        if (score > best) best = score, tied = 0;
        if (score == best && Random::Shared().Range(0, ++tied) == 0) target = slot;
    }
    return target;
}

std::optional<Mode::Near> Mode::NearestReceiver(const Context& ctx, const Participant& holder, Vec3 from) {
    const auto blocked = ctx.TryGetParticipant(TagBackBlockedSlot(ctx));
    return NearestTruck(ctx, from,
                        [&](const Participant& p) { return !p.SameAs(holder) && !(blocked && p.SameAs(*blocked)); });
}

int Mode::TryRamPass(Context& ctx, int holder) {
    const Participant p = *ctx.TryGetParticipant(holder);
    const auto from = MayPass(ctx) ? TruckPos(ctx, p) : std::nullopt;
    const auto receiver = from ? NearestReceiver(ctx, p, *from) : std::nullopt;
    if (!receiver || Distance(receiver->truck.position, *from) > kRam) return holder;
    const int to = SlotOf(ctx, receiver->participant);
    Transfer(ctx, holder, to, Fx::Rammed);
    return to;
}

// The nearest truck ahead.
int Mode::FindThrowTarget(const Context& ctx, int holder) {
    constexpr float kAhead = 0.5f;  // cosine
    const auto p = ctx.TryGetParticipant(holder);
    const auto truck = p ? ctx.TruckOf(*p) : std::nullopt;
    const Vec3 way = truck ? Flat(truck->Forward()) : Vec3();
    if (Length(way) < 0.1f) return -1;
    int target = -1;
    float nearest = kThrow;
    for (const int slot : ctx.JoinedSlots()) {
        const auto at =
            slot == holder || slot == TagBackBlockedSlot(ctx) ? std::nullopt : TruckPos(ctx, *ctx.TryGetParticipant(slot));
        const Vec3 to = at ? Flat(*at - truck->position) : Vec3();
        const float distance = Length(to);
        if (distance < 0.01f || distance > nearest || Dot(Normalise(way), Normalise(to)) < kAhead) continue;
        nearest = distance, target = slot;
    }
    return target;
}

void Mode::OnParticipantAction(Context& ctx, int slot, uint8_t action, int) {
    const auto p = ctx.TryGetParticipant(slot);
    if (action != kThrowAction || !IsLive(ctx) || !p || !p->Has(Flag::Joined) || p->Has(Flag::Away) || !CanThrow(*p)) return;
    if (const int target = MayPass(ctx) ? FindThrowTarget(ctx, slot) : -1; target >= 0) Throw(ctx, slot, target);
}

int Mode::TryBotThrow(Context& ctx, int holder) {
    constexpr float kNervous = 5;
    const Participant p = *ctx.TryGetParticipant(holder);
    if (!p.IsBot() || !CanThrow(p) || FuseLeft(ctx) > kNervous || !MayPass(ctx)) return holder;
    const int target = FindThrowTarget(ctx, holder);
    if (target < 0) return holder;
    Throw(ctx, holder, target);
    return target;
}

void Mode::Throw(Context& ctx, int from, int to) {
    Participant p = *ctx.TryGetParticipant(from);
    p.role = kThrown;
    ctx.SetParticipant(from, p);
    Transfer(ctx, from, to, Fx::Thrown);
}

void Mode::Transfer(Context& ctx, int from, int to, Fx how) {
    Participant giver = *ctx.TryGetParticipant(from);
    giver.SetFlag(Flag::IsIt, false);
    const bool clutch = ClutchOpen(ctx);
    if (clutch) giver.score++, giver.aux2++, ctx.SetModeData(kClutchFor, ctx.GetModeData(kBombs));
    ctx.SetParticipant(from, giver);
    GiveBomb(ctx, to);
    ctx.SetModeData(kGiver, from + 1);
    ctx.BroadcastModeFx(uint8_t(how), FxPoint(ctx, *ctx.TryGetParticipant(to)), from, to);
    if (const auto at = TruckPos(ctx, giver); clutch && at) ctx.BroadcastModeFx(uint8_t(Fx::Clutch), *at, from);
}

void Mode::Detonate(Context& ctx, int holder) {
    const Vec3 where = FxPoint(ctx, *ctx.TryGetParticipant(holder));
    const bool final = ctx.GetModeData(kFinal);
    int caught = 0;
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto at = TruckPos(ctx, p);
        if (slot == holder) p.role = 0, p.SetFlag(Flag::IsIt, false), p.aux++, p.markTick = ctx.CurrentTick();
        else if (at && DistXZ(*at, where) <= kBlast) caught++, p.markTick = ctx.CurrentTick();
        else p.score += final ? 2 : 1;
        ctx.SetParticipant(slot, p);
    }
    ctx.BroadcastModeFx(uint8_t(Fx::Blast), where, holder, caught);
    if (final) return SetState(ctx, Bomb::Done);
    SetState(ctx, Bomb::Arming);
    ctx.SetModeData(kArmsAt, ctx.In(kArmsAfter));
    ctx.SetModeData(kNext, BountyTarget(ctx) + 1);
}

// ---- Bots

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kFear = 28, kRun = 25, kMostLead = 8;
    const Vec3 centre = ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at) return centre;
    if (bot.Has(Flag::IsIt)) {
        const auto receiver = NearestReceiver(ctx, bot, *at);
        if (!receiver) return centre;
        const Vec3 moves = Flat(receiver->truck.velocity);
        const float lead = std::min(0.3f * DistXZ(receiver->truck.position, *at), kMostLead);
        return BotTarget(receiver->truck.position + (Length(moves) > 1 ? Normalise(moves) * lead : Vec3())).Ramming();
    }
    const auto holder = ctx.TryGetParticipant(HolderSlot(ctx));
    const auto danger = holder ? TruckPos(ctx, *holder) : std::nullopt;
    if (danger && DistXZ(*at, *danger) <= kFear) {  // away, and along the edge where that leads out
        const Vec3 apart = Flat(*at - *danger), away = (Length(apart) < 0.1f ? Vec3::Forward() : Normalise(apart)) * kRun;
        if (DistXZ(*at + away, centre) <= ctx.EventRadius()) return *at + away;
        const Vec3 side{away.z, 0, -away.x};
        return DistXZ(*at + side, centre) < DistXZ(*at - side, centre) ? *at + side : *at - side;
    }
    const Vec3 out = Flat(*at - centre);
    return centre + Quat::AngleAxis(35, Vec3::Up()) * (Length(out) < 1 ? Vec3::Forward() : Normalise(out)) * 0.55f *
                        ctx.EventRadius();
}

// ---- What players read

bool Mode::InBlastRing(const Context& ctx, const Participant& self) {
    const auto holder = ctx.TryGetParticipant(HolderSlot(ctx));
    const auto at = TruckPos(ctx, self), danger = holder ? TruckPos(ctx, *holder) : std::nullopt;
    return !self.Has(Flag::IsIt) && at && danger && DistXZ(*at, *danger) <= kBlast;
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = self.Has(Flag::IsIt) ? TruckPos(ctx, self) : std::nullopt;
    const auto receiver = at ? NearestReceiver(ctx, self, *at) : std::nullopt;
    return receiver ? std::optional(receiver->truck.position) : std::nullopt;  // who is free may go where he likes
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return Text("status_countdown", "The bomb arms at GO. Don't get stuck with it!");
    if (State(ctx) == Bomb::Done) return Text("status_done", "Final blast! Points are locked in");
    if (State(ctx) == Bomb::Arming) {
        const auto next = TryGetNext(ctx);
        const int left = Up(ctx.Until(ctx.GetModeData(kArmsAt)));
        if (!next) return "";
        return next->SameAs(self)
                   ? Text("status_next_you", "BOUNTY! The next bomb arms on you in {0}s", left)
                   : Text("status_next", "Next bomb arms on {0} in {1}s", ctx.GetParticipantName(*next), left);
    }
    const int left = Up(FuseLeft(ctx));
    if (self.Has(Flag::IsIt))
        return ctx.GetModeData(kFinal) ? Text("status_holding_final", "FINAL BOMB! Get rid of it: {0}s", left)
                                       : Text("status_holding", "YOU HAVE THE BOMB! Ram a truck: {0}s", left);
    if (InBlastRing(ctx, self)) return Text("status_too_close", "TOO CLOSE! Get out of the red ring: {0}s", left);
    const auto holder = ctx.TryGetParticipant(HolderSlot(ctx));
    return holder ? Text("status_clear", "{0} has the bomb. Keep clear: {1}s", ctx.GetParticipantName(*holder), left) : "";
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.Has(Flag::IsIt)) return EventRole::It;
    const auto leader = ctx.TryGetParticipant(LeaderSlot(ctx));
    return p.score >= 1 && leader && leader->SameAs(p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const bool live = IsLive(ctx), arming = IsArming(ctx), mine = self && live && self->Has(Flag::IsIt);
    const float left = live ? FuseLeft(ctx) : 0;
    const bool critical = live && left <= kClutch;
    w.SetHidden("bhp-panel", ctx.IsActive() && State(ctx) == Bomb::Done);
    w.SetRole("bhp-panel", mine ? EventRole::Danger : live ? EventRole::It : EventRole::Neutral);
    w.SetClass("bhp-panel", "bhp__panel--critical", critical);
    w.SetClass("bhp-panel", "bhp__panel--flash", critical && int(left * 4) % 2 == 0);
    w.SetClass("bhp-panel", "bhp__panel--mine", mine);

    const auto holder = live ? ctx.TryGetParticipant(HolderSlot(ctx)) : std::nullopt;
    const auto next = arming ? TryGetNext(ctx) : std::nullopt;
    w.SetText("bhp-holder", mine     ? Text("widget_you_have", "YOU HAVE THE BOMB")
                            : holder ? ctx.GetParticipantName(*holder)
                            : next   ? Text("widget_next", "NEXT BOMB: {0}", NameOrYou(ctx, *next))
                                     : Text("widget_arms_at_go", "BOMB ARMS AT GO"));
    w.SetText("bhp-fuse", holder || mine ? std::to_string(Up(left)) + "s"
                          : next         ? std::to_string(Up(ctx.Until(ctx.GetModeData(kArmsAt)))) + "s"
                                         : "");
    w.SetFill("bhp-fuse-fill", live ? FuseFraction(ctx) : 1);
    w.SetHidden("bhp-final", !live || !ctx.GetModeData(kFinal));
    w.SetHidden("bhp-bounty", !arming);
    w.SetHidden("bhp-zone", !self || !live || !InBlastRing(ctx, *self));
    w.SetHidden("bhp-clutch", !mine || !ClutchOpen(ctx));
    w.SetHidden("bhp-throw", !mine || !CanThrow(*self));
    w.SetClass("bhp-throw", "dimmed", mine && FindThrowTarget(ctx, ctx.LocalSlot()) < 0);
}

// ---- What players see

class BombHotPotatoVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        constexpr Colour kSteel{0.5f, 0.5f, 0.52f}, kString{0.85f, 0.75f, 0.5f};
        bomb_ = &models_.Build("Bomb", Kit().Root(),
                               {{EventModels::kRod, {0, 0.52f, 0}, {0.34f, 0.08f, 0.34f}, kSteel},
                                {EventModels::kRod, {0.05f, 0.7f, 0}, {0.08f, 0.14f, 0.08f}, kString, {0, 0, -15}},
                                {EventModels::kRod, {0.16f, 0.88f, 0}, {0.08f, 0.1f, 0.08f}, kString, {0, 0, -50}}});
        ball_ = models_.Add(bomb_->GetTransform(), {EventModels::kBall, {}, Vec3::One(), kIron}).Get<Renderer>();
        spark_ = &models_.Add(bomb_->GetTransform(), {EventModels::kBall, {0.26f, 0.94f, 0}, Vec3::One(), kFire, {}, 1})
                      .GetTransform();
        arena_ = &Kit().Ring({}, kArena, EventRole::Neutral);
        arena_->SetAlpha(0.35f);
        blast_ = &Kit().Ring({}, kBlast, EventRole::Danger);
        nextBeam_ = &Kit().Beam({}, EventRole::Danger, 30);
        aim_ = &Kit().Line(EventRole::Danger, 0.35f);
        arc_ = &Kit().Line(EventRole::Danger, 0.5f);
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        if (live) arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        ShowBomb(seconds);
        ShowArc(seconds);
        const auto next = Mode::IsArming(Ctx()) ? Mode::TryGetNext(Ctx()) : std::nullopt;
        const Transform* const truck = next ? Kit().TruckOf(*next) : nullptr;
        nextBeam_->Follow(truck);
        nextBeam_->SetVisible(truck);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        constexpr Vec3 kAbove{0, 4.9f, 0};
        const auto pop = [&](const std::string& text, EventRole role, float size) {
            Kit().Pop(at + kAbove, text, role, {.size = size, .seconds = 1.4f, .rise = 3});
        };
        const int local = Ctx().LocalSlot();
        switch (Fx(code)) {
            case Fx::Armed:
                Kit().Pulse(at, 8, EventRole::Danger, 0.7f);
                pop(Text("fx_armed", "BOMB!"), EventRole::Danger, 6);
                if (a == local) Vibration::Vibrate();
                break;
            case Fx::Thrown: {
                const auto giver = Ctx().TryGetParticipant(a);
                const Transform* const truck = giver ? Kit().TruckOf(*giver) : nullptr;
                arcFrom_ = (truck ? truck->Position() : at) + Vec3{0, 2, 0};
                arcTo_ = at + Vec3{0, 1.5f, 0};
                arcAge_ = 0;
                [[fallthrough]];
            }
            case Fx::Rammed:
                Kit().Pulse(at, 5, EventRole::Danger, 0.5f);
                if (b == local) Vibration::Vibrate();
                break;
            case Fx::Clutch:
                Kit().Pulse(at, 4, EventRole::Safe, 0.6f);
                pop(Text("fx_clutch", "CLUTCH! +1"), EventRole::Safe, 6);
                break;
            case Fx::Blast:
                Kit().Pulse(at, kBlast / 2, EventRole::You, 0.45f);
                Kit().Pulse(at, kBlast, EventRole::Danger, 0.8f);
                Kit().Pulse(at, 1.8f * kBlast, EventRole::Objective, 1.3f);
                Kit().Fireworks(at + Vec3::Up() * 2);
                pop(Text("fx_boom", "BOOM!"), EventRole::Danger, 11);
                KnockTrucks(at);
                break;
        }
    }

private:
    static constexpr Colour kIron{0.07f, 0.07f, 0.08f}, kHot{0.9f, 0.12f, 0.06f}, kFire{1, 0.8f, 0.2f};

    // It blinks faster, and swells, as its fuse burns.
    void ShowBomb(float seconds) {
        const int slot = Mode::HolderSlot(Ctx());
        const auto holder = Ctx().TryGetParticipant(slot);
        const Transform* const truck = holder ? Kit().TruckOf(*holder) : nullptr;
        bomb_->SetActive(truck);
        blast_->SetVisible(truck);
        aim_->SetVisible(false);
        if (!truck) return;

        const float heat = 1 - Clamp01(Mode::FuseFraction(Ctx()));
        blink_ += (heat * heat * 6.8f + 1.2f) * seconds;
        const bool hot = std::fmod(blink_, 1.f) < 0.5f;
        ball_->SetSharedMaterial(&models_.Paint(hot ? kHot : kIron, hot ? 0.8f : 0.3f));
        const bool own = Ctx().IsLocal(*holder);  // his camera is near
        const float size =
            (own ? 0.9f : 2.2f) * (1 + 0.35f * heat + 0.1f * std::sin(2 * std::numbers::pi_v<float> * blink_));
        Transform& bomb = bomb_->GetTransform();
        bomb.SetPosition(truck->Position() + Vec3::Up() * (own ? 2.8f : 4));
        bomb.SetLocalScale(Vec3::One() * size);
        spark_->SetLocalScale(Vec3::One() * Random::Shared().Range(0.18f, 0.38f));

        if ((untilRing_ -= seconds) <= 0) {
            const bool critical = Mode::FuseLeft(Ctx()) <= kClutch;
            untilRing_ = 0.05f;  // its points lie on the ground, which costs
            blast_->Set(truck->Position(), kBlast);
            blast_->SetAlpha(critical ? 0.95f : 0.5f);
            blast_->SetPulsing(critical);
        }
        const int target = own && Mode::CanThrow(*holder) ? Mode::FindThrowTarget(Ctx(), slot) : -1;
        const auto victim = Ctx().TryGetParticipant(target);
        const Transform* const there = victim ? Kit().TruckOf(*victim) : nullptr;
        aim_->SetVisible(there);
        if (there) aim_->SetPoints(bomb.Position(), there->Position() + Vec3::Up() * 1.5f);
    }

    void ShowArc(float seconds) {
        constexpr float kGrows = 0.45f, kStays = 0.56f, kHeight = 5;
        arcAge_ += seconds;
        arc_->SetVisible(arcAge_ < kStays);
        if (arcAge_ >= kStays) return;
        std::array<Vec3, 14> points;
        for (std::size_t i = 0; i < points.size(); i++) {
            const float share = std::min(arcAge_ / kGrows, 1.f) * float(i) / float(points.size() - 1);
            points[i] = Lerp(arcFrom_, arcTo_, share) + Vec3::Up() * std::sin(share * std::numbers::pi_v<float>) * kHeight;
        }
        arc_->SetPoints(points);
    }

    void KnockTrucks(Vec3 from) {
        constexpr float kReach = 1.3f * kBlast;
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const Transform* const truck = Kit().TruckOf(p);
            const Vec3 away = truck ? Flat(truck->Position() - from) : Vec3();
            if (!truck || Length(away) > kReach) continue;
            const float near = 1 - Length(away) / kReach;
            Kit().Push(Ctx().TryGetParticipantTruck(p),
                       (Length(away) > 0.1f ? Normalise(away) : Vec3()) * (6 * near + 4) + Vec3::Up() * (5 * near + 3),
                       truck->Forward() * Random::Shared().Range(-1.5f, 1.5f) * near);
            if (Ctx().IsLocal(p)) Vibration::Vibrate();
        }
    }

    EventModels models_;
    SceneObject* bomb_ = nullptr;
    Renderer* ball_ = nullptr;
    Transform* spark_ = nullptr;
    EventRing *arena_ = nullptr, *blast_ = nullptr;
    EventBeam* nextBeam_ = nullptr;
    EventLine *aim_ = nullptr, *arc_ = nullptr;
    Vec3 arcFrom_, arcTo_;
    float blink_ = 0, untilRing_ = 0, arcAge_ = kInfinity;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<BombHotPotatoVisuals>(); }

}  // namespace
}  // namespace game
