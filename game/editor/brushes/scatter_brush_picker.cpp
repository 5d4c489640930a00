#include "game/editor/brushes/scatter_brush_picker.h"

#include "engine/core/log.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

void ScatterBrushPicker::OpenPicker() {
    if (popup_) return ClosePicker();
    if (!brush) brush = Get<PropScatterBrush>();
    if (!brush || !brush->brushes)
        return Log::Warning("[ScatterBrushPicker] No ScatterBrushOptions assigned — nothing to pick.", this);
    popup_ = AssetsAPI::Instantiate<TabbedPresetOptionPopup>(PopupAssetKey);
    if (!popup_) return;

    brush->SetEnabled(false);
    popup_->title->text = Language::GetTranslation({"scatter_brush", "Scatter"});
    popup_->onSelection.Add(this, &ScatterBrushPicker::OnPresetChosen);
    popup_->onApply.Add(this, &ScatterBrushPicker::ClosePicker);
    popup_->onCancel.Add(this, &ScatterBrushPicker::ClosePicker);
    popup_->applyButton->GetObject().SetActive(false);  // not needed, since a choice closes the list
    popup_->SetupTabs({brush->brushes}, 0);
    popup_->SetSelectedItem(brush->brushes->TryFind(brush->brushKey));
    selectionLock_ = ObjectSelector::LockSelection();
}

void ScatterBrushPicker::OnPresetChosen(const std::string& key) {
    brush->brushKey = key;
    ClosePicker();
}

// Lets the brush work again, even after Cancel, since its tool is still chosen.
void ScatterBrushPicker::ClosePicker() {
    selectionLock_.Dispose();
    if (const Ref popup = std::exchange(popup_, {})) Destroy(&popup->GetObject());
    if (brush) brush->SetEnabled(true);
}

void ScatterBrushPicker::Describe(Type<ScatterBrushPicker>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.ScatterBrushPicker").Base<Behaviour>();
    t.Field("m_brush", &ScatterBrushPicker::brush);
    t.Method("OpenPicker", &ScatterBrushPicker::OpenPicker);
}

}  // namespace game
