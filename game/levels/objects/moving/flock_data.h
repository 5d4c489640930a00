#pragma once

#include "game/editor/inspector/presets/asset_options.h"
#include "game/levels/objects/after_run.h"
#include "game/levels/objects/moving/previewed_data.h"

namespace engine {
class Flock;
}

namespace game {

// Chooses the kind of birds in a flock.
class FlockData final : public PreviewedData {
public:
    std::string flockTypeKey;
    engine::Ref<engine::Flock> flock;
    engine::Ref<GameObjectPropertyOptions> flockPresets;

    std::string DataGuid() const override { return "flock_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnAwake() override;
    static void Describe(engine::Type<FlockData>&);

private:
    void StepPreview() override;
    void OnPreviewChanged(bool running) override;
    void SendAway();  // removes the birds, which would hang in the air while time stands still in the editor

    std::string previousFlockTypeKey_;
    AfterEachRun afterRun_;
};

}  // namespace game
