#pragma once

#include <string>

#include "game/replay/director/footage.h"

namespace game {
class ReplayCamera;
class ReplayPlayer;
}  // namespace game

namespace game::overlays {

// Facts about the replay that is playing, for widgets.
class Broadcast {
public:
    Broadcast(ReplayPlayer&, ReplayCamera&);

    const ReplayRecording& Recording() const { return footage.Recording(); }
    const ReplayEdit& Edit() const { return Recording().meta.edit; }
    ReplayCamera* Camera() const;  // nullptr: it was destroyed
    float Clock(float t) const;    // NaN: the mode has no clock

    int TrucksAt(float t) const;  // how many trucks there are. In a show, those of the round at that time
    int PlayerTruck() const { return std::max(Recording().PlayerTruck(), 0); }
    int OnCameraTruck() const;
    int TruckFor(int wanted) const { return Recording().HasTruck(wanted) ? wanted : OnCameraTruck(); }

    std::string TruckName(int truck) const;
    std::string DriverName(int truck) const;
    bool Unnamed(int truck) const;            // a rival that has no name but its truck's
    std::string BilledName(int truck) const;  // "Rival" for an unnamed truck

    const directing::Footage footage;

private:
    ReplayRecording::Shared kept_;
    engine::Ref<ReplayCamera> camera_;
};

bool SameName(std::string_view, std::string_view);

}  // namespace game::overlays
