#include "game/framework/rendering/scene_helpers.h"

#include <utility>

#include "engine/render/light.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void RenderEvents::Describe(Type<RenderEvents>& t) {
    t.Name("VYRFramework.RenderEvents").Base<Behaviour>();
    t.Field("m_onPreRender", &RenderEvents::onPreRender);
    t.Field("m_onPostRender", &RenderEvents::onPostRender);
}

// ---- LookAt

LookAt& LookAt::Create(SceneObject& looker, Transform* target, Lock axisLock) {
    auto& made = looker.Add<LookAt>();
    made.axisLock = axisLock;
    made.target = target;
    return made;
}

void LookAt::LookAtTarget() {
    if (!target) return;
    const Transform& root = GetTransform().Root();
    const Vec3 ups[] = {Vec3::Up(), root.Right(), root.Up(), root.Forward()};
    GetTransform().LookAt(target->Position(), ups[int(axisLock)]);
}

void LookAt::Describe(Type<LookAt>& t) {
    t.Name("VYRFramework.LookAt").Base<Behaviour>();
    t.Field("AxisLock", &LookAt::axisLock);
    t.Field("target", &LookAt::target);
}

void Describe(Type<LookAt::Lock>& t) {
    using enum LookAt::Lock;
    t.Name("VYRFramework.LookAt+Lock").Value("None", None).Value("X", X).Value("Y", Y).Value("Z", Z);
}

// ---- ImportantLight

void ImportantLight::OnEnable() {
    for (ImportantLight* light : Find::All<ImportantLight>()) light->Shine(false);
    Shine(true);
}

void ImportantLight::OnDisable() {
    Shine(false);
    for (ImportantLight* other : Find::All<ImportantLight>())
        if (other != this) return other->Shine(true);
}

void ImportantLight::Shine(bool on) {
    if (auto* light = Get<Light>()) light->SetEnabled(on);
}

void ImportantLight::Describe(Type<ImportantLight>& t) { t.Name("VYRFramework.ImportantLight").Base<Behaviour>(); }

// ---- CombinedMeshContext

void CombinedMeshContext::Destroy() {
    for (const auto& resource : std::exchange(resources, {})) engine::Destroy(resource.Get());
    for (const auto& renderer : std::exchange(combinedRenderers, {})) engine::Destroy(renderer.Get());
}

}  // namespace game
