#pragma once

#include <optional>
#include <vector>

#include "game/screens/customisation/truck_reward.h"

namespace game {

// The colours of cage and rods, and how the body sits on them.
class Reward_Chassis final : public CollectionTruckReward {
public:
    engine::Colour cageColor = engine::Colour::White(), linkRodColor = engine::Colour::White();
    float glossiness = 0.5f, specular = 0.5f;
    float bodyOffsetY = 0, bodyOffsetZ = 0;  // metres
    float bodyPitch = 0;                     // degrees
    float bodyNarrow = 0;                    // share of the body's width that it becomes narrower
    bool bodyFlipped = false;

    static inline constinit engine::Event<> onBodyMoved;  // raised when the player has moved the body

    std::string DataGuid() const override { return "reward_chassis"; }
    std::string DisplayName() const override { return "Chassis Colors"; }
    int TrucksToUnlock() const override { return 55; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { ShowTruck({-35, 12, 5.5f}); }

    static void Describe(engine::Type<Reward_Chassis>&);

private:
    void CreateRows(RowParent) override;
    void PlaceBody();

    std::vector<engine::Ref<engine::Transform>> targets_;  // everything drawn below these gets the colours
    std::optional<engine::Vec3> bodyBaseScale_;
};

// The finish of the body's paint, as multiples of what its material says.
class Reward_BodyPaint final : public TruckReward {
public:
    float gloss = 1, shine = 1;

    std::string DataGuid() const override { return "reward_body_paint"; }
    std::string DisplayName() const override { return "Body Paint"; }
    void ApplyPropertyChanges() override;
    void OnBodyRepainted() override { ApplyPropertyChanges(); }
    void FocusCamera() override { ShowTruck({-35, 12, 5.5f}); }

    static void Describe(engine::Type<Reward_BodyPaint>&);

private:
    void CreateRows(RowParent) override;
};

}  // namespace game
