#include "game/qa/board/debug_chip.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/hidden.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/panel_order.h"

using namespace engine;

namespace game {

static Ref<SnagwireDebugChip> chip;

void SnagwireDebugChip::Show(std::function<void()> disconnect) {
    if (chip) return;
    SceneObject& host = SceneObject::Create("Snagwire_DebugChip");
    host.KeepAcrossLoads();
    chip = &host.Add<SnagwireDebugChip>();
    chip->disconnect_ = std::move(disconnect);
}

void SnagwireDebugChip::Hide() {
    if (chip) Destroy(&chip->GetObject());
}

doc::Document* SnagwireDebugChip::ResolveDocument() { return &GetObject().Add<doc::Document>(); }
doc::PanelSettings* SnagwireDebugChip::CreatePanelSettings() {
    // above all else, since players must always be able to send visitors away
    return &UIPanelSettingsFactory::Create(PanelOrder::kHighestDialog + 2);
}
void SnagwireDebugChip::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/SnagwireDebugChip");
}

bool SnagwireDebugChip::WireUI(doc::Element& root) {
    const auto pill = root.Find<doc::Button>("chip");
    if (!pill) return false;
    LocalizeTree(root);
    ui::NeverHide(*root.OnPanel());  // visitors may hide the interface, but not this
    WireClick(pill, [this] {
        const std::function<void()> disconnect = disconnect_;
        Hide();
        disconnect();
    });
    return true;
}

void SnagwireDebugChip::Describe(Type<SnagwireDebugChip>& t) { t.Name("SnagwireDebugChip").Base<UXMLController>(); }

}  // namespace game
