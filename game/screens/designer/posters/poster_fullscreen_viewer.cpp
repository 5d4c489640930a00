#include "game/screens/designer/posters/poster_fullscreen_viewer.h"

#include "engine/types/type.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"

using namespace engine;

namespace game {

void PosterFullscreenViewer::Open(Texture& texture) {
    bool created = false;
    auto& viewer = Spawn<PosterFullscreenViewer>(&created);
    if (created) viewer.texture_ = &texture;
}

doc::PanelSettings* PosterFullscreenViewer::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool PosterFullscreenViewer::WireUI(doc::Element& root) {
    const auto image = root.Find("viewer-image"), all = root.Find("viewer-root");
    if (!image || !all) return false;
    LocalizeTree(root);
    if (texture_) {
        const float height = 740;
        image->Inline()
            .BackgroundImage(doc::Picture(texture_.Get()))
            .Height(height)
            .Width(height * float(texture_->Width()) / float(texture_->Height()));
    }
    WireCallback<doc::PointerDown>(all, [this](doc::PointerDown&) { Close(); });
    WireCallback<doc::PointerDown>(image, [](doc::PointerDown& e) { e.Stop(); });
    WireClick(root.Find<doc::Button>("close-btn"), [this] { Close(); });
    return true;
}

void PosterFullscreenViewer::Describe(Type<PosterFullscreenViewer>& t) {
    t.Name("PosterFullscreenViewer").Base<UXMLDialog>();
}

}  // namespace game
