#include "game/shell/game_mode_base.h"

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/shell/services/adverts.h"

using namespace engine;

namespace game {

GameModeBase::GameModeBase(std::string typeName) : typeName(std::move(typeName)) {
    SceneObject& host = SceneObject::Create(this->typeName);
    target = &host.Add<GameModeBaseCoroutine>();
    host.KeepAcrossLoads();
}

GameModeBase::~GameModeBase() { Clean(); }

Task<> GameModeBase::Open(GameModeMachine&) {
    CurrentAdverts().Load("interstitial");
    return {};
}

void GameModeBase::Clean() {
    if (target) Destroy(&target->GetObject());
    target = {};
}

Routine GameModeBase::StartCoroutine(Task<> task) { return target ? target->StartRoutine(std::move(task)) : Routine(); }

void GameModeBase::StopAllCoroutines() {
    if (target) target->StopRoutines();
}

Delayed GameModeBase::Delay(float seconds, std::function<void()> action) {
    if (target) return Delayed::Seconds(*target, seconds, std::move(action));
    Log::Warning("Cannot create delayed object due to target being null");
    return {};
}

Delayed GameModeBase::Skip(float frames, std::function<void()> action) {
    if (target) return Delayed::Frames(*target, frames, std::move(action));
    Log::Warning("Cannot create delayed object due to target being null");
    return {};
}

void GameModeBaseCoroutine::Describe(Type<GameModeBaseCoroutine>& t) { t.Name("GameModeBaseCoroutine").Base<Behaviour>(); }

}  // namespace game
