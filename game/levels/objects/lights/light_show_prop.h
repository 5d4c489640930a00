#pragma once

#include <optional>

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/lights/light_show_rig.h"

namespace game {

// Plays one kind of light show at its object, again and again.
class LightShowPropData final : public BaseInspectableData {
public:
    static constexpr float MinInterval = 2, MaxInterval = 30;

    LightShowKind kind = LightShowKind::Spotlights;
    engine::Ref<engine::SceneObject> effect;  // the template of pyro, flames or smoke
    engine::Colour color = engine::Colour::White();
    float interval = 8;  // seconds from one beginning to the next, unless the show takes longer

    bool HasColor() const { return kind != LightShowKind::Pyro; }
    bool Loops() const { return kind != LightShowKind::Spotlights; }  // only spotlights never end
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

    std::optional<LightShowRig> rig_;  // not below the prop, whose scale it must not take
    engine::Colour builtColor_;
    float clock_ = 0;
};

}  // namespace game
