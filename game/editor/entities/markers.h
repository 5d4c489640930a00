#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"

// Small components by which the template of a prop tells the editor how to treat it.
namespace game {

// Lets saved data find a child again.
class ChildObjLink final : public engine::Behaviour {
public:
    std::string entityGuid;

    // Searches active children only
    static ChildObjLink* TryFindChild(const engine::SceneObject* parent, std::string_view guid);

    static void Describe(engine::Type<ChildObjLink>&);
};

// The point about which tools turn an object, and by which they put it down.
class ICustomPivot {
public:
    virtual ~ICustomPivot() = default;
    virtual engine::Vec3 GetWorldPivot() const = 0;
    virtual engine::Vec3 GetWorldOffset() const = 0;  // from the object's origin to the pivot
};

class CustomPivot final : public engine::Behaviour, public ICustomPivot {
public:
    engine::Vec3 localPivot;

    engine::Vec3 GetWorldPivot() const override;
    engine::Vec3 GetWorldOffset() const override;

    static void Describe(engine::Type<CustomPivot>&);
};

struct ScalingLimits {
    bool uniform = true;  // false: each axis has its own limits
    float uniformMin = 0, uniformMax = 1;
    engine::Vec3 min, max = engine::Vec3::One();

    // The smaller and the larger scale, even if the values above are in the wrong order.
    engine::Vec3 MinimumScale() const;
    engine::Vec3 MaximumScale() const;

    static void Describe(engine::Type<ScalingLimits>&);
};

class EntityScaleLimits final : public engine::Behaviour {
public:
    ScalingLimits limits;

    static void Describe(engine::Type<EntityScaleLimits>&);
};

// Colliders that exist only while the object is edited.
class RuntimeColliderGroup final : public engine::Behaviour {
public:
    enum class ColliderOption { GeneratedFromRenderers, Custom, None };
    static constexpr std::string_view kDefaultObjName = "RuntimeEditor_GeneratedMesh";

    ColliderOption colliderOption = ColliderOption::GeneratedFromRenderers;
    std::vector<engine::Ref<engine::SceneObject>> customColliders;
    std::string customMeshName, customMeshTag;  // names and tags the colliders that are generated

    void EnableColliders(int layer);
    void DisableColliders();

    static void Describe(engine::Type<RuntimeColliderGroup>&);

private:
    void GenerateColliders(int layer);

    std::vector<engine::Ref<engine::SceneObject>> generated_;
};
void Describe(engine::Type<RuntimeColliderGroup::ColliderOption>&);

// Hidden while a picture of the level is taken.
class ScreenshotExclude final : public engine::Behaviour {
public:
    static void Describe(engine::Type<ScreenshotExclude>&);
};

// Stands where the level's picture was last taken, and looks the same way. At the origin: there was none.
class LevelScreenshotMarker final : public engine::Behaviour {
public:
    static void Describe(engine::Type<LevelScreenshotMarker>&);
};

}  // namespace game
