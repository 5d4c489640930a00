#pragma once

#include <optional>

#include "engine/core/task.h"
#include "game/editor/cameras/camera_flight.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The player flies a drone to where each of some cameras shall stand.
class CameraPositionsEditingUI final : public UXMLController {
public:
    using Cameras = std::vector<CameraProperties>;

    // Lets the player place cameras, beginning with number `index`. Gives the new positions, or the old ones if the player
    // quits.
    static engine::Task<Cameras> EditCameras(LanguageKey title, bool previewBetweenPositions, int index, Cameras,
                                             engine::Ref<engine::SceneObject> lookAt = {});

    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<CameraPositionsEditingUI>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void Choose(int index);
    void Save();
    void Preview();
    void ShowPreviewing(bool);

    LanguageKey title_;
    bool hasPreview_ = false;
    Cameras cameraProperties_;
    int selectedIndex_ = 0;
    engine::Ref<RuntimeDroneCamera> droneCamera_;
    engine::Promise<bool> keep_;
};

}  // namespace game
