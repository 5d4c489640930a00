#pragma once

#include <span>

#include "engine/render/image.h"
#include "game/online/levels/community_level_prop.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Pictures of what is being edited, without the editor's grid and markers. As a dialog it is a bar that waits while the player
// looks for a good view, without the editor's menus.
class ScreenshotUI final : public StoreDialog {
public:
    // The menu steps aside. A test drive closes both: what it knocks over must not be saved. With objects, these alone are seen,
    // and the view is the editor's own again afterwards.
    static void Open(StoreDialog& menu, std::function<void()> onConfirm,
                     std::span<const engine::Ref<engine::SceneObject>> objects = {});
    static bool IsOpen();
    static void Abandon();  // closes the bar, if it is open, and its menu

    static engine::Image TakeScreenshot();  // takes what the editor's camera sees

    // Takes the picture for the next save. For a level, it shows the view of the editor's camera; for a pack, only its
    // objects, from there or from a corner.
    static void TakeScreenshot(PublishedLevel&);
    static void TakeScreenshot(CommunityLevelProp&, std::span<const engine::Ref<engine::SceneObject>>, bool useActiveCamera);

    void OnUpdate() override;
    static void Describe(engine::Type<ScreenshotUI>&);

private:
    class Isolation;

    void Fill() override;
    void PlaceFrame();
    void OnUnwire() override;
    bool IsModal() const override { return false; }

    engine::Ref<StoreDialog> menu_;
    std::function<void()> onConfirm_;
    std::shared_ptr<Isolation> isolation_;
};

}  // namespace game
