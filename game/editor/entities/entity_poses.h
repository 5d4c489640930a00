#pragma once

#include <optional>
#include <string>

#include "engine/core/shapes.h"
#include "engine/scene/scene_object.h"

namespace game {

// The name of an object and its pose under its parent.
struct CommonEntityData {
    std::optional<std::string> objectName;                  // none: the name stays
    engine::Vec3 localPosition, localRotation, localScale;  // degrees, each in [0, 360)

    static CommonEntityData None() { return {{}, {}, {}, engine::Vec3::One()}; }
    static CommonEntityData FromObject(const engine::SceneObject&);
    void ApplyToObject(engine::SceneObject&) const;

    bool operator==(const CommonEntityData&) const = default;

    static void Describe(engine::Type<CommonEntityData>&);
};

// Where an object is in the world, for code that follows its moves.
struct TransformSnapshot {
    engine::Bounds bounds;
    engine::Vec3 position;
    engine::Quat rotation;
    engine::Vec3 forward;

    static TransformSnapshot Capture(const engine::SceneObject&);
    // the box around what it draws or is hit by, without children
    static engine::Bounds CalculateBounds(const engine::SceneObject&);
};

}  // namespace game
