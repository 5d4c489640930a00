#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"
#include "game/modes/roam/events/firework_weapons.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context. Its objectives are crates; the `state` of a hidden one says from which tick it is there
// again. Of a participant, `role` is his weapon, `aux` its rounds, `aux2` when he fired last, `aux3` his hits, and `markTick` when
// he was hit last.
enum Data { kBounty };  // the only leader, once he has 2 points: slot + 1

constexpr double kShield = 2, kReload = 0.7, kCrateBack = 8;  // seconds
constexpr uint8_t kFire = 1;

enum class Fx : uint8_t {
    Shot =
        1,  // where it went. a: who, and 256 for each number of his weapon, and 65536 for that of the bounty; b: a bit for each hit
    Pickup  // a: who; b: the weapon
};

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("fireworkshootout_" + std::string(key), english, arguments...);
}
Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }

// Crates hold fireworks, trucks aim with their nose, and each hit is a point. Two for the leader.
class FireworkShootoutMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Grab crates for fireworks, then blast rival trucks.");
    }
    std::string WinConditionText() const override {
        return Text("win_points", "Most points wins. Hit the bounty for double!");
    }
    float ActiveSeconds() const override { return 90; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    Quat GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const override {
        const Vec3 to = Flat(ctx.EventCenter() - GetStartPosition(ctx, joinIndex, joinCount));
        return Length(to) > 0.1f ? Quat::Look(to) : Quat();
    }

    void Setup(Context&) override;
    void OnActiveStart(Context& ctx) override {
        UpdateJoined(ctx, [](Participant& p) { p.role = uint8_t(FireworkWeapon::Rocket), p.aux = 1; });
    }
    void Tick(Context&) override;
    void OnParticipantAction(Context&, int slot, uint8_t action, int) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override {
        return IsArmed(self) ? Text("nav_hunt", "Hunt a rival!") : Text("nav_grab", "Grab a weapon");
    }
    std::optional<Vec3> NavPoint(const Context& ctx, const Participant& self) const override { return WhereTo(ctx, self); }
    std::string FormatRowValue(const Participant& p) const override { return Text("pts", "{0} pts", p.score); }
    std::string ResultText(const Participant& p) const override {
        return Text("result", "{0} pts · {1} hits", p.score, p.aux3);
    }
    EventRole RoleOf(const Context& ctx, const Participant& p) const override {
        return IsBounty(ctx, p) ? EventRole::Leader : IsShielded(ctx, p) ? EventRole::Safe : EventRole::Neutral;
    }
    void BindWidget(EventWidget& w, Context& ctx) override {
        w.Click("fwk-fire", [&ctx] { ctx.SendModeAction(kFire); });
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static FireworkWeapon WeaponOf(const Participant& p) { return FireworkWeapon(p.role); }
    static bool IsArmed(const Participant& p) { return p.role && p.aux >= 1; }
    static bool IsShielded(const Context& ctx, const Participant& p) {
        return p.markTick && ctx.CurrentTick() - p.markTick < ctx.SecondsToTicks(kShield);
    }
    struct Targets {
        int all = 0, nearest = -1;  // a bit for each slot; a slot
    };
    static Targets FindTargets(const Context&, const Participant& shooter, const EventTruck&);
    static std::optional<Vec3> NearestCrate(const Context&, Vec3 from);

private:
    static bool IsBounty(const Context& ctx, const Participant& p) {
        const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
        return bounty && bounty->SameAs(p);
    }
    static bool Rests(const Context& ctx, const Participant& p, double seconds) {
        return p.aux2 && ctx.CurrentTick() - p.aux2 < ctx.SecondsToTicks(seconds);
    }
    static Vec3 WhereTo(const Context&, const Participant&);
    static void TryPickup(Context&, int slot);
    static int FindBounty(const Context&);
    static void BotsFire(Context&);
    static void Fire(Context&, int slot, const EventTruck&);
};

const FreeroamEventCatalog::Entry<FireworkShootoutMode> entry(FreeroamEventType::FireworkShootout);

using Mode = FireworkShootoutMode;

// ---- The game

// Crates stand in two rings.
void Mode::Setup(Context& ctx) {
    const Vec3 centre = ctx.StartAnchor();
    const float radius = std::clamp(ctx.EventRadius(), 40.f, 70.f);
    ctx.SetEventArea(centre, radius);
    const struct {
        int count;
        float radius, turn;
    } rings[] = {{3, 0.3f, 0}, {5, 0.7f, 36}};
    for (const auto& ring : rings)
        for (int i = 0; i < ring.count; i++) {
            const Quat way = Quat::AngleAxis(float(i) * 360 / float(ring.count) + ring.turn, Vec3::Up());
            const Vec3 at = Ground::SnapToOpenGround(centre + way * Vec3::Forward() * ring.radius * radius, centre);
            SpawnProp(ctx, at - Vec3::Up() * 1.5f, EventPropKind::Crate, EventRole::Objective, 1.8f);
        }
}

void Mode::Tick(Context& ctx) {
    for (int i = 0; i < ctx.ObjectiveCount(); i++)
        if (auto* const crate = Objective<NetworkEventProp>(ctx, i);
            crate && crate->hidden && ctx.CurrentTick() >= crate->state)
            crate->SetHidden(false);
    for (const int slot : ctx.JoinedSlots()) TryPickup(ctx, slot);
    ctx.SetModeData(kBounty, FindBounty(ctx) + 1);
    BotsFire(ctx);
}

void Mode::TryPickup(Context& ctx, int slot) {
    constexpr float kReach = 2.5f;
    Participant p = *ctx.TryGetParticipant(slot);
    const auto at = IsArmed(p) ? std::nullopt : TruckPos(ctx, p);
    for (int i = 0; at && i < ctx.ObjectiveCount(); i++) {
        auto* const crate = Objective<NetworkEventProp>(ctx, i);
        if (!crate || !crate->Touches(*at, kReach)) continue;
        crate->SetHidden(true);
        crate->state = ctx.In(kCrateBack);
        const FireworkWeapon weapon = FireworkWeapons::Random();
        p.role = uint8_t(weapon);
        p.aux = FireworkWeapons::Stats(weapon).rounds;
        ctx.SetParticipant(slot, p);
        return ctx.BroadcastModeFx(uint8_t(Fx::Pickup), crate->position, slot, int(weapon));
    }
}

int Mode::FindBounty(const Context& ctx) {
    int bounty = -1, best = 1;
    for (const int slot : ctx.JoinedSlots()) {
        const int score = ctx.TryGetParticipant(slot)->score;
        if (score == best) bounty = -1;
        if (score > best) best = score, bounty = slot;
    }
    return bounty;
}

Mode::Targets Mode::FindTargets(const Context& ctx, const Participant& shooter, const EventTruck& truck) {
    const FireworkWeapon weapon = WeaponOf(shooter);
    Targets targets;
    float nearest = kInfinity;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto at = p.SameAs(shooter) || IsShielded(ctx, p) ? std::nullopt : TruckPos(ctx, p);
        const float distance = at ? FireworkWeapons::Hits(weapon, truck.position, truck.Forward(), *at) : -1;
        if (distance < 0) continue;
        targets.all |= 1 << slot;
        if (distance < nearest) nearest = distance, targets.nearest = slot;
    }
    if (FireworkWeapons::Stats(weapon).singleTarget && targets.all) targets.all = 1 << targets.nearest;
    return targets;
}

// What it does to the trucks it hits is up to the visuals.
void Mode::Fire(Context& ctx, int slot, const EventTruck& truck) {
    constexpr float kMissesAt = 0.6f;  // share of its range
    Participant shooter = *ctx.TryGetParticipant(slot);
    const FireworkWeapon weapon = WeaponOf(shooter);
    const FireworkWeaponStats& stats = FireworkWeapons::Stats(weapon);
    const Targets targets = FindTargets(ctx, shooter, truck);
    const auto first = stats.singleTarget ? ctx.TryGetParticipant(targets.nearest) : std::nullopt;
    const Vec3 ahead = truck.position + FireworkWeapons::FlatForward(truck.Forward()) * stats.range * kMissesAt;
    const Vec3 impact = stats.lobbed ? FireworkWeapons::LobPoint(weapon, truck.position, truck.Forward())
                        : first      ? TruckPos(ctx, *first).value_or(ahead)
                                     : ahead;
    const int bounty = ctx.GetModeData(kBounty);
    for (int other = 0; other < Context::kParticipants; other++) {
        auto p = targets.all & 1 << other ? ctx.TryGetParticipant(other) : std::nullopt;
        if (!p) continue;
        p->markTick = ctx.CurrentTick();
        ctx.SetParticipant(other, *p);
        shooter.aux3++;
        shooter.score += other + 1 == bounty ? 2 : 1;
    }
    shooter.standing = shooter.score;
    shooter.aux2 = ctx.CurrentTick();
    if (--shooter.aux <= 0) shooter.aux = 0, shooter.role = uint8_t(FireworkWeapon::None);
    ctx.SetParticipant(slot, shooter);
    ctx.BroadcastModeFx(uint8_t(Fx::Shot), impact + Vec3::Up(), slot + 256 * int(weapon) + 65536 * bounty, targets.all);
}

void Mode::OnParticipantAction(Context& ctx, int slot, uint8_t action, int) {
    const auto p = ctx.TryGetParticipant(slot);
    if (action != kFire || !ctx.IsActive() || !p || !p->Has(Flag::Joined) || p->Has(Flag::Away | Flag::Eliminated)) return;
    const auto truck = IsArmed(*p) && !Rests(ctx, *p, kReload) ? ctx.TruckOf(*p) : std::nullopt;
    if (truck) Fire(ctx, slot, *truck);
}

// ---- Bots

void Mode::BotsFire(Context& ctx) {
    constexpr double kThinksEvery = 0.25, kRests = 1.4, kChance = 0.4;
    const int every = std::max(ctx.SecondsToTicks(kThinksEvery), 1);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant bot = *ctx.TryGetParticipant(slot);
        if ((slot + ctx.CurrentTick()) % every || !bot.IsBot() || !IsArmed(bot) || Rests(ctx, bot, kRests)) continue;
        const auto truck = ctx.TruckOf(bot);
        if (truck && FindTargets(ctx, bot, *truck).all && Random::Shared().Share() < kChance) Fire(ctx, slot, *truck);
    }
}

std::optional<Vec3> Mode::NearestCrate(const Context& ctx, Vec3 from) {
    std::optional<Vec3> best;
    for (int i = 0; i < ctx.ObjectiveCount(); i++)
        if (const auto* const crate = Objective<NetworkEventProp>(ctx, i);
            crate && !crate->hidden && (!best || Distance(from, crate->position) < Distance(from, *best)))
            best = crate->position;
    return best;
}

// To a crate, or after the nearest rival; after the bounty when he is not much farther.
Vec3 Mode::WhereTo(const Context& ctx, const Participant& p) {
    constexpr float kWorth = 1.5f;
    const auto at = TruckPos(ctx, p);
    if (!at) return ctx.EventCenter();
    if (!IsArmed(p)) return NearestCrate(ctx, *at).value_or(ctx.EventCenter());
    const auto rival =
        NearestTruck(ctx, *at, [&](const Participant& other) { return !other.SameAs(p) && !IsShielded(ctx, other); });
    if (!rival) return ctx.EventCenter();
    const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
    const auto prey = bounty && !bounty->SameAs(p) ? TruckPos(ctx, *bounty) : std::nullopt;
    return prey && DistXZ(*prey, *at) < kWorth * DistXZ(rival->truck.position, *at) ? *prey : rival->truck.position;
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) { return BotTarget(WhereTo(ctx, bot)).Ramming(); }

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!IsArmed(self)) return Text("grab_crate", "Grab a crate for fireworks!");
    const auto bounty = ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
    if (!bounty) return Text("status_aim", "Point your truck at a rival and FIRE!");
    return bounty->SameAs(self)
               ? Text("status_bounty_you", "You're the bounty! Rivals score double on you")
               : Text("status_bounty_target", "{0} is the bounty: hit them for double!", ctx.GetParticipantName(*bounty));
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr std::string_view kPips[] = {"fwk-pip-0", "fwk-pip-1", "fwk-pip-2", "fwk-pip-3"};
    constexpr std::string_view kIcons[] = {"fwk__icon--rocket", "fwk__icon--mortar", "fwk__icon--candle",
                                           "fwk__icon--spread"};
    w.SetHidden("fwk-root", !self);
    if (!self) return;
    const bool armed = IsArmed(*self);
    const auto truck = armed && ctx.IsActive() ? ctx.TruckOf(*self) : std::nullopt;
    const int aimed = truck ? FindTargets(ctx, *self, *truck).all : 0;
    w.SetClass("fwk-fire", "dimmed", !truck);
    w.SetRole("fwk-fire", aimed ? EventRole::Enemy : EventRole::You);
    w.SetHidden("fwk-lock", !aimed);
    w.SetHidden("fwk-bounty", !(aimed << 1 & 1 << ctx.GetModeData(kBounty)) || !ctx.GetModeData(kBounty));
    w.SetHidden("fwk-wanted", !IsBounty(ctx, *self));
    w.SetText("fwk-weapon", armed ? FireworkWeapons::Name(WeaponOf(*self)) : Text("empty", "NO AMMO"));
    for (int i = 0; i < 4; i++) {
        w.SetClass("fwk-icon", kIcons[i], armed && self->role == i + 1);
        w.SetHidden(kPips[i], !armed || i >= FireworkWeapons::Stats(WeaponOf(*self)).rounds);
        w.SetClass(kPips[i], "fwk__pip--on", i < self->aux);
    }
    w.SetClass("fwk-ammo", "fwk__ammo--empty", !armed);
    w.SetFill("fwk-reload-fill", !armed ? 0 : !self->aux2 ? 1 : ctx.Since(self->aux2) / float(kReload));
}

// ---- What players see

constexpr Colour kRed{0.9f, 0.13f, 0.1f}, kWhite{0.95f, 0.95f, 0.9f}, kYellow{1, 0.78f, 0.12f}, kBlue{0.15f, 0.35f, 0.9f},
    kWood{0.55f, 0.34f, 0.15f}, kDarkWood{0.33f, 0.19f, 0.08f};

class FireworkShootoutVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        arena_ = &Kit().Ring({}, 1, EventRole::Neutral);
        arena_->SetAlpha(0.45f);
        lob_ = &Kit().Ring({}, 1, EventRole::Neutral);
        aim_ = &Kit().Line(EventRole::Neutral, 0.35f);
        crateBeam_ = &Kit().Beam({}, EventRole::Objective, 25);
    }

    void Tick(float seconds) override {
        time_ += seconds;
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        if (live) arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        ShowCrates(seconds, live);
        ShowRacks(live);
        const auto self = Ctx().IsActive() ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const auto truck = self && self->Has(Flag::Joined) ? Ctx().TruckOf(*self) : std::nullopt;
        const auto crate = truck && !Mode::IsArmed(*self) ? Mode::NearestCrate(Ctx(), truck->position) : std::nullopt;
        crateBeam_->SetVisible(crate.has_value());
        if (crate) crateBeam_->SetPosition(*crate);
        ShowAim(truck && Mode::IsArmed(*self) ? &*truck : nullptr, self);
        std::erase_if(flights_, [&](Flight& flight) { return !Fly(flight, seconds); });
        std::erase_if(sparks_, [&](Spark& spark) { return !Glow(spark, seconds); });
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        if (code == uint8_t(Fx::Shot)) return ShowShot(at, a & 255, FireworkWeapon(a >> 8 & 255), (a >> 16) - 1, b);
        if (code != uint8_t(Fx::Pickup)) return;
        Kit().Pulse(at, 4, EventRole::Objective, 0.6f);
        if (a == Ctx().LocalSlot())
            Kit().Pop(at + Vec3::Up() * 3, FireworkWeapons::Name(FireworkWeapon(b)), EventRole::You, kPop);
    }

private:
    static constexpr float kHigh = 1.4f;
    static constexpr EventWorldKit::PopLook kPop{6, 1.1f, 2.5f};
    struct Flight {
        SceneObject* rocket;
        EventLine* trail;
        Vec3 from, to;
        float arc, age = 0;
    };
    struct Spark {
        EventLine* line;
        Vec3 from, way;
        float age = 0;
    };

    // A rocket with a stick, pointing ahead.
    SceneObject& BuildRocket(Transform& parent, Colour colour) {
        const char* const rod = EventModels::kRod;
        return models_.Build("Rocket", parent,
                             {{rod, {0, 0, 0}, {0.5f, 0.7f, 0.5f}, colour, {90, 0, 0}, 0.5f},
                              {EventModels::kBall, {0, 0, 0.75f}, {0.5f, 0.5f, 0.9f}, kYellow, {}, 0.5f},
                              {rod, {0, 0, 0.15f}, {0.54f, 0.12f, 0.54f}, kWhite, {90, 0, 0}, 0.5f},
                              {rod, {0, -0.25f, -0.9f}, {0.08f, 0.9f, 0.08f}, kWood, {90, 0, 0}}});
    }

    SceneObject* BuildCrate(NetworkEventProp& prop) {
        const char* const block = EventModels::kBlock;
        SceneObject& crate = models_.Build("FireworkCrate", prop.GetTransform(),
                                           {{block, {0, 0.8f, 0}, {2.3f, 1.5f, 2.3f}, kWood},
                                            {block, {0, 1.5f, 1.1f}, {2.5f, 0.3f, 0.3f}, kDarkWood},
                                            {block, {0, 1.5f, -1.1f}, {2.5f, 0.3f, 0.3f}, kDarkWood},
                                            {block, {1.1f, 1.5f, 0}, {0.3f, 0.3f, 2.5f}, kDarkWood},
                                            {block, {-1.1f, 1.5f, 0}, {0.3f, 0.3f, 2.5f}, kDarkWood},
                                            {block, {0, 0.15f, 0}, {2.5f, 0.3f, 2.5f}, kDarkWood}});
        const struct {
            Vec3 at, turn;
            Colour colour;
        } rockets[] = {{{0.5f, 2, 0.4f}, {-78, 40, 0}, kRed},
                       {{-0.5f, 2.1f, 0.3f}, {-80, -60, 0}, kBlue},
                       {{0, 2.2f, -0.5f}, {-82, 170, 0}, kRed}};
        for (const auto& one : rockets)
            BuildRocket(crate.GetTransform(), one.colour).GetTransform().SetLocalPose(one.at, Quat::Euler(one.turn));
        return &crate;
    }

    void ShowCrates(float seconds, bool live) {
        constexpr float kRing = 3.3f;
        looks_.Tick(Ctx(), seconds, [this](NetworkEventProp& prop) { return BuildCrate(prop); });
        for (std::size_t i = 0; i < rings_.size(); i++) {
            const EventPropLooks::Look& look = looks_.all[i];
            const bool shown = live && look.object && !look.prop->hidden;
            if (!rings_[i] && shown) rings_[i] = &Kit().Ring({}, kRing, EventRole::Objective);
            if (rings_[i]) rings_[i]->SetVisible(shown);
            if (!shown) continue;
            rings_[i]->Set(look.prop->position, kRing);
            const float grown = std::min(look.shownFor / 0.3f, 1.f);
            look.object->GetTransform().SetLocalScale(Vec3::One() * grown * (1.05f + 0.05f * std::sin(4 * time_)));
        }
    }

    // Who is armed carries a rocket on his roof.
    void ShowRacks(bool live) {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto who = live ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const Transform* const truck = who && Mode::IsArmed(*who) ? Kit().TruckOf(*who) : nullptr;
            SceneObject*& rack = racks_[std::size_t(slot)];
            if (rack) rack->SetActive(truck);
            if (!truck) continue;
            if (!rack) rack = &BuildRocket(Kit().Root(), slot % 2 ? kBlue : kRed);
            const bool own = Ctx().IsLocal(*who);  // his camera is near
            rack->GetTransform().SetPose(truck->Position() + truck->Up() * (own ? 2.5f : 3), truck->Rotation());
            rack->GetTransform().SetLocalScale(Vec3::One() * (own ? 0.7f : 1.4f));
        }
    }

    void ShowAim(const EventTruck* truck, const std::optional<Participant>& self) {
        constexpr float kMoved = 0.75f;
        const FireworkWeapon weapon = truck ? Mode::WeaponOf(*self) : FireworkWeapon::None;
        const FireworkWeaponStats& stats = FireworkWeapons::Stats(weapon);
        lob_->SetVisible(truck && stats.lobbed);
        aim_->SetVisible(truck && !stats.lobbed);
        if (!truck) return;
        const Mode::Targets targets = Mode::FindTargets(Ctx(), *self, *truck);
        const EventRole role = targets.all ? EventRole::Enemy : EventRole::Neutral;
        if (stats.lobbed) {
            const Vec3 at = FireworkWeapons::LobPoint(weapon, truck->position, truck->Forward());
            if (Distance(at, lobAt_) > kMoved) lob_->Set(lobAt_ = at, stats.blastRadius);
            lob_->SetRole(role);
            lob_->SetPulsing(targets.all);
            return;
        }
        const auto rival = Ctx().TryGetParticipant(targets.nearest);
        const auto there = rival ? EventModeBase::TruckPos(Ctx(), *rival) : std::nullopt;
        const Vec3 ahead = truck->position + FireworkWeapons::FlatForward(truck->Forward()) * stats.range;
        aim_->SetPoints(truck->position + Vec3::Up() * kHigh, there.value_or(ahead) + Vec3::Up() * kHigh);
        aim_->SetRole(role);
    }

    void ShowShot(Vec3 impact, int slot, FireworkWeapon weapon, int bounty, int hits) {
        const FireworkWeaponStats& stats = FireworkWeapons::Stats(weapon);
        const auto shooter = Ctx().TryGetParticipant(slot);
        const Transform* const truck = shooter ? Kit().TruckOf(*shooter) : nullptr;
        const Vec3 from = truck ? truck->Position() : impact;
        const EventRole role = slot == Ctx().LocalSlot() ? EventRole::You : EventRole::Enemy;
        Launch(from + Vec3::Up() * 3, impact, role, stats.lobbed ? 9 : 1.5f);
        if (stats.lobbed) Kit().Pulse(impact, stats.blastRadius, EventRole::Danger, 0.7f);
        for (int i = 0; i < Context::kParticipants; i++) {
            const auto victim = hits & 1 << i ? Ctx().TryGetParticipant(i) : std::nullopt;
            const Transform* const there = victim ? Kit().TruckOf(*victim) : nullptr;
            if (!there) continue;
            const Vec3 at = there->Position();
            if (!stats.lobbed && !stats.singleTarget) Launch(from + Vec3::Up() * 3, at + Vec3::Up(), role, 2);
            Kit().Pulse(at, 5, EventRole::Danger, 0.5f);
            Kit().Pop(at + Vec3::Up() * 3, i == bounty ? "+2" : "+1",
                      i == bounty              ? EventRole::Leader
                      : i == Ctx().LocalSlot() ? EventRole::Danger
                                               : role,
                      kPop);
            const Vec3 away = Flat(at - (stats.lobbed ? impact : from));
            Kit().Push(
                Ctx().TryGetParticipantTruck(*victim),
                ((Length(away) < 0.1f ? -there->Forward() : Normalise(away)) * 0.7f + Vec3::Up() * 0.3f) * stats.knockback);
        }
    }

    void Launch(Vec3 from, Vec3 to, EventRole role, float arc) {
        flights_.push_back({&BuildRocket(Kit().Root(), kRed), &Kit().Line(role, 0.5f), from, to, arc});
    }

    // It bursts where it arrives.
    bool Fly(Flight& flight, float seconds) {
        constexpr float kLasts = 0.3f, kTail = 0.35f, kStep = 0.05f;
        const auto at = [&](float share) {
            return Lerp(flight.from, flight.to, share) + Vec3::Up() * 4 * flight.arc * share * (1 - share);
        };
        const float share = (flight.age += seconds) / kLasts;
        if (share >= 1) {
            Burst(flight.to);
            Destroy(flight.rocket);
            flight.trail->Destroy();
            return false;
        }
        const Vec3 way = at(share) - at(share - kStep);
        flight.rocket->GetTransform().SetPose(at(share), Length(way) > 0.01f ? Quat::Look(way) : Quat());
        const Vec3 tail[] = {at(std::max(share - kTail, 0.f)), at(std::max(share - kTail / 2, 0.f)), at(share)};
        flight.trail->SetPoints(tail);
        return true;
    }

    void Burst(Vec3 at) {
        constexpr int kRays = 14;
        constexpr Colour kColours[] = {kYellow, kRed, {0.3f, 0.9f, 1}, {0.5f, 1, 0.35f}};
        const Colour colour = kColours[Random::Shared().Range(0, 4)];
        Kit().Fireworks(at);
        for (int i = 0; i < kRays; i++) {
            EventLine& line = Kit().Line(EventRole::You, 0.35f);
            line.SetColour(i % 3 ? colour : kWhite);
            Vec3 way = Random::Shared().OnSphere();
            way.y = std::abs(way.y);
            sparks_.push_back({&line, at, way * Random::Shared().Range(5.f, 8.f)});
        }
    }

    static bool Glow(Spark& spark, float seconds) {
        constexpr float kLasts = 0.7f, kFalls = 3;
        const float share = (spark.age += seconds) / kLasts;
        if (share >= 1) return spark.line->Destroy(), false;
        const auto at = [&](float t) {
            return spark.from + spark.way * (1 - (1 - t) * (1 - t)) - Vec3::Up() * kFalls * t * t;
        };
        spark.line->SetPoints(at(std::max(share - 0.25f, 0.f)), at(share));
        return true;
    }

    EventModels models_;
    EventPropLooks looks_;
    EventRing *arena_ = nullptr, *lob_ = nullptr;
    std::array<EventRing*, 8> rings_ = {};  // around crates
    EventLine* aim_ = nullptr;
    EventBeam* crateBeam_ = nullptr;
    std::array<SceneObject*, Context::kParticipants> racks_ = {};
    std::vector<Flight> flights_;
    std::vector<Spark> sparks_;
    Vec3 lobAt_;
    float time_ = 0;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<FireworkShootoutVisuals>(); }

}  // namespace
}  // namespace game
