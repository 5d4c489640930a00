// Steps of tours that build a level without the editor's tools, and look at it.

#include "engine/core/tour.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {
namespace {

SceneObject& Put(const std::string& name, Vec3 place, float heading) {
    SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/" + name));
    const ICustomPivot* const pivot = prop.Get<ICustomPivot>();
    prop.GetTransform().SetPose(place - (pivot ? pivot->GetWorldOffset() : Vec3{}), Quat::Euler({0, heading, 0}));
    SceneObjectUtils::ResetObjectPosition(prop);
    return prop;
}

// put prop Ramps/kicker EAST NORTH HEADING: on the ground of the level that is being edited. The heading may be left out
Task<> PutProp(std::vector<std::string> words) {
    if (words.size() < 3) throw ArgumentError("Say a prop, and how far east and north");
    Put(words[0], {std::stof(words[1]), 0, std::stof(words[2])}, words.size() > 3 ? std::stof(words[3]) : 0);
    co_return;
}

// inspect prop Ramps/kicker: puts it in the middle, in place of what is selected, and selects it
Task<> InspectProp(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say a prop");
    Destroy(Selection::FirstSelected());
    Selection::SelectObject(&Put(words[0], {0, 0, -30}, 0));
    co_await RealSeconds(0.4);
}

const TourStep put{"put prop", &PutProp}, inspect{"inspect prop", &InspectProp};

}  // namespace
}  // namespace game
