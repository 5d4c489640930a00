#include "game/editor/brushes/scatter_brush_picker.h"

#include "engine/core/log.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Brushes {

void ScatterBrushPicker::OpenPicker() {
    if (m_popup) return ClosePicker();
    if (!m_brush) m_brush = Get<PropScatterBrush>();
    if (!m_brush || !m_brush->m_brushes)
        return Log::Warning("[ScatterBrushPicker] No ScatterBrushOptions assigned — nothing to pick.", this);
    m_popup = AssetsAPI::Instantiate<Inspector::TabbedPresetOptionPopup>(PopupAssetKey);
    if (!m_popup) return;

    m_brush->SetEnabled(false);
    m_popup->m_title->text = Language::GetTranslation({"scatter_brush", "Scatter"});
    m_popup->OnSelection.Add(this, &ScatterBrushPicker::OnPresetChosen);
    m_popup->OnApply.Add(this, &ScatterBrushPicker::ClosePicker);
    m_popup->OnCancel.Add(this, &ScatterBrushPicker::ClosePicker);
    m_popup->SetupTabs({m_brush->m_brushes}, 0);
    m_popup->SetSelectedItem(m_brush->m_brushes->TryFind(m_brush->m_brushKey));
    m_selectionLock = ObjectSelector::LockSelection();
}

void ScatterBrushPicker::OnPresetChosen(const std::string& key) {
    m_brush->m_brushKey = key;
    ClosePicker();
}

// Also after Cancel the brush works again: its tool is still the chosen one.
void ScatterBrushPicker::ClosePicker() {
    m_selectionLock.Dispose();
    if (const Ref popup = std::exchange(m_popup, {})) Destroy(&popup->GetObject());
    if (m_brush) m_brush->SetEnabled(true);
}

void ScatterBrushPicker::Describe(Type<ScatterBrushPicker>& t) {
    t.Name("VYRGames.RuntimeEditor.Brushes.ScatterBrushPicker").Base<Behaviour>();
    t.Field("m_brush", &ScatterBrushPicker::m_brush);
    t.Method("OpenPicker", &ScatterBrushPicker::OpenPicker);
}

}  // namespace VYRGames::RuntimeEditor::Brushes
