// Lets tours see what a crash has done to the player's truck.
#include <fmt/format.h>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/tarp/tarp.h"
#include "game/driving/soft_bodies/soft_crush_body.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/qa/driving/player_truck.h"

using namespace engine;

namespace game {
namespace {

std::vector<DamageTarget*> Parts(const TruckRoot& truck) {
    std::vector<DamageTarget*> parts;
    for (const Ref<DamageTarget>& part : truck.damageController->Targets())
        if (part) parts.push_back(part.Get());
    return parts;
}

// view truck HEADING HEIGHT DISTANCE: shows the truck from one side (0: from its front) until the next `follow truck`
Task<> View(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say degrees round the truck, metres above it, and metres away");
    for (CameraBase* camera : Find::All<CameraBase>()) camera->SetEnabled(false);
    const Transform& truck = PlayerTruck().GetTransform();
    Vec3 ahead = truck.Forward();
    ahead.y = 0;
    const Vec3 side = Quat::Euler({0, NumberIn(words[0]), 0}) * Normalise(ahead);
    const Vec3 middle = truck.Position() + Vec3{0, 0.7f, 0};
    for (Camera* camera : Find::All<Camera>()) {
        if (!camera->Enabled() || camera->Target() || camera->GetObject().Layer() == engine::Layers::Index("UI")) continue;
        camera->GetTransform().SetPosition(middle + side * NumberIn(words[2]) + Vec3{0, NumberIn(words[1]), 0});
        camera->GetTransform().LookAt(middle);
    }
    co_await NextFrame();
}

// A mesh of a box: its edges are one metre long, and each face has its own corners.
Mesh& Block() {
    MeshData data;
    for (int face = 0; face < 6; face++) {
        const Quat turn = face < 4 ? Quat::Euler({0, 90.f * float(face), 0}) : Quat::Euler({face == 4 ? 90.f : -90.f, 0, 0});
        const auto first = uint32_t(data.points.size());
        for (const Vec3 corner :
             {Vec3{-0.5f, -0.5f, -0.5f}, {-0.5f, 0.5f, -0.5f}, {0.5f, 0.5f, -0.5f}, {0.5f, -0.5f, -0.5f}}) {
            data.points.push_back(turn * corner);
            data.normals.push_back(turn * Vec3{0, 0, -1});
            data.uv.push_back({corner.x, corner.y});
        }
        for (uint32_t corner : {0, 1, 2, 0, 2, 3}) data.indices.push_back(first + corner);
    }
    return Mesh::Create("Block", std::move(data));
}

// place wall AHEAD: one to run into, so many metres before the truck
Task<> PlaceWall(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say how far ahead");
    const Transform& truck = PlayerTruck().GetTransform();
    SceneObject& wall = SceneObject::Create("CrashWall");
    wall.SetLayer(engine::Layers::Index("Wall"));
    wall.GetTransform().SetPose(truck.Position() + truck.Forward() * (NumberIn(words[0]) + 0.5f), truck.Rotation());
    wall.GetTransform().SetLocalScale({12, 5, 1});
    wall.Add<BoxCollider>();
    wall.Add<MeshFilter>().SetSharedMesh(&Block());
    wall.Add<MeshRenderer>().SetSharedMaterial(&Material::Create(*Assets::Load<Shader>("Standard")));
    co_return;
}

SceneObject& PutAhead(const std::string& path, Vec3 fromTruck, float turn) {
    const auto* original = Assets::Load<SceneObject>(path);
    if (!original) throw ArgumentError("There is no " + path);
    const Transform& truck = PlayerTruck().GetTransform();
    const Vec3 above = truck.PointToWorld(fromTruck) + Vec3::Up() * 3;
    const auto ground = Physics::Raycast({above, {0, -1, 0}}, 20, {.layers = engine::Layers::Mask({"Ground"})});
    return Instantiate(*original, ground ? ground->point : above, Quat::Euler({0, truck.EulerAngles().y + turn, 0}));
}

// place thing Breakables/pin RIGHT AHEAD
Task<> PlaceThing(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say a template, and how far to the right and ahead");
    PutAhead(words[0], {NumberIn(words[1]), 0, NumberIn(words[2])}, 0);
    co_return;
}

// place car AHEAD: puts a car to crush across the way. With "soft" at the end, it folds as a whole instead of denting
Task<> PlaceCar(std::vector<std::string> words) {
    if (words.empty()) throw ArgumentError("Say how far ahead");
    const std::string sedan = "Assets/Scenes/Levels/Props/car_sedan";
    SceneObject& car = PutAhead(sedan, {0, 0, NumberIn(words[0])}, 90);
    const List<DamageTarget*> parts = car.GetAll<DamageTarget>(Where::Below);
    const int colour = 1 + TruncateToInt(NumberIn(words[0])) % 7;
    parts[0]->Get<MeshRenderer>()->SetSharedMaterial(Assets::Load<Material>(fmt::format("{}/Paint{}", sedan, colour)));
    if (words.back() != "soft") co_return;
    auto& soft = parts[0]->GetObject().Add<SoftCrushBody>();
    soft.tuning = {.compliance = 0.0002f, .yieldRate = 40};
    for (DamageTarget* part : parts) {
        if (part != parts[0]) soft.parts.push_back({part->Get<MeshFilter>()});
        Destroy(part);
    }
}

// fit tarp: over the bed of a pickup
Task<> FitTarp(std::vector<std::string>) {
    constexpr uint32_t kSide = 13;
    MeshData sheet;
    for (uint32_t i = 0; i < kSide * kSide; i++) {
        sheet.points.push_back(
            {1.9f * (float(i % kSide) / (kSide - 1) - 0.5f), 0, 1.4f * (float(i / kSide) / (kSide - 1) - 0.5f)});
        sheet.normals.push_back(Vec3::Up());
        if (i % kSide && i / kSide)
            sheet.indices.insert(sheet.indices.end(), {i, i - kSide, i - 1, i - 1, i - kSide, i - kSide - 1});
    }
    DamageTarget& shell = *Parts(PlayerTruck()).at(0);
    SceneObject& tarp = SceneObject::Create("Tarp", shell.GetTransform().Parent());
    tarp.GetTransform().SetPosition(shell.GetTransform().PointToWorld({0, 0.93f, -1.8f}));
    tarp.Add<MeshFilter>().SetSharedMesh(&Mesh::Create("Tarp", std::move(sheet)));
    tarp.Add<MeshRenderer>().SetSharedMaterial(Assets::Load<Material>("Damage/tarp"));
    tarp.Add<Tarp>().attachTarget = &shell;
    co_return;
}

// hit truck X Y Z POWER: a blow on that place of its body, towards its middle; 0.3 dents, 1 tears
Task<> HitIt(std::vector<std::string> words) {
    if (words.size() != 4) throw ArgumentError("Say a place on the body, and how hard");
    const Vec3 place{NumberIn(words[0]), NumberIn(words[1]), NumberIn(words[2])},
        towards = Normalise(Vec3{0, 0.4f, place.z / 2} - place);
    for (DamageTarget* part : Parts(PlayerTruck()))
        part->DeformMesh(
            {.position = place, .direction = towards, .normal = {}, .velocity = {}, .power = NumberIn(words[3])});
    co_return;
}

Task<> RemoveWall(std::vector<std::string>) {
    Destroy(Find::ByName("CrashWall"));
    co_return;
}

Task<> Follow(std::vector<std::string>) {
    for (CameraBase* camera : Find::All<CameraBase>()) camera->SetEnabled(camera->Shown());
    co_return;
}

// expect damage 0.1 1: that the bodywork's damage lies between these
Task<> ExpectDamage(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say the least and the most");
    const float total = PlayerTruck().damageController->Total();
    if (total < NumberIn(words[0]) || total > NumberIn(words[1])) throw Error(fmt::format("The damage is {:.3f}", total));
    co_return;
}

Task<> Report(std::vector<std::string>) {
    const DamageController& damage = *PlayerTruck().damageController;
    Log::Info(fmt::format("damage {:.3f}, {} hits, {} wheels off", damage.Total(), damage.hitCount, damage.destroyedWheels));
    for (const DamageTarget* part : Parts(PlayerTruck()))
        for (const auto& hit : part->hits)
            Log::Info(fmt::format("{} at {:.2f} {:.2f} {:.2f} towards {:.2f} {:.2f} {:.2f}, {:.1f} m/s, power {:.2f}",
                                  part->Name(), hit.position.x, hit.position.y, hit.position.z, hit.direction.x,
                                  hit.direction.y, hit.direction.z, Length(hit.velocity), hit.power));
    co_return;
}

int Corner(const std::vector<std::string>& words) {
    if (words.size() != 1) throw ArgumentError("Say a corner or an axle");
    return int(NumberIn(words[0]));
}
// drop wheel 0: front left, front right, rear left, rear right
Task<> DropWheel(std::vector<std::string> words) {
    PlayerTruck().damageController->RemoveWheel(Corner(words), false);
    co_return;
}
Task<> LoosenWheel(std::vector<std::string> words) {
    PlayerTruck().damageController->ApplyWheelLoose(Corner(words));
    co_return;
}
Task<> DropAxle(std::vector<std::string> words) {  // 0 is the front axle, 1 the rear one
    PlayerTruck().damageController->DetachAxle(Corner(words));
    co_return;
}

Task<> RepairIt(std::vector<std::string>) {
    DamageTarget::Repair(nullptr, Parts(PlayerTruck()));
    co_return;
}

const TourStep placeWall{"place wall", &PlaceWall}, removeWall{"remove wall", &RemoveWall}, placeCar{"place car", &PlaceCar};
const TourStep placeThing{"place thing", &PlaceThing}, fitTarp{"fit tarp", &FitTarp}, hit{"hit truck", &HitIt};
const TourStep view{"view truck", &View}, follow{"follow truck", &Follow}, expect{"expect damage", &ExpectDamage},
    report{"report damage", &Report}, dropWheel{"drop wheel", &DropWheel}, loosenWheel{"loosen wheel", &LoosenWheel},
    dropAxle{"drop axle", &DropAxle}, repair{"repair truck", &RepairIt};

}  // namespace
}  // namespace game
