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
    return round ? int(round->Trucks.size()) : footage.TruckCount();
}

int Broadcast::OnCameraTruck() const {
    return camera_ && Recording().HasTruck(camera_->OnCameraTruck()) ? camera_->OnCameraTruck() : PlayerTruck();
}

std::string Broadcast::TruckName(int truck) const {
    return Recording().HasTruck(truck) ? Recording().Trucks[truck].Name : "";
}

std::string Broadcast::DriverName(int truck) const {
    if (!Recording().HasTruck(truck)) return "";
    const ReplayTruck& own = Recording().Trucks[truck];
    const std::string& name = own.PlayerName.empty() && own.IsPlayer ? Recording().Meta.PlayerName : own.PlayerName;
    return name.empty() ? own.Name : name;
}

bool Broadcast::Unnamed(int truck) const {
    return Recording().HasTruck(truck) && !Recording().Trucks[truck].IsPlayer &&
           SameName(TruckName(truck), DriverName(truck));
}

std::string Broadcast::BilledName(int truck) const {
    return Unnamed(truck) ? Loc("replay_truck_rival", "Rival") : DriverName(truck);
}

bool SameName(std::string_view a, std::string_view b) { return InCapitals(Trim(a)) == InCapitals(Trim(b)); }

}  // namespace game::overlays
