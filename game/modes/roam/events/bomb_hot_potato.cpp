#include "game/modes/roam/events/bomb_hot_potato.h"

#include <algorithm>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game::bomb_hot_potato {

static const FreeroamEventCatalog::Entry<BombHotPotatoMode> entry(FreeroamEventType::BombHotPotato);

using Mode = BombHotPotatoMode;

// ---- The game

void Mode::Tick(Context& ctx) {
    const bool live = State(ctx) == Bomb::Live;
    int holder = live ? FlagHolderSlot(ctx, Flag::IsIt) : -1;
    for (int slot = 0; slot < Context::kParticipants; slot++)  // no others have the bomb, not even players who have left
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

// Gives the bomb to another player if its holder has left. They get a little more time.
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

// The nearest truck in front of the holder.
int Mode::FindThrowTarget(const Context& ctx, int holder) {
    constexpr float kAhead = 0.5f;  // cosine of the largest angle between the truck's nose and the target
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
    // runs away from the bomb, or along the edge if that would lead out of the area
    if (danger && DistXZ(*at, *danger) <= kFear) {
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
    return receiver ? std::optional(receiver->truck.position) : std::nullopt;  // the others have no target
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

}  // namespace game::bomb_hot_potato
