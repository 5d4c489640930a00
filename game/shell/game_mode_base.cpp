#include "game/shell/game_mode_base.h"

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

GameModeBase::GameModeBase(std::string typeName) : typeName(std::move(typeName)) {
    SceneObject& host = SceneObject::Create(this->typeName);
    target_ = &host.Add<GameModeBaseCoroutine>();
    host.KeepAcrossLoads();
}

GameModeBase::~GameModeBase() { Clean(); }

void GameModeBase::Clean() {
    if (target_) Destroy(&target_->GetObject());
    target_ = {};
}

Routine GameModeBase::StartCoroutine(Task<> task) { return target_ ? target_->StartRoutine(std::move(task)) : Routine(); }

void GameModeBase::StopAllCoroutines() {
    if (target_) target_->StopRoutines();
}

Delayed GameModeBase::Delay(float seconds, std::function<void()> action) {
    if (target_) return Delayed::Seconds(*target_, seconds, std::move(action));
    Log::Warning("Cannot create delayed object due to target being null");
    return {};
}

Delayed GameModeBase::Skip(float frames, std::function<void()> action) {
    if (target_) return Delayed::Frames(*target_, frames, std::move(action));
    Log::Warning("Cannot create delayed object due to target being null");
    return {};
}

void GameModeBaseCoroutine::Describe(Type<GameModeBaseCoroutine>& t) { t.Name("GameModeBaseCoroutine").Base<Behaviour>(); }

}  // namespace game
