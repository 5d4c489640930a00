#include "game/screens/podium/podium_showcase.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/screens/podium/podium_nameplates.h"
#include "game/screens/podium/podium_spawn_point.h"
#include "game/shell/generator.h"
#include "game/shell/helpers/scene_helpers.h"

using namespace engine;

namespace game {
namespace {

using Podium = FreestylePodiumShowcase;

// The camera is nearly as high as the trucks on their blocks, and sees those from the front.
constexpr float CameraHeightFactor = 0.03f, MinCameraDistance = 6, FramingMargin = 0.92f;
constexpr float OwnShare = 0.35f;  // how far the camera leans from the middle to the player's truck
constexpr float NameplateHeadroom = 1.8f, NameplateHeadMargin = 0.6f;
constexpr float PositionFloatAmplitude = 0.5f, RotationFloatAmplitude = 1.1f;
constexpr float IntroSeconds = 3.5f, IntroDistanceFactor = 1.08f, IntroHeightFactor = 1.2f;
constexpr float OrbitAmplitudeDeg = 8, OrbitRateRadPerSec = 0.32f;
constexpr const char* FireworksResourceFolder = "Effects/WinnerFireworks";
constexpr int FireworksPerVolley = 5, FireworksMaxParticlesPerSystem = 4000;
constexpr float FireworksRingRadius = 8;

// The box around a truck as it is seen: without its shadow and its dust.
Bounds VisibleBounds(const TruckRoot& truck) {
    const uint32_t shadow = engine::Layers::Mask({"Shadow"});
    std::optional<Bounds> all;
    for (const MeshRenderer* renderer : truck.GetAll<MeshRenderer>(Where::Below)) {
        const Bounds box = renderer->WorldBounds();
        if (!renderer->Enabled() || shadow >> renderer->GetObject().Layer() & 1 || box.half == Vec3()) continue;
        all ? all->Include(box) : void(all = box);
    }
    return all.value_or(Bounds{truck.GetTransform().Position() + Vec3::Up() * PodiumPlacement::TruckHalfExtents.y,
                               PodiumPlacement::TruckHalfExtents});
}

// The middle of the truck's side that faces the camera, with room for the name card above it.
Vec3 FrontPoint(const Bounds& box, Vec3 facing) {
    const float along = std::abs(facing.x * box.half.x) + std::abs(facing.z * box.half.z);
    return box.centre + facing * along + Vec3::Up() * (NameplateHeadroom / 2);
}

// Each place of a podium is a block. All stand on one level, as high as the ground below the winner.
constexpr struct {
    const char* block;
    float height;  // metres
} kSteps[Podium::kPlaces] = {{"Podium/first", 1.15f}, {"Podium/second", 0.75f}, {"Podium/third", 0.45f}};

void PutOnSteps(std::vector<PodiumAnchor>& anchors) {
    float ground = -kInfinity;
    for (const PodiumAnchor& anchor : anchors) ground = std::max(ground, anchor.ground.y);
    for (std::size_t i = 0; i < anchors.size(); i++) anchors[i].ground.y = ground + kSteps[i].height;
}

// How far away the camera must be to see all trucks, and the cards above them.
float FittingDistance(std::span<const Bounds> boxes, Vec3 lookAt, Vec3 facing, Vec2 room) {
    const Vec2 tangents = room * std::tan(StagedCamera::FieldOfView / 360 * std::numbers::pi_v<float>);
    const Vec3 right{facing.z, 0, -facing.x};
    float distance = MinCameraDistance;
    const auto include = [&](Vec3 point) {
        const Vec3 from = point - lookAt;
        const float aside = std::abs(Dot(from, right)) / tangents.x, above = std::abs(from.y) / tangents.y;
        distance = std::max(distance, Dot(from, facing) + std::max(aside, above));
    };
    for (const Bounds& box : boxes) {
        for (int corner = 0; corner < 8; corner++)
            include(box.centre + box.half * Vec3{corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f});
        include(box.centre + Vec3::Up() * (box.half.y + NameplateHeadroom));
    }
    return distance * FramingMargin;
}

float Aspect() {
    const Camera* const camera = Generator::Cameras::CurrentRenderCamera();
    return camera ? camera->Aspect() : 16.f / 9;
}

// The shares of the window that the results cover at its left, or at its top if it is upright.
Vec2 MenuShare() {
    constexpr float kLeastWidth = 1100, kHeight = 800;  // units, as in UIPanelSettingsFactory::CreateDialog
    if (FreestylePodiumNameplates::IsUpright(Aspect())) return {0, 0.45f};
    return {FreestylePodiumNameplates::kResultsWidth / std::max(kLeastWidth, kHeight * Aspect()), 0};
}
// The width and height of the rest, in heights of the window.
Vec2 RoomBesideMenu() { return Vec2{Aspect(), 1} * (Vec2::One() - MenuShare()); }

float NominalDistance(int count) {
    std::vector<Bounds> boxes;
    for (const PodiumAnchor& anchor : PodiumPlacement::BuildArc(count, {}, Vec3::Forward()))
        boxes.push_back(
            {anchor.ground + Vec3::Up() * PodiumPlacement::TruckHalfExtents.y, PodiumPlacement::TruckHalfExtents});
    return FittingDistance(boxes, FrontPoint(boxes[0], Vec3::Forward()), Vec3::Forward(), RoomBesideMenu());
}

}  // namespace

Podium* Podium::Play(std::vector<Entry> entries, Vec3 focusHint) {
    std::ranges::sort(entries, {}, &Entry::rank);
    entries.resize(std::min(entries.size(), Podium::kPlaces));
    if (entries.empty()) return nullptr;
    auto& podium = SceneObject::Create("FreestylePodiumShowcase").Add<Podium>();
    if (podium.Build(std::move(entries), focusHint)) return &podium;
    podium.Dismiss();
    return nullptr;
}

void Podium::Dismiss() { Destroy(&GetObject()); }

void Podium::OnDestroy() {
    camera_.reset();
    if (nameplates_) Destroy(&nameplates_->GetObject());
    for (const Ref<SceneObject>& object : std::exchange(spawned_, {}))
        if (object) Destroy(object.Get());
}

// Where the trucks stand. If the level's maker has placed podium points, these are used as they are.
PodiumPlacement::Stage Podium::ResolveAnchors(int count, Vec3 focusHint) {
    if (const PodiumSpawnPoint* const first = PodiumSpawnPoint::Of(1)) {
        const Vec3 facing = first->Facing();
        PodiumPlacement::Stage stage{PodiumPlacement::BuildArc(count, first->GetTransform().Position(), facing), facing};
        for (int i = 0; i < count; i++)
            if (const PodiumSpawnPoint* const point = PodiumSpawnPoint::Of(i + 1))
                stage.anchors[std::size_t(i)] = {point->GetTransform().Position(), Quat::Look(point->Facing())};
        return stage;
    }
    const float distance = NominalDistance(count);
    PodiumPlacement::Stage stage = PodiumPlacement::Find(
        count, focusHint, distance * IntroDistanceFactor + PodiumPlacement::TruckHalfExtents.z,
        kSteps[0].height + PodiumPlacement::TruckHalfExtents.y + NameplateHeadroom / 2, OrbitAmplitudeDeg);
    PutOnSteps(stage.anchors);
    for (std::size_t i = 0; i < stage.anchors.size(); i++)
        if (const auto* block = Assets::Load<SceneObject>(kSteps[i].block)) {
            SceneObject& step = Instantiate(*block);
            step.GetTransform().SetPose(stage.anchors[i].ground, stage.anchors[i].facing);
            spawned_.emplace_back(&step);
        }
    return stage;
}

bool Podium::Build(std::vector<Entry>&& entries, Vec3 focusHint) {
    const PodiumPlacement::Stage stage = ResolveAnchors(int(entries.size()), focusHint);
    std::vector<FreestylePodiumNameplates::Card> cards;
    std::size_t focus = 0;
    std::optional<Vec3> winner;
    for (std::size_t i = 0; i < entries.size(); i++) {
        Entry& entry = entries[i];
        const TruckRoot* const truck = BuildTruck(entry, stage.anchors[i]);
        if (!truck) continue;
        if (entry.isLocal) focus = boxes_.size();
        if (entry.rank == 1) winner = stage.anchors[i].ground;
        const Bounds& box = boxes_.emplace_back(VisibleBounds(*truck));
        cards.push_back({entry.rank,
                         std::move(entry.truckName),
                         std::move(entry.driverName),
                         std::move(entry.reward),
                         {box.centre.x, box.Max().y + NameplateHeadMargin, box.centre.z}});
    }
    if (boxes_.empty()) return false;

    camera_.emplace("FreestylePodiumCamera", GetObject());
    Bounds all = boxes_[0];
    for (const Bounds& box : boxes_) all.Include(box);
    const Vec3 middle = FrontPoint(all, stage.facing), own = FrontPoint(boxes_[focus], stage.facing);
    framing_ = {middle + (own - middle) * OwnShare, stage.facing, 0};
    since_ = Time::Now();
    Aim();
    nameplates_ = &FreestylePodiumNameplates::Create(std::move(cards));
    if (winner) FireVolley(*winner);
    return true;
}

TruckRoot* Podium::BuildTruck(const Entry& entry, const PodiumAnchor& anchor) {
    if (entry.payload.chassis.empty() || entry.payload.body.empty()) return nullptr;
    try {
        TruckRoot& truck = game::BuildTruck(fmt::format("podium_{}", entry.rank), entry.payload, anchor.ground,
                                            anchor.facing, {.isUIPreview = true, .trackForCleanup = false});
        spawned_.emplace_back(&truck.GetTransform().Root().GetObject());
        DamageTarget::ReplayDamage(entry.damage, truck.GetAll<DamageTarget>(Where::Below));
        const Bounds box = VisibleBounds(truck);
        const Vec3 bottom{box.centre.x, box.Min().y, box.centre.z};
        truck.GetTransform().SetPosition(truck.GetTransform().Position() + anchor.ground - bottom);
        return &truck;
    } catch (const Error& problem) {
        Log::Warning(fmt::format("[MP][Podium] Truck build failed (chassis='{}', body='{}'): {}", entry.payload.chassis,
                                 entry.payload.body, problem.what()));
        return nullptr;
    }
}

// Moves the camera so far away that the window shows all trucks beside the results.
void Podium::FitWindow() {
    if (std::exchange(fittedAspect_, Aspect()) == Aspect()) return;
    framing_.distance = 0;
    for (const float turned : {-OrbitAmplitudeDeg, 0.f, OrbitAmplitudeDeg})
        framing_.distance = std::max(
            framing_.distance, FittingDistance(boxes_, framing_.focus, Quat::AngleAxis(turned, Vec3::Up()) * framing_.facing,
                                               RoomBesideMenu()));
    camera_->LeaveRoom(MenuShare());
}

void Podium::OnUpdate() {
    if (camera_) Aim();
}

// Moves the camera: it comes from a little farther away and higher up, and then sways in front of the player's truck.
void Podium::Aim() {
    FitWindow();
    const auto t = float(Time::Now() - since_);
    const Vec3 out = Quat::AngleAxis(std::cos(OrbitRateRadPerSec * t) * OrbitAmplitudeDeg, Vec3::Up()) * framing_.facing;
    const float share = std::clamp(t / IntroSeconds, 0.f, 1.f), eased = share * share * (3 - 2 * share);
    const float distance = framing_.distance * std::lerp(IntroDistanceFactor, 1.f, eased);
    const float height = framing_.distance * CameraHeightFactor * std::lerp(IntroHeightFactor, 1.f, eased);
    const Vec3 from = PodiumPlacement::AboveGround(framing_.focus + out * distance + Vec3::Up() * height);
    camera_->Look(from, framing_.focus, PositionFloatAmplitude, RotationFloatAmplitude);
}

void Podium::FireVolley(Vec3 centre) {
    const List<SceneObject*> rockets = Assets::LoadAll<SceneObject>(FireworksResourceFolder);
    for (int i = 0; i < FireworksPerVolley && !rockets.empty(); i++) {
        const auto yaw = float(72 * i + (37 * i) % 50 - 25);
        const float radius = (0.6f + 0.2f * float(i % 3)) * FireworksRingRadius;
        SceneObject& rocket = Instantiate(*rockets[std::size_t(i) % rockets.size()]);
        rocket.GetTransform().SetPosition(centre + Quat::AngleAxis(yaw, Vec3::Up()) * Vec3::Forward() * radius +
                                          Vec3::Up() * 0.1f);
        ParticleBudget::Cap(rocket, FireworksMaxParticlesPerSystem);
        spawned_.emplace_back(&rocket);
    }
}

void Podium::Describe(Type<Podium>& t) { t.Name("FreestylePodiumShowcase").Base<Behaviour>(); }

}  // namespace game
