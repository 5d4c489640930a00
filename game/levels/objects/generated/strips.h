#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Material;
class Mesh;
}  // namespace engine

// Flat meshes that follow other objects.
namespace game {

// A plane that stands on the line between two points.
class PlaneExtrude : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> point1, point2;
    float extrudeLength = 5;
    engine::Vec3 extrudeDir = engine::Vec3::Up();

    void OnStart() final;
    void OnDestroy() final;
    static void Describe(engine::Type<PlaneExtrude>&);

protected:
    engine::Ref<engine::Mesh> mesh_;  // at first a square of a metre
};

// Moves the corners.
class PlaneExtrude1 final : public PlaneExtrude {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<PlaneExtrude1>&);
};

// Like PlaneExtrude, but also moves its object.
class PlaneExtrude2 final : public PlaneExtrude {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<PlaneExtrude2>&);
};

// A road along a smooth curve through some objects, and from the last back to the first.
class SplineGenerator final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::SceneObject>> controlPoints;  // missing ones are skipped
    float roadWidth = 4;
    engine::Ref<engine::Material> roadMaterial;
    engine::Ref<engine::SceneObject> splineMesh;  // shows the road; is moved to the origin

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<SplineGenerator>&);

private:
    std::vector<engine::Vec3> Places() const;
    void Build();

    engine::Ref<engine::Mesh> mesh_;
    std::vector<engine::Vec3> builtFor_;
};

}  // namespace game
