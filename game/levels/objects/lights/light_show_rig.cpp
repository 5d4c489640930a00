#include "game/levels/objects/lights/light_show_rig.h"

#include <algorithm>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/joint.h"
#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/material.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace game {
namespace {

constexpr const char *BeamShader = "Shaders/Replay/ReplayBeam", *ConfettiShader = "Shaders/Replay/ReplayConfetti";
constexpr const char* FireworksFolder = "Effects/WinnerFireworks/";

constexpr float FadeIn = 0.35f, FadeOut = 0.6f, SimStep = 1 / 30.f, SeekJump = 0.25f;    // seconds
constexpr float SpotLength = 34, SpotRadius = 3.2f, LampSize = 1.6f, StrobeSize = 2.2f;  // metres
constexpr float SpotSweep = 28, SpotTilt = 8, SpotPeriod = 3.2f, SpotGain = 0.55f;       // degrees, seconds
constexpr float StrobeHz = 9, StrobeDecay = 7, StrobeRange = 22, StrobeIntensity = 6;
constexpr float GlowRange = 26, GlowIntensity = 3, GlowDecay = 3;
constexpr float ConfettiBurst = 160, ConeAperture = 0.08f;
constexpr int ConfettiMax = 500;
constexpr uint32_t ConeSegments = 20;
constexpr Colour FireGlow{1, 0.55f, 0.2f};
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

struct Timing {
    const char* name;
    float duration, tail;
};
Timing TimingOf(LightShowKind kind) {
    constexpr Timing kTimings[] = {{"Spotlights", 4, 0}, {"Pyro", 1, 1.5f},     {"FlameCannon", 1.2f, 1.5f},
                                   {"Fireworks", 3, 4},  {"Confetti", 1.5f, 6}, {"Strobe", 1.2f, 0},
                                   {"Smoke", 1.5f, 4}};
    return std::size_t(kind) < std::size(kTimings) ? kTimings[std::size_t(kind)] : Timing{"", 1.5f, 0};
}

// A cone of light from the lamp at 0 to z = 1.
Mesh& Cone() {
    static Ref<Mesh> shared;
    if (shared) return *shared;
    MeshData cone;
    for (const float far : {0.f, 1.f})
        for (uint32_t i = 0; i <= ConeSegments; i++) {
            const float around = float(i) / ConeSegments, x = std::cos(around * kTurn), y = std::sin(around * kTurn);
            const float radius = Lerp(ConeAperture, 1, far);
            cone.points.push_back({x * radius, y * radius, far});
            cone.normals.push_back(Normalise(Vec3{x, y, ConeAperture - 1}));
            cone.uv.push_back({around, far});
        }
    for (uint32_t i = 0, far = ConeSegments + 1; i < ConeSegments; i++, far++)
        cone.indices.insert(cone.indices.end(), {i, far, i + 1, i + 1, far, far + 1});
    return *(shared = &Mesh::Create("ReplayBeamCone", std::move(cone)));
}

Mesh& Quad() {
    static Ref<Mesh> shared;
    if (shared) return *shared;
    MeshData quad;
    quad.points = {{-0.5f, -0.5f, 0}, {0.5f, -0.5f, 0}, {-0.5f, 0.5f, 0}, {0.5f, 0.5f, 0}};
    quad.normals.assign(4, {0, 0, -1});
    quad.uv = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
    quad.indices = {0, 2, 1, 1, 2, 3};
    return *(shared = &Mesh::Create("ReplayLightQuad", std::move(quad)));
}

void WithoutShadows(Renderer& renderer) {
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
}

void Shine(Renderer* renderer, Colour colour, bool radial) {
    static const Property ColorId{"_Color"}, RadialId{"_Radial"};
    const auto block = MaterialPropertyBlockPool::Get(renderer);
    block->Set(ColorId, colour);
    block->Set(RadialId, float(radial));
}

template <class... Kinds> void Strip(SceneObject& effect) {
    const auto destroy = [](const auto& all) {
        for (const Ref<Component>& each : std::vector<Ref<Component>>(all.begin(), all.end())) DestroyNow(each.Get());
    };
    (destroy(effect.GetAll<Kinds>(Where::Below, Inactive::Include)), ...);
}

}  // namespace

// ---- Tables and curves

float LightShowRig::DefaultDuration(LightShowKind kind) { return TimingOf(kind).duration; }
float LightShowRig::Tail(LightShowKind kind) { return TimingOf(kind).tail; }

float LightShowRig::Envelope(float time, float duration) {
    return Clamp01(time / FadeIn) * Clamp01((duration - time) / FadeOut);
}

float LightShowRig::StrobePulse(float time, float duration) {
    if (time < 0 || time >= duration) return 0;
    return std::exp(-StrobeDecay * (time * StrobeHz - std::floor(time * StrobeHz)));
}

std::string LightShowRig::FireworksKey(Colour colour) {
    struct Kind {
        const char* name;
        Vec3 colour;
    };
    constexpr Kind kKinds[] = {{"Fireworks gold", {1, 0.8f, 0.3f}},
                               {"Fireworks red pion", {1, 0.25f, 0.2f}},
                               {"Fireworks scarlet", {1, 0.45f, 0.3f}},
                               {"Fireworks violet", {0.65f, 0.35f, 1}}};
    const auto distance = [&](const Kind& kind) { return Distance(kind.colour, {colour.r, colour.g, colour.b}); };
    const bool grey = colour.Hsv().y < 0.15f;
    return std::string(FireworksFolder) + (grey ? "Fireworks rainbow" : std::ranges::min(kKinds, {}, distance).name);
}

Gradient LightShowRig::Palette(Colour colour) {
    Gradient palette{.colours = {}, .alphas = {{1, 0}, {1, 1}}, .stepped = true};
    for (const Colour each : {colour.WithAlpha(1), Colour{1, 0.82f, 0.1f}, Colour{0.95f, 0.2f, 0.3f}, Colour{0.2f, 0.6f, 1},
                              Colour{0.3f, 0.9f, 0.4f}, Colour::White()})
        palette.colours.push_back({each, float(palette.colours.size() + 1) / 6});
    return palette;
}

// ---- Building

LightShowRig::LightShowRig(Transform* parent, LightShowKind kind, Colour colour, float duration, int seed)
    : root(&SceneObject::Create(std::string("LightShow ") + TimingOf(kind).name, parent)),
      kind_(kind),
      color_(colour),
      duration_(std::max(duration, 0.05f)),
      seed_(seed) {
    root->SetActive(false);
}

void LightShowRig::Destroy() { engine::Destroy(root.Get()); }

SceneObject& LightShowRig::AddChild(std::string name, const Pose& pose) const {
    SceneObject& child = SceneObject::Create(std::move(name), &root->GetTransform());
    child.GetTransform().SetPose(pose.position, pose.rotation);
    return child;
}

Renderer& LightShowRig::AddPiece(std::string name, Mesh& mesh, const Pose& pose, Vec3 scale) const {
    SceneObject& piece = AddChild(std::move(name), pose);
    piece.GetTransform().SetLocalScale(scale);
    piece.Add<MeshFilter>().SetSharedMesh(&mesh);
    auto& renderer = piece.Add<MeshRenderer>();
    renderer.SetSharedMaterial(Assets::Load<Material>(BeamShader));
    WithoutShadows(renderer);
    return renderer;
}

void LightShowRig::AddFlare(Vec3 position, float size) {
    flares_.emplace_back(&AddPiece("Flare", Quad(), {position, {}}, Vec3::One() * size));
}

void LightShowRig::AddLight(Vec3 position, Colour colour, float range) {
    auto& light = AddChild("Light", {position, {}}).Add<Light>();
    light.tint = colour;
    light.range = range;
    light.intensity = 0;
    lights_.emplace_back(&light);
}

void LightShowRig::AddBeam(Vec3 position, Quat aim) {
    Renderer& beam = AddPiece("Beam", Cone(), {position, aim}, {SpotRadius, SpotRadius, SpotLength});
    beams_.push_back({&beam, beam.GetTransform().LocalRotation()});
    AddFlare(position, LampSize);
}

void LightShowRig::AddStrobe(Vec3 position) {
    AddFlare(position, StrobeSize);
    AddLight(position, color_, StrobeRange);
}

void LightShowRig::AddGlow(Vec3 position) {
    AddLight(position, kind_ == LightShowKind::Fireworks ? color_ : FireGlow, GlowRange);
}

void LightShowRig::AddConfetti(const Pose& mount, int seed) {
    SceneObject& cannon = AddChild("Confetti", {mount.position, mount.rotation * Quat::Euler({-75, 0, 0})});
    auto& system = cannon.Add<ParticleSystem>();
    ParticleSettings& s = system.Settings();
    s.loops = false, s.cycle = 1, s.inWorld = true, s.most = ConfettiMax;
    s.rate = 0, s.bursts = {{0, ConfettiBurst}, {0.35f, ConfettiBurst / 2}};
    s.life = {4, 6}, s.startSpeed = {12, 18}, s.size = {0.18f, 0.3f};
    s.colour.palette = Palette(color_);
    s.tumbles = true, s.turn = {0, 360}, s.spin = {-9 / kRadians, 9 / kRadians};
    s.gravity = 0.35f, s.maxSpeed = 100, s.drag = 1.2f;
    s.look = ParticleSettings::Look::Mesh, s.mesh = &Quad();
    s.trailShare = 0.15f, s.trailLife = 0.5f, s.trailWidth = 0.08f;
    Material* const paper = Assets::Load<Material>(ConfettiShader);
    system.SetSharedMaterials(std::array{paper, paper});
    WithoutShadows(system);
    Take(cannon, seed);
}

void LightShowRig::AddEffect(const SceneObject* effect, const Pose& mount, int seed, bool keepMeshes) {
    if (!effect) return;
    SceneObject& copy = Instantiate(*effect, mount.position, mount.rotation, &root->GetTransform());
    Strip<Behaviour, Joint, Body, Collider>(copy);  // removes the copy's behaviours: sounds, animators and lights
    if (!keepMeshes)
        for (MeshRenderer* mesh : copy.GetAll<MeshRenderer>(Where::Below, Inactive::Include)) mesh->SetEnabled(false);
    Take(copy, seed);
}

void LightShowRig::Take(SceneObject& effect, int seed) {
    uint32_t own = uint32_t(seed) * 7919;
    for (ParticleSystem* system : effect.GetAll<ParticleSystem>(Where::Below, Inactive::Include)) {
        system->Settings().playsAtStart = false;
        system->Settings().byHand = true;
        system->GetObject().SetActive(true);
        system->Stop(Living::Go, false);
        system->SetSeed(own);
        own += 104729;
        // the other systems emit only where particles of these are
        if (system->Settings().emits) emitters_.emplace_back(system);
        const Transform* const above = system->GetTransform().Parent();
        if (!above || !above->Get<ParticleSystem>(Where::Above, Inactive::Include)) systems_.emplace_back(system);
    }
}

// ---- Driving

void LightShowRig::Drive(float time, const Camera* view) {
    if (!root) return;
    if (!systems_.empty()) Simulate(time);
    const bool strobe = kind_ == LightShowKind::Strobe;
    const float envelope = Envelope(time, duration_), pulse = StrobePulse(time, duration_);
    SwingBeams(time, envelope);
    ShowFlares(strobe ? pulse : envelope, view);
    for (const Ref<Light>& light : lights_) {
        light->intensity = strobe ? StrobeIntensity * pulse : GlowIntensity * Glow(time);
        light->SetEnabled(light->intensity > 0.01f);
    }
}

void LightShowRig::Simulate(float time) {
    if (sim_ < 0 || time - sim_ > SeekJump || time < sim_ - 0.0001f) {
        for (const Ref<ParticleSystem>& system : systems_) system->Simulate(0, true, true);
        SetEmission(true);
        sim_ = 0;
    }
    while (time - sim_ > 0.00001f) {
        float next = std::min(time, sim_ + SimStep);
        if (!cut_ && next > duration_) next = std::max(duration_, sim_ + 0.0001f);
        for (const Ref<ParticleSystem>& system : systems_) system->Simulate(next - sim_, true, false);
        sim_ = next;
        if (!cut_ && sim_ >= duration_) SetEmission(false);
    }
}

void LightShowRig::SetEmission(bool on) {
    cut_ = !on;
    for (const Ref<ParticleSystem>& system : emitters_) system->Settings().emits = on;
}

void LightShowRig::SwingBeams(float time, float envelope) const {
    const float phase = kTurn * time / SpotPeriod;
    for (float i = 0; const Beam& beam : beams_) {
        const Vec3 swing{SpotTilt * std::sin(0.77f * phase + 0.9f * i), SpotSweep * std::sin(phase + 1.7f * i), 0};
        beam.renderer->GetTransform().SetLocalRotation(beam.aim * Quat::Euler(swing));
        Shine(beam.renderer.Get(), color_ * (envelope * SpotGain), false);
        i++;
    }
}

void LightShowRig::ShowFlares(float brightness, const Camera* view) const {
    for (const Ref<Renderer>& flare : flares_) {
        if (view) flare->GetTransform().SetRotation(view->GetTransform().Rotation());
        Shine(flare.Get(), color_ * brightness, true);
    }
}

// Flickers during the show, and dies down after it.
float LightShowRig::Glow(float time) const {
    if (time >= duration_) return std::exp(-GlowDecay * (time - duration_));
    return Clamp01(time / 0.1f) * (0.8f + 0.2f * float(std::sin(31.0 * time + seed_)));
}

void Describe(Type<LightShowKind>& t) {
    t.Name("LightShowKind");
    using enum LightShowKind;
    t.Value("Spotlights", Spotlights).Value("Pyro", Pyro).Value("FlameCannon", FlameCannon).Value("Fireworks", Fireworks);
    t.Value("Confetti", Confetti).Value("Strobe", Strobe).Value("Smoke", Smoke);
}

}  // namespace game
