#include "game/editor/inspector/controls/color_control.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/widgets/colour_pickers.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

void ColorPickerPopup::OnAwake() {
    InspectorPopup::OnAwake();
    m_colourPicker->OnColorChanged.Add(this, &ColorPickerPopup::OnPicked);
    m_defaultButton->clicked.Add(this, &ColorPickerPopup::OnDefault);
}

void ColorPickerPopup::SetColour(Colour colour) {
    m_colourPicker->SetColor(colour);
    m_preview->colour = colour;
}

void ColorPickerPopup::OnPicked(ColorPickerGroup&, Colour colour) {
    m_preview->colour = colour;
    OnColourChanged.Raise(colour);
}

void ColorPickerPopup::OnDefault() {
    OnColourChanged.Raise(DefaultColor);
    OnApply.Raise();
}

void ColorControl::UpdateDisplay() {
    const Colour colour = ColorOf(GetFirstValue());
    m_previewImage->colour = rules.Shown(colour);
    m_valueText->text = ShowWhetherEqual() ? rules.HexString(colour) : "-";
}

void ColorControl::Prepare(InspectorPopup& popup) {
    auto& picker = dynamic_cast<ColorPickerPopup&>(popup);
    picker.m_colourPicker->SetAllowAlphaChannel(rules.AllowTransparency);
    picker.DefaultColor = rules.DefaultColor;
    picker.OnColourChanged.Add(this, &ColorControl::SetFromColor);
    OnTargetsModified.Remove(this, &ColorControl::ShowInPicker);
    OnTargetsModified.Add(this, &ColorControl::ShowInPicker);
    ShowInPicker();
}

void ColorControl::ShowInPicker() {
    if (Popup() && !ActiveTargets().empty())
        static_cast<ColorPickerPopup*>(Popup())->SetColour(rules.Shown(ColorOf(GetFirstValue())));
}

void ColorPickerPopup::Describe(Type<ColorPickerPopup>& t) {
    t.Name("ColorPickerPopup").Base<InspectorPopup>();
    t.Field("m_colourPicker", &ColorPickerPopup::m_colourPicker);
    t.Field("m_defaultButton", &ColorPickerPopup::m_defaultButton);
    t.Field("m_preview", &ColorPickerPopup::m_preview);
}

void ColorControl::Describe(Type<ColorControl>& t) {
    t.Name("ColorControl").Base<PopupControl>();
    t.Field("m_valueText", &ColorControl::m_valueText);
}

}  // namespace VYRGames::RuntimeEditor::Inspector
