#include "game/modes/roam/events/longest_jump.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/data/store/game_units.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/events/bot_tricks.h"
#include "game/modes/roam/events/moving_zone.h"

using namespace engine;

namespace game {

static const FreeroamEventCatalog::Entry<LongestJump2MinMode> entry(FreeroamEventType::LongestJump2Min);

using Mode = LongestJump2MinMode;
using Context = IFreeroamEventContext;

// What the event keeps in the context. For a participant, `aux` is the last rated jump, `aux2` and `aux3` where they took
// off, `markTick` when they did, and after that when they landed; `role` holds flags of that landing; `letterMask` is how
// high their truck usually stands above the ground, in 2 cm (0: not known yet); `team` tells whether the truck was placed
// anew in flight.
enum Data { kMoves, kHolder, kMark };  // when the bullseye moves next, a tick; the record's holder, slot + 1; the record, dm
enum Point { kNext, kMarkFrom, kMarkTo };

static constexpr MovingZone kZone{.moveData = kMoves, .nextPoint = kNext, .apart = 30};
static constexpr float kHighest = 40;  // metres: the height that counts where there is no ground below

static int ToDm(float metres) { return RoundToInt(metres * 10); }

static float Clearance(const EventTruck& truck) {
    const auto ground = Ground::Under(truck.position, 0.5f, 0.5f + kHighest);
    return ground ? std::max(truck.position.y - ground->point.y, 0.f) : kHighest;
}
static uint8_t RestByte(float metres) { return uint8_t(std::clamp(RoundToInt(metres / 0.02f), 1, 255)); }

// ---- Jumps

void Mode::Setup(Context& ctx) { MovingZone::Place(ctx, kBullseye); }

void Mode::OnActiveStart(Context& ctx) {
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        p.score = p.standing = p.aux = p.role = 0;
        p.markTick = ctx.CurrentTick();
        p.letterMask = truck ? RestByte(Clearance(*truck)) : 0;
    });
    kZone.Begin(ctx);
}

void Mode::Tick(Context& ctx) {
    kZone.Tick(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        const auto truck = ctx.TruckOf(before);
        if (!truck) continue;
        Participant p = before;
        if (p.IsBot()) TryBotJump(ctx, slot, p, *truck);
        TrackAir(ctx, slot, p, *truck);
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

void Mode::TrackAir(Context& ctx, int slot, Participant& p, const EventTruck& truck) {
    // metres above the usual height at take-off and landing; how fast the usual height adapts, each tick
    constexpr float kUp = 1, kDown = 0.45f, kSettles = 0.04f;
    constexpr float kLongestAir = 10, kShortestAir = 0.4f, kFastest = 75;  // seconds; m/s
    constexpr int kShortest = 50, kFurthest = 2000;                        // dm
    const float clearance = Clearance(truck);
    if (p.letterMask == 0) p.letterMask = RestByte(clearance);
    const float resting = float(p.letterMask) * 0.02f;
    if (!IsAirborne(p)) {
        if (clearance <= resting + kUp) p.letterMask = RestByte(Lerp(resting, clearance, kSettles));
        else {
            p.role |= kAirborne;
            p.aux2 = ToDm(truck.position.x), p.aux3 = ToDm(truck.position.z);
            p.markTick = ctx.CurrentTick();
            p.team = uint8_t(truck.moves);
        }
        return;
    }
    const float air = ctx.Since(p.markTick);
    const auto end = [&p] { p.role &= uint8_t(~kAirborne); };
    if (air > kLongestAir || p.team != uint8_t(truck.moves)) return end(), void(p.markTick = 0);
    if (clearance >= resting + kDown) return;
    end();
    const Vec3 from = TakeoffPoint(p, truck.position.y);
    const float way = DistXZ(from, truck.position);
    const int dm = ToDm(way);
    if (air >= kShortestAir && way / air <= kFastest && dm >= kShortest && dm <= kFurthest)
        Land(ctx, slot, p, dm, from, truck.position);
}

void Mode::Land(Context& ctx, int slot, Participant& p, int dm, Vec3 from, Vec3 to) {
    const NetworkEventZone* const zone = Zone(ctx);
    const bool inBullseye = zone && zone->Contains(to), isChaser = p.standing < ctx.GetModeData(kMark);
    const int rated = dm * (100 + (inBullseye ? 25 : 0) + (isChaser ? 10 : 0)) / 100;
    const bool isOwnBest = rated > p.standing, isMark = rated > ctx.GetModeData(kMark);
    p.score = std::max(p.score, dm);
    p.standing = std::max(p.standing, rated);
    p.aux = rated;
    p.markTick = ctx.CurrentTick();
    p.role = uint8_t((inBullseye ? kInBullseye : 0) | (isChaser ? kChaser : 0) | (isOwnBest ? kOwnBest : 0));
    if (isMark) {
        ctx.SetModeData(kMark, rated);
        ctx.SetModeData(kHolder, slot + 1);
        ctx.SetModePoint(kMarkFrom, from);
        ctx.SetModePoint(kMarkTo, to);
    }
    ctx.BroadcastModeFx(kLandedFx, to, rated, slot + 256 * (p.role + (isMark ? kNewMark : 0)));
}

// Bots don't really jump: one that reaches the bullseye is taken to have jumped there.
void Mode::TryBotJump(Context& ctx, int slot, Participant& p, const EventTruck& truck) {
    constexpr float kRests = 9;
    const NetworkEventZone* const zone = Zone(ctx);
    if (IsAirborne(p) || !zone || !zone->Contains(truck.position) || ctx.Since(p.markTick) < kRests) return;
    const int dm = RoundToInt(float(Random::Shared().Range(100, 300)) * BotSkill(ctx, slot, 0.5f, 1));
    Vec3 way = truck.Forward();
    way.y = 0;
    const Vec3 from = truck.position - (Length(way) < 0.1f ? Vec3::Forward() : Normalise(way)) * (float(dm) / 10);
    p.aux2 = ToDm(from.x), p.aux3 = ToDm(from.z);
    Land(ctx, slot, p, dm, from, truck.position);
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant&) { return kZone.ForBots(ctx, 3); }

// ---- What players read

static std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("longestjump2min_" + std::string(key), english, arguments...);
}

std::string Mode::InUnits(int dm) { return GameUnits::LengthFromMetres(float(dm) / 10, 1); }

std::optional<Mode::Mark> Mode::TryGetMark(const Context& ctx) {
    const auto holder = ctx.TryGetParticipant(ctx.GetModeData(kHolder) - 1);
    const int dm = ctx.GetModeData(kMark);
    if (!holder || dm <= 0) return {};
    return Mark{*holder, dm, ctx.GetModePoint(kMarkFrom), ctx.GetModePoint(kMarkTo)};
}

std::string Mode::ObjectiveText() const { return Text("objective", "Jump anywhere. Land in the bullseye for +25%."); }
std::string Mode::WinConditionText() const { return Text("win", "Longest rated jump wins."); }
std::string Mode::NavLabel(const Context&, const Participant&) const { return Text("nav", "Land in the bullseye"); }

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (IsAirborne(self)) return Text("state_air", "In the air! Stick the landing");
    const auto mark = TryGetMark(ctx);
    if (!mark) return Text("state_first", "Hit a ramp! Land in the bullseye for +25%");
    if (mark->holder.SameAs(self)) return Text("state_yours", "You set the mark! Keep jumping");
    return Text("state_beat", "Beat {0}: {1}. You get +10%", ctx.GetParticipantName(mark->holder), InUnits(mark->dm));
}

std::string Mode::FormatRowValue(const Participant& p) const { return InUnits(p.standing); }
std::string Mode::ResultText(const Participant& p) const { return Text("result", "BEST JUMP {0}", InUnits(p.standing)); }

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto mark = TryGetMark(ctx);
    return mark && mark->holder.SameAs(p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const auto mark = TryGetMark(ctx);
    const bool mine = mark && self && mark->holder.SameAs(*self), chases = mark && self && !mine;
    w.SetHidden("lj-you", !self);
    w.SetHidden("lj-live", !self);
    w.SetHidden("lj-mark", !mark || mine);
    w.SetHidden("lj-hold", !mine);
    w.SetHidden("lj-need", !chases);
    w.SetHidden("lj-chaser", !chases);
    if (mark) {
        w.SetText("lj-mark-name", ctx.GetParticipantName(mark->holder));
        w.SetText("lj-mark-value", InUnits(mark->dm));
    }
    if (self) {
        w.SetText("lj-best", InUnits(self->standing));
        w.SetFill("lj-best-fill", float(self->standing) / float(std::max(mark ? mark->dm : 0, 1)));
        if (chases) w.SetText("lj-need", Text("need", "NEED +{0}", InUnits(std::max(mark->dm - self->standing, 1))));
        UpdateLive(w, ctx, *self);
    }
    const float left = kZone.SecondsToMove(ctx);
    w.SetHidden("lj-move", !kZone.WillMove(ctx));
    w.SetClass("lj-move", "lj__move--soon", left <= MovingZone::kPreview);
    w.SetText("lj-move-text", Text("moving", "BULLSEYE MOVES IN {0}s", int(std::ceil(left))));
    w.SetFill("lj-move-fill", left / MovingZone::kEvery);
}

void Mode::UpdateLive(EventWidget& w, const Context& ctx, const Participant& self) {
    constexpr float kFresh = 2.5f;
    const bool flies = IsAirborne(self), fresh = !flies && self.aux >= 1 && ctx.Since(self.markTick) <= kFresh;
    const bool inBullseye = fresh && self.role & kInBullseye;
    w.SetHidden("lj-live-air", !flies);
    w.SetHidden("lj-live-last", flies);
    w.SetClass("lj-live", "lj__live--air", flies);
    w.SetClass("lj-live", "lj__live--fresh", fresh);
    w.SetRole("lj-live", inBullseye ? EventRole::Objective : flies || fresh ? EventRole::You : EventRole::Neutral);
    w.SetHidden("lj-bull", !inBullseye);
    w.SetHidden("lj-pb", !fresh || !(self.role & kOwnBest));
    const auto at = flies ? TruckPos(ctx, self) : std::nullopt;
    w.SetText("lj-live-value", flies          ? InUnits(at ? ToDm(DistXZ(*at, TakeoffPoint(self, at->y))) : 0)
                               : self.aux < 1 ? "-"
                                              : InUnits(self.aux));
}

// ---- What players see

namespace {

class LongestJump2MinVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        outer_ = &Kit().Ring({}, Mode::kBullseye, EventRole::Objective);
        inner_ = &Kit().Ring({}, Mode::kBullseye * kInner, EventRole::Objective);
        beam_ = &Kit().Beam({}, EventRole::Objective, 25);
        moves_.emplace(Kit(), Mode::kBullseye);
        mark_ = &Kit().Line(EventRole::Leader, 0.8f);
        markLength_ = &Kit().Label({}, "", EventRole::Leader, 7);
        tape_ = &Kit().Line(EventRole::You, 0.5f);
        tapeLength_ = &Kit().Label({}, "", EventRole::You, 5);
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        for (EventVisual* const part : std::initializer_list<EventVisual*>{outer_, inner_, beam_}) part->SetVisible(zone);
        moves_->Tick(zone, kZone.Preview(Ctx()));
        untilLength_ -= seconds;
        ShowMark(zone ? Mode::TryGetMark(Ctx()) : std::nullopt);
        ShowTape(zone);
        if (!zone) return;

        outer_->Set(zone->center, zone->radius);
        inner_->Set(zone->center, zone->radius * kInner);
        beam_->SetPosition(zone->center);
    }

    void OnModeFx(uint8_t code, Vec3 at, int dm, int b) override {
        constexpr int kGreat = 150;
        if (code != Mode::kLandedFx) return;
        const auto who = Ctx().TryGetParticipant(b & 255);
        const bool local = who && Ctx().IsLocal(*who), inBullseye = b >> 8 & Mode::kInBullseye;
        const EventRole role = inBullseye ? EventRole::Objective : local ? EventRole::You : EventRole::Neutral;
        Kit().Pulse(at, inBullseye ? 10 : 6, role, 0.7f);
        if (b >> 8 & Mode::kNewMark) untilLength_ = kPop;  // the sign shows the same text
        Kit().Pop(at + Vec3{0, 3, 0}, "+" + Mode::InUnits(dm), role,
                  {.size = local ? 8.f : 5.f, .seconds = kPop, .rise = 4});
        if (dm >= kGreat && b >> 8 & Mode::kNewMark) Kit().Fireworks(at);
    }

private:
    static constexpr float kInner = 0.4f, kLift = 0.35f, kPop = 1.6f;

    static Vec3 OnGround(Vec3 at, float above = 20) {
        const auto ground = Ground::Below(at, above, 80);
        return (ground ? ground->point : at) + Vec3::Up() * kLift;
    }

    void ShowMark(const std::optional<Mode::Mark>& mark) {
        mark_->SetVisible(mark.has_value());
        markLength_->SetVisible(mark && untilLength_ <= 0);
        const bool mine = mark && Ctx().IsLocal(mark->holder);
        const int dm = mark ? mark->dm : -1;
        if (std::exchange(shownMark_, dm) == dm && mine == shownMine_) return;
        shownMine_ = mine;
        if (!mark) return;
        const Vec3 to = OnGround(mark->to);
        mark_->SetPoints(OnGround(mark->from), to);
        markLength_->SetPosition(to + Vec3{0, 3.5f, 0});
        markLength_->SetText(Mode::InUnits(dm));
        mark_->SetRole(mine ? EventRole::You : EventRole::Leader);
        markLength_->SetRole(mine ? EventRole::You : EventRole::Leader);
    }

    // Shows a measuring tape from where the player took off.
    void ShowTape(bool live) {
        const auto self = live ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const Transform* const truck = self && Mode::IsAirborne(*self) ? Kit().TruckOf(*self) : nullptr;
        tape_->SetVisible(truck);
        tapeLength_->SetVisible(truck);
        if (!truck) return;
        const Vec3 from = OnGround(Mode::TakeoffPoint(*self, truck->Position().y)), to = OnGround(truck->Position(), 0);
        tape_->SetPoints(from, to);
        tapeLength_->SetPosition(to + Vec3{0, 1.5f, 0});
        tapeLength_->SetText(Mode::InUnits(ToDm(EventModeBase::DistXZ(from, to))));
    }

    EventRing *outer_ = nullptr, *inner_ = nullptr;
    EventBeam* beam_ = nullptr;
    std::optional<MovingZoneVisuals> moves_;
    EventLine *mark_ = nullptr, *tape_ = nullptr;
    EventLabel *markLength_ = nullptr, *tapeLength_ = nullptr;
    int shownMark_ = -1;
    float untilLength_ = 0;  // seconds
    bool shownMine_ = false;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<LongestJump2MinVisuals>(); }

}  // namespace game
