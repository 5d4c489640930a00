#include "game/screens/customisation/tarp_style.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/editor/inspector/attributes.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr int kRestoreDelay = 4;  // seconds

const Texture* Reward_Tarp::Decoration() {
    if (!IsLogoType()) return text_.SetText(tarpText, 0.6f);
    return tarpTextures_ ? (*tarpTextures_)[tarpTextureKey].data.LoadTextureOption(*this, "tarp") : nullptr;
}

void Reward_Tarp::ApplyPropertyChanges() {
    logoModeActive_.SetValue(IsLogoType());
    textModeActive_.SetValue(!IsLogoType());
    if (!tarp_) return;
    tarp_->GetObject().SetActive(tarpEnabled);
    if (!tarpEnabled) return;
    for (Renderer* cloth : tarp_->GetAll<Renderer>())
        Style(cloth, {{"_LogoTex", Decoration()},
                      {"_LogoColor", logoColor},
                      {"_LogoScale", logoScale},
                      {"_LogoRotation", float(logoRotation) * kRadians},
                      {"_LogoPosition", Vec4{logoPosition.x, logoPosition.y, 0, 0}},
                      {"_TopColor", topColor},
                      {"_TopSmoothness", topSmoothness},
                      {"_TopSpecular", topSpecular},
                      {"_EdgeColor", edgeColor},
                      {"_EdgeSmoothness", edgeSmoothness},
                      {"_EdgeSpecular", edgeSpecular}});
}

void Reward_Tarp::FocusTarp() {
    tarpEnabled = true;
    DirtyInspectorForMember("m_tarpEnabled");
    ChangeCamera(GetTransform(), kView, kRestoreDelay);
}

void Reward_Tarp::CreateRows(RowParent rows) {
    const auto focus = [this] { FocusTarp(); };
    const RangeOptions slid{.onValueChange = focus};
    const ColorOptions mixed{.onValueChange = focus, .onShowHidePopup = [this](bool) { FocusCamera(); }};
    ToggleProperty(*this, "Enabled", "m_tarpEnabled", rows,
                   {.onValueChange = [this] { ChangeCamera(GetTransform(), kView, kRestoreDelay); }});
    DropdownProperty(*this, "Logo Type", "m_tarpType", {"Text", "Logo"}, rows, {.onValueChange = focus});
    PresetProperty(*this, "Logo", "m_tarpTextureKey", tarpTextures_.Get(), rows, {.onValueChange = focus});
    StringProperty(*this, "Logo Text", "m_tarpText", rows, {.onValueChange = focus});
    NumberRow("Logo Size", "m_logoScale", rows, slid);
    Vector2RangeProperty(*this, "Logo Position", "m_logoPosition", -1, 1, rows, {.onValueChange = focus});
    NumberRow("Logo Rotation", "m_logoRotation", rows, slid);
    ColorProperty(*this, "Logo Color", "m_logoColor", rows, mixed);
    ColorProperty(*this, "Top Color", "m_topColor", rows, mixed);
    NumberRow("Top Smoothness", "m_topSmoothness", rows, slid);
    ColorProperty(*this, "Top Specular", "m_topSpecular", rows, mixed);
    ColorProperty(*this, "Edge Color", "m_edgeColor", rows, mixed);
    NumberRow("Edge Smoothness", "m_edgeSmoothness", rows, slid);
    ColorProperty(*this, "Edge Specular", "m_edgeSpecular", rows, mixed);
}

void Reward_Tarp::Describe(Type<Reward_Tarp>& t) {
    using T = Reward_Tarp;
    t.Name("Reward_Tarp").Base<CollectionTruckReward>().With(InspectableGroupingAttribute{"tarp_style"});
    t.Field("tarp", &T::tarp_);
    t.Field("m_tarpTextures", &T::tarpTextures_);
    t.Field("m_tarpEnabled", &T::tarpEnabled).With(Saveable{"tarpEnabled"});
    t.Field("m_tarpType", &T::tarpType).With(Saveable{"tarpLogoType"});
    t.Field("m_tarpTextureKey", &T::tarpTextureKey)
        .With(Saveable{"tarpTexture"}, InspectableConditionalAttribute{"m_logoModeActive"});
    t.Field("m_tarpText", &T::tarpText).With(Saveable{"tarpText"}, InspectableConditionalAttribute{"m_textModeActive"});
    t.Field("m_logoColor", &T::logoColor).With(Saveable{"logoColor"});
    t.Field("m_logoScale", &T::logoScale).With(Saveable{"logoScale"}, SliderRange{1, 20});
    t.Field("m_logoRotation", &T::logoRotation).With(Saveable{"logoRotation"}, SliderRange{0, 360});
    t.Field("m_logoPosition", &T::logoPosition).With(Saveable{"logoPosition"}, SliderRange{-1, 1});
    t.Field("m_topColor", &T::topColor).With(Saveable{"topColor"});
    t.Field("m_topSmoothness", &T::topSmoothness).With(Saveable{"topSmoothness"}, SliderRange{0, 1});
    t.Field("m_topSpecular", &T::topSpecular).With(Saveable{"topSpecular"});
    t.Field("m_edgeColor", &T::edgeColor).With(Saveable{"edgeColor"});
    t.Field("m_edgeSmoothness", &T::edgeSmoothness).With(Saveable{"edgeSmoothness"}, SliderRange{0, 1});
    t.Field("m_edgeSpecular", &T::edgeSpecular).With(Saveable{"edgeSpecular"});
    t.Field("m_logoModeActive", &T::logoModeActive_).Passing();
    t.Field("m_textModeActive", &T::textModeActive_).Passing();
}

}  // namespace game
