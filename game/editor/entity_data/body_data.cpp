#include "game/editor/entity_data/body_data.h"

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/driving/breakables/breakable.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {

float RigidbodyData::Mass() const {
    if (!rigidbody) Log::Error("Error getting Rigidbody mass (component missing).", this);
    return rigidbody ? rigidbody->Mass() : 0;
}

// A mass of 0 comes from levels that were saved without the body.
void RigidbodyData::SetMass(float mass) {
    if (!rigidbody) Log::Error("Error setting Rigidbody mass (component missing).", this);
    else if (mass > 0) rigidbody->SetMass(mass);
}

void RigidbodyData::RecordState() {
    if (rigidbody) recordedMass_ = rigidbody->Mass();
}

void RigidbodyData::RestoreState() {
    if (rigidbody && recordedMass_) rigidbody->SetMass(*recordedMass_);
}

void EntityToggleCollidableStateData::OnDataLoaded() {
    if (collidersChildObj) collidersChildObj->SetActive(isCollidable);
    else Log::Error("Error setting entity collidable state (object reference missing/unassigned).", this);
}

void RigidbodyData::Describe(Type<RigidbodyData>& t) {
    t.Name("RigidbodyData").Base<Behaviour>();
    t.Field("m_entityGuid", &RigidbodyData::entityGuid);
    t.Field("m_rigidbody", &RigidbodyData::rigidbody);
    t.Property("Saveable_Mass", &RigidbodyData::Mass, &RigidbodyData::SetMass).With(Saveable{"mass"});
}

void EntityToggleCollidableStateData::Describe(Type<EntityToggleCollidableStateData>& t) {
    t.Name("EntityToggleCollidableStateData").Base<Behaviour>();
    t.Field("m_isCollidable", &EntityToggleCollidableStateData::isCollidable).With(Saveable{"iscollidable"});
    t.Field("m_collidersChildObj", &EntityToggleCollidableStateData::collidersChildObj);
}

void SleepOnAwake::OnStart() {
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &SleepOnAwake::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &SleepOnAwake::SleepAfterFrame);
}

void SleepOnAwake::OnPlayStateChanged(bool playing) {
    if (playing) SleepAfterFrame();
}

Task<> SleepOnAwake::Sleep() {
    for (BreakableFixedJoint* joint : GetAll<BreakableFixedJoint>(Where::Below)) joint->ProtectDuringSettle();
    const List<Body*> found = GetAll<Body>(Where::Below);
    const std::vector<Ref<Body>> bodies(found.begin(), found.end());
    const auto sleep = [&] {
        for (const Ref<Body>& body : bodies)
            if (body && !body->Kinematic()) body->Sleep();
    };
    sleep();
    co_await NextFrame(Life());
    sleep();
}

void SleepOnAwake::Describe(Type<SleepOnAwake>& t) { t.Name("SleepOnAwake").Base<Behaviour>(); }

}  // namespace game
