#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/framework/core/token_bucket.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

class CameraRotate;
class RuntimeDroneCamera;
class Menu;
class Run;

// These use the camera that circles the player's truck.
void OpenPhotoScreen(std::function<void()> then, const std::vector<Menu*>& inThePhoto);
void OfferPhotos(Run&, std::function<void(bool)> showDisplays = {});  // shows a button for photos until the run is over

// Stops the game, lets the player turn the camera round the truck, and takes a photo of it. After a run that was
// recorded it offers the replay too.
class PostRunScreen final : public UXMLDialog {
public:
    // `photoMenus` are seen in the photo. `onDone` runs when the player goes on; after it, the game is as it was.
    static void Open(std::function<void()> onDone, CameraRotate&, const std::vector<Menu*>& photoMenus);
    static void Dismiss();  // closes the screen, but the game stays paused
    static bool IsShowing() { return bool(instance_); }

    void Done();
    void OnUpdate() override;

    static void Describe(engine::Type<PostRunScreen>&);

private:
    int PanelSortingOrder() const override { return 30000; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;
    void OnShow() override { PoseForPhoto(false); }
    void OnHide() override { PoseForPhoto(true); }
    bool OnBackRequested() override { return drone_ ? FlyDrone(false) : Done(), true; }

    void ShowReplay(doc::Element& root);
    void FlyDrone(bool);
    void PoseForPhoto(bool);
    void ShowPhotoMenus(bool) const;
    engine::Task<> SharePhotoAsync();

    static inline engine::Ref<PostRunScreen> instance_;

    std::function<void()> onDone_;
    engine::Ref<CameraRotate> rotate_;
    engine::Ref<RuntimeDroneCamera> drone_;  // only set while the player flies it
    std::string previousCamera_;
    TokenBucket::Token hideDriveHud_;
    std::vector<engine::Ref<Menu>> photoMenus_;
};

}  // namespace game
