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
    void RestoreDamping(const engine::Body& body) { _stuck.Remove(body); }  // for whoever lifts a truck out

    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider& other) override { _stuck.Leave(other); }
    void OnDisable() override { _stuck.Clear(); }
    static void Describe(engine::Type<LavaTrigger>&);

private:
    Occupants<engine::Body> _stuck;
};

// Lets the lava rise, and puts it back after a run.
class LavaData final : public engine::Behaviour, public IRestoreCallback {
public:
    engine::Ref<engine::Transform> Lava;
    engine::Ref<LavaTrigger> Trigger;

    void SetRisingSpeed(float metresASecond) { m_risingSpeed = metresASecond; }
    void Reset();

    void OnRestore() override { Reset(); }
    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<LavaData>&);

private:
    AfterEachRun afterRun;
    float m_risingSpeed = 0;
    engine::Vec3 m_originalPosition;  // under its parent: it goes along when that is moved in the editor
};

}  // namespace game
