#pragma once

#include "game/screens/customisation/truck_reward.h"

namespace engine {
class Light;
class Renderer;
}  // namespace engine

namespace game {

class Gadget;
class TruckBody;

// Lays a pool of light on the ground below its object. That fades as the ground gets further away.
class Underglow final : public engine::Behaviour {
public:
    float strength = 1;

    void OnLateUpdate() override;
    static void Describe(engine::Type<Underglow>&);

private:
    engine::Ref<engine::Renderer> pool_;
};

// Light under the truck.
class Reward_NeonLights final : public CollectionTruckReward {
public:
    bool neonLightsEnabled = false;
    engine::Colour neonlightsColor{0.5f, 0, 0, 1};
    int neonlightsIntensity = 25;  // above 10 only the colour gets brighter; at 25 it is as chosen

    std::string DataGuid() const override { return "reward_neonlights"; }
    std::string DisplayName() const override { return "Neon Lights"; }
    int TrucksToUnlock() const override { return 35; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { ShowTruck({-30, 6, 5, 1, false, {0, -0.6f, 0}}); }

    static void Describe(engine::Type<Reward_NeonLights>&);

private:
    void CreateRows(RowParent) override;

    engine::Ref<engine::Light> neonLights_;  // the tubes of light lie below its object
};

// A bar of lamps on the roof, or a single one, which the driver can set going.
class Reward_PatrolLight final : public SocialTruckReward {
public:
    bool patrolLightEnabled = false;
    engine::Colour leftLightColor{0, 0, 1, 1}, rightLightColor{1, 0, 0, 1};

    std::string DataGuid() const override { return "reward_PatrolLight"; }
    engine::List<engine::Transform*> LooseObjects() override { return {&GetTransform()}; }
    std::string DisplayName() const override { return "Patrol Lights"; }
    int SocialPointsToUnlock() const override { return 75; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { ChangeCameraMode(GetTransform(), kView); }

    void OnAwake() override;
    static void Describe(engine::Type<Reward_PatrolLight>&);

private:
    static constexpr View kView{90, 20, 4};

    void CreateRows(RowParent) override;
    void OnPatrolLights(bool on);

    engine::Ref<TruckBody> truckBody_;
    engine::Ref<Gadget> patrolLight_;
    engine::Ref<engine::Renderer> leftLight_, rightLight_, leftTint_, rightTint_;  // the lamps, and their glows
    bool singleLightMode_ = false;                                                 // there is only one lamp, the left one
    bool patrolLightDefaultState_ = false;  // state of the light while the player can't choose
    bool bodyHasLamps_ = false;             // whether the body has lamps of its own, like a police car
};

}  // namespace game
