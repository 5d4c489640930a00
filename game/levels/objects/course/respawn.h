#pragma once

#include <string>
#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

// A place with a name. What is sent here takes the pose of its object.
class RespawnPointData final : public BaseInspectableData {
public:
    std::string id = "spawn_1";

    static std::vector<std::string> Choices();  // the names in the scene, sorted. If there are none, one empty text

    std::string DataGuid() const override { return "respawn_point_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<RespawnPointData>&);
};

// Sends whatever enters the trigger on its object to a respawn point, at rest.
class RespawnTriggerData final : public BaseInspectableData {
public:
    std::string respawnPointId;
    bool resetTricksOnRespawn = true;

    RespawnPointData* ResolveTarget() const;  // nullptr: there is none, and all passes

    std::string DataGuid() const override { return "respawn_trigger_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnTriggerEnter(engine::Collider&) override;
    static void Describe(engine::Type<RespawnTriggerData>&);
};

}  // namespace game
