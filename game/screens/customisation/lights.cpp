#include "game/screens/customisation/lights.h"

#include <algorithm>

#include "engine/physics/query.h"
#include "engine/render/light.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/gadget.h"
#include "game/driving/parts/truck_body.h"
#include "game/editor/inspector/attributes.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/layers.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

// ---- Neon

void Underglow::OnLateUpdate() {
    static const Property _Strength{"_Strength"};
    constexpr float kReach = 4, kAbove = 0.05f;  // metres
    const Transform& lamp = GetTransform();
    const auto ground = Physics::Raycast({lamp.Position(), -lamp.Up()}, kReach,
                                         {.layers = Layers::Instance().ground, .except = &lamp.Root().GetObject()});
    pool_->SetEnabled(ground.has_value());
    if (!ground) return;
    pool_->GetTransform().SetPose(ground->point + ground->normal * kAbove,
                                  Quat::FromTo(lamp.Up(), ground->normal) * lamp.Rotation());
    MaterialPropertyBlockPool::Get(pool_.Get())->Set(_Strength, strength * (1 - ground->distance / kReach));
}

void Underglow::Describe(Type<Underglow>& t) {
    t.Name("Underglow").Base<Behaviour>();
    t.Field("pool", &Underglow::pool_);
}

void Reward_NeonLights::ApplyPropertyChanges() {
    if (!neonLights_) return;
    const auto strength = float(neonlightsIntensity);
    neonLights_->GetObject().SetActive(neonLightsEnabled);
    neonLights_->tint = neonlightsColor * (strength / 25);
    neonLights_->intensity = std::min(strength, 10.f);
    if (auto* glow = neonLights_->Get<Underglow>()) glow->strength = 0.18f * std::sqrt(strength);

    const Colour& hue = neonlightsColor;  // the glow has the strength; the tubes themselves are always as bright as they get
    StyleAllBelow(&neonLights_->GetTransform(), {{"_TintColor", hue * (1 / std::max({hue.r, hue.g, hue.b, 0.2f}))}});
}

void Reward_NeonLights::CreateRows(RowParent rows) {
    const auto switchOn = [this] {
        neonLightsEnabled = true;
        DirtyInspectorForMember("m_neonLightsEnabled");
    };
    ToggleProperty(*this, "Neon Light Enabled", "m_neonLightsEnabled", rows);
    ColorProperty(*this, "Neon Color", "m_neonlightsColor", rows, {.onValueChange = switchOn});
    NumberRow("Neon Intensity", "m_neonlightsIntensity", rows, {.onValueChange = switchOn});
}

void Reward_NeonLights::Describe(Type<Reward_NeonLights>& t) {
    using T = Reward_NeonLights;
    t.Name("Reward_NeonLights").Base<CollectionTruckReward>().With(InspectableGroupingAttribute{"neon_light"});
    t.Field("neonLights", &T::neonLights_);
    t.Field("m_neonLightsEnabled", &T::neonLightsEnabled).With(Saveable{"neonlightsToggleKey"});
    t.Field("m_neonlightsColor", &T::neonlightsColor)
        .With(Saveable{"neonlightsColorKey"}, ColorControlOptionsAttribute{{0.5f, 0, 0, 1}});
    t.Field("m_neonlightsIntensity", &T::neonlightsIntensity).With(Saveable{"neonLightIntensity"}, SliderRange{1, 150});
}

// ---- Patrol bar

void Reward_PatrolLight::OnAwake() {
    if (!IsUnlocked()) patrolLightEnabled = patrolLightDefaultState_;
    if (!truckBody_) return;
    bodyHasLamps_ = truckBody_->onPatrolLightActionEnabled;
    truckBody_->onPatrolLightAction.Add(this, &Reward_PatrolLight::OnPatrolLights);
}

void Reward_PatrolLight::OnPatrolLights(bool on) {
    if (patrolLight_) patrolLight_->Switch(on);
}

static void Glow(Renderer* glow, Colour colour) {
    Style(glow, {{"_Color", colour.WithAlpha(0.5f)}});
    if (Light* light = glow ? glow->Get<Light>() : nullptr) light->tint = colour;
}

void Reward_PatrolLight::ApplyPropertyChanges() {
    if (patrolLight_) patrolLight_->GetObject().SetActive(patrolLightEnabled);
    if (truckBody_) truckBody_->onPatrolLightActionEnabled = patrolLightEnabled || bodyHasLamps_;
    Style(leftLight_.Get(), {{"_TintColor", leftLightColor}});
    if (singleLightMode_) return Glow(leftTint_.Get(), leftLightColor);
    Style(rightLight_.Get(), {{"_TintColor", rightLightColor}});
    Glow(rightTint_.Get(), leftLightColor);
    Glow(leftTint_.Get(), rightLightColor);
}

void Reward_PatrolLight::CreateRows(RowParent rows) {
    ToggleProperty(*this, "Patrol Lights Enabled", "m_patrolLightEnabled", rows,
                   {.onValueChange = [this] { ChangeCamera(GetTransform(), kView, 4); }});
    const ColorOptions watched{.onShowHidePopup = [this](bool shown) { shown ? FocusCamera() : OnDefaultCameraMode(); }};
    if (singleLightMode_) return void(ColorProperty(*this, "Light Color", "m_leftLightColor", rows, watched));
    ColorProperty(*this, "Left Light", "m_leftLightColor", rows, watched);
    ColorProperty(*this, "Right Light", "m_rightLightColor", rows, watched);
}

void Reward_PatrolLight::Describe(Type<Reward_PatrolLight>& t) {
    using T = Reward_PatrolLight;
    t.Name("Reward_PatrolLight").Base<SocialTruckReward>();
    t.Field("truckBody", &T::truckBody_);
    t.Field("patrolLight", &T::patrolLight_);
    t.Field("leftLight", &T::leftLight_);
    t.Field("rightLight", &T::rightLight_);
    t.Field("leftTint", &T::leftTint_);
    t.Field("singleLightMode", &T::singleLightMode_);
    t.Field("m_patrolLightDefaultState", &T::patrolLightDefaultState_);
    t.Field("rightTint", &T::rightTint_);
    t.Field("m_patrolLightEnabled", &T::patrolLightEnabled).With(Saveable{"patrolLightToggleKey"});
    t.Field("m_leftLightColor", &T::leftLightColor)
        .With(Saveable{"LeftPatrolLightColorKey"}, ColorControlOptionsAttribute{{0, 0.06892544f, 0.6132076f, 1}});
    t.Field("m_rightLightColor", &T::rightLightColor)
        .With(Saveable{"RightPatrolLightColorKey"}, ColorControlOptionsAttribute{{1, 0, 0, 1}});
}

}  // namespace game
