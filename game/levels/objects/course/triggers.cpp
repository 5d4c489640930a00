#include "game/levels/objects/course/triggers.h"

#include "engine/core/log.h"
#include "engine/core/wait.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/levels/objects/zones/occupants.h"

using namespace engine;

namespace game {

void CourseTrigger::OnTriggerEnter(Collider& other) {
    if (ActiveAndEnabled() && TruckOf(other)) StartRoutine(ReportAfterFrame(&other));
}

Task<> CourseTrigger::ReportAfterFrame(Ref<Collider> by) {
    co_await At(Stage::End);
    if (by) Report(*by);
}

void FinishTrigger::Report(Collider& by) {
    onHit.Raise(by);
    Log::Info("[POINT_TO_POINT] Finisher trigger hit");
}

void CheckpointTrigger::Report(Collider& by) {
    Log::Info("[POINT_TO_POINT] Checkpoint hit");
    onHit.Raise(GetTransform(), by);
}

void RestartTrigger::Report(Collider&) {
    onHit.Raise(triggerBehaviour);
    Log::Info("[POINT_TO_POINT] Restart trigger hit");
}

void CourseTrigger::Describe(Type<CourseTrigger>& t) { t.Name("CourseTrigger").Base<Behaviour>(); }
void FinishTrigger::Describe(Type<FinishTrigger>& t) { t.Name("FinishTrigger").Base<CourseTrigger>(); }
void CheckpointTrigger::Describe(Type<CheckpointTrigger>& t) { t.Name("CheckpointTrigger").Base<CourseTrigger>(); }

void RestartTrigger::Describe(Type<RestartTrigger>& t) {
    t.Name("RestartTrigger").Base<CourseTrigger>();
    t.Field("triggerBehaviour", &RestartTrigger::triggerBehaviour);
}

void Describe(Type<RestartTriggerBehaviour>& t) {
    using enum RestartTriggerBehaviour;
    t.Name("RestartTriggerBehaviour").Value("Nothing", Nothing).Value("Freeze", Freeze);
    t.Value("Explode", Explode).Value("Break", Break);
}

}  // namespace game
