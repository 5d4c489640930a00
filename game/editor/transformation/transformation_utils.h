#pragma once

#include <span>

#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/scene/hierarchy.h"

namespace game {

enum class TransformationType { Position, Rotation, Scale };

// Says what the player may not do to the object that it is on.
class TransformationProtections final : public engine::Behaviour {
public:
    bool prohibitRotation = false, prohibitScaling = false, prohibitPosition = false;

    static bool Can(TransformationType, const engine::SceneObject&);
    static bool CanMove(const engine::SceneObject& object) { return Can(TransformationType::Position, object); }
    static bool CanRotate(const engine::SceneObject& object) { return Can(TransformationType::Rotation, object); }
    static bool CanScale(const engine::SceneObject& object) { return Can(TransformationType::Scale, object); }

    static void Describe(engine::Type<TransformationProtections>&);
};

namespace TransformationUtils {

void ResetTransform(engine::Transform&, const TransformState&);
void RotateAround(engine::Transform&, engine::Vec3 worldPivot, engine::Quat);
void ScaleAround(engine::Transform&, engine::Vec3 worldPivot,
                 engine::Vec3 localScale);  // the pivot stays where it is

// Multiplies each axis, but leaves none nearer to 0 than 0.001. To an axis that is nearer already, the factor is added
// instead.
engine::Vec3 CalculateScale(engine::Vec3 initialScale, engine::Vec3 scaleDelta);

engine::Vec3 GetPivotPoint(const engine::SceneObject&);  // in the world: its custom pivot, or the middle of its box
engine::Vec3 GetPivotPointLocal(const engine::SceneObject&);
// The centre of the box around the pivots of these objects
engine::Vec3 GetCenterPoint(std::span<const engine::Ref<engine::SceneObject>>);

}  // namespace TransformationUtils
}  // namespace game
