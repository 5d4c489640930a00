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

// Several ways to edit a colour, and a group that keeps them on the same one. UI/parts/canvas/ColourPicker has them all.
namespace VYRFramework {

class IColorPicker {
public:
    engine::Event<IColorPicker&, engine::Colour> OnColorChanged;  // also by SetColor

    virtual engine::Colour Color() const = 0;
    virtual void SetColor(engine::Colour) = 0;
    virtual bool AllowAlphaChannel() const { return false; }
    virtual void SetAllowAlphaChannel(bool) {}

protected:
    ~IColorPicker() = default;
    void Report() { OnColorChanged.Raise(*this, Color()); }
};

class ColorPickerGroup final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Behaviour>> m_pickerObjects;
    engine::Event<ColorPickerGroup&, engine::Colour> OnColorChanged;  // by the player only

    engine::Colour Color() const { return m_color; }
    void SetColor(engine::Colour colour) { Spread(colour, nullptr); }
    bool AllowAlphaChannel() const { return m_allowAlpha; }
    void SetAllowAlphaChannel(bool);
    void ReportColorChange(engine::Colour colour) { OnColorChanged.Raise(*this, colour); }

    void OnAwake() override;
    static void Describe(engine::Type<ColorPickerGroup>&);

private:
    engine::List<IColorPicker*> Pickers() const;
    void OnPicked(IColorPicker& sender, engine::Colour);
    void Spread(engine::Colour, const IColorPicker* except);

    engine::Colour m_color = engine::Colour::White();
    bool m_allowAlpha = false, m_ignoreChangeCallbacks = false;
};

// A ring of hues round a square of saturation and value, drawn by the shader UI/ColorPicker on the image beside it.
class ColorPicker final : public engine::Behaviour,
                          public IColorPicker,
                          public canvas::PointerDownHandler,
                          public canvas::DragHandler,
                          public canvas::PointerUpHandler {
public:
    engine::Colour Color() const override { return engine::Colour::FromHsv(hsv.x, hsv.y, hsv.z); }
    void SetColor(engine::Colour) override;

    void OnPointerDown(canvas::PointerEvent&) override;
    void OnDrag(canvas::PointerEvent&) override;
    void OnPointerUp(canvas::PointerEvent&) override { pointerDownLocation = PointerDownLocation::Outside; }
    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ColorPicker>&);

private:
    enum class PointerDownLocation { HueCircle, SVSquare, Outside };

    engine::Vec2 PointOf(const canvas::PointerEvent&) const;  // from the middle, in sides of the largest square that fits
    void Apply();

    engine::Ref<engine::Material> generatedMaterial;  // its own: two pickers must not share a hue
    engine::Vec3 hsv;
    PointerDownLocation pointerDownLocation = PointerDownLocation::Outside;
};

// A slider from 0 to 1 for each channel. Any may be missing.
class RGBSliders final : public engine::Behaviour, public IColorPicker {
public:
    engine::Ref<canvas::Slider> m_sliderRed, m_sliderGreen, m_sliderBlue, m_sliderAlpha;

    engine::Colour Color() const override;
    void SetColor(engine::Colour) override;
    bool AllowAlphaChannel() const override { return m_allowAlpha; }
    void SetAllowAlphaChannel(bool) override;

    void OnAwake() override;
    static void Describe(engine::Type<RGBSliders>&);

private:
    void OnSlid(float) { Report(); }

    bool m_allowAlpha = false;
};

// RRGGBB or RRGGBBAA.
class HexadecimalInputRGBA final : public AdvancedTextField, public IColorPicker {
public:
    bool m_delayedInput = false;  // the colour follows only when the edit ends

    engine::Colour Color() const override { return m_color; }
    void SetColor(engine::Colour colour) override { SetColor(colour, true); }
    void SetColor(engine::Colour, bool updateText);
    bool AllowAlphaChannel() const override { return m_allowAlpha; }
    void SetAllowAlphaChannel(bool) override;

    std::string GetHexString(engine::Colour colour) const { return colour.Hex(m_allowAlpha); }
    std::optional<engine::Colour> TryParse(std::string_view) const;

    void OnAwake() override;
    static void Describe(engine::Type<HexadecimalInputRGBA>&);

private:
    void OnTyped(const std::string&);
    void OnEnded(const std::string&);

    engine::Colour m_color;
    bool m_allowAlpha = false;
};

// Gives the pixel under the pointer, of a readable texture that fills its rectangle.
class TextureColorLookup final : public engine::Behaviour,
                                 public IColorPicker,
                                 public canvas::PointerDownHandler,
                                 public canvas::DragHandler {
public:
    using Requires = engine::TypeList<canvas::RectTransform>;

    engine::Ref<engine::Texture> m_reference;

    engine::Colour Color() const override { return m_color; }
    void SetColor(engine::Colour colour) override { m_color = colour, Report(); }
    engine::Colour GetColorAtPosition(float x, float y) const;  // 0 to 1, from the lower left

    void OnPointerDown(canvas::PointerEvent& event) override { OnDrag(event); }
    void OnDrag(canvas::PointerEvent&) override;

    static void Describe(engine::Type<TextureColorLookup>&);

private:
    engine::Colour m_color = engine::Colour::White();
};

}  // namespace VYRFramework
