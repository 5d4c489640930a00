#pragma once

#include "engine/physics/body.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/levels/objects/after_run.h"
#include "game/levels/objects/course/triggers.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

// A restart area in which trucks also get stuck.
class LavaTrigger final : public RestartTrigger {
public:
    void RestoreDamping(const engine::Body& body) { stuck_.Remove(body); }  // call it when a truck is lifted out of the lava

    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { stuck_.Leave(other); }
    void OnDisable() override { stuck_.Clear(); }
    static void Describe(engine::Type<LavaTrigger>&);

private:
    Occupants<engine::Body> stuck_;
};

// Lets the lava rise, and puts it back after a run.
class LavaData final : public engine::Behaviour, public IRestoreCallback {
public:
    engine::Ref<engine::Transform> lava;
    engine::Ref<LavaTrigger> trigger;

    void SetRisingSpeed(float metresASecond) { risingSpeed_ = metresASecond; }
    void Reset();

    void OnRestore() override { Reset(); }
    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<LavaData>&);

private:
    AfterEachRun afterRun_;
    float risingSpeed_ = 0;
    // Relative to the parent, so that it is still right when the parent is moved in the editor
    engine::Vec3 originalPosition_;
};

}  // namespace game
