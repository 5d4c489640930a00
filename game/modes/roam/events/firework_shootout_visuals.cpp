#include "game/modes/roam/events/firework_shootout.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/render/camera.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game::firework_shootout {

using Mode = FireworkShootoutMode;

namespace {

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

    // Players who are armed carry a rocket on their truck's roof.
    void ShowRacks(bool live) {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto who = live ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const Transform* const truck = who && Mode::IsArmed(*who) ? Kit().TruckOf(*who) : nullptr;
            SceneObject*& rack = racks_[std::size_t(slot)];
            if (rack) rack->SetActive(truck);
            if (!truck) continue;
            if (!rack) rack = &BuildRocket(Kit().Root(), slot % 2 ? kBlue : kRed);
            const bool own = Ctx().IsLocal(*who);  // the player's own camera is near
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

    // The rocket bursts where it arrives.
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
        constexpr int kRays = 24;
        constexpr Colour kColours[] = {kYellow, kRed, {0.3f, 0.9f, 1}, {0.5f, 1, 0.35f}};
        const Colour colour = kColours[Random::Shared().Range(0, 4)];
        Kit().Fireworks(at);
        for (int i = 0; i < kRays; i++) {
            EventLine& line = Kit().Line(EventRole::You, 0.08f);
            line.SetColour(i % 3 ? colour : kWhite);
            Vec3 way = Random::Shared().OnSphere();
            way.y = std::abs(way.y);
            sparks_.push_back({&line, at, way * Random::Shared().Range(5.f, 8.f)});
        }
    }

    static bool Glow(Spark& spark, float seconds) {
        constexpr float kLasts = 0.7f, kFalls = 3;
        constexpr float kTooNear = 5;  // metres; a closer burst would hide the truck that was hit from its own driver
        const float share = (spark.age += seconds) / kLasts;
        if (share >= 1) return spark.line->Destroy(), false;
        const auto at = [&](float t) {
            return spark.from + spark.way * (1 - (1 - t) * (1 - t)) - Vec3::Up() * kFalls * t * t;
        };
        const Vec3 tail = at(std::max(share - 0.25f, 0.f)), head = at(share);
        const Camera* const camera = Camera::Main();
        const auto isNear = [&](Vec3 end) { return camera && Distance(end, camera->GetTransform().Position()) < kTooNear; };
        spark.line->SetVisible(!isNear(tail) && !isNear(head));
        spark.line->SetPoints(tail, head);
        return true;
    }

    EventModels models_;
    EventPropLooks looks_;
    EventRing *arena_ = nullptr, *lob_ = nullptr;
    std::array<EventRing*, 8> rings_ = {};  // rings around the crates
    EventLine* aim_ = nullptr;
    EventBeam* crateBeam_ = nullptr;
    std::array<SceneObject*, Context::kParticipants> racks_ = {};
    std::vector<Flight> flights_;
    std::vector<Spark> sparks_;
    Vec3 lobAt_;
    float time_ = 0;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<FireworkShootoutVisuals>(); }

}  // namespace game::firework_shootout
