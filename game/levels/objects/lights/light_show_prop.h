#pragma once

#include <optional>

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/lights/light_show_rig.h"

namespace game {

// Plays one kind of show where its object is, again and again.
class LightShowPropData final : public BaseInspectableData {
public:
    static constexpr float MinInterval = 2, MaxInterval = 30;

    LightShowKind m_kind = LightShowKind::Spotlights;
    engine::Ref<engine::SceneObject> m_effect;  // the template of pyro, flames or smoke
    engine::Colour m_color = engine::Colour::White();
    float m_interval = 8;  // seconds from one beginning to the next, unless the show takes longer

    bool HasColor() const { return m_kind != LightShowKind::Pyro; }
    bool Loops() const { return m_kind != LightShowKind::Spotlights; }  // those never end
    float Duration() const;
    float Cycle() const;

    std::string DataGuid() const override { return "light_show_prop"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnLateUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<LightShowPropData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void Build();

    std::optional<LightShowRig> _rig;  // not below the prop, whose scale it must not take
    engine::Colour _builtColor;
    float _clock = 0;
};

}  // namespace game
