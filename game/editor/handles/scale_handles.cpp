#include "game/editor/handles/scale_handles.h"

#include "engine/types/type.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {

void ScaleHandle::OnDragBegun(Vec2, Operation&, const Camera&) {
    startCenter_ = Flat(toolRingCenter->Position());
    startDisplacement_ = Flat(GetTransform().Position()) - startCenter_;
}

void ScaleHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera&) {
    PlaceAt(position);
    if (Length(startDisplacement_) < 1) {  // the drag began in the very middle, so there is no distance to compare with yet
        startDisplacement_ = position - startCenter_;
        return;
    }
    const float factor = Factor(position - startCenter_, startDisplacement_);
    for (const Item& item : operation.Items()) {
        item.Untransform();
        TransformationUtils::ScaleAround(item.GetTransform(), FixedPoint(item),
                                         Helper().GetLocalScale(item, Vec3::One() * factor));
    }
    if (!Near(factor, 1)) operation.NotifyTransformationModified();
}

void ScaleHandle::Describe(Type<ScaleHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleHandle").Base<TransformHandle>();
    t.Field("m_toolRingCenter", &ScaleHandle::toolRingCenter);
}

void GrowScaleHandle::OnDragBegun(Vec2 position, Operation& operation, const Camera& camera) {
    ScaleHandle::OnDragBegun(position, operation, camera);
    gizmoHandlePointBase_ = UnalignedBounds(Selection::FirstSelectedAncestor()).GetBaseCenter();
}

float GrowScaleHandle::Factor(Vec2 displacement, Vec2 atFirst) const {
    return std::max(Dot(displacement, atFirst) / Dot(atFirst, atFirst), 0.f);
}

void GrowScaleHandle::Describe(Type<GrowScaleHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.GrowScaleHandle").Base<ScaleHandle>();
}

}  // namespace game
