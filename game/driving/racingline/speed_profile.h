#pragma once

#include <optional>
#include <vector>

#include "game/driving/racingline/line_planning.h"

namespace game {

// How fast a driver should be at each point of the planned way: as grip allows, braking in time for what follows, and at
// the lip of a ramp so that the truck lands on the track. Ramps are found from the ground alone.
class SpeedProfile {
public:
    struct Flight {
        float landingDecel;  // how hard the driver may brake after the landing, m/s²
        float launchScale;   // speed in the air as a share of the speed on the ramp
        float gravity;
    };

    // The line must outlive the profile
    SpeedProfile(RacingLine&, const Abilities&, std::vector<float> offsets, const Flight&);

    const std::vector<float> offsets;
    std::vector<Vec3> planned;  // level
    std::vector<float> arc, speeds;
    std::vector<std::size_t> lips;  // in ascending order

    // Take-off speed for a truck that reaches the lip `lateral` metres to the right of the plan, and turned to the right by
    // `headingError` degrees.
    float LiveTakeoffSpeed(std::size_t lip, float lateral, float headingError) const;

private:
    void FindLips();
    float CrestSpeed(std::size_t point) const;
    std::size_t LandingBehind(std::size_t point, float speed) const;
    void PlanBraking(float brakeDecel);
    std::optional<float> TakeoffSpeed(std::size_t lip, float lateral, float headingError) const;
    std::optional<Vec3> Fly(Vec3 position, Vec3 velocity) const;
    std::optional<std::size_t> LandsOnTrack(Vec3 landing, std::size_t lip) const;
    float AllowedLandingSpeed(std::size_t point) const;
    float GroundHeight(Vec3 position) const;  // NaN: there is no ground

    RacingLine& line_;
    const Flight flight_;
    const uint32_t drivable_ = DrivableLayers();
    std::vector<float> ground_, pitch_;  // pitch: degrees, to the next point
};

}  // namespace game
