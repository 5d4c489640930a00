#pragma once

#include "engine/core/colour.h"
#include "game/editor/entities/markers.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/viewport/selection_set.h"

namespace engine {
class Light;
}

namespace game {

// The base of spot and point lights. Tools hold them at a point straight below, so that they hang in the air when they are
// placed.
class LampData : public BaseInspectableData, public ICustomPivot, public ISelectionCallbackReceiver {
public:
    engine::Ref<engine::Light> light;
    engine::Colour color = engine::Colour::White();
    float range = 20, intensity = 1;

    engine::Vec3 GetWorldPivot() const final;
    void SetSelected(bool selected) final { isSelected_ = selected; }
    void ApplyPropertyChanges() override;
    static void Describe(engine::Type<LampData>&);

protected:
    void AddRows(engine::SceneObject& parent, float maxRange);

private:
    void OnEnableStateChanged(bool enabled) final { enabled ? RegisterGizmo() : UnregisterGizmo(); }
    void OnDrawGizmo() final;
    virtual void DrawReach() const = 0;

    bool isSelected_ = false;
};

class LightData final : public LampData {
public:
    float spotAngle = 40;  // degrees

    engine::Vec3 GetWorldOffset() const override { return {0, -10, 0}; }

    std::string DataGuid() const override { return "spot_light"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<LightData>&);

private:
    void DrawReach() const override;
};

class PointLightData final : public LampData {
public:
    engine::Vec3 GetWorldOffset() const override { return {0, -range / 2, 0}; }

    std::string DataGuid() const override { return "point_light"; }
    void CreateControlsUI(engine::SceneObject& parent) override { AddRows(parent, 100); }
    static void Describe(engine::Type<PointLightData>&);

private:
    void DrawReach() const override;
};

}  // namespace game
