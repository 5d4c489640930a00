#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Mesh;
class MeshFilter;
class SceneObject;
class Transform;
}  // namespace engine

namespace game {

class Wheel;

// The sizes and the mesh of a tyre, which the garage changes.
class TyreShape {
public:
    explicit TyreShape(Wheel& wheel) : wheel_(wheel) {}

    void Awake();
    void Initialise();
    void CalculateAxleColliderSize();

    void SetAxleWidth(float multiplier);
    void SetTyreSize(float widthMultiplier, float heightMultiplier);
    engine::Mesh* StockTyreMesh();
    engine::SceneObject* TyreMeshObject() const;
    void SetTyreMesh(engine::Mesh*);  // nullptr: the stock one

    float TyreWidth();
    float TyreGrowth() const;  // metres by which SetTyreSize has changed the radius
    float MeshRadius() const { return meshRadius_; }
    float MeshWidth() const { return meshWidth_; }

private:
    void UpdateMeshBounds();
    void CaptureStockTyreMesh();
    void CaptureBaseSize(const engine::Transform& shown);

    struct BaseSize {
        engine::Vec3 baseModelScale;
        float baseRadius, baseRimRadius, baseRotationalInertia, baseWidth;
    };

    Wheel& wheel_;
    engine::Ref<engine::MeshFilter> meshFilter_;
    engine::Ref<engine::Mesh> stockTyreMesh_;
    float meshRadius_ = 0, meshWidth_ = 0;
    float visualTyreWidth_ = -1;  // -1: not measured yet
    std::optional<float> baseLocalX_;
    std::optional<BaseSize> baseSize_;
};

}  // namespace game
