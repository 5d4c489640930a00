// What the map shows, and what it is for: going somewhere, and beginning events.
#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/livery/livery_trucks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/framework/scene/bounds.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/levels/environment/level_edge.h"
#include "game/levels/files/local_levels.h"
#include "game/levels/files/roam_places.h"
#include "game/levels/objects/level.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_goals.h"
#include "game/modes/roam/freeroam_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/multiplayer/rooms/multiplayer_spinner.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/screens/levels/level_browser_controller.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreeroamRunner;

static constexpr float kBeside = 6, kBehind = 5, kNearEnough = 12;  // metres

static Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }

// The box around all things and trucks in a player's level, but without its sky and fields.
Bounds Runner::LevelBox() const {
    constexpr float kLeast = 60, kMost = 400, kLargestProp = 150, kRound = 10;
    if (arena_) return arena_->WorldBounds();
    std::optional<Bounds> box;
    for (const RuntimeEntityBase* entity : Find::All<RuntimeEntityBase>()) {
        const Bounds prop = GetRendererBounds(entity->GetObject());
        if (prop.half == Vec3() || Length(prop.half) > kLargestProp) continue;
        box ? box->Include(prop) : void(box = prop);
    }
    Bounds all = box.value_or(Bounds{{}, {kLeast, 5, kLeast}});
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks())
        all.Include(Bounds{truck->GetTransform().Position(), {kRound, 0, kRound}});
    // In a world, players also look for free ground to build on.
    if (const auto* const edge = BuildDirector::instance ? Find::First<LevelEdge>() : nullptr)
        for (const float corner : {-kMost, kMost}) all.Include(edge->Within({corner, all.centre.y, corner}));
    all.half.x = std::clamp(all.half.x, kLeast, kMost), all.half.z = std::clamp(all.half.z, kLeast, kMost);
    return all;
}

void Runner::OpenMap(bool toSpawn) {
    map_->box = LevelBox();
    map_->Open(toSpawn);
}

void Runner::MakeMap() {
    map_ = &Assets::Instantiate<FreeroamMap>("UI/FreeroamMap");
    for (const FreeroamEventType type : FreeroamEventCatalog::Implemented())
        map_->events.push_back({.kind = std::string(FreeroamEventCatalog::MemberName(type)),
                                .title = FreeroamEventCatalog::DisplayName(type),
                                .objective = FreeroamEventCatalog::Objective(type),
                                .win = FreeroamEventCatalog::WinCondition(type),
                                .followsRoute = type == FreeroamEventType::ReachAPoint ||
                                                type == FreeroamEventType::CheckpointRace ||
                                                type == FreeroamEventType::BoostGateRush,
                                .needsRival = FreeroamEventCatalog::NeedsRival(type)});
    const std::vector<RoamPlace> places = RoamPlace::All();
    for (const RoamPlace& place : places) {
        if (place.levelId == MultiplayerRoomManager::SessionText("LevelID") &&
            place.levelName == MultiplayerRoomManager::SessionText("LevelName"))
            map_->level = int(map_->levels.size());
        map_->levels.push_back(place.title);
    }
    map_->onLevel = [this, places](int chosen) {
        const RoamPlace& place = places[std::size_t(chosen)];
        TakeAllTo(place.levelId, place.levelName);
    };
    map_->onBrowse = [this] {
        LevelBrowserController::Create(
            [self = Ref(this)](const HeldLevel& level) {
                if (!self || !level || !self->map_) return;
                self->map_->Close();
                self->TakeAllTo(LocalLevels::IdOf(*level), level->Name());
            },
            {"lvl_use_template", "USE"});
    };
    map_->pictureOf = [this](uint32_t id) -> FreeroamMapView::Picture {
        const NetworkObject* const object = Network()->Session().Find({id});
        const NetworkTruck* const truck = object ? object->Get<NetworkTruck>() : nullptr;
        if (!truck) return {};
        // A painted truck's number comes from its owner's game, and means another truck here.
        const auto payload = truck == NetworkTruck::local.Get() ? std::nullopt : truck->TryGetCachedSpawnPayload();
        if (!payload || payload->liveryEventObjectId.empty()) return {truck->truckOID};
        const TruckAsset* const original = Database::LiveryTemplateByBody(payload->body);
        return {original ? original->oid : 0, payload->liveryEventObjectId};
    };
    map_->onToggle = [this](bool open) {
        events_->hostIsChoosing = open;
        if (!run_) return;
        FlyDrone(false);
        inMenu_ = open, HoldTruck();
        ShowDisplays();
    };
    map_->onDrone = [this] { FlyDrone(true); };
    map_->onJoin = [this] { events_->JoinActiveEvent(); };
    map_->onLeave = [this] { events_->LeaveActiveEvent(); };
    map_->onTurnBack = &MultiplayerSpinner::AskToLeaveRoam;
    map_->onTruck = [this](uint32_t id) { GoBeside(id); };
    map_->onPlace = [this](Vec3 above) {
        if (const auto* const edge = Find::First<LevelEdge>()) above = edge->Within(above);
        const auto ground = Ground::Below(above, 0, 1000);
        if (!ground) return;
        // Whoever chooses a start near another player is placed beside them.
        const NetworkTruck* nearest = nullptr;
        float distance = kNearEnough;
        for (const NetworkTruck* truck : NetworkEntity::GetTrucks())
            if (const float away = Length(Flat(truck->GetTransform().Position() - ground->point)); !run_ && away < distance)
                nearest = truck, distance = away;
        if (nearest) return GoBeside(nearest->Network()->Id().raw, ground->point);
        GoTo(ground->point);
    };
    map_->onStart = [this](int index, std::vector<Vec3> points) {
        const FreeroamEventType type = FreeroamEventCatalog::Implemented()[std::size_t(index)];
        for (Vec3& point : points)
            if (const auto ground = Ground::Below(point, 0, 1000)) point = ground->point;
        points.empty() ? events_->HostLaunchEvent(type) : events_->HostPlaceDrawnEvent(type, points);
        events_->JoinActiveEvent();  // nobody begins one without wanting to drive in it
    };
    map_->onSetting = [this](std::string_view setting) {
        if (setting == "formation") events_->HostCycleFormation();
        if (setting == "duration") events_->HostCycleDuration();
        if (setting == "auto") events_->HostSetAutoRotation(!events_->AutoRotationEnabled());
        if (setting == "bots")
            events_->HostSetBotFill(events_->BotFill() + 2 > FreeroamEvents::kMaxBots ? 0 : events_->BotFill() + 2);
    };
}

void Runner::TakeAllTo(const std::string& levelId, const std::string& levelName) {
    const FreeroamEventPhase phase = events_->Phase();
    if (phase == FreeroamEventPhase::Idle || phase == FreeroamEventPhase::Cooldown) return ChangeLevel(levelId, levelName);
    DialogUtil::ShowInfoDialog({"menu_multiplayer_freeroam_event_is_on",
                                "An event has just begun. You can take everybody to another level once it is over."});
}

void Runner::GoBeside(uint32_t id, std::optional<Vec3> side) {
    constexpr float kOnIt = 0.1f;  // metres
    const NetworkObject* const object = Network()->Session().Find({id});
    const NetworkTruck* const truck = object ? object->Get<NetworkTruck>() : nullptr;
    if (!truck) return;
    const Vec3 place = truck->GetTransform().Position(), towards = side ? Flat(place - *side) : Vec3();
    const Vec3 ahead = Normalise(Length(towards) < kOnIt ? Flat(truck->GetTransform().Forward()) : towards);
    const Vec3 beside = place - ahead * (side || !NetworkTruck::local ? kBeside : kBehind);
    const auto ground = Ground::Below(beside);
    GoTo(ground ? ground->point : beside, Quat::Look(ahead == Vec3() ? Vec3::Forward() : ahead));
}

void Runner::RefreshMap() {
    if (!map_->IsOpen()) return;
    static constexpr const char* kFormations[] = {"CIRCLE", "LINE", "GRID"};
    const FreeroamEvents& events = *events_;
    const bool others = RegionPingService::HasRelay();
    const bool isWorld = BuildServerSession::TryGetWorldId(&Network()->Session()).has_value();
    FreeroamMapView view{.kind = std::string(FreeroamEventCatalog::MemberName(events.EventType())),
                         // players enter worlds by the list, which may ask for a password
                         .joinCode = isWorld || !others ? "" : MultiplayerRoomManager::JoinCode(),
                         .canJoin = events.Phase() == FreeroamEventPhase::Joining && !events.LocalIsParticipant(),
                         .isHost = events.IsEventHost(),
                         .canStart = events.Phase() == FreeroamEventPhase::Idle,
                         .autoRotation = events.AutoRotationEnabled(),
                         .inEvent = events.EventTeleportLocked(),
                         .bots = events.BotFill(),
                         .hasRivals = events.HasRivals(),
                         .isWorld = isWorld};
    view.players = int(NetworkEntity::Players().size());
    if (events.Phase() == FreeroamEventPhase::Cooldown) view.wait = int(std::ceil(events.PhaseSecondsRemaining()));
    view.ping = others ? RoundToInt(Network()->Session().RoundTrip() * 1000) : -1;
    const char* const formation = kFormations[uint32_t(events.Formation()) % 3];
    view.formation = EventText("formation_" + std::to_string(int(events.Formation())), formation);
    view.duration = EventText(events.Format().key, events.Format().english);
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks()) {
        if (std::ranges::count(concealed_, truck->Network()->Id().raw)) continue;
        const NetworkEntity* const owner = NetworkEntity::GetEntity(truck->ownerEntityId);
        view.trucks.push_back({.id = truck->Network()->Id().raw,
                               .position = truck->GetTransform().Position(),
                               .driver = NetworkEntity::DisplayNameOr(owner, truck->truckName),
                               .truck = truck->truckName,
                               .isSelf = truck == NetworkTruck::local.Get()});
    }
    if (events.EventBeaconActive()) {
        view.event = events.EventCenter();
        for (int i = 0; i < events.StrokePointCount(); i++) view.route.push_back(events.StrokePoint(i));
        for (int i = 0; i < events.ObjectiveCount(); i++)
            if (const auto* const zone = EventModeBase::Objective<NetworkEventZone>(events, i))
                view.dots.push_back({zone->center, zone->ZoneColour()});
            else if (const auto* const prop = EventModeBase::Objective<NetworkEventProp>(events, i); prop && !prop->hidden)
                view.dots.push_back({prop->GetTransform().Position(), EventPalette::Of(prop->role)});
            else if (const auto* const goal = EventModeBase::Objective<NetworkEventWaypoint>(events, i))
                view.dots.push_back({goal->GetTransform().Position(), kEventGoalColour});
            else if (const auto* const letter = EventModeBase::Objective<NetworkEventCollectible>(events, i);
                     letter && !letter->collected && letter->LetterBit())
                view.dots.push_back({letter->GetTransform().Position(), kEventGoalColour});
    }
    map_->Show(view);
}

}  // namespace game
