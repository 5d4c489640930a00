#include "game/screens/levels/level_render_texture.h"

#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/framework/scene/layers.h"
#include "game/levels/objects/level.h"

using namespace engine;

namespace game::LevelRenderTexture {

static RenderTexture& Photograph(const Level& level) {
    auto& picture =
        RenderTexture::Create("LevelRenderTexture", {.width = Screen::Width(), .height = Screen::Height(), .depthBits = 24});
    SceneObject& object = SceneObject::Create("LevelCamera");
    auto& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.SetMask(Layers::Instance().gameCameras);
    camera.SetNear(1);
    camera.SetTarget(&picture);
    const Transform& from = level.cameraTransform ? *level.cameraTransform : level.GetTransform();
    object.GetTransform().SetPose(from.Position(), from.Rotation());
    camera.Draw();
    DestroyNow(&object);
    return picture;
}

// Loads an arena for a picture. It would change sky and light for everybody, so it is switched off again before anything
// else is drawn.
static Task<Ref<RenderTexture>> Visit(std::string sceneName) {
    const Ref<Light> sun = Lighting::Sun();
    const Scene scene = co_await Scenes::Load(sceneName, LoadMode::Add);

    Ref<RenderTexture> picture;
    if (Level* const level = Level::In(scene)) {
        level->MoveOutOfSight();
        if (sun) sun->SetEnabled(false);
        picture = &Photograph(*level);
        if (sun) sun->SetEnabled(true);
    }
    for (SceneObject* root : scene.Roots()) root->SetActive(false);
    if (scene.Valid()) co_await Scenes::Unload(scene);
    if (!picture) throw Error("There is no arena " + sceneName);
    co_return picture;
}

Task<Ref<RenderTexture>> Create(std::string sceneName) {
    if (const Level* const open = Level::In(Scenes::Find(sceneName))) co_return &Photograph(*open);
    co_return co_await Visit(std::move(sceneName));
}

}  // namespace game::LevelRenderTexture
