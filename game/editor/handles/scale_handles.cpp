#include "game/editor/handles/scale_handles.h"

#include "engine/types/type.h"
#include "game/editor/viewport/pointer.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Handles {

void ScaleHandle::OnDragBegun(Vec2, Operation&, const Camera&) {
    m_startCenter = Flat(m_toolRingCenter->Position());
    m_startDisplacement = Flat(GetTransform().Position()) - m_startCenter;
}

void ScaleHandle::ProcessDrag(Vec2 position, Operation& operation, const Camera&) {
    PlaceAt(position);
    if (Length(m_startDisplacement) < 1) {  // begun in the very middle: there is nothing to compare with yet
        m_startDisplacement = position - m_startCenter;
        return;
    }
    const float factor = Factor(position - m_startCenter, m_startDisplacement);
    for (const Item& item : operation.Items()) {
        item.Untransform();
        Transformation::TransformationUtils::ScaleAround(item.GetTransform(), FixedPoint(item),
                                                         Helper().GetLocalScale(item, Vec3::One() * factor));
    }
    if (!Near(factor, 1)) operation.NotifyTransformationModified();
}

void ScaleHandle::Describe(Type<ScaleHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.ScaleHandle").Base<TransformHandle>();
    t.Field("m_toolRingCenter", &ScaleHandle::m_toolRingCenter);
}

void GrowScaleHandle::OnDragBegun(Vec2 position, Operation& operation, const Camera& camera) {
    ScaleHandle::OnDragBegun(position, operation, camera);
    m_gizmoHandlePointBase = UnalignedBounds(Selection::FirstSelectedAncestor()).GetBaseCenter();
}

float GrowScaleHandle::Factor(Vec2 displacement, Vec2 atFirst) const {
    return std::max(Dot(displacement, atFirst) / Dot(atFirst, atFirst), 0.f);
}

void GrowScaleHandle::Describe(Type<GrowScaleHandle>& t) {
    t.Name("VYRGames.RuntimeEditor.Handles.GrowScaleHandle").Base<ScaleHandle>();
}

}  // namespace VYRGames::RuntimeEditor::Handles
