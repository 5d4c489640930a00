#include "game/driving/failures/effects/engine_fire.h"

#include "engine/assets/assets.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/effects/plume.h"
#include "game/driving/failures/long_ago.h"
#include "game/driving/failures/truck_failure_utility.h"

using namespace engine;

namespace game {

SceneObject* MechanicalFailureAssets::LoadEngineFireHR() {
    const auto* assets = Assets::Load<MechanicalFailureAssets>("Damage/MechanicalFailureAssets");
    return assets ? assets->engineFireHR.Get() : nullptr;
}

void MechanicalFailureAssets::Describe(Type<MechanicalFailureAssets>& t) {
    t.Name("MechanicalFailureAssets").Base<DataAsset>();
    t.Field("engineFireHR", &MechanicalFailureAssets::engineFireHR);
}

namespace EngineFire {
namespace {

std::vector<Ref<SceneObject>> flares;

void SetChild(SceneObject& fire, std::string_view name, bool on) {
    if (Transform* child = fire.GetTransform().Find(name)) child->GetObject().SetActive(on);
}

void Boost(ParticleSystem* system, float rate, float size) {
    if (!system) return;
    ParticleSettings& settings = system->Settings();
    settings.rate = settings.rate * rate;
    settings.size = settings.size * size;
    settings.emits = rate > 0;
}

SceneObject* Standard(Transform& mount, bool flames) {
    constexpr float kScale = 3;
    const auto* made = Assets::Load<SceneObject>(FxResourcePath);
    if (!made) return nullptr;
    SceneObject& fire = Instantiate(*made, TruckFailureUtility::RendererCentre(mount), mount.Rotation(), &mount);
    fire.GetTransform().SetLocalScale(Vec3::One() * kScale);
    Boost(fire.Get<ParticleSystem>(), flames ? 1.8f : 0, 1.4f * kScale);
    if (const Transform* smoke = fire.GetTransform().Find("Smoke"))
        Boost(smoke->Get<ParticleSystem>(), flames ? 5 : 3.5f, flames ? 2 : 1.7f);
    for (const std::string_view name : {"Glow", "Point light"}) SetChild(fire, name, flames);
    return &fire;
}

}  // namespace

void Prewarm() {
    Assets::Load<SceneObject>(FxResourcePath);
    MechanicalFailureAssets::LoadEngineFireHR();
}

SceneObject* Smoulder(Transform& mount) { return Standard(mount, false); }

SceneObject* Blaze(Transform& mount, Transform& truck) {
    const SceneObject* made = MechanicalFailureAssets::LoadEngineFireHR();
    if (!made) return Standard(mount, true);
    const Bounds block = TruckFailureUtility::SolidBounds(mount).value_or(Bounds{mount.Position(), {}});
    SceneObject& fire = Instantiate(*made, block.centre + truck.Up() * (0.25f * block.half.y),
                                    Quat::FromTo(Vec3::Up(), truck.Up()) * made->GetTransform().Rotation(), &truck);
    fire.SetName("EngineFireHR");
    const float scale = std::clamp(1.3f * std::max(block.half.x, block.half.z), 0.65f, 1.25f);
    fire.GetTransform().SetLocalScale(made->GetTransform().LocalScale() * scale);
    for (ParticleSystem* system : fire.GetAll<ParticleSystem>(Where::Below)) Boost(system, 1, scale);
    return &fire;
}

void Flare(Vec3 point, Vec3 up) {
    constexpr float kScale = 2.2f;
    const auto* made = LongAgo::Is() ? nullptr : Assets::Load<SceneObject>(FxResourcePath);
    if (!made) return;
    SceneObject& flare = Instantiate(*made, point, Quat::FromTo(Vec3::Up(), up));
    flare.GetTransform().SetLocalScale(Vec3::One() * kScale);
    Boost(flare.Get<ParticleSystem>(), 1, kScale);
    for (const std::string_view name : {"Smoke", "SimpleEmbers"}) SetChild(flare, name, false);
    Destroy(&flare, 1.3);
    std::erase_if(flares, [](const Ref<SceneObject>& each) { return !each; });
    flares.push_back(&flare);
}

void EndFlares() {
    for (const Ref<SceneObject>& flare : std::exchange(flares, {})) Destroy(flare.Get());
}

}  // namespace EngineFire
}  // namespace game
