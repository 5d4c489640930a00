#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/core/curve.h"
#include "engine/core/maths.h"
#include "engine/core/object.h"

namespace engine {
class Camera;
class Light;
class Mesh;
class ParticleSystem;
class Renderer;
class SceneObject;
class Transform;
}  // namespace engine

namespace game {

enum class LightShowKind : uint8_t { Spotlights, Pyro, FlameCannon, Fireworks, Confetti, Strobe, Smoke };
void Describe(engine::Type<LightShowKind>&);

// One stage effect with its flares and lights. It depends only on the time that it is given, so a show can be scrubbed,
// looped and replayed. All positions are in the world.
class LightShowRig {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Colour = engine::Colour;
    using Vec3 = engine::Vec3;

    struct Pose {
        Vec3 position;
        engine::Quat rotation;
    };

    LightShowRig(engine::Transform* parent, LightShowKind, Colour, float duration, int seed);
    LightShowRig(const LightShowRig&) = delete;
    ~LightShowRig() { Destroy(); }

    const Ref<engine::SceneObject> root;  // holds all that was built. Inactive until its owner switches it on
    void Destroy();

    void AddBeam(Vec3 position, engine::Quat aim);
    void AddStrobe(Vec3 position);
    void AddGlow(Vec3 position);
    void AddConfetti(const Pose& mount, int seed);
    // Adds only the particles of a template, without anything else that would act. nullptr adds nothing.
    void AddEffect(const engine::SceneObject* effect, const Pose& mount, int seed, bool keepMeshes);

    void Drive(float time, const engine::Camera* view);  // seconds since the show began
    void Rewind() { sim_ = -1; }                         // the next Drive begins the particles anew

    static float DefaultDuration(LightShowKind);
    static float Tail(LightShowKind);         // seconds in which the last particles die
    static std::string FireworksKey(Colour);  // the template of the nearest colour
    static float Envelope(float time, float duration);
    static float StrobePulse(float time, float duration);
    static engine::Gradient Palette(Colour);  // the colours of confetti

private:
    struct Beam {
        Ref<engine::Renderer> renderer;
        engine::Quat aim;
    };

    engine::SceneObject& AddChild(std::string name, const Pose&) const;
    engine::Renderer& AddPiece(std::string name, engine::Mesh&, const Pose&, Vec3 scale) const;
    void AddFlare(Vec3 position, float size);
    void AddLight(Vec3 position, Colour, float range);
    void Take(engine::SceneObject& effect, int seed);

    void Simulate(float time);
    void SetEmission(bool);
    void SwingBeams(float time, float envelope) const;
    void ShowFlares(float brightness, const engine::Camera* view) const;
    float Glow(float time) const;

    LightShowKind kind_;
    Colour color_;
    float duration_;
    int seed_;
    std::vector<Ref<engine::ParticleSystem>> systems_;   // the topmost ones
    std::vector<Ref<engine::ParticleSystem>> emitters_;  // the systems that make particles themselves
    std::vector<Beam> beams_;
    std::vector<Ref<engine::Renderer>> flares_;
    std::vector<Ref<engine::Light>> lights_;
    float sim_ = -1;    // the time that the particles show
    bool cut_ = false;  // true: no new particles appear
};

}  // namespace game
