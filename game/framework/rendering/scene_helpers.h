#pragma once

#include <vector>

#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

// Small things for cameras, lights and meshes in a scene.
namespace game {

// Lets a template wire something to just before and after the picture of the camera beside it.
class RenderEvents final : public engine::Behaviour {
public:
    engine::WiredEvent<engine::Camera*> onPreRender, onPostRender;

    void OnPreRender() override { onPreRender.Raise(Get<engine::Camera>()); }
    void OnPostRender() override { onPostRender.Raise(Get<engine::Camera>()); }
    static void Describe(engine::Type<RenderEvents>&);
};

// Keeps its object turned towards a target.
class LookAt final : public engine::Behaviour {
public:
    enum class Lock { None, X, Y, Z };  // which axis of its root counts as up; None: the world's up

    static LookAt& Create(engine::SceneObject& looker, engine::Transform* target, Lock axisLock);

    Lock axisLock = Lock::None;
    engine::Ref<engine::Transform> target;

    void LookAtTarget();  // turns it immediately

    void OnUpdate() override { LookAtTarget(); }
    static void Describe(engine::Type<LookAt>&);
};
void Describe(engine::Type<LookAt::Lock>&);

// Of all lights with this component, only the one that was enabled last shines.
class ImportantLight final : public engine::Behaviour {
public:
    void OnEnable() override;
    void OnDisable() override;
    static void Describe(engine::Type<ImportantLight>&);

private:
    void Shine(bool);
};

// The objects that were made to draw several meshes as one.
struct CombinedMeshContext {
    std::vector<engine::Ref<engine::MeshRenderer>> combinedRenderers;
    std::vector<engine::Ref<engine::Object>> resources;  // meshes, materials, textures

    void Destroy();
};

}  // namespace game
