#include "game/modes/roam/events/money_drop_frenzy.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/scene/transform.h"
#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game::money_drop_frenzy {

static const FreeroamEventCatalog::Entry<MoneyDropFrenzyMode> entry(FreeroamEventType::MoneyDropFrenzy);

using Mode = MoneyDropFrenzyMode;

static Vec3 OpenGround(Vec3 wanted, Vec3 otherwise) {
    return Ground::SnapToOpenGround(wanted, otherwise) -
           Vec3::Up() * 1.5f;  // SnapToOpenGround gives a place 1.5 m above the ground
}

// ---- Waves

void Mode::Setup(Context& ctx) {
    const Vec3 centre = ctx.StartAnchor();
    const float radius = std::clamp(ctx.EventRadius(), 35.f, 60.f);
    SetupZone(ctx, centre, kVault, EventPalette::Of(EventRole::Safe));
    ctx.SetEventArea(centre, radius);
    for (int i = 0; i < kProps; i++) {
        const bool bundle = i < kBundles;
        NetworkEventProp* const prop = SpawnProp(ctx, centre, bundle ? EventPropKind::Orb : EventPropKind::Crate,
                                                 EventRole::Objective, bundle ? 0.8f : 1.3f);
        if (prop) prop->SetHidden(true), prop->state = 0;
    }
}

NetworkEventProp* Mode::FreeProp(const Context& ctx, EventPropKind kind) {
    for (int i = 0; i < kProps; i++)
        if (NetworkEventProp* const prop = Cash(ctx, i); prop && prop->kind == kind && prop->hidden && prop->state == 0)
            return prop;
    return nullptr;
}

bool Mode::Stage(Context& ctx, EventPropKind kind, Vec3 ground, int worth) {
    NetworkEventProp* const prop = FreeProp(ctx, kind);
    if (!prop) return false;
    prop->MoveTo(ground + Vec3::Up() * kHigh);
    prop->state = worth;
    return true;
}

// The first wave comes down around the vault, the others away from it. Each third of these brings a jackpot.
void Mode::StageWave(Context& ctx, Vec3 vault, bool frenzy) {
    constexpr int kTries = 9, kFirst = 8, kOthers = 6;
    constexpr float kFromLast = 25, kFromVault = 23, kFirstRing = 12, kSpread = 9;
    const int wave = ctx.GetModeData(kWaves), times = frenzy ? 2 : 1, bundles = wave ? kOthers : kFirst;
    const Vec3 last = ctx.GetModePoint(kDrop);
    Vec3 drop = vault;
    for (int i = 0; wave && i < kTries && (i == 0 || DistXZ(drop, last) < kFromLast || DistXZ(drop, vault) < kFromVault);
         i++)
        drop = ctx.PickRandomGroundPoint(ctx.EventRadius());
    ctx.SetModePoint(kDrop, drop);
    const float turn = Random::Shared().Range(0.f, 1.f);
    for (int i = 0; i < bundles; i++) {
        const float angle = 2 * std::numbers::pi_v<float> * (turn + float(i) / kFirst);
        const Vec2 by = wave ? Random::Shared().InCircle() * kSpread : Vec2{std::cos(angle), std::sin(angle)} * kFirstRing;
        if (!Stage(ctx, EventPropKind::Orb, OpenGround(drop + Vec3{by.x, 0, by.y}, drop), kWorth * times)) break;
    }
    if (wave && wave % 3 == 0) Stage(ctx, EventPropKind::Crate, OpenGround(drop, drop), kJackpotWorth * times);
}

void Mode::RunDrops(Context& ctx, Vec3 vault) {
    constexpr float kEvery = 12, kHurried = 5, kTooLate = 4;
    const int due = ctx.GetModeData(kDropsAt);
    if (!due) return;
    if (!ctx.GetModeData(kStaged)) {
        if (SecondsToDrop(ctx) > kStagedFor) return;
        const float left = ctx.PhaseSecondsRemaining() - SecondsToDrop(ctx);
        if (left < kTooLate) return ctx.SetModeData(kDropsAt, 0);
        StageWave(ctx, vault, left <= kFrenzy);
        return ctx.SetModeData(kStaged, 1);
    }
    if (ctx.CurrentTick() < due) return;
    int dropped = 0;
    for (int i = 0; i < kProps; i++) {
        NetworkEventProp* const prop = Cash(ctx, i);
        if (!prop || !prop->hidden || prop->state <= 0) continue;
        prop->MoveTo(prop->position - Vec3::Up() * kHigh);
        prop->SetHidden(false);
        dropped++;
    }
    const bool hurried = ctx.PhaseSecondsRemaining() - kEvery <= kFrenzy;
    ctx.SetModeData(kStaged, 0);
    ctx.SetModeData(kWaves, ctx.GetModeData(kWaves) + 1);
    ctx.SetModeData(kDropsAt, due + ctx.SecondsToTicks(hurried ? kHurried : kEvery));
    ctx.BroadcastModeFx(uint8_t(Fx::Dropped), ctx.GetModePoint(kDrop), dropped);
}

// ---- Cash in hand

void Mode::Tick(Context& ctx) {
    const NetworkEventZone* const vault = Zone(ctx);
    if (!vault) return;
    RunDrops(ctx, vault->center);
    ThrowSpilled(ctx);
    GrabAndBank(ctx, *vault);
    TryRams(ctx);
}

int Mode::TopBanked(const Context& ctx, const Participant* except) {
    int top = 0;
    for (const int slot : ctx.JoinedSlots(true))
        if (const Participant p = *ctx.TryGetParticipant(slot); !(except && except->SameAs(p))) top = std::max(top, p.score);
    return top;
}

// Who is behind banks half as much again.
void Mode::GrabAndBank(Context& ctx, const NetworkEventZone& vault) {
    constexpr float kReach = 2.6f;
    const int top = TopBanked(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        const auto at = TruckPos(ctx, p);
        for (int i = 0; at && i < kProps; i++) {
            NetworkEventProp* const prop = Cash(ctx, i);
            if (!Lies(prop) || !prop->Touches(*at, kReach)) continue;
            const int worth = prop->state;
            p.aux += worth;
            prop->SetHidden(true);
            prop->state = 0;
            ctx.BroadcastModeFx(uint8_t(Fx::Grabbed), prop->position, worth, slot);
        }
        if (at && p.aux >= 1 && vault.Contains(*at)) {
            const int amount = p.score < top ? p.aux * 3 / 2 : p.aux;
            p.score += amount;
            p.aux = 0;
            p.aux3 = amount;
            p.markTick = ctx.CurrentTick();
            ctx.BroadcastModeFx(uint8_t(Fx::Banked), *at, amount, slot);
        }
        p.standing = p.score;
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

void Mode::TryRams(Context& ctx) {
    constexpr float kNear = 5, kFast = 7, kStraight = 0.5f;
    for (const int victim : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(victim);
        const auto at = p.aux > 0 && !Rammed(ctx, p) ? TruckPos(ctx, p) : std::nullopt;
        if (!at) continue;
        for (const int rammer : ctx.JoinedSlots()) {
            const auto truck = rammer == victim ? std::nullopt : ctx.TruckOf(*ctx.TryGetParticipant(rammer));
            const Vec3 to = truck ? Flat(*at - truck->position) : Vec3(), moves = truck ? Flat(truck->velocity) : Vec3();
            if (!truck || Length(to) > kNear || Length(moves) < kFast || Dot(Normalise(moves), Normalise(to)) < kStraight)
                continue;
            Spill(ctx, victim, *at, rammer);
            break;
        }
    }
}

// The victim loses half of it, but at least 100. It flies off once the hidden props have come to the truck.
void Mode::Spill(Context& ctx, int victim, Vec3 at, int rammer) {
    Participant p = *ctx.TryGetParticipant(victim);
    const int amount = std::max(std::min(p.aux, 100), p.aux / 2), parts = std::min((amount + 99) / 100, 3);
    int placed = 0;
    for (int i = 0; i < parts; i++) {
        NetworkEventProp* const prop = FreeProp(ctx, EventPropKind::Orb);
        if (!prop) break;
        const int share = i + 1 < parts ? amount / parts : amount - placed;
        prop->MoveTo(at);
        prop->state = -share;
        placed += share;
    }
    if (!placed) return;
    p.aux -= placed;
    p.aux2 = ctx.In(kSpillEvery);
    ctx.SetParticipant(victim, p);
    ctx.BroadcastModeFx(uint8_t(Fx::Spilled), at, placed, rammer);
}

void Mode::ThrowSpilled(Context& ctx) {
    constexpr float kThere = 1;
    for (int i = 0; i < kProps; i++) {
        NetworkEventProp* const prop = Cash(ctx, i);
        const bool waits = prop && prop->hidden && prop->state < 0;
        if (!waits || Distance(prop->GetTransform().Position(), prop->position) > kThere) continue;
        const Vec3 way = Quat::AngleAxis(Random::Shared().Range(0.f, 360.f), Vec3::Up()) * Vec3::Forward();
        prop->MoveTo(OpenGround(prop->position + way * Random::Shared().Range(6.f, 11.f), prop->position));
        prop->state = -prop->state;
        prop->SetHidden(false);
    }
}

// ---- Bots

// The nearest cash, where a jackpot may be twice as far away.
std::optional<Vec3> Mode::NearestCash(const Context& ctx, Vec3 from) {
    std::optional<Vec3> best;
    float nearest = kInfinity;
    for (int i = 0; i < kProps; i++) {
        const NetworkEventProp* const prop = Cash(ctx, i);
        if (!Lies(prop)) continue;
        const float distance = DistXZ(prop->position, from) * (prop->kind == EventPropKind::Crate ? 0.5f : 1);
        if (distance < nearest) nearest = distance, best = prop->position;
    }
    return best;
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr int kWorthRamming = 200;
    const NetworkEventZone* const vault = Zone(ctx);
    const Vec3 home = vault ? vault->center.Get() : ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at) return home;
    const float way = DistXZ(*at, home);
    const auto cash = NearestCash(ctx, *at);
    const int greed = 400 + 100 * (std::max(SlotOf(ctx, bot), 0) & 3);
    if (bot.aux >= 1 && (bot.aux >= greed || ctx.PhaseSecondsRemaining() < way / 12 + 8 || !cash ||
                         (bot.aux >= 300 && DistXZ(*cash, *at) > way)))
        return home;
    if (cash) return BotTarget(*cash).Ramming();
    const auto carrier =
        NearestTruck(ctx, *at, [&](const Participant& p) { return !p.SameAs(bot) && p.aux >= kWorthRamming; });
    if (carrier) return BotTarget(carrier->truck.position).Ramming();
    return IsStaged(ctx) ? ctx.GetModePoint(kDrop) : home;
}

// ---- What players read

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = TruckPos(ctx, self);
    const auto cash = at && self.aux < 1 ? NearestCash(ctx, *at) : std::nullopt;
    if (cash) return cash;
    return self.aux < 1 && IsStaged(ctx) ? ctx.GetModePoint(kDrop) : ctx.EventCenter();
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    constexpr float kLastCall = 10;
    const float left = ctx.PhaseSecondsRemaining();
    if (ctx.IsActive()) {
        if (Rammed(ctx, self)) return Text("state_rammed", "Rammed! Your cash spilled. Grab it back");
        if (self.aux >= 1 && left <= kLastCall)
            return Text("state_lastcall", "Bank it or lose it! {0}s left", int(std::ceil(left)));
        if (self.aux >= 1) return Text("state_carry", "Carrying {0}. Bank it at the vault!", Money(self.aux));
        if (IsStaged(ctx))
            return Text("state_drop", "Cash drop in {0}s. Race to the beam!", int(std::ceil(SecondsToDrop(ctx))));
    }
    return Text("state_grab", "Grab the cash! Ram carriers to make them spill");
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.aux >= kBigLoad) return ctx.IsLocal(p) ? EventRole::You : EventRole::Enemy;
    const auto leader = ctx.TryGetParticipant(LeaderSlot(ctx));
    return p.score > 0 && leader && leader->SameAs(p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr double kShowsBanked = 2;
    const auto rival = Rival(ctx, self);
    const int most = std::max(TopBanked(ctx), 1);
    w.SetHidden("mdf-you", !self);
    w.SetHidden("mdf-you-line", !self);
    if (self) {
        w.SetText("mdf-carry-value", Money(self->aux));
        w.SetClass("mdf-carry", "mdf__carry--empty", self->aux == 0);
        w.SetClass("mdf-carry", "mdf__carry--big", self->aux >= kBigLoad);
        w.SetClass("mdf-carry-value", "mdf__pop", self->aux > std::exchange(carriedBefore_, self->aux));
        w.SetText("mdf-bank-value", Money(self->score));
        w.SetText("mdf-you-cash", Money(self->score));
        w.SetFill("mdf-you-fill", float(self->score) / float(most));
    }
    w.SetHidden("mdf-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->score > self->score;
        w.SetText("mdf-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("mdf-rival-cash", Money(rival->score));
        w.SetFill("mdf-rival-fill", float(rival->score) / float(most));
        w.SetClass("mdf-rival", "mdf__line--leads", leads);
        w.SetRole("mdf-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    const bool active = ctx.IsActive(), drops = active && ctx.GetModeData(kDropsAt);
    w.SetHidden("mdf-drop", !drops);
    if (drops) {
        w.SetClass("mdf-drop", "mdf__drop--soon", IsStaged(ctx));
        w.SetText("mdf-drop-text", Text("drop_in", "CASH DROP IN {0}", int(std::ceil(SecondsToDrop(ctx)))));
        w.SetFill("mdf-drop-fill", IsStaged(ctx) ? SecondsToDrop(ctx) / kStagedFor : 1);
    }
    const bool banked = self && self->markTick && ctx.Since(self->markTick) < kShowsBanked;
    w.SetHidden("mdf-catchup", !self || !active || self->score >= TopBanked(ctx, self));
    w.SetHidden("mdf-frenzy", !active || ctx.PhaseSecondsRemaining() > kFrenzy);
    w.SetHidden("mdf-spilled", !self || !Rammed(ctx, *self));
    w.SetHidden("mdf-banked", !banked);
    if (banked) w.SetText("mdf-banked", "+" + Money(self->aux3));
}

}  // namespace game::money_drop_frenzy
