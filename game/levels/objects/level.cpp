#include "game/levels/objects/level.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/assets/file_kind.h"
#include "engine/audio/source.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/rendering/distant_model.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

Level* Level::In(Scene scene) {
    for (Level* level : Find::All<Level>())
        if (level->GetObject().InScene() == scene) return level;
    return nullptr;
}

void Level::MoveOutOfSight() {
    const Vec3 way = Vec3{1000, 1000, 1000} - GetTransform().Position();
    for (SceneObject* root : GetObject().InScene().Roots())
        root->GetTransform().SetPosition(root->GetTransform().Position() + way);
}

void Level::OnAwake() {
    if (disableAudioSourceOnLoad)
        for (AudioSource* source : GetAll<AudioSource>(Where::Below)) source->SetEnabled(false);
}

void Level::Initialise(EventInfoType type, bool, bool overrideLines) {
    current = this;
    for (AudioSource* source : GetAll<AudioSource>(Where::Below)) source->SetEnabled(true);
    if (overrideLines) {
        const std::size_t lane = type == EventInfoType::SideBySide ? 1 : 0;
        player = playerRaceLines.at(lane);
        competitor = competitorRaceLines.at(lane);
    }
    isRace_ = type != EventInfoType::Freestyle;
    ShowTrackFor(type);
}

void Level::ShowTrackFor(EventInfoType type) {
    if (!raceTrack) return;
    const Ref<Material>* const materials[] = {&dragTrackMaterial, &freestyleTrackMaterial, &sideBySideTrackMaterial};
    if (Material* material = materials[std::size_t(type)]->Get())
        raceTrack->SetSharedMaterial(material, raceTrackMaterialIndex);
}

void Level::ShowLineup(std::span<TruckAsset* const> trucks) {
    for (const Parked& parked : lineupTrucks_)
        if (parked.truck) Destroy(&parked.truck->GetObject());
    lineupTrucks_.clear();
    if (!lineup) return;
    for (const TruckAsset* truck : trucks)
        Assets::MakeSoon("Chassis/" + truck->chassis), Assets::MakeSoon("Body/" + truck->body);
    for (Transform* place : lineup->Children())
        if (lineupTrucks_.size() < trucks.size() && !IsInTheWay(*place)) Park(*trucks[lineupTrucks_.size()], *place);
}

// Whether something stands where trucks drive. In small arenas the row of cars reaches into a bend, or stands behind the
// finish where trucks roll out, and few keep to the lane there.
bool Level::IsInTheWay(const Transform& place) const {
    constexpr float kClear = 7, kRollOut = 75;  // metres from the middle of a lane, and behind its finish
    const auto isBehind = [&](const TrackNode& node, float spread) {
        const Vec3 way = place.Position() - node.position, ahead = FlattenAndNormalize(node.Forward());
        const float far = Dot(way, ahead), aside = std::abs(Dot(way, Cross(Vec3::Up(), ahead)));
        return far > 0 && far < kRollOut && aside < kClear + spread * far;
    };
    const auto near = [&](const Ref<DragLine>& lane) {
        if (!lane || !lane->racingLine || lane->racingLine->nodes.empty()) return false;
        const std::vector<TrackNode>& nodes = lane->racingLine->nodes;
        const auto finish = std::ranges::find(nodes, true, &TrackNode::isFinishLine);
        return lane->racingLine->IsOnTrack(place.Position(), kClear) || isBehind(nodes.back(), 0.15f) ||
               (finish != nodes.end() && isBehind(*finish, 0.4f));
    };
    return isRace_ && (near(player) || near(competitor));
}

// The height of the lowest visible point of an object, without its shadow.
static std::optional<float> Lowest(const SceneObject& object) {
    const uint32_t shadow = engine::Layers::Mask({"Shadow"});
    std::optional<float> lowest;
    for (const MeshRenderer* renderer : object.GetAll<MeshRenderer>(Where::Below)) {
        if (!renderer->Enabled() || shadow >> renderer->GetObject().Layer() & 1) continue;
        const float low = renderer->WorldBounds().Min().y;
        lowest = std::min(lowest.value_or(low), low);
    }
    return lowest;
}

void Level::Park(TruckAsset& asset, Transform& place) {
    TruckRoot& truck = Generator::Trucks::Create("lineup_" + std::to_string(asset.oid), asset, place.Position(),
                                                 place.Rotation(), {.isUIPreview = true, .trackForCleanup = false});
    Transform& pose = truck.GetTransform();
    pose.SetParent(&place, Keep::World);
    for (Collider* collider : truck.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetEnabled(true);
    if (const auto lowest = Lowest(truck.GetObject()))
        pose.SetPosition(pose.Position() + Vec3::Up() * (place.Position().y - *lowest));
    truck.GetObject().Add<DistantModel>().grain = 0.2f;
    lineupTrucks_.push_back({asset.oid, &truck});
}

void Level::HideFromLineup(int truckOID) {
    for (const Parked& parked : lineupTrucks_)
        if (parked.truck) parked.truck->GetObject().SetActive(parked.oid != truckOID);
}

Bounds Level::WorldBounds() const {
    return raceTrack ? raceTrack->WorldBounds() : Bounds{GetTransform().Position(), {75, 75, 75}};
}

bool Level::SetPlayerRaceLines(std::span<const Ref<DragLine>> lines) {
    if (lines.size() < playerRaceLines.size()) return false;
    std::copy_n(lines.begin(), playerRaceLines.size(), playerRaceLines.begin());
    return true;
}

void Level::Describe(Type<Level>& t) {
    t.Name("Level").Base<LevelRoot>();
    t.Field("playerRaceLines", &Level::playerRaceLines);
    t.Field("competitorRaceLines", &Level::competitorRaceLines);
    t.Field("checker", &Level::checker);
    t.Field("cameraTransform", &Level::cameraTransform);
    t.Field("freestyleStartPosition", &Level::freestyleStartPosition);
    t.Field("startingCamerasStartPoint", &Level::startingCamerasStartPoint);
    t.Field("startingCamerasEndPoint", &Level::startingCamerasEndPoint);
    t.Field("startingCameraSpeed", &Level::startingCameraSpeed);
    t.Field("levelCameras", &Level::levelCameras);
    t.Field("spawnPoints", &Level::spawnPoints);
    t.Field("lineup", &Level::lineup);
    t.Field("raceTrack", &Level::raceTrack);
    t.Field("raceTrackMaterialIndex", &Level::raceTrackMaterialIndex);
    t.Field("dragTrackMaterial", &Level::dragTrackMaterial);
    t.Field("freestyleTrackMaterial", &Level::freestyleTrackMaterial);
    t.Field("sideBySideTrackMaterial", &Level::sideBySideTrackMaterial);
    t.Field("disableAudioSourceOnLoad", &Level::disableAudioSourceOnLoad);
    t.Field("powerMultiplier", &Level::powerMultiplier);
}

void LevelDisplay::Describe(Type<LevelDisplay>& t) {
    t.Name("LevelDisplay").Base<Behaviour>();
    t.Field("displayCamera", &LevelDisplay::displayCamera);
}

void LevelRoot::Describe(Type<LevelRoot>& t) { t.Name("LevelRoot").Base<Behaviour>(); }

}  // namespace game
