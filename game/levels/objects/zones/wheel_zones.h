#pragma once

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace engine {
class Renderer;
}

// Triggers that change the wheels of the trucks inside. A new value counts from the next truck that enters.
namespace game {

class Wheels;

class GripZoneData final : public BaseInspectableData {
public:
    static constexpr float MinGrip = 0.1f, MaxGrip = 2;

    float grip = 0.3f;  // a factor for the usual grip
    engine::Ref<engine::Renderer> visual;

    std::string DataGuid() const override { return "grip_zone_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { trucks_.Leave(other); }
    static void Describe(engine::Type<GripZoneData>&);

private:
    void OnEnableStateChanged(bool enabled) override;

    Occupants<Wheels> trucks_;
};

// Presses trucks onto steep ground, so that they get round a loop. The wheels know how.
class LoopAssistZone final : public engine::Behaviour {
public:
    float strength = 1;

    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { trucks_.Leave(other); }
    void OnDisable() override { trucks_.Clear(); }
    static void Describe(engine::Type<LoopAssistZone>&);

private:
    Occupants<Wheels> trucks_;
};

class LoopAssistZoneData final : public BaseInspectableData {
public:
    static constexpr float MinStrength = 0, MaxStrength = 2;

    float strength = 1;
    engine::Ref<LoopAssistZone> zone;

    std::string DataGuid() const override { return "loop_assist_zone_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<LoopAssistZoneData>&);
};

// A line through points. Its parameter runs from 0 at the first by 1 for each further one.
class LoopSpline final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::Transform>> controlPoints;

    engine::Vec3 EvaluatePosition(float t) const;
    float GetNearestPoint(engine::Vec3 position, int samplesPerSegment) const;

    static void Describe(engine::Type<LoopSpline>&);
};

}  // namespace game
