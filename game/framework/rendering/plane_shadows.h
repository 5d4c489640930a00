#pragma once

#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"

namespace game {

// The cheapest shadow: a copy of one renderer, which the shader "Shadow/Plane" presses flat onto a plane. The matrix is that
// of all shaders, so a scene has one plane and one light for this.
class PlaneShadows final : public engine::Behaviour {
public:
    engine::Ref<engine::Transform> plane;
    engine::Ref<engine::Renderer> objToProjectRenderer;  // of a mesh, skinned or not
    engine::Ref<engine::Material> shadowMaterial;
    engine::Ref<engine::Light> theLight;
    engine::Ref<engine::Camera> cam;

    void SetUp();

    void OnStart() override { SetUp(); }
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<PlaneShadows>&);

private:
    engine::Ref<engine::SceneObject> objShadow_;
};

}  // namespace game
