#include "game/editor/entity_data/body_data.h"

#include "engine/physics/physics.h"
#include "engine/types/type.h"
#include "game/driving/breakables/breakable.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {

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
    Physics::Sync();
    co_await NextFrame(Life());
    sleep();
}

void SleepOnAwake::Describe(Type<SleepOnAwake>& t) { t.Name("SleepOnAwake").Base<Behaviour>(); }

}  // namespace game
