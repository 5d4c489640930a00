#include "game/modes/match/players_level.h"

#include <algorithm>
#include <iterator>

#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/levels/gamemodes/simple_modes.h"
#include "game/levels/objects/level.h"
#include "game/levels/racingline/racing_line_data.h"
#include "game/modes/levels/drag_race_runner.h"
#include "game/modes/levels/dragrace_data.h"
#include "game/modes/levels/simple_runners.h"

using namespace engine;

namespace game {

static constexpr int kPlaces = 8, kCameras = 4;
static constexpr float kApart = 7;  // metres

// Most levels have places for one player or a few. More trucks are put beside these.
static void AddPlaces(Level& level, const FreestyleData& mode) {
    const int own = mode.PlayerCount();
    for (int i = 0; i < kPlaces; i++) {
        const Transform& built = *mode.spawns[std::size_t(i % own)];
        const int aside = i / own;  // 0: on the built place; 1: to its right; 2: to its left; 3: farther to the right
        const float by = float((aside + 1) / 2) * (aside % 2 ? kApart : -kApart);
        Transform& place = SceneObject::Create("place", &level.GetTransform()).GetTransform();
        place.SetPose(built.Position() + built.Right() * by, built.Rotation());
        level.spawnPoints.emplace_back(&place);
    }
}

static Transform& AddPlace(const char* name, Transform& below, const CameraProperties& place) {
    Transform& made = SceneObject::Create(name, &below).GetTransform();
    made.SetPose(place.position, place.rotation);
    return made;
}

static void AddCameras(Level& level, GameModeData& mode) {
    mode.ValidateCameraPositions();
    const auto cameras = mode.TVCameraPositions();
    Transform& all = SceneObject::Create("cameras", &level.GetTransform()).GetTransform();
    for (int i = 0; i < kCameras; i++)
        level.levelCameras.emplace_back(
            &AddPlace("camera", all, cameras.empty() ? CameraProperties() : cameras[std::size_t(i) % cameras.size()]));
}

static Level& Furnish(const GameModeRunnerBase& runner) {
    runner.Mode().ShowOnlyItsObjects();
    DynamicPropResetter::InvokeResetAll(false);
    auto& level = SceneObject::Create("Match").Add<Level>();
    AddCameras(level, runner.Mode());
    return level;
}

Level* FurnishForFreestyle() {
    const auto* const runner = Find::First<FreestyleGameModeRunner>();
    if (!runner) return nullptr;
    Level& level = Furnish(*runner);
    AddPlaces(level, *runner->Get<FreestyleData>());
    return &level;
}

// ---- Drag

static DragLine& AddLane(Level& level, RacingLineData& built) {
    auto& lane = SceneObject::Create("lane", &level.GetTransform()).Add<DragLine>();
    lane.dragStart = &built.GetTransform();
    built.ApplyPropertyChanges();  // makes the line now: by itself, the lane would do so only a frame after loading
    lane.racingLine = built.RacingLine();
    return lane;
}

// Gives the level camera flights as arenas have them: from the first place to the third, then from the second to the fourth.
static void AddFlights(Level& level, const GameModeData& mode) {
    Level::Places from, to;
    for (int i = 0; i < 2 && !mode.cameraPans.empty(); i++) {
        const auto& points = mode.cameraPans[std::size_t(i) % mode.cameraPans.size()].points;
        if (points.empty()) return;
        from.emplace_back(&AddPlace("from", level.GetTransform(), points.front()));
        to.emplace_back(&AddPlace("to", level.GetTransform(), points.back()));
    }
    level.startingCamerasStartPoint = from;
    level.startingCamerasEndPoint = from;
    std::ranges::copy(to, std::back_inserter(level.startingCamerasEndPoint));
}

Level* FurnishForDrag() {
    const auto* const runner = Find::First<DragRaceGameModeRunner>();
    const DragraceData* const race = runner ? runner->Get<DragraceData>() : nullptr;
    if (!race || race->ConditionAmountCallback() < 2) return nullptr;
    Level& level = Furnish(*runner);
    RacingLineData *left = race->racingDatas[0].Get(), *right = race->racingDatas[1].Get();
    if (Dot(left->GetTransform().Right(), right->GetTransform().Position() - left->GetTransform().Position()) < 0)
        std::swap(left, right);
    level.player = &AddLane(level, *left);
    level.competitor = &AddLane(level, *right);
    if (!level.player->racingLine || !level.competitor->racingLine) return nullptr;
    AddFlights(level, runner->Mode());
    return &level;
}

}  // namespace game
