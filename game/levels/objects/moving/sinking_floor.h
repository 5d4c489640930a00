#pragma once

#include <optional>

#include "engine/physics/body.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/after_run.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

class TruckRoot;

// The floor sinks while a truck is in the trigger on its object, and rises again when the truck has left.
class SinkingFloorData final : public BaseInspectableData {
public:
    float speed = 1.5f;               // m/s
    float depth = 6;                  // metres
    engine::Ref<engine::Body> floor;  // a kinematic one

    std::string DataGuid() const override { return "sinking_floor_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnStart() override;
    void OnPhysics() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { trucks_.Leave(other); }
    static void Describe(engine::Type<SinkingFloorData>&);

private:
    void Reset();

    engine::Vec3 rest_;  // position relative to its parent
    float sunk_ = 0;     // metres
    float loaded_ = 0;   // seconds that a truck has been on it
    Occupants<TruckRoot> trucks_;
    AfterEachRun afterRun_;
};

}  // namespace game
