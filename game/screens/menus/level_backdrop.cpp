#include "game/screens/menus/level_backdrop.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/screen_effects.h"
#include "game/levels/objects/level.h"
#include "game/screens/menus/camera_wave.h"

using namespace engine;

namespace game {

static int changesUnderWay = 0;

struct SingleEventLevelController::Stage {
    Ref<SingleEventLevelController> backdrop;
    Ref<Transform> camera;
    std::string wanted, shown;  // names of scenes; empty: none
    bool unlocked = true, changing = false;
    Scene scene;

    void Aim() const {
        Level* const level = Level::In(scene);
        if (!camera || !level) return;
        level->MoveOutOfSight();
        camera->GetObject().SetActive(true);
        const Transform& point = level->cameraTransform ? *level->cameraTransform : level->GetTransform();
        camera->GetObject().GetOrAdd<CameraWave>().Configure(point.Position(), point.Rotation().Angles(), 3, 6);
        if (auto* effect = camera->Get<PostProcessBlit>()) effect->SetEnabled(!unlocked);
        if (backdrop) backdrop->onShown.Raise();
    }
};

namespace {

// Counts a load or an unload for as long as its task lives, however that ends.
struct UnderWay {
    UnderWay() { changesUnderWay++; }
    ~UnderWay() { changesUnderWay--; }
};

}  // namespace

// Hidden at once, because its sun and sky would count until the scene is unloaded.
static Task<> Strike(Scene scene) {
    if (!scene.Valid()) co_return;
    const UnderWay underWay;
    for (SceneObject* root : scene.Roots()) root->SetActive(false);
    co_await Scenes::Unload(scene);
}

// The old arena stays in view until the new one stands.
Task<> SingleEventLevelController::Change(std::shared_ptr<Stage> stage) {
    const UnderWay underWay;
    stage->changing = true;
    while (stage->shown != stage->wanted) {
        const std::string name = stage->wanted;
        Snagwire::MemoryMark("load: scene " + name);
        Scene spare = co_await Scenes::Load(name, LoadMode::Add);
        if (name == stage->wanted) {
            stage->shown = name;
            std::swap(stage->scene, spare);
            stage->Aim();
        }
        co_await Strike(spare);
    }
    stage->changing = false;
}

void SingleEventLevelController::LoadSingleEventLevel(std::string levelID, bool unlocked) {
    if (!stage_) stage_ = std::make_shared<Stage>(this, levelCamera);
    stage_->wanted = std::move(levelID);
    stage_->unlocked = unlocked;
    if (!stage_->changing) Change(stage_).Forget();
}

bool SingleEventLevelController::Loading() const { return stage_ && stage_->shown != stage_->wanted; }

void SingleEventLevelController::Cleanup() {
    if (!stage_) return;
    if (levelCamera) levelCamera->GetObject().SetActive(false);
    stage_->shown.clear();
    stage_->wanted.clear();
    Strike(std::exchange(stage_->scene, {})).Forget();
}

Task<> SingleEventLevelController::AllGone() {
    return Until([] { return changesUnderWay == 0; });
}

void SingleEventLevelController::Describe(Type<SingleEventLevelController>& t) {
    t.Name("SingleEventLevelController").Base<Behaviour>();
    t.Field("levelCamera", &SingleEventLevelController::levelCamera);
}

}  // namespace game
