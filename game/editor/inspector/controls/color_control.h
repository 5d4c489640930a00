#pragma once

#include "game/editor/inspector/controls/popup_control.h"
#include "game/editor/inspector/member_values.h"

namespace game {
class ColorPickerGroup;

class ColorPickerPopup final : public InspectorPopup {
public:
    engine::Ref<ColorPickerGroup> colourPicker;
    engine::Ref<canvas::Button> defaultButton;  // takes the default colour, and applies it
    engine::Ref<canvas::Image> preview;
    engine::Colour defaultColor = engine::Colour::White();

    engine::Event<engine::Colour> onColourChanged;

    void SetColour(engine::Colour);

    void OnAwake() override;
    static void Describe(engine::Type<ColorPickerPopup>&);

private:
    void OnPicked(ColorPickerGroup&, engine::Colour);
    void OnDefault();
};

class ColorControl final : public PopupControl {
public:
    engine::Ref<canvas::Label> valueText;
    ColorRules rules;

    void SetFromColor(engine::Colour colour) { SetValue(ColorFor(Member(), colour)); }

    static void Describe(engine::Type<ColorControl>&);

private:
    void UpdateDisplay() override;
    void Prepare(InspectorPopup&) override;
    void ShowInPicker();
};

}  // namespace game
