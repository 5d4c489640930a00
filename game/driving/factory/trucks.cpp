#include <fmt/format.h>
#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include <memory>
#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/codec.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/truck_asset.h"
#include "game/data/store/truck_damage.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/factory/truck_body_fitting.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/parts/truck_body.h"
#include "game/driving/parts/truck_parts.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::Generator {
namespace {

constexpr double kReleaseDelay = 0.6;  // seconds: a player who pages through the trucks asks for this with each of them

std::vector<Ref<TruckRoot>> registry;
std::vector<std::pair<Ref<TruckRoot>, std::shared_ptr<TruckAsset>>> ownRecords;  // assets of trucks outside the catalogue
std::set<std::string> templates;  // templates that have been loaded since they were last released

struct Sliding {
    const char* name;
    float dynamicFriction, staticFriction;
    Combine friction;
};

PhysicsMaterial& Shared(Ref<PhysicsMaterial>& known, const Sliding& sliding) {
    if (known) return *known;
    known = &PhysicsMaterial::Create(sliding.name);
    known->dynamicFriction = sliding.dynamicFriction;
    known->staticFriction = sliding.staticFriction;
    known->frictionRule = sliding.friction;
    known->bounceRule = Combine::Minimum;
    return *known;
}

const SceneObject& LoadPrefab(const char* folder, const char* what, const std::string& name, std::string_view key, int oid) {
    const std::string path = fmt::format("{}/{}", folder, name);
    const auto* const original = Assets::Load<SceneObject>(path);
    if (!original)
        throw Error(fmt::format("{0} prefab not found: '{1}/{2}' for truck '{3}' (OID {4})", what, folder, name, key, oid));
    templates.insert(path);
    return *original;
}

// For an object that is only looked at: it neither moves nor stops others.
void MakeInert(SceneObject& object) {
    for (Body* body : object.GetAll<Body>(Where::Below, Inactive::Include)) body->SetKinematic(true);
    for (Collider* collider : object.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetEnabled(false);
    for (DamageTarget* target : object.GetAll<DamageTarget>(Where::Below, Inactive::Include)) target->SetEnabled(false);
}

void Mount(SceneObject& body, const TruckRoot& truck, const TruckAsset& asset) {
    Transform& place = body.GetTransform();
    place.SetParent(&truck.truckRigidbodyChassis->GetTransform(), Keep::Local);
    place.SetLocalPosition({asset.bodyPositionX, asset.bodyPositionY, asset.bodyPositionZ});
    place.SetLocalRotation(Quat::Euler({asset.bodyRotationX, asset.bodyRotationY, asset.bodyRotationZ}));
    ZOZizizaData::FitTo(body, asset.body);
}

void MakeSlide(const TruckRoot& truck) {
    const uint32_t axle = engine::Layers::Mask({"Axle"});
    for (Collider* collider : truck.GetAll<Collider>(Where::Below))
        collider->SetMaterial(axle >> collider->GetObject().Layer() & 1 ? &Trucks::AxleFrictionless()
                                                                        : &Trucks::TruckSlide());
}

void ReplayDamage(const TruckRoot& truck, int oid) {
    if (const auto damage = Database::GetTruckDamage(oid))
        DamageTarget::ReplayDamage(*damage, truck.GetAll<DamageTarget>(Where::Below));
}

// If the stored customisation can't be read, the truck stays without it.
void Customise(const TruckRoot& truck, int oid) {
    const auto reward = Database::GetTruckReward(oid);
    if (!reward || reward->data.empty()) return;
    try {
        SerializationHelper::LoadDataFromPropertyMaps(truck.GetAll<ISaveableComponentData>(Where::Below, Inactive::Include),
                                                      FromAuto<PropertyMaps>(reward->data));
    } catch (const Error&) {
        Log::Exception(std::current_exception());
    }
}

std::size_t ForgetUnusedTemplates() {
    std::set<std::string> used;
    for (const Ref<TruckRoot>& truck : registry)
        if (truck && truck->truckInfo)
            used.insert({"Chassis/" + truck->truckInfo->chassis, "Body/" + truck->truckInfo->body});
    return std::erase_if(templates, [&](const std::string& path) { return !used.contains(path); });
}

Task<> ReleaseSoon() {
    co_await RealSeconds(kReleaseDelay);
    Snagwire::MemoryMark(fmt::format("truck: unload {} unused prefab(s)", ForgetUnusedTemplates()));
    LiveryTextureCache::TrimUnreferenced();
    co_await AssetsAPI::UnloadUnusedAssets();
    Snagwire::MemoryMark("truck: unload complete");
}

void End(TruckRoot& truck, bool saveDamage) {
    if (Trucks::playerTruck == &truck) Trucks::playerTruck = nullptr;
    truck.DeInitialise(saveDamage);
    SceneObject& whole = truck.GetTransform().Root().GetObject();
    whole.SetActive(false);  // at once, since it would push away the new truck in the same place
    Destroy(&whole);
}

}  // namespace

PhysicsMaterial& Trucks::TruckSlide() {
    static Ref<PhysicsMaterial> known;
    return Shared(known, {"TruckSlide", 0.15f, 0.05f, Combine::Minimum});
}
PhysicsMaterial& Trucks::AxleFrictionless() {
    static Ref<PhysicsMaterial> known;
    return Shared(known, {"AxleFrictionless", 0, 0, Combine::Minimum});
}
PhysicsMaterial& Trucks::AxleGrind() {
    static Ref<PhysicsMaterial> known;
    return Shared(known, {"AxleGrind", 0.55f, 0.7f, Combine::Average});
}
PhysicsMaterial& Trucks::TornRubber() {
    static Ref<PhysicsMaterial> known;
    return Shared(known, {"TornRubber", 0.9f, 1, Combine::Maximum});
}
PhysicsMaterial& Trucks::RimGrind() {
    static Ref<PhysicsMaterial> known;
    return Shared(known, {"RimGrind", 0.12f, 0.18f, Combine::Minimum});
}

void FitBody(TruckRoot& truck, const TruckAsset& asset) {
    const SceneObject& bodyTemplate = LoadPrefab("Body", "Body", asset.body, asset.displayName, asset.oid);
    if (!bodyTemplate.Get<TruckBody>(Where::Below)) throw Error(fmt::format("'Body/{}' is no body of a truck", asset.body));
    SceneObject& body = Instantiate(bodyTemplate);
    truck.truckBody = body.Get<TruckBody>(Where::Below);
    truck.truckInfo = &asset;
    Mount(body, truck, asset);
    Physics::Sync();
    MakeSlide(truck);
}

TruckRoot& Trucks::Create(std::string_view key, const TruckAsset& asset, Vec3 position, Quat rotation,
                          const TruckOptions& options) {
    const std::string label = "truck: " + asset.displayName + (options.isUIPreview ? " (preview)" : "");
    Snagwire::MemoryMark(label + ": begin");
    const SceneObject& chassisTemplate = LoadPrefab("Chassis", "Chassis", asset.chassis, key, asset.oid);
    const SceneObject& bodyTemplate = LoadPrefab("Body", "Body", asset.body, key, asset.oid);
    SceneObject& chassis = Instantiate(chassisTemplate);
    Snagwire::MemoryMark(label + ": chassis " + asset.chassis);
    SceneObject& body = Instantiate(bodyTemplate);
    Snagwire::MemoryMark(label + ": body " + asset.body);
    if (options.isUIPreview) MakeInert(chassis), MakeInert(body);

    TruckRoot& truck = *chassis.Get<TruckRoot>(Where::Below);
    if (options.trackForCleanup) registry.push_back(&truck);
    chassis.SetName(asset.displayName);
    truck.truckBody = body.Get<TruckBody>(Where::Below);
    truck.truckInfo = &asset;
    truck.isUIPreview = options.isUIPreview;
    Mount(body, truck, asset);
    truck.GetTransform().SetPose(position, rotation);
    Physics::Sync();
    MakeSlide(truck);
    Snagwire::MemoryMark(label + ": setup (materials, suspension, physics)");
    if (auto* livery = options.isUIPreview ? body.Get<ZOZizizaData>() : nullptr) livery->LiveryMipLevel = 1;
    if (options.customised && !asset.isTemplate) Customise(truck, asset.oid);  // first, since it can make the truck taller
    if (options.callBack) options.callBack(truck, options.id);
    Snagwire::MemoryMark(label + ": loaded callback");
    if (options.loadDamage) {
        ReplayDamage(truck, asset.oid);
        Snagwire::MemoryMark(label + ": damage replay");
    }
    return truck;
}

TruckRoot& Trucks::Create(std::string_view key, std::string chassisName, std::string bodyName, Vec3 bodyPos, Quat bodyRot,
                          Vec3 position, Quat rotation, const TruckOptions& options) {
    const auto asset = std::make_shared<TruckAsset>();
    asset->displayName = key;
    asset->chassis = std::move(chassisName);
    asset->body = std::move(bodyName);
    const Vec3 angles = bodyRot.Angles();
    asset->bodyPositionX = bodyPos.x, asset->bodyPositionY = bodyPos.y, asset->bodyPositionZ = bodyPos.z;
    asset->bodyRotationX = angles.x, asset->bodyRotationY = angles.y, asset->bodyRotationZ = angles.z;
    TruckRoot& truck = Create(key, *asset, position, rotation, options);
    std::erase_if(ownRecords, [](const auto& kept) { return !kept.first; });
    ownRecords.emplace_back(&truck, asset);
    return truck;
}

void Trucks::Remove(TruckRoot* truck, bool saveDamage) {
    if (!truck) return;
    std::erase(registry, truck);
    End(*truck, saveDamage);
}

void Trucks::ClearAll() {
    ClearAllExcept({});
    playerTruck = nullptr;
}

void Trucks::ClearAllExcept(std::span<TruckRoot* const> exceptions) {
    const auto kept = [&](const Ref<TruckRoot>& truck) {
        return std::ranges::find(exceptions, truck.Get()) != exceptions.end();
    };
    const auto gone = std::exchange(registry, {});
    int ended = 0;
    std::string name;
    for (const Ref<TruckRoot>& truck : gone) {
        if (!truck) continue;
        if (kept(truck)) {
            registry.push_back(truck);
            continue;
        }
        ended++;
        name = truck->truckInfo ? truck->truckInfo->displayName : truck->GetObject().Name();
        End(*truck, true);
    }
    if (ended > 0) Snagwire::MemoryMark("truck: destroy " + (ended == 1 ? name : fmt::format("{} trucks", ended)));
}

void Trucks::ReleaseUnusedTruckAssets() {
    static double pendingUntil = 0;
    if (Time::Real() < pendingUntil) return;
    pendingUntil = Time::Real() + kReleaseDelay;
    ReleaseSoon().Forget();
}

std::span<const Ref<TruckRoot>> Trucks::Spawned() { return registry; }

}  // namespace game::Generator
