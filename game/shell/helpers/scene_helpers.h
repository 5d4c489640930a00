#pragma once

#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Camera;
}
namespace engine::ui::sprite {
class Label;
}

// Small components that scenes and templates may carry.
namespace game {

// Limits the particles of all systems below an object, even if they are switched off. For fireworks and the like.
namespace ParticleBudget {
void Cap(const engine::SceneObject& root, int maxParticlesPerSystem);
void StopEmitting(const engine::SceneObject& root);  // also removes the particles that are still alive
}  // namespace ParticleBudget

class LookAtCamera final : public engine::Behaviour {
public:
    engine::Ref<engine::Camera> lookAtCamera;  // none: the present main camera
    bool lookOnlyOnAwake = false;

    void OnStart() override { Look(); }
    void OnUpdate() override;
    static void Describe(engine::Type<LookAtCamera>&);

private:
    void Look();
};

// Lights up the text of the sprite control beside it while a pointer is over that. It takes the control's `hover`.
class MouseOverChange final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::sprite::Label> spriteText;

    void OnStart() override;
    void OnEnable() override { Show(false); }
    static void Describe(engine::Type<MouseOverChange>&);

private:
    void Show(bool over);
};

// Switches its object off on some platforms.
class PlatformVisibilityControl final : public engine::Behaviour {
public:
    bool hideOnSteam = false, hideOnMobile = false;

    void OnAwake() override;
    static void Describe(engine::Type<PlatformVisibilityControl>&);
};

// What buttons in templates can call.
class NativeAchievementAndLeaderboardButtonHelper final : public engine::Behaviour {
public:
    void OpenNativeAchievements();
    void OpenNativeLeaderboards();

    static void Describe(engine::Type<NativeAchievementAndLeaderboardButtonHelper>&);
};

// ---- For trying things out

// Switches the mesh colliders below it between convex and concave.
class MeshOn final : public engine::Behaviour {
public:
    bool on = false;  // true: the colliders are concave

    void Toggle();
    static void Describe(engine::Type<MeshOn>&);
};

// Logs while a camera sees its renderer.
class ImVisible final : public engine::Behaviour {
public:
    void OnUpdate() override;
    static void Describe(engine::Type<ImVisible>&);
};

// Logs the point at which its object was hit, in the object's own coordinates.
class DetectSide final : public engine::Behaviour {
public:
    void OnCollisionEnter(const engine::Collision&) override;
    static void Describe(engine::Type<DetectSide>&);
};

// A camera that circles an object, and measures how long each frame takes.
class PerformanceCam final : public engine::Behaviour {
public:
    static PerformanceCam& Create(engine::Transform& lookAt);

    void Begin();
    std::vector<float> Finish();  // returns how long each frame took, in seconds

    void OnUpdate() override;
    static void Describe(engine::Type<PerformanceCam>&);

private:
    void Place();

    engine::Ref<engine::Transform> lookAt_;
    engine::Vec3 offset_;
    std::vector<float> deltaTimes_;
    bool running_ = false;
};

}  // namespace game
