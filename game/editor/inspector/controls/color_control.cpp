#include "game/editor/inspector/controls/color_control.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/widgets/colour_pickers.h"

using namespace engine;

namespace game {

void ColorPickerPopup::OnAwake() {
    InspectorPopup::OnAwake();
    colourPicker->onColorChanged.Add(this, &ColorPickerPopup::OnPicked);
    defaultButton->clicked.Add(this, &ColorPickerPopup::OnDefault);
}

void ColorPickerPopup::SetColour(Colour colour) {
    colourPicker->SetColor(colour);
    preview->colour = colour;
}

void ColorPickerPopup::OnPicked(ColorPickerGroup&, Colour colour) {
    preview->colour = colour;
    onColourChanged.Raise(colour);
}

void ColorPickerPopup::OnDefault() {
    onColourChanged.Raise(defaultColor);
    onApply.Raise();
}

void ColorControl::UpdateDisplay() {
    const Colour colour = ColorOf(GetFirstValue());
    previewImage->colour = rules.Shown(colour);
    valueText->text = ShowWhetherEqual() ? rules.HexString(colour) : "-";
}

void ColorControl::Prepare(InspectorPopup& popup) {
    auto& picker = dynamic_cast<ColorPickerPopup&>(popup);
    picker.colourPicker->SetAllowAlphaChannel(rules.allowTransparency);
    picker.defaultColor = rules.defaultColor;
    picker.onColourChanged.Add(this, &ColorControl::SetFromColor);
    onTargetsModified.Remove(this, &ColorControl::ShowInPicker);
    onTargetsModified.Add(this, &ColorControl::ShowInPicker);
    ShowInPicker();
}

void ColorControl::ShowInPicker() {
    if (Popup() && !ActiveTargets().empty())
        static_cast<ColorPickerPopup*>(Popup())->SetColour(rules.Shown(ColorOf(GetFirstValue())));
}

void ColorPickerPopup::Describe(Type<ColorPickerPopup>& t) {
    t.Name("ColorPickerPopup").Base<InspectorPopup>();
    t.Field("m_colourPicker", &ColorPickerPopup::colourPicker);
    t.Field("m_defaultButton", &ColorPickerPopup::defaultButton);
    t.Field("m_preview", &ColorPickerPopup::preview);
}

void ColorControl::Describe(Type<ColorControl>& t) {
    t.Name("ColorControl").Base<PopupControl>();
    t.Field("m_valueText", &ColorControl::valueText);
}

}  // namespace game
