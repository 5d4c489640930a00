#include "game/framework/ui/widgets/colour_pickers.h"

#include <numbers>

#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

static constexpr const char* colorPickerShaderName = "UI/ColorPicker";
static const Property kHsv{"_HSV"}, kAspectRatio{"_AspectRatio"}, kHueCircleInner{"_HueCircleInner"},
    kSquareSize{"_SVSquareSize"};

// ---- The group of pickers

List<IColorPicker*> ColorPickerGroup::Pickers() const {
    List<IColorPicker*> pickers;
    for (const auto& object : pickerObjects)
        if (auto* picker = dynamic_cast<IColorPicker*>(object.Get())) pickers.push_back(picker);
    return pickers;
}
void ColorPickerGroup::OnAwake() {
    if (pickerObjects.empty()) throw InvalidOperation("No color pickers assigned.");
    for (IColorPicker* picker : Pickers()) picker->onColorChanged.Add(this, &ColorPickerGroup::OnPicked);
}

void ColorPickerGroup::SetAllowAlphaChannel(bool allowed) {
    allowAlpha_ = allowed;
    for (IColorPicker* picker : Pickers()) picker->SetAllowAlphaChannel(allowed);
}
void ColorPickerGroup::Spread(Colour colour, const IColorPicker* except) {
    color_ = colour;
    const bool before = std::exchange(ignoreChangeCallbacks_, true);
    for (IColorPicker* picker : Pickers())
        if (picker != except) picker->SetColor(colour);
    ignoreChangeCallbacks_ = before;
}
void ColorPickerGroup::OnPicked(IColorPicker& sender, Colour colour) {
    if (ignoreChangeCallbacks_) return;
    Spread(sender.AllowAlphaChannel() ? colour : colour.WithAlpha(color_.a), &sender);
    ReportColorChange(color_);
}

// ---- Ring and square

void ColorPicker::OnAwake() {
    auto& image = GetObject().GetOrAdd<canvas::Image>();
    auto* shader = Assets::Load<Shader>(colorPickerShaderName);
    const bool isRight = shader && image.material && image.material->GetShader() == shader;
    if (!isRight) Log::Warning("Color picker requires image material with UI/ColorPicker shader.", this);
    if (!shader) return;
    image.material = generatedMaterial_ = isRight ? &image.material->Copy() : &Material::Create(*shader);
    generatedMaterial_->Set(kHsv, Vec4{hsv_.x, hsv_.y, hsv_.z, 0});
}
void ColorPicker::OnUpdate() {
    const Rect area = Get<canvas::RectTransform>()->Local();
    if (generatedMaterial_ && area.height > 0) generatedMaterial_->Set(kAspectRatio, area.width / area.height);
}
void ColorPicker::OnDestroy() { Destroy(generatedMaterial_.Get()); }

void ColorPicker::SetColor(Colour colour) {
    hsv_ = colour.Hsv();
    Apply();
}
void ColorPicker::Apply() {
    if (generatedMaterial_) generatedMaterial_->Set(kHsv, Vec4{hsv_.x, hsv_.y, hsv_.z, 0});
    Report();
}

Vec2 ColorPicker::PointOf(const canvas::PointerEvent& event) const {
    const auto& rect = *Get<canvas::RectTransform>();
    const Rect area = rect.Local();
    const Vec2 at = rect.ToLocal(event.position, event.pressHit.camera.Get()).value_or(area.Centre());
    return (at - area.Centre()) / std::min(area.width, area.height);
}
void ColorPicker::OnPointerDown(canvas::PointerEvent& event) {
    if (!generatedMaterial_) return;
    using enum PointerDownLocation;
    const Vec2 at = PointOf(event);
    const bool isOnRing = Length(at) < 0.5f && Length(at) > generatedMaterial_->Get<float>(kHueCircleInner);
    const bool isInSquare = std::max(std::abs(at.x), std::abs(at.y)) <= generatedMaterial_->Get<float>(kSquareSize);
    pointerDownLocation_ = isOnRing ? HueCircle : isInSquare ? SVSquare : Outside;
    OnDrag(event);
}
void ColorPicker::OnDrag(canvas::PointerEvent& event) {
    if (pointerDownLocation_ == PointerDownLocation::Outside) return;
    const Vec2 at = PointOf(event);
    if (pointerDownLocation_ == PointerDownLocation::HueCircle) {
        hsv_.x = std::fmod(std::atan2(at.y, at.x) / (2 * std::numbers::pi_v<float>)+1, 1.f);
    } else {
        const float half = generatedMaterial_->Get<float>(kSquareSize);
        const auto share = [half](float along) { return half > 0 ? Clamp01((along + half) / (2 * half)) : 0; };
        hsv_.y = share(at.x), hsv_.z = share(at.y);
    }
    Apply();
}

// ---- Sliders

void RGBSliders::OnAwake() {
    for (const auto& slider : {sliderRed, sliderGreen, sliderBlue, sliderAlpha})
        if (slider) slider->changed.Add(this, &RGBSliders::OnSlid);
    SetAllowAlphaChannel(allowAlpha_);
}
Colour RGBSliders::Color() const {
    const auto read = [](const Ref<canvas::Slider>& slider, float otherwise) {
        return slider ? slider->Value() : otherwise;
    };
    return {read(sliderRed, 0), read(sliderGreen, 0), read(sliderBlue, 0), allowAlpha_ ? read(sliderAlpha, 1) : 1};
}
void RGBSliders::SetColor(Colour colour) {
    for (const auto& [slider, value] : {std::pair(sliderRed, colour.r), std::pair(sliderGreen, colour.g),
                                        std::pair(sliderBlue, colour.b), std::pair(sliderAlpha, colour.a)})
        if (slider) slider->SetQuietly(value);
    Report();
}
void RGBSliders::SetAllowAlphaChannel(bool allowed) {
    allowAlpha_ = allowed;
    if (sliderAlpha) sliderAlpha->GetObject().SetActive(allowed);
}

// ---- The hexadecimal field

void HexadecimalInputRGBA::OnAwake() {
    AdvancedTextField::OnAwake();
    GetObject().GetOrAdd<HexInputValidator>();
    SetAllowAlphaChannel(allowAlpha_);
    changed.Add(this, &HexadecimalInputRGBA::OnTyped);
    ended.Add(this, &HexadecimalInputRGBA::OnEnded);
}
void HexadecimalInputRGBA::SetAllowAlphaChannel(bool allowed) {
    allowAlpha_ = allowed;
    edit.limit = allowed ? 8 : 6;
    SetQuietly(GetHexString(color_));
}
void HexadecimalInputRGBA::SetColor(Colour colour, bool updateText) {
    if (Near(colour, color_)) return;
    color_ = colour;
    if (updateText) SetQuietly(GetHexString(colour));
    Report();
}

std::optional<Colour> HexadecimalInputRGBA::TryParse(std::string_view text) const {
    if (text.size() != 6 && text.size() != 8) return std::nullopt;
    const std::optional<Colour> colour = Colour::FromHex("#" + std::string(text));
    return colour && !allowAlpha_ ? colour->WithAlpha(1) : colour;
}
void HexadecimalInputRGBA::OnTyped(const std::string& text) {
    if (const auto colour = TryParse(text); colour && !delayedInput) SetColor(*colour, false);
}
void HexadecimalInputRGBA::OnEnded(const std::string& text) {
    if (text == GetHexString(color_)) return;  // a colour that nobody touched keeps its finer steps
    if (const auto colour = TryParse(text)) SetColor(*colour, false);
    else SetQuietly(GetHexString(color_));
}

// ---- Colours from a picture

Colour TextureColorLookup::GetColorAtPosition(float x, float y) const {
    const auto middleOfPixel = [](float share, int pixels) {
        return (float(std::clamp(int(share * float(pixels)), 0, pixels - 1)) + 0.5f) / float(pixels);
    };
    return reference->Sample({middleOfPixel(x, reference->Width()), middleOfPixel(y, reference->Height())});
}
void TextureColorLookup::OnDrag(canvas::PointerEvent& event) {
    const auto& rect = *Get<canvas::RectTransform>();
    const Rect area = rect.Local();
    const auto at = rect.ToLocal(event.position, event.pressHit.camera.Get());
    if (!at) return;
    const float x = (at->x - area.x) / area.width, y = (at->y - area.y) / area.height;
    if (x >= 0 && x <= 1 && y >= 0 && y <= 1) SetColor(GetColorAtPosition(x, y).WithAlpha(1));
}

// ---- Names in scenes and templates

void ColorPickerGroup::Describe(Type<ColorPickerGroup>& t) {
    t.Name("VYRFramework.ColorPickerGroup").Base<Behaviour>();
    t.Field("m_pickerObjects", &ColorPickerGroup::pickerObjects);
}
void ColorPicker::Describe(Type<ColorPicker>& t) { t.Name("VYRFramework.ColorPicker").Base<Behaviour>(); }
void RGBSliders::Describe(Type<RGBSliders>& t) {
    t.Name("VYRFramework.RGBSliders").Base<Behaviour>();
    t.Field("m_sliderRed", &RGBSliders::sliderRed);
    t.Field("m_sliderGreen", &RGBSliders::sliderGreen);
    t.Field("m_sliderBlue", &RGBSliders::sliderBlue);
    t.Field("m_sliderAlpha", &RGBSliders::sliderAlpha);
    t.Field("m_allowAlpha", &RGBSliders::allowAlpha_);
}
void HexadecimalInputRGBA::Describe(Type<HexadecimalInputRGBA>& t) {
    t.Name("VYRFramework.HexadecimalInputRGBA").Base<AdvancedTextField>();
    t.Field("m_delayedInput", &HexadecimalInputRGBA::delayedInput);
    t.Field("m_allowAlpha", &HexadecimalInputRGBA::allowAlpha_);
}
void TextureColorLookup::Describe(Type<TextureColorLookup>& t) {
    t.Name("VYRFramework.TextureColorLookup").Base<Behaviour>();
    t.Field("m_reference", &TextureColorLookup::reference);
}

}  // namespace game
