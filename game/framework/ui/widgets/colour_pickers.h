#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/ui/widgets/text_field.h"

namespace engine {
class Material;
class Texture;
}  // namespace engine

// Several controls for editing a colour, and a group that keeps them on the same colour. UI/parts/canvas/ColourPicker
// contains all of them.
namespace game {

class IColorPicker {
public:
    engine::Event<IColorPicker&, engine::Colour> onColorChanged;  // raised by SetColor, too

    virtual engine::Colour Color() const = 0;
    virtual void SetColor(engine::Colour) = 0;
    virtual bool AllowAlphaChannel() const { return false; }
    virtual void SetAllowAlphaChannel(bool) {}

protected:
    ~IColorPicker() = default;
    void Report() { onColorChanged.Raise(*this, Color()); }
};

class ColorPickerGroup final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Behaviour>> pickerObjects;
    engine::Event<ColorPickerGroup&, engine::Colour> onColorChanged;  // only raised when the player changes the colour

    engine::Colour Color() const { return color_; }
    void SetColor(engine::Colour colour) { Spread(colour, nullptr); }
    bool AllowAlphaChannel() const { return allowAlpha_; }
    void SetAllowAlphaChannel(bool);
    void ReportColorChange(engine::Colour colour) { onColorChanged.Raise(*this, colour); }

    void OnAwake() override;
    static void Describe(engine::Type<ColorPickerGroup>&);

private:
    engine::List<IColorPicker*> Pickers() const;
    void OnPicked(IColorPicker& sender, engine::Colour);
    void Spread(engine::Colour, const IColorPicker* except);

    engine::Colour color_ = engine::Colour::White();
    bool allowAlpha_ = false, ignoreChangeCallbacks_ = false;
};

// A ring of hues round a square of saturation and value, drawn by the shader UI/ColorPicker on the image beside it.
class ColorPicker final : public engine::Behaviour,
                          public IColorPicker,
                          public canvas::PointerDownHandler,
                          public canvas::DragHandler,
                          public canvas::PointerUpHandler {
public:
    engine::Colour Color() const override { return engine::Colour::FromHsv(hsv_.x, hsv_.y, hsv_.z); }
    void SetColor(engine::Colour) override;

    void OnPointerDown(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override { pointerDownLocation_ = PointerDownLocation::Outside; }
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ColorPicker>&);

private:
    enum class PointerDownLocation { HueCircle, SVSquare, Outside };

    engine::Vec2 PointOf(const canvas::PointerEvent&) const;  // from the middle, in sides of the largest square that fits
    void Apply();

    engine::Ref<engine::Material> generatedMaterial_;  // a copy, so that two pickers don't share a hue
    engine::Vec3 hsv_;
    PointerDownLocation pointerDownLocation_ = PointerDownLocation::Outside;
};

// A slider from 0 to 1 for each channel. Any may be missing.
class RGBSliders final : public engine::Behaviour, public IColorPicker {
public:
    engine::Ref<canvas::Slider> sliderRed, sliderGreen, sliderBlue, sliderAlpha;

    engine::Colour Color() const override;
    void SetColor(engine::Colour) override;
    bool AllowAlphaChannel() const override { return allowAlpha_; }
    void SetAllowAlphaChannel(bool) override;

    void OnAwake() override;
    static void Describe(engine::Type<RGBSliders>&);

private:
    void OnSlid(float) { Report(); }

    bool allowAlpha_ = false;
};

// A text field for a colour, written as RRGGBB or RRGGBBAA.
class HexadecimalInputRGBA final : public AdvancedTextField, public IColorPicker {
public:
    bool delayedInput = false;  // the colour follows only when the edit ends

    engine::Colour Color() const override { return color_; }
    void SetColor(engine::Colour colour) override { SetColor(colour, true); }
    void SetColor(engine::Colour, bool updateText);
    bool AllowAlphaChannel() const override { return allowAlpha_; }
    void SetAllowAlphaChannel(bool) override;

    std::string GetHexString(engine::Colour colour) const { return colour.Hex(allowAlpha_); }
    std::optional<engine::Colour> TryParse(std::string_view) const;

    void OnAwake() override;
    static void Describe(engine::Type<HexadecimalInputRGBA>&);

private:
    void OnTyped(const std::string&);
    void OnEnded(const std::string&);

    engine::Colour color_;
    bool allowAlpha_ = false;
};

// Gives the pixel under the pointer, of a readable texture that fills its rectangle.
class TextureColorLookup final : public engine::Behaviour,
                                 public IColorPicker,
                                 public canvas::PointerDownHandler,
                                 public canvas::DragHandler {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Ref<engine::Texture> reference;

    engine::Colour Color() const override { return color_; }
    void SetColor(engine::Colour colour) override { color_ = colour, Report(); }
    engine::Colour GetColorAtPosition(float x, float y) const;  // 0 to 1, from the lower left

    void OnPointerDown(canvas::PointerEvent& event) override { OnDrag(event); }
    void OnDrag(canvas::PointerEvent&) override;

    static void Describe(engine::Type<TextureColorLookup>&);

private:
    engine::Colour color_ = engine::Colour::White();
};

}  // namespace game
