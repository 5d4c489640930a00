#include "game/modes/match/players_level.h"

#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/editor/entities/dynamic_prop_resetter.h"
#include "game/levels/gamemodes/simple_modes.h"
#include "game/levels/objects/level.h"
#include "game/modes/levels/simple_runners.h"

using namespace engine;

namespace game {

static constexpr int kPlaces = 8, kCameras = 4;
static constexpr float kApart = 7;  // metres

// Levels are built for one player or a few: the others stand beside them.
static void AddPlaces(Level& level, const FreestyleData& mode) {
    const int own = mode.PlayerCount();
    for (int i = 0; i < kPlaces; i++) {
        const Transform& built = *mode.spawns[std::size_t(i % own)];
        const int aside = i / own;  // 0, 1, 2, 3: right there, to the right, to the left, farther to the right
        const float by = float((aside + 1) / 2) * (aside % 2 ? kApart : -kApart);
        Transform& place = SceneObject::Create("place", &level.GetTransform()).GetTransform();
        place.SetPose(built.Position() + built.Right() * by, built.Rotation());
        level.spawnPoints.emplace_back(&place);
    }
}

static void AddCameras(Level& level, GameModeData& mode) {
    mode.ValidateCameraPositions();
    const auto cameras = mode.TVCameraPositions();
    Transform& all = SceneObject::Create("cameras", &level.GetTransform()).GetTransform();
    for (int i = 0; i < kCameras; i++) {
        Transform& camera = SceneObject::Create("camera", &all).GetTransform();
        if (!cameras.empty()) camera.SetPosition(cameras[std::size_t(i) % cameras.size()].position);
        level.levelCameras.emplace_back(&camera);
    }
}

Level* FurnishPlayersLevel() {
    const auto* const runner = Find::First<FreestyleGameModeRunner>();
    if (!runner) return nullptr;
    runner->HideOtherModes();
    DynamicPropResetter::InvokeResetAll(false);
    auto& level = SceneObject::Create("Match").Add<Level>();
    AddPlaces(level, *runner->Get<FreestyleData>());
    AddCameras(level, runner->Mode());
    return &level;
}

}  // namespace game
