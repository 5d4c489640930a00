#include "game/editor/placement/placement.h"

#include "engine/physics/collider.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/markers.h"

using namespace engine;

namespace game {

void PlacementUtility::PlaceObject(IObjectPlacementResolver& resolver, SceneObject& object, const Hit& hit, Vec3 offset) {
    resolver.Place(object, hit, offset);
    Transform& transform = object.GetTransform();
    if (const auto* pivot = object.Get<ICustomPivot>())
        transform.SetPosition(transform.Position() - pivot->GetWorldOffset());
    if (auto* after = object.Get<IPostObjectPlacement>()) after->OnAfterObjectPlaced(hit);
}

IObjectPlacementResolver& PlacementUtility::ResolverOf(const SceneObject& object, IObjectPlacementResolver& otherwise) {
    auto* own = object.Get<IObjectPlacementResolver>();
    return own ? *own : otherwise;
}

void PropPlacer::Place(SceneObject& object, const Hit& hit, Vec3 offset) {
    object.GetTransform().SetPosition(hit.point + offset);
}

void PropPlacer::Describe(Type<PropPlacer>& t) { t.Name("VYRGames.RuntimeEditor.Props.PropPlacer").Base<Behaviour>(); }

void SnapToPlacement::Place(SceneObject& object, const Hit& hit, Vec3 offset) {
    const auto [position, rotation] = GetSnappedPlacement(hit.collider->GetObject());
    object.GetTransform().SetPose(position + offset, rotation);
}

std::pair<Vec3, Quat> SnapToPlacement::GetSnappedPlacement(const SceneObject& hit) const {
    return {hit.GetTransform().Position(), hit.GetTransform().Rotation()};
}

void SnapToPlacement::Describe(Type<SnapToPlacement>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.SnapToPlacement").Base<Behaviour>();
}

}  // namespace game
