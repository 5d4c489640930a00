#include "game/shell/start_game_script.h"

#include "engine/scene/scenes.h"
#include "engine/types/type.h"
#include "game/qa/core/snagwire.h"

using namespace engine;

namespace game {

void StartGameScript::OnStart() {
    Snagwire::MemoryMark("load: scene Game");
    Scenes::Load("Game", LoadMode::Replace).Forget();
}

void StartGameScript::Describe(Type<StartGameScript>& t) { t.Name("StartGameScript").Base<Behaviour>(); }

}  // namespace game
