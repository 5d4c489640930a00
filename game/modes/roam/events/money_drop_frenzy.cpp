#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. The first objective is the vault; the others are bundles and jackpots, whose `state` says
// what they are worth: a hidden one waits above to be dropped, one below 0 is about to be thrown out of a truck, one of 0 is free.
// Of a participant, `score` is what he has banked and `aux` what he carries, `aux2` until when he cannot be rammed again, `aux3`
// what he banked last and `markTick` when.
enum Data { kDropsAt, kStaged, kWaves };  // a tick, 0: no more will come; 0 or 1; so far
enum Point { kDrop };

constexpr int kBundles = 22, kJackpots = 2, kProps = kBundles + kJackpots;
constexpr int kWorth = 100, kJackpotWorth = 500, kBigLoad = 500;
constexpr float kVault = 8, kHigh = 35, kStagedFor = 3, kFrenzy = 20;
constexpr double kSpillEvery = 3;

enum class Fx : uint8_t {
    Grabbed = 1,  // a: worth; b: who
    Banked,       // the same
    Spilled,      // a: worth; b: who rammed
    Dropped
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("moneydropfrenzy_" + std::string(key), english, arguments...);
}
std::string Money(int amount) { return "$" + std::to_string(amount); }
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
Vec3 OpenGround(Vec3 wanted, Vec3 otherwise) {
    return Ground::SnapToOpenGround(wanted, otherwise) - Vec3::Up() * 1.5f;  // it has that above it
}

// Cash falls in waves. It counts once it is in the vault; until then, others can ram it out of a truck.
class MoneyDropFrenzyMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Grab falling cash and bank it at the vault. Ram carriers to spill theirs.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Most cash banked when time's up wins. Unbanked cash is lost.");
    }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context&) const override { return 18; }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override { ctx.SetModeData(kDropsAt, ctx.In(3)); }
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return self.aux < 1 ? Text("nav", "Grab the cash") : Text("nav_bank", "Bank at the vault");
    }
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override {
        return p.aux < 1 ? Money(p.score) : Money(p.score) + "  +" + std::to_string(p.aux);
    }
    std::string ResultText(const Participant& p) const override { return Text("result", "BANKED {0}", Money(p.score)); }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static bool IsStaged(const Context& ctx) { return ctx.IsActive() && ctx.GetModeData(kStaged); }
    static float SecondsToDrop(const Context& ctx) { return ctx.Until(ctx.GetModeData(kDropsAt)); }
    static NetworkEventProp* Cash(const Context& ctx, int i) { return Objective<NetworkEventProp>(ctx, i + 1); }
    static bool Lies(const NetworkEventProp* prop) { return prop && !prop->hidden && prop->state > 0; }

private:
    static bool Rammed(const Context& ctx, const Participant& p) { return ctx.CurrentTick() < p.aux2; }
    static int TopBanked(const Context&, const Participant* except = nullptr);
    static NetworkEventProp* FreeProp(const Context&, EventPropKind);  // nullptr: there is none
    static bool Stage(Context&, EventPropKind, Vec3 ground, int worth);
    static void StageWave(Context&, Vec3 vault, bool frenzy);
    static void RunDrops(Context&, Vec3 vault);
    static void ThrowSpilled(Context&);
    static void GrabAndBank(Context&, const NetworkEventZone& vault);
    static void TryRams(Context&);
    static void Spill(Context&, int victim, Vec3 at, int rammer);
    static std::optional<Vec3> NearestCash(const Context&, Vec3 from);

    int carriedBefore_ = 0;  // as the widget showed it last
};

const FreeroamEventCatalog::Entry<MoneyDropFrenzyMode> entry(FreeroamEventType::MoneyDropFrenzy);

using Mode = MoneyDropFrenzyMode;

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

// The first wave comes down around the vault, the others away from it. Each third one brings a jackpot.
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

// Half of it, but 100 at least. It flies off once the hidden props have come to the truck.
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

// A jackpot is worth twice the way.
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

// ---- What players see

class MoneyDropFrenzyVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        vault_ = &Kit().Ring({}, kVault, EventRole::Safe);
        vaultBeam_ = &Kit().Beam({}, EventRole::Safe, 25);
        vaultLabel_ = &Kit().Label({}, Text("vault", "VAULT"), EventRole::Safe, 8);
        drop_ = &Kit().Ring({}, kDropRing, EventRole::Objective);
        drop_->SetPulsing(true);
        dropBeam_ = &Kit().Beam({}, EventRole::Objective, 40);
        jackpotBeam_ = &Kit().Beam({}, EventRole::Objective, 20);
        jackpotLabel_ = &Kit().Label({}, Text("jackpot", "JACKPOT"), EventRole::Objective, 6);
        BuildSafe();
    }

    void Tick(float seconds) override {
        time_ += seconds;
        sinceDrop_ += seconds;
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        const auto self = zone ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const bool carries = self && self->aux > 0;
        vault_->SetVisible(zone);
        vaultLabel_->SetVisible(zone);
        vaultBeam_->SetVisible(carries);
        vault_->SetPulsing(carries);
        safe_->SetActive(zone);
        if (zone) {
            const Vec3 at = zone->center;
            vault_->Set(at, zone->radius);
            vaultLabel_->SetPosition(at + Vec3::Up() * 8.5f);
            vaultBeam_->SetPosition(at);
            safe_->GetTransform().SetPose(at + Vec3::Up() * 5.2f, Quat::AngleAxis(40 * time_, Vec3::Up()));
        }
        const bool drops = zone && (Mode::IsStaged(Ctx()) || (Ctx().IsActive() && sinceDrop_ < kStays));
        drop_->SetVisible(drops);
        dropBeam_->SetVisible(drops);
        if (drops) drop_->Set(Ctx().GetModePoint(kDrop), kDropRing), dropBeam_->SetPosition(Ctx().GetModePoint(kDrop));
        ShowCash(seconds, live);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        constexpr int kWorthFireworks = 1000;
        const bool own = b == Ctx().LocalSlot();
        const auto pop = [&](const char* sign, EventRole role, float size) {
            Kit().Pop(at + Vec3::Up() * 3, sign + Money(a), role, {.size = size, .seconds = 1.1f, .rise = 4});
        };
        switch (Fx(code)) {
            case Fx::Grabbed:
                Kit().Pulse(at, 3, own ? EventRole::You : EventRole::Objective, 0.4f);
                pop("+", own ? EventRole::You : EventRole::Neutral, 5);
                break;
            case Fx::Banked:
                Kit().Pulse(at, 1.6f * kVault, EventRole::Safe, 0.8f);
                pop("+", own ? EventRole::You : EventRole::Safe, 8);
                if (own && a >= kWorthFireworks) Kit().Fireworks(at + Vec3::Up() * 3);
                break;
            case Fx::Spilled:
                Kit().Pulse(at, 6, EventRole::Danger, 0.6f);
                pop("-", EventRole::Danger, 8);
                break;
            case Fx::Dropped:
                sinceDrop_ = 0;
                Kit().Pulse(at, 1.5f * kDropRing, EventRole::Objective, 1);
                break;
        }
    }

private:
    static constexpr float kDropRing = 9, kStays = 3;
    static constexpr Colour kGreen{0.25f, 0.72f, 0.3f}, kPale{0.78f, 0.92f, 0.72f}, kGold{1, 0.75f, 0.12f},
        kSteel{0.42f, 0.46f, 0.5f}, kDark{0.14f, 0.15f, 0.17f};

    void BuildSafe() {
        const char *const block = EventModels::kBlock, *const rod = EventModels::kRod;
        safe_ = &models_.Build("Vault", Kit().Root(),
                               {{block, {}, {3.4f, 3.4f, 3}, kSteel},
                                {block, {0, 0, 1.5f}, {2.8f, 2.8f, 0.15f}, kDark},
                                {rod, {0, 0.1f, 1.65f}, {1.4f, 0.12f, 1.4f}, kGold, {90, 0, 0}, 0.5f},
                                {block, {0, 0.1f, 1.85f}, {1.7f, 0.16f, 0.16f}, kSteel, {0, 0, 45}},
                                {block, {0, 0.1f, 1.85f}, {1.7f, 0.16f, 0.16f}, kSteel, {0, 0, -45}},
                                {rod, {0, 0, -1.5f}, {1.8f, 0.08f, 1.8f}, kGold, {90, 0, 0}, 0.5f},
                                {block, {-1.2f, -1.85f, 1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {1.2f, -1.85f, 1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {-1.2f, -1.85f, -1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {1.2f, -1.85f, -1}, {0.6f, 0.4f, 0.6f}, kDark}});
    }

    // Notes with a band around them; a jackpot is a chest full of gold.
    SceneObject* BuildCash(NetworkEventProp& prop) {
        const char* const block = EventModels::kBlock;
        Transform& parent = prop.GetTransform();
        if (prop.kind == EventPropKind::Crate)
            return &models_.Build("Jackpot", parent,
                                  {{block, {0, 0, 0}, {3, 1.6f, 2}, {0.45f, 0.22f, 0.08f}},
                                   {block, {0, 0.9f, 0}, {2.6f, 0.5f, 1.6f}, kGold, {}, 0.7f},
                                   {block, {0.5f, 1.2f, 0.2f}, {0.9f, 0.4f, 0.6f}, kGold, {0, 25, 12}, 0.7f},
                                   {block, {-0.5f, 1.2f, -0.1f}, {0.9f, 0.4f, 0.6f}, kGold, {0, -20, -9}, 0.7f},
                                   {block, {-1.1f, 0, 0}, {0.25f, 1.7f, 2.1f}, kGold},
                                   {block, {1.1f, 0, 0}, {0.25f, 1.7f, 2.1f}, kGold},
                                   {block, {0, 1.5f, -1.2f}, {3, 1.2f, 0.3f}, {0.45f, 0.22f, 0.08f}, {-25, 0, 0}}});
        return &models_.Build("Cash", parent,
                              {{block, {0, -0.28f, 0}, {2, 0.26f, 1}, kGreen, {0, 6, 0}, 0.45f},
                               {block, {0, 0, 0}, {2, 0.26f, 1}, kGreen, {0, -5, 0}, 0.45f},
                               {block, {0, 0.28f, 0}, {2, 0.26f, 1}, kGreen, {0, 3, 0}, 0.45f},
                               {block, {0, 0, 0}, {0.5f, 0.9f, 1.12f}, kPale, {}, 0.45f},
                               {EventModels::kRod, {0, 0.46f, 0}, {0.42f, 0.02f, 0.42f}, kGreen}});
    }

    // It comes down slowly enough to be seen, though it can be taken at once.
    void ShowCash(float seconds, bool live) {
        constexpr float kFall = 1.1f, kFrom = 28;
        looks_.Tick(Ctx(), seconds, [this](NetworkEventProp& prop) { return BuildCash(prop); });
        const NetworkEventProp* jackpot = nullptr;
        for (int i = 0; i < Context::kObjectives; i++) {
            const EventPropLooks::Look& look = looks_.all[std::size_t(i)];
            if (!look.object || look.prop->hidden) continue;
            const bool falls = sinceDrop_ < kFall && std::abs(look.shownFor - sinceDrop_) < 0.4f;
            const float left = falls ? 1 - sinceDrop_ / kFall : 0;
            look.object->GetTransform().SetLocalPose(
                Vec3::Up() * (1.1f + 0.2f * std::sin(3 * time_ + float(i)) + kFrom * left),
                Quat::Euler({12, std::fmod(70 * time_ + 50 * float(i), 360.f), 0}));
            if (!jackpot && look.prop->kind == EventPropKind::Crate && Mode::Lies(look.prop.Get()))
                jackpot = look.prop.Get();
        }
        jackpotBeam_->SetVisible(live && jackpot);
        jackpotLabel_->SetVisible(live && jackpot);
        if (!jackpot) return;
        jackpotBeam_->SetPosition(jackpot->position);
        jackpotLabel_->SetPosition(jackpot->position + Vec3::Up() * 6);
    }

    EventModels models_;
    EventPropLooks looks_;
    EventRing *vault_ = nullptr, *drop_ = nullptr;
    EventBeam *vaultBeam_ = nullptr, *dropBeam_ = nullptr, *jackpotBeam_ = nullptr;
    EventLabel *vaultLabel_ = nullptr, *jackpotLabel_ = nullptr;
    SceneObject* safe_ = nullptr;
    float time_ = 0, sinceDrop_ = kInfinity;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<MoneyDropFrenzyVisuals>(); }

}  // namespace
}  // namespace game
