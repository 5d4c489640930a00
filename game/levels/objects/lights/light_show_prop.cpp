#include "game/levels/objects/lights/light_show_prop.h"

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "game/editor/viewport/view_camera.h"
#include "game/levels/objects/data_component.h"

namespace game {

constexpr float LampHeight = 1, StrobeHeight = 3, GlowHeight = 3;  // metres
constexpr float BeamElevation = 65;                                // degrees
constexpr float MaxStep = 0.1f, SpotlightCycle = 3600;             // seconds

float LightShowPropData::Duration() const {
    return Loops() ? LightShowRig::DefaultDuration(m_kind) : std::numeric_limits<float>::max();
}

float LightShowPropData::Cycle() const {
    return Loops() ? std::max(Duration() + LightShowRig::Tail(m_kind), m_interval) : SpotlightCycle;
}

void LightShowPropData::ApplyPropertyChanges() {
    if (_rig && Near(m_color, _builtColor)) return;
    _builtColor = m_color;
    Build();
    OnEnableStateChanged(ActiveAndEnabled());
}

void LightShowPropData::Build() {
    const int seed = InstanceId();
    const LightShowRig::Pose mount{GetTransform().Position(), GetTransform().Rotation()};
    const auto above = [&](float metres) { return mount.position + GetTransform().Up() * metres; };
    LightShowRig& rig = _rig.emplace(nullptr, m_kind, m_color, Duration(), seed);
    rig.Root->GetTransform().SetPose(mount.position, mount.rotation);
    switch (m_kind) {
        using enum LightShowKind;
        case Spotlights: return rig.AddBeam(above(LampHeight), mount.rotation * Quat::Euler({-BeamElevation, 0, 0}));
        case Confetti: return rig.AddConfetti(mount, seed);
        case Strobe: return rig.AddStrobe(above(StrobeHeight));
        case Fireworks:
            rig.AddEffect(Assets::Load<SceneObject>(LightShowRig::FireworksKey(m_color)), mount, seed, false);
            break;
        default: rig.AddEffect(m_effect.Get(), mount, seed, true);
    }
    rig.AddGlow(above(GlowHeight));
}

void LightShowPropData::OnEnableStateChanged(bool enabled) {
    if (!_rig || !_rig->Root) return;
    _rig->Root->SetActive(enabled);
    _rig->Rewind();
    _clock = 0;
}

void LightShowPropData::OnLateUpdate() {
    if (!_rig || !_rig->Root) return;
    _rig->Root->GetTransform().SetPose(GetTransform().Position(), GetTransform().Rotation());
    _clock = std::fmod(_clock + std::min(Time::Delta(), MaxStep), Cycle());
    _rig->Drive(_clock, ViewCamera::Active());
}

void LightShowPropData::OnDestroy() {
    BaseInspectableData::OnDestroy();
    _rig.reset();
}

void LightShowPropData::CreateControlsUI(SceneObject& parent) {
    if (HasColor()) ColorProperty(*this, "Color", "m_color", parent);
    if (Loops()) RangeProperty(*this, "Show Interval", "m_interval", MinInterval, MaxInterval, parent);
}

void LightShowPropData::Describe(Type<LightShowPropData>& t) {
    t.Name("LightShowPropData").Base<BaseInspectableData>();
    t.Field("m_color", &LightShowPropData::m_color).With(Saveable{"color"});
    t.Field("m_interval", &LightShowPropData::m_interval).With(Saveable{"interval"});
    t.Field("m_kind", &LightShowPropData::m_kind);
    t.Field("m_effect", &LightShowPropData::m_effect);
}

}  // namespace game
