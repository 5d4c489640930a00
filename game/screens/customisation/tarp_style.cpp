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
    if (!IsLogoType()) return m_text.SetText(m_tarpText, 0.6f);
    return m_tarpTextures ? (*m_tarpTextures)[m_tarpTextureKey].Data.LoadTextureOption(*this, "tarp") : nullptr;
}

void Reward_Tarp::ApplyPropertyChanges() {
    m_logoModeActive.SetValue(IsLogoType());
    m_textModeActive.SetValue(!IsLogoType());
    if (!tarp) return;
    tarp->GetObject().SetActive(m_tarpEnabled);
    if (!m_tarpEnabled) return;
    for (Renderer* cloth : tarp->GetAll<Renderer>())
        Style(cloth, {{"_LogoTex", Decoration()},
                      {"_LogoColor", m_logoColor},
                      {"_LogoScale", m_logoScale},
                      {"_LogoRotation", float(m_logoRotation) * kRadians},
                      {"_LogoPosition", Vec4{m_logoPosition.x, m_logoPosition.y, 0, 0}},
                      {"_TopColor", m_topColor},
                      {"_TopSmoothness", m_topSmoothness},
                      {"_TopSpecular", m_topSpecular},
                      {"_EdgeColor", m_edgeColor},
                      {"_EdgeSmoothness", m_edgeSmoothness},
                      {"_EdgeSpecular", m_edgeSpecular}});
}

void Reward_Tarp::FocusTarp() {
    m_tarpEnabled = true;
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
    PresetProperty(*this, "Logo", "m_tarpTextureKey", m_tarpTextures.Get(), rows, {.onValueChange = focus});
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
    t.Field("tarp", &T::tarp);
    t.Field("m_tarpTextures", &T::m_tarpTextures);
    t.Field("m_tarpEnabled", &T::m_tarpEnabled).With(Saveable{"tarpEnabled"});
    t.Field("m_tarpType", &T::m_tarpType).With(Saveable{"tarpLogoType"});
    t.Field("m_tarpTextureKey", &T::m_tarpTextureKey)
        .With(Saveable{"tarpTexture"}, InspectableConditionalAttribute{"m_logoModeActive"});
    t.Field("m_tarpText", &T::m_tarpText).With(Saveable{"tarpText"}, InspectableConditionalAttribute{"m_textModeActive"});
    t.Field("m_logoColor", &T::m_logoColor).With(Saveable{"logoColor"});
    t.Field("m_logoScale", &T::m_logoScale).With(Saveable{"logoScale"}, SliderRange{1, 20});
    t.Field("m_logoRotation", &T::m_logoRotation).With(Saveable{"logoRotation"}, SliderRange{0, 360});
    t.Field("m_logoPosition", &T::m_logoPosition).With(Saveable{"logoPosition"}, SliderRange{-1, 1});
    t.Field("m_topColor", &T::m_topColor).With(Saveable{"topColor"});
    t.Field("m_topSmoothness", &T::m_topSmoothness).With(Saveable{"topSmoothness"}, SliderRange{0, 1});
    t.Field("m_topSpecular", &T::m_topSpecular).With(Saveable{"topSpecular"});
    t.Field("m_edgeColor", &T::m_edgeColor).With(Saveable{"edgeColor"});
    t.Field("m_edgeSmoothness", &T::m_edgeSmoothness).With(Saveable{"edgeSmoothness"}, SliderRange{0, 1});
    t.Field("m_edgeSpecular", &T::m_edgeSpecular).With(Saveable{"edgeSpecular"});
    t.Field("m_logoModeActive", &T::m_logoModeActive).Passing();
    t.Field("m_textModeActive", &T::m_textModeActive).Passing();
}

}  // namespace game
