#include "tests/speed/camera_places.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/objects/level.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/run/player_truck.h"
#include "game/shell/generator.h"
#include "tests/speed/lone_pinata.h"
#include "tests/speed/measure.h"

using namespace engine;

namespace game::speed {
namespace {

void AddThings(CameraPlace& place) {
    static const LayerSet kThings{"WheelRaycastable", "Crushable", "Scenery"};
    constexpr float kReach = 150;  // metres
    for (const Collider* thing : Find::All<Collider>()) {
        const Vec3 at = thing->WorldBounds().centre;
        if (kThings.Has(thing->GetObject().Layer()) && !thing->Trigger() && Distance(at, place.start) < kReach)
            place.targets.push_back(at);
    }
}

CameraPlace Arena(const std::string& name) {
    const Task<Scene> load = Generator::Levels::Create(name, "GameModeFreestyle");
    while (!load.Done()) Game::Frame();
    Level& level = *Level::In(Scenes::Find(name));
    level.Initialise(EventInfoType::Freestyle, false, true);
    CameraPlace place{level.freestyleStartPosition->Position(), Heading(*level.freestyleStartPosition), {}, {}, {}};
    for (const auto& camera : level.levelCameras) place.television.push_back(camera->Position());
    AddThings(place);
    const Bounds box = level.WorldBounds();
    for (const float x : {-0.9f, 0.9f})
        for (const float z : {-0.9f, 0.9f}) place.targets.push_back(box.centre + box.half * Vec3{x, 0, z});
    return place;
}

// Plants trees in groups with lanes between them, and places some props to drive on.
void Plant() {
    constexpr const char* kTrees[] = {"Nature/oak", "Nature/pine", "Nature/oak", "Nature/palm", "Nature/bush"};
    constexpr const char* kThings[] = {"Ramps/kicker",    "Ramps/table_top", "Ramps/kicker_big", "Blocks/wall",
                                       "Blocks/platform", "Crushables/van",  "Crushables/bus",   "Nature/boulder"};
    constexpr float kWide = 110;
    Random dice(7);
    const auto put = [&](const char* kind, Vec3 at) {
        SceneObject& prop = SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(std::string("Props/") + kind));
        const auto* pivot = prop.Get<ICustomPivot>();
        prop.GetTransform().SetPose(at - (pivot ? pivot->GetWorldOffset() : Vec3()),
                                    Quat::Euler({0, dice.Range(0.f, 360.f), 0}));
        SceneObjectUtils::ResetObjectPosition(prop);
    };
    // Keeps the place free where trucks start.
    const auto isFree = [](Vec3 at) { return Distance(at, Vec3{0, 0, -44}) > 12; };
    for (int clump = 0; clump < 45; clump++) {
        const Vec3 middle{dice.Range(-kWide, kWide), 0, dice.Range(-kWide, kWide)};
        for (int tree = 0; tree < 6; tree++)
            if (const Vec3 at = middle + dice.InSphere() * Vec3{13, 0, 13}; isFree(at))
                put(kTrees[std::size_t(dice.Range(0, int(std::size(kTrees))))], at);
    }
    for (int thing = 0; thing < 48; thing++)
        if (const Vec3 at{dice.Range(-kWide, kWide), 0, dice.Range(-kWide, kWide)}; isFree(at))
            put(kThings[std::size_t(thing) % std::size(kThings)], at);
}

void Wait(const auto& task) {
    while (!task.Done()) Game::Frame();
}

CameraPlace Woods() {
    Wait(LevelEditorScene::Open());
    Plant();
    Game::Frame();
    const Bytes saved = SceneEditData{SavedEntityCollection::CreateDataFromSceneObjects()}.ToBytes();
    Wait(LevelEditorScene::Close());
    Wait(LevelEditorScene::Open());
    SceneEditData level = SceneEditData::FromBytes(saved);
    Wait(std::move(level.sceneEntityData).LoadEntitiesToScene());
    CameraPlace place{{0, 0, -44}, {}, {}, {}, {}};
    for (const auto& marker : Find::First<DefaultModeCameras>()->legacyTvCameras)
        place.television.push_back(marker->Position());
    AddThings(place);
    return place;
}

}  // namespace

CameraPlace OpenCameraPlace(const std::string& name) {
    if (name == "woods") return Woods();
    if (name != "free_roam") return Arena(name);
    CameraPlace place = Arena("level_01");
    const Vec3 spot = place.start + place.heading * Vec3::Forward() * 30;
    place.pinata = std::make_shared<LonePinata>(spot);
    place.targets.insert(place.targets.end(), place.targets.size(), spot);  // rammed half of the time
    return place;
}

}  // namespace game::speed
