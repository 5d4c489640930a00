#include "game/driving/wheels/running_gear.h"

#include <cmath>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void TreadMovement::OnAwake() {
    if (treadRenderer) treadMaterial_ = &treadRenderer->OwnMaterial();
}

void TreadMovement::OnUpdate() {
    static const Property bumpMapID{"_BumpMap_ST"};
    if (!treadMaterial_ || !tankRigidbody) return;
    const float way = Length(tankRigidbody->Velocity()) * Time::Delta();
    normalMapOffset.x = std::fmod(normalMapOffset.x - way * normalMapSpeedMultiplier, 1.f);
    const Vec4 now = treadMaterial_->Get(bumpMapID, Vec4{1, 1, 0, 0});
    treadMaterial_->Set(bumpMapID, Vec4{now.x, now.y, normalMapOffset.x, normalMapOffset.y});
}

void TreadMovement::OnDestroy() { Destroy(treadMaterial_.Get()); }

void TreadMovement::Describe(Type<TreadMovement>& t) {
    t.Name("TreadMovement").Base<Behaviour>();
    t.Field("tankRigidbody", &TreadMovement::tankRigidbody);
    t.Field("treadRenderer", &TreadMovement::treadRenderer);
    t.Field("normalMapSpeedMultiplier", &TreadMovement::normalMapSpeedMultiplier);
}

// Compares all corners with each other: for small meshes.
void WheelDeformation::Initialise() {
    const MeshData& mesh = Get<MeshFilter>()->OwnMesh().Data();
    finalNormals_ = mesh.normals;
    for (size_t i = 0; i < finalNormals_.size(); i++) {
        for (size_t other = 0; other < finalNormals_.size() && !Near(mesh.points[i], Vec3()); other++)
            if (other != i && Near(mesh.points[i], mesh.points[other])) finalNormals_[i] += mesh.normals[other];
        finalNormals_[i] = Normalise(finalNormals_[i]);
    }
}

void WheelDeformation::OnUpdate() {
    constexpr float kSwelling = 2;  // m/s
    if (finalNormals_.empty()) return;
    Mesh& mesh = Get<MeshFilter>()->OwnMesh();
    std::vector<Vec3>& vertices = mesh.Edit(Channels::Points).points;
    for (size_t i = 0; i < finalNormals_.size(); i++) vertices[i] += finalNormals_[i] * (kSwelling * Time::Delta());
    mesh.RecalculateBox();
}

void WheelDeformation::Describe(Type<WheelDeformation>& t) {
    t.Name("WheelDeformation").Base<Behaviour>();
    t.Method("Initialise", &WheelDeformation::Initialise);
}

}  // namespace game
