#pragma once

#include <vector>

#include "engine/core/maths.h"

namespace game {

// The way round a track, as straight pieces. Progress is in metres from its first point. So far only what the inputs of
// trucks ask of one: it is neither recorded nor edited, and knows no width.
class RacingLine {
public:
    using Vec3 = engine::Vec3;

    struct Place {
        Vec3 position, forward;
    };

    explicit RacingLine(std::vector<Vec3> points);  // at least two

    float Length() const { return progressAt.back(); }
    Place At(float progress) const;
    Place GetClosestRespawnNode(float progress, bool lookBehind) const;  // one of its points
    // Seen from above, and no further than the tolerance from where one was, since a track may cross itself.
    float ProgressOf(Vec3 point, float before, float tolerance) const;

private:
    size_t PieceAt(float progress) const;

    std::vector<Vec3> points;
    std::vector<float> progressAt;  // of each point
};

// Follows something along a line.
class TrackProgressTracker {
public:
    TrackProgressTracker(const RacingLine& line, float tolerance) : line(line), tolerance(tolerance) {}

    float Follow(engine::Vec3 position) { return progress = line.ProgressOf(position, progress, tolerance); }

    const RacingLine& line;
    float tolerance, progress = 0;
};

}  // namespace game
