#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/input/device.h"

namespace game {

class TruckRoot;

// A bend of the route, and how the truck is driven up to it.
struct RoutePoint {
    engine::Vec2 at;  // x and z
    float speed = 0;  // km/h at this point; 0: as fast as it goes
    float from = 0;   // seconds of game time after the start before which the driver doesn't go on from here

    // "12,-40", "12,-40@50", "12,-40@0~6.5"
    static RoutePoint Read(std::string_view);
};

// Drives the player's truck through points with the keys W, A, S and D, as somebody who knows the way does: its times are
// what a course can ask for.
class RouteDriver {
public:
    explicit RouteDriver(std::vector<RoutePoint>);
    ~RouteDriver();

    static constexpr double kLook = 0.06;  // seconds from one look to the next
    bool Look();                           // false: the last point has been passed
    std::size_t Passed() const { return next_; }

private:
    std::size_t NextFrom(engine::Vec2 place) const;
    std::string Steer(const TruckRoot&) const;
    std::string Pedal(const TruckRoot&) const;

    std::shared_ptr<engine::Keyboard> keyboard_;
    std::vector<RoutePoint> route_;
    std::size_t next_ = 1;
    engine::Vec2 last_;
    double start_;
};

}  // namespace game
