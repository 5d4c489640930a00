#include "game/screens/designer/references/camera_capture_overlay.h"

#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/designer/references/picture_edits.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Overlay = AICameraCaptureOverlay;

Promise<std::optional<Image>> Overlay::Open() {
    std::vector<Webcam::Device> devices = Webcam::Devices();
    if (devices.empty()) {
        DialogUtil::ShowInfoDialog({"livery_no_camera_was_found_on_this", "No camera was found on this device."});
        Promise<std::optional<Image>> none;
        none.TrySet(std::nullopt);
        return none;
    }
    bool created = false;
    auto& overlay = Spawn<Overlay>(&created);
    if (created) overlay.devices_ = std::move(devices);
    return overlay.WaitForResult<std::optional<Image>>();
}

doc::PanelSettings* Overlay::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool Overlay::WireUI(doc::Element& root) {
    WireClick(root.Find<doc::Button>("cancel-btn"), [this] { Close(); });
    WireClick(root.Find<doc::Button>("switch-btn"), [this] { Film((device_ + 1) % devices_.size()); });
    WireClick(root.Find<doc::Button>("capture-btn"), [this] {
        if (!shown_) return;
        SoundManager::Play("TAP");
        SetResult<std::optional<Image>>(std::move(shown_));
        Close();
    });
    root.Find("switch-btn")->Class("hidden", devices_.size() < 2);
    Film(0);
    return true;
}

void Overlay::OnUnwire() {
    UXMLDialog::OnUnwire();
    camera_.reset();
    Destroy(texture_.Get());
}

void Overlay::Film(std::size_t device) {
    device_ = device;
    shown_.reset();
    camera_ = std::make_unique<Webcam>(devices_[device]);
}

void Overlay::OnUpdate() {
    UXMLDialog::OnUpdate();
    if (!camera_ || !Root()) return;
    if (const std::string failure = camera_->Failure(); !failure.empty()) {
        Log::Warning("[AICameraCaptureOverlay] " + devices_[device_].name + ": " + failure, this);
        camera_.reset();
        Close();
        return DialogUtil::ShowInfoDialog(
            {"livery_camera_failed", "The camera gives no pictures. Another program may be using it."});
    }
    std::optional<Image> next = camera_->Take();
    if (!next) return;
    shown_ = std::move(next);
    const bool fits = texture_ && texture_->Width() == shown_->width && texture_->Height() == shown_->height;
    if (fits) {
        texture_->Edit() = *shown_;
        texture_->Upload();
        return;
    }
    Destroy(texture_.Get());
    texture_ = &TextureOf("camera", *shown_);
    Root()->Find<doc::Image>("preview")->Set(doc::Picture(texture_.Get()), doc::Image::Fit::Crop);
}

void Overlay::Describe(Type<Overlay>& t) { t.Name("AICameraCaptureOverlay").Base<UXMLDialog>(); }

}  // namespace game
