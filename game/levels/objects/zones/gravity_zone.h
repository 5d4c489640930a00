#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace engine {
class Renderer;
}

namespace game {

// Bodies inside the trigger on its object fall another way, or with another strength.
class GravityZoneData final : public BaseInspectableData {
public:
    enum class GravityDirection { Down = 1, Up, Forward, Back, Left, Right };  // relative to the zone
    static constexpr float Earth = 9.81f, MinStrength = 0, MaxStrength = 3;

    GravityDirection direction = GravityDirection::Down;
    float strength = 1;  // a multiple of the earth's gravity
    engine::Ref<engine::Renderer> visual;

    engine::Vec3 GravityAcceleration() const;

    std::string DataGuid() const override { return "gravity_zone_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { tracked_.Leave(other); }
    void OnPhysics() override;
    static void Describe(engine::Type<GravityZoneData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void OnDrawGizmo() override;

    Occupants<engine::Body> tracked_;
};
void Describe(engine::Type<GravityZoneData::GravityDirection>&);

}  // namespace game
