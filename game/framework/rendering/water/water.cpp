#include "game/framework/rendering/water/water.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/rendering/shader_utils.h"

using namespace engine;

namespace game {
namespace {

constexpr int kResolution = 128;
constexpr int kCopies = 8;            // of each kind of particles
constexpr float kLingers = 3;         // seconds for which the waves go on after the last object has left the water
constexpr float kDeepest = 3;         // metres below the surface up to which a point counts as in the water
constexpr float kWaveStep = 0.0045f;  // with a speed and a viscosity of 1; longer steps make the waves grow without end

const Property kPrevious{"_PreviousTex"}, kMaxDepth{"_MaxDepth"}, kHeightMap{"_HeightMap"}, kToHeightMap{"_OrthCamViewProj"},
    kNormal{"_WorldNormal"}, kDamping{"_Damping"}, kParameters{"_Parameters"};

std::vector<Ref<ParticleSystem>> InactiveCopies(const ParticleSystem* original) {
    std::vector<Ref<ParticleSystem>> copies;
    while (original && copies.size() < kCopies) copies.emplace_back(&Instantiate(*original))->GetObject().SetActive(false);
    return copies;
}

// Half floats if possible: with fewer bits, low waves never come to rest.
RenderTexture& NewMap(std::string name) {
    const Format format = RenderTexture::Supports(Format::Half) ? Format::Half : Format::Data;
    auto& map = RenderTexture::Create(std::move(name), {.width = kResolution, .height = kResolution, .format = format});
    map.SetWrapping(Wrap::Clamp);
    return map;
}

}  // namespace

static std::vector<Water*> s_waters;
void Water::OnEnable() { s_waters.push_back(this); }
void Water::OnDisable() { std::erase(s_waters, this); }

Water* Water::At(Vec3 point) {
    const auto holds = [&](const Water* water) {
        const Bounds surface = water->waterMeshRenderer_ ? water->waterMeshRenderer_->WorldBounds() : Bounds{};
        const Vec3 way = point - surface.centre;
        return way.y <= 0 && way.y > -kDeepest && std::abs(way.x) < surface.half.x && std::abs(way.z) < surface.half.z;
    };
    const auto found = std::ranges::find_if(s_waters, holds);
    return found == s_waters.end() ? nullptr : *found;
}

float Water::GetDepthAtPosition(Vec3 position) const {
    return std::clamp(position.y - GetTransform().Position().y, 0.f, maxDepth);
}

Vec4 Water::UpdateWaveEquation(float u, float c, float d, float t) {
    const float k = c * c * t * t / (d * d), a = u * t + 2;
    return {(4 - 8 * k) / a, (u * t - 2) / a, 2 * k / a, 0};
}

// ---- Setting up

void Water::OnAwake() {
    splashes = InactiveCopies(splash.Get());
    sprays = InactiveCopies(spray.Get());
    if (!splash || !spray) Log::Error("Error loading splash and/or spray particles in Water.Awake", this);

    GetObject().SetLayer(Layers::Index("Water"));
    SetUpZones();
    waterMeshRenderer_ = Get<MeshRenderer>();
    AddDistantLevel();  // while the renderer still has the material without waves
    matShading_ = &waterMeshRenderer_->OwnMaterial();
    matSimulation_ = &Material::Create(ShaderUtils::FindShader("Hidden/VYR Games/Water/Simulation"));
    matHeightToNormal_ = &Material::Create(ShaderUtils::FindShader("Hidden/VYR Games/Water/Height To Normal"));
    MakeTextures();
    AddPushCamera();
    SetParameters();
    Render();
}

void Water::SetUpZones() {
    const List<Collider*> zones = GetAll<Collider>(Where::Below);
    if (zones.empty()) throw InvalidOperation(Name() + " Water is missing a Collider.");
    for (Collider* zone : zones) {
        if (&zone->GetObject() != &GetObject()) zone->GetObject().GetOrAdd<TriggerForwarder>().listener = this;
        if (auto* box = dynamic_cast<BoxCollider*>(zone)) {
            box->SetCentre({box->Centre().x, -maxDepth / 2, box->Centre().z});
            box->SetSize({box->Size().x, maxDepth, box->Size().z});
        }
    }
}

void Water::MakeTextures() {
    for (std::size_t i = 0; i < rtHeightmaps_.size(); i++)
        rtHeightmaps_[i] = &NewMap("WaterInternalMap" + std::to_string(i));
    rtNormal_ = &NewMap("WaterInternalNormal");
}

void Water::AddDistantLevel() {
    SceneObject& distant = SceneObject::Create(Name() + "_InActive", &GetTransform());
    distant.SetLayer(GetObject().Layer());
    distant.Add<MeshFilter>().SetSharedMesh(inactiveMesh.Get());
    auto& renderer = distant.Add<MeshRenderer>();
    renderer.SetSharedMaterial(waterMeshRenderer_->SharedMaterial());
    renderer.baked = waterMeshRenderer_->baked;
    GetObject().Add<LodGroup>().SetLevels({{0.8f, {waterMeshRenderer_.Get()}}, {0, {&renderer}}});
}

// It looks down from the surface, so it sees only what is under water.
void Water::AddPushCamera() {
    const Bounds surface = waterMeshRenderer_->WorldBounds();
    SceneObject& object = SceneObject::Create("Orthographic Camera", &GetTransform());
    object.GetTransform().SetPose(surface.centre, Quat::Euler({90, 0, 90}));
    auto& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.SetClearing(ClearWith::Nothing);
    camera.SetHalfHeight(std::max(surface.half.x, surface.half.z));
    camera.SetNear(0.01f);
    camera.SetFar(10);
    camera.SetMask(Layers::Mask({"Push"}));
    camera.SetTarget(rtHeightmaps_[1].Get());
    camOrth_ = &camera;
}

void Water::SetParameters() {
    matShading_->Set(kToHeightMap, camOrth_->Projection() * camOrth_->View() * GetTransform().LocalToWorld());
    matShading_->Set(kNormal, rtNormal_.Get());
    matShading_->Set(kMaxDepth, maxDepth);
    matHeightToNormal_->Set(kMaxDepth, maxDepth);
    matSimulation_->Set(kDamping, damping);
    matSimulation_->Set(kParameters, UpdateWaveEquation(1, 1, 1.f / kResolution, kWaveStep));
}

// ---- Waves

void Water::OnUpdate() {
    if (!active || !camOrth_ || !waterMeshRenderer_->Enabled()) return;
    if (triggers_ == 0 && (deactivationTime_ += Time::Delta()) > kLingers) active = false;
    if ((delta_ += Time::Delta()) <= updateDelta) return;
    delta_ = 0;
    Render();
}

void Water::Render() {
    const auto& [previous, current, next] = rtHeightmaps_;
    camOrth_->SetTarget(current.Get());
    camOrth_->Draw();
    matSimulation_->Set(kPrevious, previous.Get());
    Graphics::Copy(*current, next.Get(), matSimulation_.Get());
    Graphics::Copy(*next, rtNormal_.Get(), matHeightToNormal_.Get());
    matShading_->Set(kHeightMap, next.Get());
    std::ranges::rotate(rtHeightmaps_, rtHeightmaps_.begin() + 1);
}

void Water::OnTriggerEnter(Collider&) {
    triggers_++;
    Stir();
}

void Water::OnTriggerExit(Collider&) { triggers_--; }

void Water::Stir() {
    active = true;
    deactivationTime_ = 0;
}

void Water::OnDestroy() {
    for (const auto* copies : {&splashes, &sprays})
        for (const Ref<ParticleSystem>& copy : *copies)
            if (copy) Destroy(&copy->GetObject());
    for (const Ref<RenderTexture>& map : rtHeightmaps_) Destroy(map.Get());
    Destroy(rtNormal_.Get());
    for (const Ref<Material>& material : {matShading_, matSimulation_, matHeightToNormal_}) Destroy(material.Get());
}

void Water::Describe(Type<Water>& t) {
    t.Name("VYRFramework.Water").Base<Behaviour>();
    t.Field("updateDelta", &Water::updateDelta);
    t.Field("inactiveMesh", &Water::inactiveMesh);
    t.Field("damping", &Water::damping);
    t.Field("maxDepth", &Water::maxDepth);
    t.Field("splash", &Water::splash);
    t.Field("spray", &Water::spray);
    t.Field("audioLowSpeed", &Water::audioLowSpeed);
    t.Field("audioHighSpeed", &Water::audioHighSpeed);
}

// ---- Helper components

void TriggerForwarder::OnTriggerEnter(Collider& other) {
    if (listener) listener->OnTriggerEnter(other);
}

void TriggerForwarder::OnTriggerExit(Collider& other) {
    if (listener) listener->OnTriggerExit(other);
}

void TriggerForwarder::Describe(Type<TriggerForwarder>& t) { t.Name("VYRFramework.TriggerForwarder").Base<Behaviour>(); }
void WaterDepthTexture::Describe(Type<WaterDepthTexture>& t) { t.Name("VYRFramework.WaterDepthTexture").Base<Behaviour>(); }

}  // namespace game
