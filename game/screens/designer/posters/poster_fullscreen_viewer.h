#pragma once

#include "engine/render/texture.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// A poster over the whole screen.
class PosterFullscreenViewer final : public UXMLDialog {
public:
    static void Open(engine::Texture&);  // the texture still belongs to the caller
    static void Describe(engine::Type<PosterFullscreenViewer>&);

private:
    int PanelSortingOrder() const override { return 32200; }
    std::string DialogRootName() const override { return "viewer-root"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;

    engine::Ref<engine::Texture> texture_;
};

}  // namespace game
