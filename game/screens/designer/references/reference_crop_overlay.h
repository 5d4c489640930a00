#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/render/image.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/designer/paint/image_2d_paint_controller.h"
#include "game/screens/designer/paint/panel_map.h"

namespace game {

// The player makes a picture ready to be followed: they cut it, turn it, and wipe out what does not belong.
class AIReferenceCropOverlay final : public UXMLDialog {
public:
    struct CropSelection {
        engine::Rect normalized{0, 0, 1, 1};  // the chosen part of the edited picture, counted from the top
        bool isFullImage = true;
        std::optional<engine::Image> editedImage = {};  // nothing: the player didn't change the picture
    };

    // The pictures of panels only help the player to judge; they stay the caller's. Nothing chosen: the player cancelled.
    static engine::Promise<std::optional<CropSelection>> Open(const engine::Texture& picked, std::vector<PanelPicture> = {});
    // Does the same, and gives the picture as the player has left it.
    static engine::Task<std::optional<engine::Image>> Cut(engine::Ref<engine::Texture> picked,
                                                          std::vector<PanelPicture> = {});
    static void Describe(engine::Type<AIReferenceCropOverlay>&);

private:
    enum class Tool { Crop, EraseSmall, EraseLarge, Reveal };
    struct Grip {  // a handle of the frame
        int pointer;
        engine::Vec2 start;
        engine::Rect frame;
        int corner;  // 0 to 3 from the upper left, by rows; -1: the whole frame is moved
    };

    int PanelSortingOrder() const override { return 32100; }
    std::string DialogRootName() const override { return "overlay-root"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void Click(std::string_view button, std::function<void()>);
    void FillRail() const;
    void SetTool(Tool);
    void Turn();
    void Mirror(bool upsideDown);
    void ShowPicture();
    void Relayout();
    void ApplyFrame();
    void GripAt(doc::PointerDown&);
    void Drag(const doc::PointerMove&);
    void RefreshUndo() const;
    void Confirm();

    engine::Image picture_;  // the picture with all changes so far
    bool edited_ = false;
    std::vector<PanelPicture> panels_;
    engine::Ref<engine::Texture> display_;
    std::unique_ptr<Image2DPaintController> paint_;
    doc::Ptr<doc::Element> stage_, capture_;
    Tool tool_ = Tool::Crop;
    engine::Rect crop_{0, 0, 1, 1};  // part of the picture, counted from the top
    engine::Rect place_;             // where the stage shows the picture
    std::optional<Grip> grip_;
};

}  // namespace game
