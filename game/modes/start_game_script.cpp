#include "game/modes/start_game_script.h"

#include <utility>

#include "engine/scene/scenes.h"
#include "engine/types/type.h"
#include "game/framework/qa/snagwire.h"

using namespace engine;

namespace game {

static constexpr double kPatience = 20;  // seconds

void StartGameScript::OnStart() { Call(&StartGameScript::LoadGameSceneAsync, kPatience); }

void StartGameScript::LoadGameSceneAsync() {
    if (std::exchange(loading_, true)) return;
    Snagwire::MemoryMark("load: scene Game");
    Scenes::Load("Game", LoadMode::Replace).Forget();
}

void StartGameScript::Describe(Type<StartGameScript>& t) {
    t.Name("StartGameScript").Base<Behaviour>();
    t.Method("LoadGameSceneAsync", &StartGameScript::LoadGameSceneAsync);
}

}  // namespace game
