// Props that were taken out of the game on purpose. Levels that name one lose it without a word.
#include "engine/core/lifecycle.h"
#include "game/editor/entities/scene_object_utils.h"

namespace game {

static const engine::StartupHook removeOldPropsByGuid{
    engine::Startup::Earliest, [] { SceneObjectUtils::RegisterRemovedPropGuid("12c109cf2684430478ac3c5aa27a42dd"); }};

}  // namespace game
