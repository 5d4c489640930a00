#pragma once

#include <span>
#include <vector>

#include "engine/core/shapes.h"
#include "game/replay/director/moments.h"

namespace game::directing {

enum class StationKind { Master, LongLens, Ramp };

// A camera that stands still.
struct Station {
    StationKind kind;
    Vec3 position;

    // Highest for a truck that passes near, and side on. Minus infinity: the truck is out of reach.
    float StationScore(Vec3 truck, Vec3 heading) const;
};

struct CableWire {
    Vec3 a, b;

    float FlatDistanceToWire(Vec3) const;
};

// The ground that the trucks covered, rigged for television. A level is rigged from the same side in all its replays.
struct Arena {
    Arena(const Footage&, Vec3 otherwiseAround);

    engine::Bounds bounds;
    Vec3 standSide;  // direction from the middle to the cameras. They stay on one side, so that left and right don't change
    std::vector<Station> stations;  // the master first, then three long lenses
    std::vector<Station> ramps;
    std::vector<CableWire> wires;  // empty if the arena is too wide for cable cameras

    float LongSide() const { return 2 * std::max(bounds.half.x, bounds.half.z); }
    float ArenaMargin(Vec3) const;  // the distance to the nearest edge; negative outside

    void PlaceRamps(const Footage&, std::span<const Moment>);  // low cameras at the take-off and landing of each jump

private:
    void HangCableWires(const ReplayMeta&);
    void PlaceStations(const ReplayMeta&);
    void AddStation(StationKind, Vec3 place, float height, Vec3 inward);
    void AddRamp(Vec3 place);
};

inline constexpr float kStandHeight = 6, kRampHeight = 1.5f;

Vec3 FlightDirection(const Footage&, int truck, const Moment& jump);

}  // namespace game::directing
