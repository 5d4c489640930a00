#include "game/screens/customisation/tyres.h"

#include <algorithm>
#include <cmath>

#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/editor/inspector/attributes.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr int kTyreSlot = 0, kRimSlot = 1;
static constexpr float kSidewallDetailRise = 0.2f, LogoUpscaleRise = 0.12f;

bool Reward_Tyres::IsUnlocked() const {
    return CollectionTruckReward::IsUnlocked() || HasClaimedSocialPoints(CutTiresSocialPoints);
}

// ---- On the truck

void Reward_Tyres::ApplyPropertyChanges() {
    m_logoModeActive.SetValue(IsLogoSidewall());
    m_textModeActive.SetValue(!IsLogoSidewall());
    ApplyTyreSize();
    for (Colour* rim : {&m_beadColor, &m_innerRimColor, &m_outerRimColor, &m_rearRimColor}) *rim = LimitColor(*rim);
    const Texture* const sidewall =
        IsLogoSidewall() ? Load(m_tyreTextures, m_tyreTextureKey, "logo") : m_text.SetText(m_tyreText, m_tyreTextScale);
    for (const Ref<MeshRenderer>& target : targets)
        if (target) ApplyToRenderer(*target, sidewall);
}

void Reward_Tyres::ApplyTyreSize() {
    const std::pair size(m_tyreWidth, m_tyreHeight);
    if (std::exchange(m_sizeOnWheels, size) == size) return;
    for (const Ref<MeshRenderer>& target : targets)
        if (Wheel* wheel = target ? target->Get<Wheel>(Where::Above, Inactive::Include) : nullptr)
            wheel->SetTyreSize(TyreSizeMul(m_tyreWidth), TyreSizeMul(m_tyreHeight));
}

const Texture* Reward_Tyres::Load(const Ref<TexturePropertyOptions>& options, std::string_view key,
                                  std::string_view handle) {
    return options ? (*options)[key].Data.LoadTextureOption(*this, handle) : nullptr;
}

// A logo that is made larger grows away from the tread, where it would be lost.
float Reward_Tyres::SidewallYOffset() const {
    if (!IsLogoSidewall()) return -kSidewallDetailRise - m_tyreTextHeight;
    const float larger = std::max(m_tyreLogoScale - 1, 0.f);
    return (larger + larger * larger) * LogoUpscaleRise - kSidewallDetailRise - m_tyreLogoHeight;
}

void Reward_Tyres::ApplyToRenderer(MeshRenderer& wheel, const Texture* sidewall) {
    const Mesh* const mesh = wheel.Get<MeshFilter>()->SharedMesh();
    if (mesh) Style(&wheel, {{"_TyreRadius", mesh->Data().box.half.x}});
    Style(&wheel,
          {{"_DetailTex", Load(m_rimTextures, m_rimTextureKey, "rim")},
           {"_Bead", m_beadColor},
           {"_Inner", m_innerRimColor},
           {"_Outer", m_outerRimColor},
           {"_Rear", m_rearRimColor},
           {"_Glossiness", m_rimSmoothness},
           {"_Specular", m_rimSpecular}},
          kRimSlot);

    const bool logo = IsLogoSidewall();
    const Texture* const tread = Load(m_treadTextures, m_treadTextureKey, "tread");
    const Texture* const cuts = m_cutTiresEnabled ? m_cutTyreNormal.Get() : nullptr;
    Style(&wheel,
          {{"_Color", m_tyreTint},
           {"_Glossiness", m_tyreSmoothness},
           {"_Styled", float(tread || cuts || sidewall)},
           {"_MainTex", tread},
           {"_BumpMap", cuts},
           {"_TextTex", sidewall},
           {"_TextColor", logo ? m_tyreLogoColor : m_tyreTextColor},
           {"_MirrorText", float(logo ? m_mirrorLogo : m_mirrorText)},
           {"_TextScale", logo ? m_tyreLogoScale : 1.f},
           {"_TextOffsetY", SidewallYOffset()}},
          kTyreSlot);
}

// ---- In the garage

// The wheel on the side that the garage shows first.
void Reward_Tyres::FocusCamera() {
    const CarController* const truck = Truck();
    const Wheel* const wheel = truck && truck->wheels ? truck->wheels->frontLeftWheel.Get() : nullptr;
    if (!wheel) return;
    const Vec3 inwards = truck->GetTransform().Right();
    ChangeCameraMode(wheel->GetTransform(), {std::atan2(inwards.x, inwards.z) / kRadians + 15, 8, 2.9f});
}

void Reward_Tyres::CreateRows(RowParent rows) {
    const auto camera = [this](bool begins) {
        if (begins) FocusCamera();  // and it stays: swinging away after each touch would hide the result
    };
    const RangeOptions slid{.onSliderSelectionChange = camera};
    const ColorOptions mixed{.onShowHidePopup = camera};
    const PopupOptions picked{.onShowHidePopup = camera};
    ToggleProperty(*this, "Cut Tires", "m_cutTiresEnabled", rows, {.onValueChange = [this] { FocusCamera(); }});
    MarkedRow("Tire Width", "m_tyreWidth", rows, slid);
    MarkedRow("Tire Height", "m_tyreHeight", rows, slid);
    if (ParseAccountAPI::HasAlphaAccess())
        PresetProperty(*this, "Tyre Texture", "m_treadTextureKey", m_treadTextures.Get(), rows, picked);
    PresetProperty(*this, "Rim Detail", "m_rimTextureKey", m_rimTextures.Get(), rows, picked);
    ColorProperty(*this, "Rear Rim Color", "m_rearRimColor", rows, mixed);
    ColorProperty(*this, "Inner Rim Color", "m_innerRimColor", rows, mixed);
    ColorProperty(*this, "Outer Rim Color", "m_outerRimColor", rows, mixed);
    ColorProperty(*this, "Bead Color", "m_beadColor", rows, mixed);
    NumberRow("Rim Smoothness", "m_rimSmoothness", rows, slid);
    ColorProperty(*this, "Rim Specular", "m_rimSpecular", rows, mixed);
    ColorProperty(*this, "Tyre Tint", "m_tyreTint", rows, mixed);
    NumberRow("Tyre Smoothness", "m_tyreSmoothness", rows, slid);

    DropdownProperty(*this, "Tyre Detail Type", "m_sidewallType", {"Text", "Logo"}, rows);
    PresetProperty(*this, "Tyre Logo", "m_tyreTextureKey", m_tyreTextures.Get(), rows, picked);
    NumberRow("Tyre Logo Size", "m_tyreLogoScale", rows, slid);
    NumberRow("Tyre Logo Height", "m_tyreLogoHeight", rows, slid);
    StringProperty(*this, "Tyre Text", "m_tyreText", rows, {.onInputFieldSelectionChange = camera});
    ColorProperty(*this, "Tyre Detail Color", "m_tyreTextColor", rows, mixed);
    ColorProperty(*this, "Tyre Detail Color", "m_tyreLogoColor", rows, mixed);
    NumberRow("Tyre Text Size", "m_tyreTextScale", rows, slid);
    NumberRow("Tyre Text Height", "m_tyreTextHeight", rows, slid);
    ToggleProperty(*this, "Mirror Text", "m_mirrorText", rows);
    ToggleProperty(*this, "Mirror Logo", "m_mirrorLogo", rows);
}

void Reward_Tyres::Describe(Type<Reward_Tyres>& t) {
    using T = Reward_Tyres;
    t.Name("Reward_Tyres").Base<CollectionTruckReward>().With(InspectableGroupingAttribute{"tyre_style"});
    constexpr InspectableConditionalAttribute kForText{"m_textModeActive"}, kForLogo{"m_logoModeActive"};
    constexpr ColorControlOptionsAttribute kSeeThrough{kUnset, true};
    t.Field("targets", &T::targets);
    t.Field("m_tyreTextures", &T::m_tyreTextures);
    t.Field("m_rimTextures", &T::m_rimTextures);
    t.Field("m_treadTextures", &T::m_treadTextures);
    t.Field("m_cutTyreNormal", &T::m_cutTyreNormal);
    t.Field("m_cutTiresEnabled", &T::m_cutTiresEnabled)
        .With(Saveable{"cutTiresToggleKey"}, FormerlySaveableAs{"reward_cutTires"});
    t.Field("m_tyreWidth", &T::m_tyreWidth).With(Saveable{"tyreWidthStep"}, SliderRange{-7, 5});
    t.Field("m_tyreHeight", &T::m_tyreHeight).With(Saveable{"tyreHeightStep"}, SliderRange{-7, 5});
    t.Field("m_sidewallType", &T::m_sidewallType).With(Saveable{"sidewallType"});
    t.Field("m_rimTextureKey", &T::m_rimTextureKey).With(Saveable{"rimTexture"});
    t.Field("m_treadTextureKey", &T::m_treadTextureKey).With(Saveable{"tyreTread"});
    t.Field("m_tyreTextureKey", &T::m_tyreTextureKey).With(Saveable{"tyreTexture"}, kForLogo);
    t.Field("m_tyreText", &T::m_tyreText).With(Saveable{"tyreText"}, kForText);
    t.Field("m_tyreTextColor", &T::m_tyreTextColor).With(Saveable{"tyreTextColor"}, kForText, kSeeThrough);
    t.Field("m_tyreLogoColor", &T::m_tyreLogoColor)
        .With(Saveable{"tyreLogoColor"}, kForLogo, kSeeThrough, FormerlySaveableAs{"tyre_text", "tyreTextColor"});
    t.Field("m_tyreTextScale", &T::m_tyreTextScale).With(Saveable{"tyreTextScale"}, kForText, SliderRange{0, 1});
    t.Field("m_tyreTextHeight", &T::m_tyreTextHeight).With(Saveable{"tyreTextHeight"}, kForText, SliderRange{-0.5f, 0.5f});
    t.Field("m_tyreLogoScale", &T::m_tyreLogoScale).With(Saveable{"tyreLogoScale"}, kForLogo, SliderRange{0.25f, 2});
    t.Field("m_tyreLogoHeight", &T::m_tyreLogoHeight).With(Saveable{"tyreLogoHeight"}, kForLogo, SliderRange{-0.5f, 0.5f});
    t.Field("m_outerRimColor", &T::m_outerRimColor).With(Saveable{"outerRim"});
    t.Field("m_innerRimColor", &T::m_innerRimColor).With(Saveable{"innerRim"});
    t.Field("m_beadColor", &T::m_beadColor).With(Saveable{"bead"}, ColorControlOptionsAttribute{kUnset});
    t.Field("m_rearRimColor", &T::m_rearRimColor).With(Saveable{"rearRimC"});
    t.Field("m_rimSmoothness", &T::m_rimSmoothness).With(Saveable{"rimSmoothness"}, SliderRange{0, 1});
    t.Field("m_rimSpecular", &T::m_rimSpecular).With(Saveable{"rimSpecular"});
    t.Field("m_tyreTint", &T::m_tyreTint).With(Saveable{"tyreTint"});
    t.Field("m_tyreSmoothness", &T::m_tyreSmoothness).With(Saveable{"tyreSmoothness"}, SliderRange{0, 1});
    t.Field("m_mirrorText", &T::m_mirrorText).With(Saveable{"mirrorText"}, kForText);
    t.Field("m_mirrorLogo", &T::m_mirrorLogo).With(Saveable{"mirrorLogo"}, kForLogo);
    t.Field("m_logoModeActive", &T::m_logoModeActive).Passing();
    t.Field("m_textModeActive", &T::m_textModeActive).Passing();
}

}  // namespace game
