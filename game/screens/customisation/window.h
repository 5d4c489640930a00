#pragma once

#include "game/editor/inspector/presets/asset_options.h"
#include "game/screens/customisation/truck_reward.h"

namespace game {

// A logo on the rear window, and on the largest pane of each side. It lies on the object of the body's glass.
class Reward_Window final : public TruckReward {
public:
    std::string textureKey = "Default";

    std::string DataGuid() const override { return "reward_window"; }
    std::string DisplayName() const override { return "Window"; }
    void ApplyPropertyChanges() override;
    void FocusCamera() override;

    static void Describe(engine::Type<Reward_Window>&);

private:
    void CreateRows(RowParent) override;

    engine::Ref<TexturePropertyOptions> textures_;
    engine::Vec3 sideLogo_, rearLogo_;  // z, y and size, in the mesh; size 0: there is no such pane
};

}  // namespace game
