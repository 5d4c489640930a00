#include "game/driving/wheels/tyre_shape.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

void TyreShape::Awake() {
    if (wheel_.tireModel)
        if (auto* shown = wheel_.tireModel->Get<MeshRenderer>(Where::Below)) meshFilter_ = shown->Get<MeshFilter>();
    UpdateMeshBounds();
}

void TyreShape::Initialise() {
    if (wheel_.rimRadius == 0) wheel_.rimRadius = 0.25f * wheel_.radius;
    if (wheel_.rotationalInertia == 0) wheel_.rotationalInertia = 0.5f * wheel_.mass * wheel_.radius * wheel_.radius;
    if (!baseSize_) return;
    // The base size was noted before the wheel had these two values, so they are worked out from the present ones.
    const float grown = wheel_.radius / baseSize_->baseRadius;
    baseSize_->baseRimRadius = wheel_.rimRadius / grown;
    baseSize_->baseRotationalInertia = wheel_.rotationalInertia / (grown * grown);
}

float TyreShape::TyreGrowth() const { return baseSize_ ? wheel_.radius - baseSize_->baseRadius : 0; }

// The axle is a capsule from the middle of the truck to beyond the tyre.
void TyreShape::CalculateAxleColliderSize() {
    if (!wheel_.tireOffCollider || !wheel_.tireCollider) return;
    const Mesh* tyre = wheel_.tireOffCollider->SharedMesh();
    const float half = tyre ? tyre->Data().box.half.x : 0;
    const float side = wheel_.GetTransform().LocalPosition().x;
    const Vec3 centre = wheel_.tireCollider->Centre();
    wheel_.tireCollider->SetHeight(std::abs(side) + 2 * half);
    wheel_.tireCollider->SetCentre({centre.x, centre.y, (side > 0 ? side + 2 * half : side - 2 * half) / 2});
    if (const int axle = engine::Layers::Index("Axle"); axle >= 0) wheel_.tireCollider->GetObject().SetLayer(axle);
}

void TyreShape::SetAxleWidth(float multiplier) {
    Transform& own = wheel_.GetTransform();
    Vec3 place = own.LocalPosition();
    if (!baseLocalX_) baseLocalX_ = place.x;
    place.x = *baseLocalX_ * multiplier;
    own.SetLocalPosition(place);
    CalculateAxleColliderSize();
}

void TyreShape::CaptureBaseSize(const Transform& shown) {
    if (!baseSize_)
        baseSize_ = {shown.LocalScale(), wheel_.radius, wheel_.rimRadius, wheel_.rotationalInertia, wheel_.width};
}

void TyreShape::SetTyreSize(float widthMultiplier, float heightMultiplier) {
    Transform* shown = wheel_.model ? &wheel_.model->GetTransform() : wheel_.ModelTransform();
    if (!shown) return;
    CaptureBaseSize(*shown);
    shown->SetLocalScale(baseSize_->baseModelScale * Vec3{widthMultiplier, heightMultiplier, heightMultiplier});
    visualTyreWidth_ = -1;
    wheel_.radius = baseSize_->baseRadius * heightMultiplier;
    wheel_.rimRadius = baseSize_->baseRimRadius * heightMultiplier;
    wheel_.width = baseSize_->baseWidth * widthMultiplier;
    wheel_.rotationalInertia = baseSize_->baseRotationalInertia * heightMultiplier * heightMultiplier;
}

void TyreShape::CaptureStockTyreMesh() {
    if (!stockTyreMesh_ && meshFilter_) stockTyreMesh_ = meshFilter_->SharedMesh();
}

Mesh* TyreShape::StockTyreMesh() {
    CaptureStockTyreMesh();
    return stockTyreMesh_.Get();
}

SceneObject* TyreShape::TyreMeshObject() const { return meshFilter_ ? &meshFilter_->GetObject() : nullptr; }

void TyreShape::SetTyreMesh(Mesh* mesh) {
    if (!meshFilter_) return;
    Mesh* const stock = StockTyreMesh();
    if (!mesh) mesh = stock;
    if (!mesh || mesh == meshFilter_->SharedMesh()) return;
    meshFilter_->SetSharedMesh(mesh);
    visualTyreWidth_ = -1;
    UpdateMeshBounds();
}

void TyreShape::UpdateMeshBounds() {
    const Mesh* mesh = meshFilter_ ? meshFilter_->SharedMesh() : nullptr;
    if (!mesh) return;
    const Vec3 half = mesh->Data().box.half;
    meshRadius_ = std::max(half.x, half.z);
    meshWidth_ = 2 * half.y;
}

float TyreShape::TyreWidth() {
    if (visualTyreWidth_ > 0) return visualTyreWidth_;
    float measured = 0;
    if (const Mesh* mesh = meshFilter_ ? meshFilter_->SharedMesh() : nullptr) {
        const Vec3 size = 2 * mesh->Data().box.half * meshFilter_->GetTransform().WorldScale();
        measured = std::min({size.x, size.y, size.z});
    }
    return visualTyreWidth_ = measured > 0.01f ? measured : 1.8f * wheel_.width;
}

}  // namespace game
