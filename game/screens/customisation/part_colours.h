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
    using Levels = std::vector<Colour>;  // by tier; the template says what they are at first

    static constexpr int kLevels = 5;

    Levels m_engineColors1, m_engineColors2, m_engineColors3, m_engineColors4;
    Levels m_intakeColors1, m_intakeColors2, m_intakeColors3, m_intakeColors4;
    Levels m_transmissionColors1, m_transmissionColors2;
    Levels m_suspensionColors1, m_suspensionColors2, m_suspensionColors3, m_suspensionColors4, m_suspensionColors5;
    Levels m_exhaustColors1, m_exhaustColors2;
    float m_engineOffsetZ = 0, m_engineOffsetY = 0;  // metres
    bool m_engineFlipped = false;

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

    std::vector<engine::Ref<engine::Transform>> suspensionPins;  // the bolts below them take the fifth colour of the shocks

    std::array<Fitted, 5> m_fitted;     // by type, from engine to suspension
    std::vector<Mount> m_engineMounts;  // as they were built
    std::vector<Levels> defaultColors;  // by slot
    bool m_bodyWasHidden = false;       // before a colour was opened
};

}  // namespace game
