#pragma once

#include <optional>

#include "engine/physics/query.h"
#include "engine/scene/behaviour.h"

namespace game {

class Drivetrain;
class Wheel;

// Makes a stub, a seized wheel or a bare rim look and sound dragged along the ground. It pushes nothing.
//     WheelScrapeSparks::Create("WheelStubScrape", mount, {.radius = 0.5f, .sparkAmount = 0.25f, .dustScale = 6});
class WheelScrapeSparks final : public engine::Behaviour {
public:
    struct Settings {
        float radius = 0.1f;  // metres from the followed object down to the ground
        float sparkAmount = 0, dustScale = 1;
        engine::Ref<Wheel> gate = {};  // knows the ground and the drive. Without one, all ground is soft
        bool smokeOnSpin = false;      // spinning on the spot scrapes too
        float sparkSizeScale = 1;
        bool localDustPuffs = false;  // true: puffs at the wheel take the place of the usual scrape dust
        float puffSizeScale = 1;
    };
    // Creates it as a child of `follow`
    static engine::SceneObject& Create(std::string name, engine::Transform& follow, const Settings&);
    void Init(engine::Transform& follow, const Settings&);

    void OnLateUpdate() override;

    static void Describe(engine::Type<WheelScrapeSparks>&);

private:
    void Scrape(engine::Vec3 point, engine::Vec3 direction, float speed, bool hard);
    // The ground below a wheel that runs on its rim; nothing for other wheels
    std::optional<engine::Hit> ProbeGround() const;
    engine::Vec3 ContactPoint(const std::optional<engine::Hit>& probe) const;
    bool Grounded(const std::optional<engine::Hit>& probe) const;
    bool OnHardSurface(const std::optional<engine::Hit>& probe) const;
    float DriveEffort() const;

    engine::Ref<engine::Transform> follow_;
    engine::Ref<Drivetrain> drive_;
    Settings settings_;
    float sparkCd_ = 0, dustCd_ = 0, burstCd_ = 0, soundCd_ = 0;  // seconds
    engine::Vec3 lastPos_;
};

}  // namespace game
