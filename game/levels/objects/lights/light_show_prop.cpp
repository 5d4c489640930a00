#include "game/levels/objects/lights/light_show_prop.h"

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/view_camera.h"
#include "game/levels/objects/data_component.h"

namespace game {

constexpr float LampHeight = 1, StrobeHeight = 3, GlowHeight = 3;  // metres
constexpr float BeamElevation = 65;                                // degrees
constexpr float MaxStep = 0.1f, SpotlightCycle = 3600;             // seconds

float LightShowPropData::Duration() const {
    return Loops() ? LightShowRig::DefaultDuration(kind) : std::numeric_limits<float>::max();
}

float LightShowPropData::Cycle() const {
    return Loops() ? std::max(Duration() + LightShowRig::Tail(kind), interval) : SpotlightCycle;
}

void LightShowPropData::ApplyPropertyChanges() {
    if (rig_ && Near(color, builtColor_)) return;
    builtColor_ = color;
    Build();
    OnEnableStateChanged(ActiveAndEnabled());
}

void LightShowPropData::Build() {
    const int seed = InstanceId();
    const LightShowRig::Pose mount{GetTransform().Position(), GetTransform().Rotation()};
    const auto above = [&](float metres) { return mount.position + GetTransform().Up() * metres; };
    LightShowRig& rig = rig_.emplace(nullptr, kind, color, Duration(), seed);
    rig.root->GetTransform().SetPose(mount.position, mount.rotation);
    switch (kind) {
        using enum LightShowKind;
        case Spotlights: return rig.AddBeam(above(LampHeight), mount.rotation * Quat::Euler({-BeamElevation, 0, 0}));
        case Confetti: return rig.AddConfetti(mount, seed);
        case Strobe: return rig.AddStrobe(above(StrobeHeight));
        case Fireworks:
            rig.AddEffect(Assets::Load<SceneObject>(LightShowRig::FireworksKey(color)), mount, seed, false);
            break;
        default: rig.AddEffect(effect.Get(), mount, seed, true);
    }
    rig.AddGlow(above(GlowHeight));
}

void LightShowPropData::OnEnableStateChanged(bool enabled) {
    if (!rig_ || !rig_->root) return;
    rig_->root->SetActive(enabled);
    rig_->Rewind();
    clock_ = 0;
}

void LightShowPropData::OnLateUpdate() {
    if (!rig_ || !rig_->root) return;
    rig_->root->GetTransform().SetPose(GetTransform().Position(), GetTransform().Rotation());
    clock_ = std::fmod(clock_ + std::min(RuntimeEditorPlayMode::ShownDelta(), MaxStep), Cycle());
    rig_->Drive(clock_, ViewCamera::Active());
}

void LightShowPropData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    rig_.reset();
}

void LightShowPropData::CreateControlsUI(SceneObject& parent) {
    if (HasColor()) ColorProperty(*this, "Color", "m_color", parent);
    if (Loops()) RangeProperty(*this, "Show Interval", "m_interval", MinInterval, MaxInterval, parent);
}

void LightShowPropData::Describe(Type<LightShowPropData>& t) {
    t.Name("LightShowPropData").Base<BaseInspectableData>();
    t.Field("m_color", &LightShowPropData::color).With(Saveable{"color"});
    t.Field("m_interval", &LightShowPropData::interval).With(Saveable{"interval"});
    t.Field("m_kind", &LightShowPropData::kind);
    t.Field("m_effect", &LightShowPropData::effect);
}

}  // namespace game
