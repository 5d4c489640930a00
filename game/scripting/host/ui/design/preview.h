#pragma once

#include "engine/render/image.h"
#include "engine/render/render_texture.h"
#include "engine/ui/doc/document.h"
#include "game/scripting/host/session.h"
#include "game/scripting/host/ui/design/markup_text.h"
#include "game/scripting/host/ui/view_content.h"

namespace game {

// A document of a script as it looks on a screen of any size, drawn where no player sees it. Its texts are samples until
// ShowLive. Main thread.
class UiPreview {
public:
    UiPreview(const UiFiles&, const std::string& file, engine::Size screen);  // throws the first UiDiagnostic
    UiPreview(const UiPreview&) = delete;
    ~UiPreview();

    bool ShowLive(ModSession*);               // the values that its script has now. False: it does not run
    bool IsReady();                           // it was laid out and drawn. Ask once a frame
    engine::Image Picture() const;            // clear where nothing lies. Empty: this game draws nothing
    std::vector<engine::Rect> Boxes() const;  // places of its elements, in shares of the screen
    StyleChanges Place(int element, const engine::Rect& box) const;  // see PlacedAt

    std::shared_ptr<ViewContent> content;

private:
    const std::string script_;
    engine::Ref<engine::RenderTexture> target_;
    engine::Ref<engine::ui::doc::PanelSettings> panel_;
    engine::Ref<engine::ui::doc::Document> document_;
    bool isShown_ = false;
};

}  // namespace game
