#pragma once

#include <optional>

#include "engine/core/task.h"
#include "engine/core/turns.h"
#include "engine/physics/body.h"
#include "game/editor/saving/scene_edit_data.h"

// Data about the physics of props. The inspector shows none of it.
namespace game {

class RigidbodyData final : public engine::Behaviour, public ISaveableComponentData {
public:
    std::string entityGuid;
    engine::Ref<engine::Body> rigidbody;

    void RecordState();
    void RestoreState();

    std::string DataGuid() const override { return entityGuid; }
    static void Describe(engine::Type<RigidbodyData>&);

private:
    float Mass() const;
    void SetMass(float);

    std::optional<float> recordedMass_;
};

class EntityToggleCollidableStateData final : public engine::Behaviour, public ISaveableComponentData {
public:
    bool isCollidable = true;
    engine::Ref<engine::SceneObject> collidersChildObj;

    std::string DataGuid() const override { return "entity_collidable_state_data"; }
    void OnDataLoaded() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<EntityToggleCollidableStateData>&);
};

// Lets the bodies of a prop begin at rest, whenever it is made or a run begins, and keeps its joints whole meanwhile.
class SleepOnAwake final : public engine::Behaviour, public IRestoreCallback {
public:
    void SleepAfterFrame() { Sleep().Forget(); }

    void OnRestore() override { SleepAfterFrame(); }
    void OnAwake() override { SleepAfterFrame(); }
    void OnStart() override;

    static constexpr int kOrder = engine::Order::kAfterOthers;
    static void Describe(engine::Type<SleepOnAwake>&);

private:
    engine::Task<> Sleep();
    void OnPlayStateChanged(bool playing);
};

}  // namespace game
