#pragma once

#include <array>
#include <vector>

#include "engine/audio/clip.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/particles.h"
#include "engine/render/render_texture.h"
#include "engine/scene/mesh.h"

namespace game {

// A surface with waves. What lies on the layer "Push" and dips into it is drawn into a picture of heights, from which the
// waves spread on the graphics card. They are worked out only while something is inside one of its zones, and a moment longer.
// Its object has the surface's renderer; the zones are colliders there or below.
class Water final : public engine::Behaviour {
public:
    float updateDelta = 1 / 30.f;            // seconds between two steps, at least
    engine::Ref<engine::Mesh> inactiveMesh;  // shown from afar, without waves
    float damping = 0.95f;
    float maxDepth = 0.5f;  // metres; box colliders are made to reach down as far
    engine::Ref<engine::ParticleSystem> splash, spray;
    engine::Ref<engine::AudioClip> audioLowSpeed, audioHighSpeed;

    std::vector<engine::Ref<engine::ParticleSystem>> splashes, sprays;  // inactive copies, for whoever drives through
    bool active = false;                                                // true: the waves move

    // For objects without a collider, such as a truck in a replay.
    static Water* At(engine::Vec3 point);  // the water at this point; nullptr: it is dry
    void Stir();                           // makes waves for a while

    float GetDepthAtPosition(engine::Vec3 position) const;  // the height above the water's object, from 0 to maxDepth

    // For next = x * current + y * previous + z * (sum of the four neighbours): viscosity, speed, distance of samples, step.
    static engine::Vec4 UpdateWaveEquation(float u, float c, float d, float t);

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdate() override;
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider&) override;
    void OnDestroy() override;

    static void Describe(engine::Type<Water>&);

private:
    void SetUpZones();
    void MakeTextures();
    void AddDistantLevel();
    void AddPushCamera();
    void SetParameters();
    void Render();

    engine::Ref<engine::MeshRenderer> waterMeshRenderer_;
    std::array<engine::Ref<engine::RenderTexture>, 3> rtHeightmaps_;  // previous, current, next
    engine::Ref<engine::RenderTexture> rtNormal_;
    engine::Ref<engine::Camera> camOrth_;
    engine::Ref<engine::Material> matShading_, matSimulation_, matHeightToNormal_;
    int triggers_ = 0;                        // colliders in its zones
    float deactivationTime_ = 0, delta_ = 0;  // seconds since the last of them left; since the last step
};

// Passes on what enters and leaves its object's zone: a parent without a body would not hear of it.
class TriggerForwarder final : public engine::Behaviour {
public:
    engine::Ref<engine::Behaviour> listener;

    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider&) override;
    static void Describe(engine::Type<TriggerForwarder>&);
};

// Makes every camera that sees its object keep the depths of its picture, for soft shores.
class WaterDepthTexture final : public engine::Behaviour {
public:
    void OnWillRender(engine::Camera& camera) override { camera.SetDepth(true); }
    static void Describe(engine::Type<WaterDepthTexture>&);
};

}  // namespace game
