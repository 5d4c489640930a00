#pragma once

#include <array>
#include <vector>

#include "game/data/records/upgrade_asset.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

// The colours of engine, intake, gearbox, shocks and pipes, and where the engine sits. Each tier of a part has colours of its
// own, which wait while another one is fitted. It lies on the object whose children are the mounts.
class Reward_PartUpgradeColors final : public SocialTruckReward {
public:
    using Colour = engine::Colour;
    using Levels = std::vector<Colour>;  // colours by tier; the template says what they are at first

    static constexpr int kLevels = 5;

    Levels engineColors1, engineColors2, engineColors3, engineColors4;
    Levels intakeColors1, intakeColors2, intakeColors3, intakeColors4;
    Levels transmissionColors1, transmissionColors2;
    Levels suspensionColors1, suspensionColors2, suspensionColors3, suspensionColors4, suspensionColors5;
    Levels exhaustColors1, exhaustColors2;
    float engineOffsetZ = 0, engineOffsetY = 0;  // metres
    bool engineFlipped = false;

    std::string DataGuid() const override { return "reward_PartUpgradeColors"; }
    std::string DisplayName() const override { return "Part Colors"; }
    int SocialPointsToUnlock() const override { return 50; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override { OnChangeCameraType(UpgradeType::Engine, true); }

    void OnAwake() override;
    static void Describe(engine::Type<Reward_PartUpgradeColors>&);

private:
    struct Fitted {
        engine::Ref<engine::Transform> object;
        int level = 0;
    };
    struct Mount {
        engine::Ref<engine::Transform> place;
        engine::Vec3 position;
        engine::Quat rotation;
    };

    std::string FeatureKey() const override { return "Parts Colors"; }
    void CreateRows(RowParent) override;
    void CreateColorRows(UpgradeType, RowParent);
    void UpdatePartUpgrade(int type, int index, engine::SceneObject& upgradeObject);
    void ApplyEnginePlacement() const;
    void OnChangeCameraType(UpgradeType, bool close);
    void OnCustomColorEnabled(bool mixing);

    std::vector<engine::Ref<engine::Transform>> suspensionPins_;  // the bolts below them take the fifth colour of the shocks

    std::array<Fitted, 5> fitted_;       // the fitted parts by type, from the engine to the suspension
    std::vector<Mount> engineMounts_;    // the mounts with the places where they were built
    std::vector<Levels> defaultColors_;  // the template's colours, by slot
    bool bodyWasHidden_ = false;         // whether it was hidden before the colour picker was opened
};

}  // namespace game
