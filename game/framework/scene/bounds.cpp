#include "game/framework/scene/bounds.h"

#include <algorithm>
#include <optional>

#include "engine/render/renderer.h"
#include "engine/render/skinned.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

class Sum {
public:
    void Add(const Bounds& box) {
        if (sum_) sum_->Include(box);
        else sum_ = box;
    }
    Bounds Box() const { return sum_.value_or(Bounds()); }

private:
    std::optional<Bounds> sum_;
};

bool DrawsMesh(const Renderer& renderer) {
    return dynamic_cast<const MeshRenderer*>(&renderer) || dynamic_cast<const SkinnedMeshRenderer*>(&renderer);
}

}  // namespace

Bounds CalculateBoundsInLocalSpace(const SceneObject& root, bool checkForCustomBounds, Inactive inactive) {
    List<LocalBounds*> custom;
    if (checkForCustomBounds) custom = root.GetAll<LocalBounds>(Where::Below, inactive);
    if (!custom.empty() && &custom[0]->GetObject() == &root) return custom[0]->localBounds;

    const Mat4 toRoot = root.GetTransform().WorldToLocal();
    Sum sum;
    for (const LocalBounds* own : custom) sum.Add(own->localBounds.Through(toRoot * own->GetTransform().LocalToWorld()));
    for (const Renderer* renderer : root.GetAll<Renderer>(Where::Below, inactive)) {
        const Transform& place = renderer->GetTransform();
        const auto standsFor = [&](const LocalBounds* own) { return place.IsUnder(own->GetTransform()); };
        if (!DrawsMesh(*renderer) || std::ranges::any_of(custom, standsFor)) continue;
        sum.Add(renderer->LocalBounds().Through(toRoot * place.LocalToWorld()));
    }
    return sum.Box();
}

UnalignedBounds::UnalignedBounds(const SceneObject* object, bool checkForCustomBounds) {
    if (!object) return;
    box = CalculateBoundsInLocalSpace(*object, checkForCustomBounds);
    toWorld = object->GetTransform().LocalToWorld();
}

std::array<Vec3, 8> UnalignedBounds::GetCorners() const {
    std::array<Vec3, 8> corners;
    for (int i = 0; i < 8; i++)
        corners[i] = toWorld.Point(box.centre + box.half * Vec3{i & 2 ? 1.f : -1.f, i & 4 ? 1.f : -1.f, i & 1 ? 1.f : -1.f});
    return corners;
}

Bounds GetRendererBounds(const SceneObject& object, Where where) {
    Sum sum;
    for (const Renderer* renderer : object.GetAll<Renderer>(where))
        if (const Bounds box = renderer->WorldBounds(); !Near(box.half, Vec3())) sum.Add(box);
    return sum.Box();
}

void LocalBounds::Describe(Type<LocalBounds>& t) {
    t.Name("VYRFramework.LocalBounds").Base<Behaviour>();
    t.Field("m_localBounds", &LocalBounds::localBounds);
}

}  // namespace game
