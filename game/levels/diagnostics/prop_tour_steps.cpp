// Steps of tours that build a level without the editor's tools, and look at it.

#include "engine/core/tour.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/RuntimeEditor/package_runtime_editor/entities/markers.h"
#include "game/RuntimeEditor/package_runtime_editor/entities/scene_object_utils.h"

using namespace engine;

namespace game {
namespace {

// put prop Ramps/kicker EAST NORTH HEADING: on the ground of the level that is being edited. The heading may be left out
Task<> PutProp(std::vector<std::string> words) {
    if (words.size() < 3) throw ArgumentError("Say a prop, and how far east and north");
    SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/" + words[0]));
    const ICustomPivot* const pivot = prop.Get<ICustomPivot>();
    prop.GetTransform().SetPose(
        Vec3{std::stof(words[1]), 0, std::stof(words[2])} - (pivot ? pivot->GetWorldOffset() : Vec3{}),
        Quat::Euler({0, words.size() > 3 ? std::stof(words[3]) : 0, 0}));
    SceneObjectUtils::ResetObjectPosition(prop);
    co_return;
}

const TourStep put{"put prop", &PutProp};

}  // namespace
}  // namespace game
