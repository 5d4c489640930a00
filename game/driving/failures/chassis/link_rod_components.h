#pragma once

#include <functional>

#include "game/driving/failures/wheels/tyre_pose.h"

namespace engine {
class Body;
}

namespace game {

// Holds a rod askew whose mesh can't be bent. It counts on the truck to aim the rod anew in each frame.
class LinkRodBend final : public engine::Behaviour {
public:
    void OnLateUpdate() override;

    static void Describe(engine::Type<LinkRodBend>&);
};

// A wheel that its rods no longer hold: it toes out and flaps ever more wildly, the sooner the faster it spins.
class LinkRodWheelFlail final : public TyreMover {
public:
    // `onBreak` is called when it breaks off. This component ends then
    void Init(Wheel&, float toeSign, float breakLoad, std::function<void()> onBreak);

    void OnLateUpdate() override;

    static void Describe(engine::Type<LinkRodWheelFlail>&);

private:
    float toeSign_ = 1, load_ = 0, breakLoad_ = 1, phase_ = 0;
    std::function<void()> onBreak_;
};

// A bent rod binds: while the axle moves against the chassis at that corner, both are held back and shaken.
class LinkRodBindJudder final : public engine::Behaviour {
public:
    void Init(engine::Body& axle, engine::Body& chassis, engine::Vec3 corner);  // `corner` is in the axle's space

    void OnPhysics() override;

    static void Describe(engine::Type<LinkRodBindJudder>&);

private:
    engine::Ref<engine::Body> axle_, chassis_;
    engine::Vec3 corner_;
    float phase_ = 0;
};

}  // namespace game
