#include "game/editor/transformation/transformation_utils.h"

#include "engine/types/type.h"
#include "game/editor/entities/markers.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {

bool TransformationProtections::Can(TransformationType type, const SceneObject& object) {
    const auto* protections = object.Get<TransformationProtections>();
    if (!protections) return true;
    switch (type) {
        case TransformationType::Rotation: return !protections->prohibitRotation;
        case TransformationType::Scale: return !protections->prohibitScaling;
        default: return !protections->prohibitPosition;
    }
}

void TransformationProtections::Describe(Type<TransformationProtections>& t) {
    t.Name("VYRGames.RuntimeEditor.Transformation.TransformationProtections").Base<Behaviour>();
    t.Field("m_rotationChange", &TransformationProtections::prohibitRotation);
    t.Field("m_scaleChange", &TransformationProtections::prohibitScaling);
    t.Field("m_position", &TransformationProtections::prohibitPosition);
}

namespace TransformationUtils {

void ResetTransform(Transform& transform, const TransformState& state) {
    transform.SetPose(state.position, state.rotation);
    transform.SetLocalScale(state.scale);
}

void RotateAround(Transform& transform, Vec3 pivot, Quat turn) {
    transform.SetPose(pivot + turn * (transform.Position() - pivot), Normalise(turn * transform.Rotation()));
}

void ScaleAround(Transform& transform, Vec3 pivot, Vec3 localScale) {
    const Vec3 local = transform.PointToLocal(pivot);
    transform.SetLocalScale(localScale);
    transform.SetPosition(transform.Position() + pivot - transform.PointToWorld(local));
}

Vec3 CalculateScale(Vec3 initialScale, Vec3 scaleDelta) {
    constexpr float kLeast = 0.001f;
    const auto scale = [](float initial, float delta) {
        const float scaled = std::abs(initial) >= kLeast ? initial * delta
                             : initial >= 0              ? initial + delta
                                                         : initial - delta;
        return std::abs(scaled) >= kLeast ? scaled : scaled < 0 ? -kLeast : kLeast;
    };
    return {scale(initialScale.x, scaleDelta.x), scale(initialScale.y, scaleDelta.y), scale(initialScale.z, scaleDelta.z)};
}

Vec3 GetPivotPoint(const SceneObject& object) {
    const auto* custom = object.Get<ICustomPivot>();
    return custom ? custom->GetWorldPivot() : UnalignedBounds(&object).GetCenter();
}

Vec3 GetPivotPointLocal(const SceneObject& object) { return object.GetTransform().PointToLocal(GetPivotPoint(object)); }

Vec3 GetCenterPoint(std::span<const Ref<SceneObject>> objects) {
    std::optional<Bounds> around;
    for (const Ref<SceneObject>& object : objects) {
        if (!object) continue;
        const Vec3 centre = UnalignedBounds(object.Get()).GetCenter();
        if (around) around->Include(centre);
        else around = Bounds{centre, {}};
    }
    return around ? around->centre : Vec3{};
}

}  // namespace TransformationUtils
}  // namespace game
