#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/run/scripts/match_host.h"

namespace game {
class TruckRoot;

enum class TruckEvent : uint8_t { Checkpoint, Finish, TrickStarted, ComboLanded, ComboFailed, Overtime, Respawn, Count };

// Listens to one truck that is simulated on this machine, for the events that scripts hear. It tells in the midst of a step of
// the physics, so its owner passes the news on later.
class TruckNews {
public:
    static constexpr float LightestHit = 1;                       // m/s
    static constexpr double HitCountsFor = 4, OneHitLasts = 0.5;  // seconds: tyres, axles and body touch one after the other

    using Tell = std::function<void(TruckEvent, int a, int b, const std::string& text)>;
    using Hit = std::function<void(engine::SceneObject& by, float impact)>;
    TruckNews(TruckRoot&, const Tell&, const Hit&);

    static void Raise(TruckEvent, Truck, int a, int b, const std::string& text);  // tells scripts about the event

private:
    std::vector<engine::Subscription> listeners_;
};

}  // namespace game
