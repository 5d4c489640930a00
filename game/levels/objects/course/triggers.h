#pragma once

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

// Triggers that tell the rules of a level where a truck is. All of a kind share one event. It is raised at the end of the
// frame, once for each collider of a truck that entered: whoever listens must expect repeats.
namespace game {

class CourseTrigger : public engine::Behaviour {
public:
    void OnTriggerEnter(engine::Collider&) override;
    static void Describe(engine::Type<CourseTrigger>&);

private:
    engine::Task<> ReportAfterFrame(engine::Ref<engine::Collider>);
    virtual void Report(engine::Collider&) = 0;
};

class FinishTrigger final : public CourseTrigger {
public:
    static inline constinit engine::Event<engine::Collider&> onHit;
    static void Describe(engine::Type<FinishTrigger>&);

private:
    void Report(engine::Collider&) override;
};

class CheckpointTrigger final : public CourseTrigger {
public:
    static inline constinit engine::Event<engine::Transform&, engine::Collider&> onHit;  // the checkpoint first
    static void Describe(engine::Type<CheckpointTrigger>&);

private:
    void Report(engine::Collider&) override;
};

enum class RestartTriggerBehaviour { Nothing, Freeze, Explode, Break };  // what happens to a truck that touches the trigger
void Describe(engine::Type<RestartTriggerBehaviour>&);

class RestartTrigger : public CourseTrigger {
public:
    static inline constinit engine::Event<RestartTriggerBehaviour> onHit;

    RestartTriggerBehaviour triggerBehaviour = RestartTriggerBehaviour::Freeze;

    static void Describe(engine::Type<RestartTrigger>&);

private:
    void Report(engine::Collider&) override;
};

}  // namespace game
