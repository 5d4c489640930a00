#include "game/replay/overlay/widgets/broadcast.h"

#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/overlay/stat_texts.h"
#include "game/replay/playback/replay_player.h"

namespace game::overlays {

Broadcast::Broadcast(ReplayPlayer& player, ReplayCamera& camera)
    : footage(player.Recording()), kept_(player.SharedRecording()), camera_(&camera) {}

ReplayCamera* Broadcast::Camera() const { return camera_.Get(); }

float Broadcast::Clock(float t) const {
    bool countdown = false;
    return Recording().ClockAt(t, countdown);
}

int Broadcast::TrucksAt(float t) const {
    const ReplayRound* round = Recording().RoundAt(t);
    return round ? int(round->trucks.size()) : footage.TruckCount();
}

int Broadcast::OnCameraTruck() const {
    return camera_ && Recording().HasTruck(camera_->OnCameraTruck()) ? camera_->OnCameraTruck() : PlayerTruck();
}

std::string Broadcast::TruckName(int truck) const {
    return Recording().HasTruck(truck) ? Recording().trucks[truck].name : "";
}

std::string Broadcast::DriverName(int truck) const {
    if (!Recording().HasTruck(truck)) return "";
    const ReplayTruck& own = Recording().trucks[truck];
    const std::string& name = own.playerName.empty() && own.isPlayer ? Recording().meta.playerName : own.playerName;
    return name.empty() ? own.name : name;
}

bool Broadcast::Unnamed(int truck) const {
    return Recording().HasTruck(truck) && !Recording().trucks[truck].isPlayer &&
           SameName(TruckName(truck), DriverName(truck));
}

std::string Broadcast::BilledName(int truck) const {
    return Unnamed(truck) ? Loc("replay_truck_rival", "Rival") : DriverName(truck);
}

bool SameName(std::string_view a, std::string_view b) { return InCapitals(Trim(a)) == InCapitals(Trim(b)); }

}  // namespace game::overlays
