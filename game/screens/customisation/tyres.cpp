#include "game/screens/customisation/tyres.h"

#include <algorithm>
#include <cmath>

#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheels.h"
#include "game/editor/inspector/attributes.h"
#include "game/online/backend/account.h"
#include "game/screens/customisation/ai_tyre_data.h"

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
    logoModeActive_.SetValue(IsLogoSidewall());
    textModeActive_.SetValue(!IsLogoSidewall());
    ShowWheelCaps();
    ApplyTyreSize();
    for (Colour* rim : {&beadColor, &innerRimColor, &outerRimColor, &rearRimColor}) *rim = LimitColor(*rim);
    const Texture* const sidewall =
        IsLogoSidewall() ? Load(tyreTextures_, tyreTextureKey, "logo") : text_.SetText(tyreText, tyreTextScale);
    for (const Ref<MeshRenderer>& target : targets_)
        if (target) ApplyToRenderer(*target, sidewall);
}

// Shows a cap on the hub of each tyre, whose axle is y.
void Reward_Tyres::ShowWheelCaps() {
    constexpr float kHubRadius = 0.165f, kHubEnd = 0.79f;  // shares of the tyre's radius, and of half its width
    for (const Ref<MeshRenderer>& cap : wheelCaps_) {
        if (!cap) continue;
        cap->SetEnabled(wheelCapsEnabled);
        const auto* tyre = cap->GetTransform().Parent()->Get<MeshFilter>();
        if (!tyre || !tyre->SharedMesh()) continue;
        const Vec3 half = tyre->SharedMesh()->Data().box.half;
        cap->GetTransform().SetLocalPosition({0, half.y * kHubEnd, 0});
        cap->GetTransform().SetLocalScale(Vec3::One() * (half.x * kHubRadius));
    }
}

void Reward_Tyres::ApplyTyreSize() {
    const std::pair size(tyreWidth, tyreHeight);
    if (std::exchange(sizeOnWheels_, size) == size) return;
    for (const Ref<MeshRenderer>& target : targets_)
        if (Wheel* wheel = target ? target->Get<Wheel>(Where::Above, Inactive::Include) : nullptr)
            wheel->shape->SetTyreSize(TyreSizeMul(tyreWidth), TyreSizeMul(tyreHeight));
}

const Texture* Reward_Tyres::Load(const Ref<TexturePropertyOptions>& options, std::string_view key,
                                  std::string_view handle) {
    return options ? (*options)[key].data.LoadTextureOption(*this, handle) : nullptr;
}

// A larger logo is moved away from the tread, in which its edge would be lost.
float Reward_Tyres::SidewallYOffset() const {
    if (!IsLogoSidewall()) return -kSidewallDetailRise - tyreTextHeight;
    const float larger = std::max(tyreLogoScale - 1, 0.f);
    return (larger + larger * larger) * LogoUpscaleRise - kSidewallDetailRise - tyreLogoHeight;
}

void Reward_Tyres::ApplyToRenderer(MeshRenderer& wheel, const Texture* sidewall) {
    const Mesh* const mesh = wheel.Get<MeshFilter>()->SharedMesh();
    if (mesh) Style(&wheel, {{"_TyreRadius", mesh->Data().box.half.x}});
    constexpr float kPlain = 0.2f;  // rims with a brighter shine count as polished
    const Texture* const detail = Load(rimTextures_, rimTextureKey, "rim");
    Style(&wheel,
          {{"_Styled", float(detail || std::max({rimSpecular.r, rimSpecular.g, rimSpecular.b}) > kPlain)},
           {"_DetailTex", detail},
           {"_Bead", beadColor},
           {"_Inner", innerRimColor},
           {"_Outer", outerRimColor},
           {"_Rear", rearRimColor},
           {"_Glossiness", rimSmoothness},
           {"_Specular", rimSpecular}},
          kRimSlot);

    const bool logo = IsLogoSidewall();
    const Texture* const tread = Load(treadTextures_, treadTextureKey, "tread");
    const Texture* const cuts = cutTiresEnabled ? cutTyreNormal_.Get() : nullptr;
    Style(&wheel,
          {{"_Color", tyreTint},
           {"_Glossiness", tyreSmoothness},
           {"_Styled", float(tread || cuts || sidewall)},
           {"_MainTex", tread},
           {"_BumpMap", cuts},
           {"_TextTex", sidewall},
           {"_TextColor", logo ? tyreLogoColor : tyreTextColor},
           {"_MirrorText", float(logo ? mirrorLogo : mirrorText)},
           {"_TextScale", logo ? tyreLogoScale : 1.f},
           {"_TextOffsetY", SidewallYOffset()}},
          kTyreSlot);
}

// ---- In the garage

// Shows the wheel that is nearest to the garage's camera at first.
void Reward_Tyres::FocusCamera() {
    const TruckRoot* const truck = Truck();
    const Wheel* const wheel = truck && truck->wheels ? truck->wheels->frontLeftWheel.Get() : nullptr;
    if (!wheel) return;
    const Vec3 inwards = truck->GetTransform().Right();
    ChangeCameraMode(wheel->GetTransform(), {std::atan2(inwards.x, inwards.z) / kRadians + 15, 8, 2.9f});
}

void Reward_Tyres::CreateRows(RowParent rows) {
    const auto camera = [this](bool begins) {
        if (begins) FocusCamera();  // the camera stays there: swinging away after each touch would hide the result
    };
    const RangeOptions slid{.onSliderSelectionChange = camera};
    const ColorOptions mixed{.onShowHidePopup = camera};
    const PopupOptions picked{.onShowHidePopup = camera};
    ToggleProperty(*this, "Cut Tyres", "m_cutTiresEnabled", rows, {.onValueChange = [this] { FocusCamera(); }});
    if (!wheelCaps_.empty())
        ToggleProperty(*this, "Wheel Caps", "m_wheelCapsEnabled", rows, {.onValueChange = [this] { FocusCamera(); }});
    MarkedRow("Tyre Width", "m_tyreWidth", rows, slid);
    MarkedRow("Tyre Height", "m_tyreHeight", rows, slid);
    if (ParseAccountAPI::HasAlphaAccess())
        PresetProperty(*this, "Tyre Texture", "m_treadTextureKey", treadTextures_.Get(), rows,
                       {.onValueChange =
                            [this] {
                                // a generated tyre would hide the tread
                                if (auto* generated = Get<AITyreData>()) generated->ClearTyre();
                            },
                        .onShowHidePopup = camera});
    PresetProperty(*this, "Rim Detail", "m_rimTextureKey", rimTextures_.Get(), rows, picked);
    ColorProperty(*this, "Rear Rim Color", "m_rearRimColor", rows, mixed);
    ColorProperty(*this, "Inner Rim Color", "m_innerRimColor", rows, mixed);
    ColorProperty(*this, "Outer Rim Color", "m_outerRimColor", rows, mixed);
    ColorProperty(*this, "Bead Color", "m_beadColor", rows, mixed);
    NumberRow("Rim Smoothness", "m_rimSmoothness", rows, slid);
    ColorProperty(*this, "Rim Specular", "m_rimSpecular", rows, mixed);
    ColorProperty(*this, "Tyre Tint", "m_tyreTint", rows, mixed);
    NumberRow("Tyre Smoothness", "m_tyreSmoothness", rows, slid);

    DropdownProperty(*this, "Tyre Detail Type", "m_sidewallType", {"Text", "Logo"}, rows);
    PresetProperty(*this, "Tyre Logo", "m_tyreTextureKey", tyreTextures_.Get(), rows, picked);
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
    t.Field("targets", &T::targets_);
    t.Field("m_tyreTextures", &T::tyreTextures_);
    t.Field("m_rimTextures", &T::rimTextures_);
    t.Field("m_treadTextures", &T::treadTextures_);
    t.Field("m_cutTyreNormal", &T::cutTyreNormal_);
    t.Field("m_cutTiresEnabled", &T::cutTiresEnabled)
        .With(Saveable{"cutTiresToggleKey"}, FormerlySaveableAs{"reward_cutTires"});
    t.Field("m_wheelCaps", &T::wheelCaps_);
    t.Field("m_wheelCapsEnabled", &T::wheelCapsEnabled).With(Saveable{"wheelCapsToggleKey"});
    t.Field("m_tyreWidth", &T::tyreWidth).With(Saveable{"tyreWidthStep"}, SliderRange{-7, 5});
    t.Field("m_tyreHeight", &T::tyreHeight).With(Saveable{"tyreHeightStep"}, SliderRange{-7, 5});
    t.Field("m_sidewallType", &T::sidewallType).With(Saveable{"sidewallType"});
    t.Field("m_rimTextureKey", &T::rimTextureKey).With(Saveable{"rimTexture"});
    t.Field("m_treadTextureKey", &T::treadTextureKey).With(Saveable{"tyreTread"});
    t.Field("m_tyreTextureKey", &T::tyreTextureKey).With(Saveable{"tyreTexture"}, kForLogo);
    t.Field("m_tyreText", &T::tyreText).With(Saveable{"tyreText"}, kForText);
    t.Field("m_tyreTextColor", &T::tyreTextColor).With(Saveable{"tyreTextColor"}, kForText, kSeeThrough);
    t.Field("m_tyreLogoColor", &T::tyreLogoColor)
        .With(Saveable{"tyreLogoColor"}, kForLogo, kSeeThrough, FormerlySaveableAs{"tyre_text", "tyreTextColor"});
    t.Field("m_tyreTextScale", &T::tyreTextScale).With(Saveable{"tyreTextScale"}, kForText, SliderRange{0, 1});
    t.Field("m_tyreTextHeight", &T::tyreTextHeight).With(Saveable{"tyreTextHeight"}, kForText, SliderRange{-0.5f, 0.5f});
    t.Field("m_tyreLogoScale", &T::tyreLogoScale).With(Saveable{"tyreLogoScale"}, kForLogo, SliderRange{0.25f, 2});
    t.Field("m_tyreLogoHeight", &T::tyreLogoHeight).With(Saveable{"tyreLogoHeight"}, kForLogo, SliderRange{-0.5f, 0.5f});
    t.Field("m_outerRimColor", &T::outerRimColor).With(Saveable{"outerRim"});
    t.Field("m_innerRimColor", &T::innerRimColor).With(Saveable{"innerRim"});
    t.Field("m_beadColor", &T::beadColor).With(Saveable{"bead"}, ColorControlOptionsAttribute{kUnset});
    t.Field("m_rearRimColor", &T::rearRimColor).With(Saveable{"rearRimC"});
    t.Field("m_rimSmoothness", &T::rimSmoothness).With(Saveable{"rimSmoothness"}, SliderRange{0, 1});
    t.Field("m_rimSpecular", &T::rimSpecular).With(Saveable{"rimSpecular"});
    t.Field("m_tyreTint", &T::tyreTint).With(Saveable{"tyreTint"});
    t.Field("m_tyreSmoothness", &T::tyreSmoothness).With(Saveable{"tyreSmoothness"}, SliderRange{0, 1});
    t.Field("m_mirrorText", &T::mirrorText).With(Saveable{"mirrorText"}, kForText);
    t.Field("m_mirrorLogo", &T::mirrorLogo).With(Saveable{"mirrorLogo"}, kForLogo);
    t.Field("m_logoModeActive", &T::logoModeActive_).Passing();
    t.Field("m_textModeActive", &T::textModeActive_).Passing();
}

}  // namespace game
