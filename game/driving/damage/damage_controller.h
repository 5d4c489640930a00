#pragma once

#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Body;
}

namespace game {

class CarController;
class DamageTarget;
class Wheel;

// Hears of everything that can hurt a truck, and knows how it stands.
class DamageController final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;

    // ---- Set by the template ----
    std::vector<Ref<Wheel>> wheels;  // front left, front right, rear left, rear right
    Ref<CarController> carController;

    bool failuresEnabled = false;  // mechanical failures may happen

    // ---- State ----
    int destroyedWheels = 0;                                                 // that are off the truck
    int hitCount = 0;                                                        // since the last repair
    bool onGroundBody = false, onGroundFront = false, onGroundBack = false;  // bodywork and axles, not tyres
    bool TouchesGround() const { return onGroundBody || onGroundFront || onGroundBack; }

    engine::Event<engine::Body&> OnRigidbodyCollision;
    engine::Event<> OnRepaired;

    // ---- The parts that dent ----
    void Add(DamageTarget&);
    void Remove(DamageTarget&);
    std::span<const Ref<DamageTarget>> Targets() const { return damageTargets; }
    float Total() const;  // 0 to 1, of the bodywork
    bool NeedsRepair() const;
    bool IsWorking() const { return destroyedWheels < 2; }
    CarController* Car() const;

    // ---- What happens to the truck ----
    void BodyCollision(const engine::Collision&);
    void BodyScrape(const engine::Collision&);
    void WheelSample(const Wheel&) {}                             // in each physics step
    void DriveSample(float rpmShare, float torque) {}             // the same
    void WheelCollision(const Wheel&, int layer, float power) {}  // a hard hit
    void ResetFailures();

    static void Describe(engine::Type<DamageController>&);

private:
    std::vector<Ref<DamageTarget>> damageTargets;
    double _nextBodyCollisionTime = 0, _nextBodyScrapeTime = 0;
};

}  // namespace game
