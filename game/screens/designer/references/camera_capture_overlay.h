#pragma once

#include <optional>
#include <vector>

#include "engine/app/webcam.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// What a camera sees, in full size, until the player takes the picture or goes back.
class AICameraCaptureOverlay final : public UXMLDialog {
public:
    // Nothing: the player went back, or has been told that there is no camera.
    static engine::Promise<std::optional<engine::Image>> Open();
    void OnUpdate() override;
    static void Describe(engine::Type<AICameraCaptureOverlay>&);

private:
    int PanelSortingOrder() const override { return 32100; }
    std::string DialogRootName() const override { return "overlay-root"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;
    void Film(std::size_t device);

    std::vector<engine::Webcam::Device> devices_;
    std::size_t device_ = 0;
    std::unique_ptr<engine::Webcam> camera_;
    std::optional<engine::Image> shown_;
    engine::Ref<engine::Texture> texture_;
};

}  // namespace game
