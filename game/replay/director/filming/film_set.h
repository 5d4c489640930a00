#pragma once

#include <vector>

#include "game/replay/director/filming/arena.h"
#include "game/replay/director/filming/television.h"

namespace game::directing {

// Fields of view are degrees from top to bottom.
inline constexpr float kMaxLensFov = 100;
inline float HalfTan(float fov) { return std::tan(fov / 2 * engine::kRadians); }
inline float FovOf(float halfTan) { return 2 * std::atan(halfTan) / engine::kRadians; }

// Where a camera is, and how much it sees.
struct View {
    Vec3 position;
    Quat rotation;
    float fov = 60;
};

constexpr float RatioOf(ReplayAspect aspect) {
    return aspect == ReplayAspect::Portrait ? 9 / 16.f : aspect == ReplayAspect::Square ? 1 : 16 / 9.f;
}

// The lens of the camera that films.
struct Lens {
    float originalFov = 60, aspect = 16 / 9.f, near = 0.3f;

    // An upright picture shows as much from left to right as a wide one from top to bottom, and stands further off.
    float LensFov(float fov) const { return aspect >= 1 ? fov : std::min(FovOf(HalfTan(fov) / aspect), kMaxLensFov); }
    float Stretch() const { return 1 + engine::Clamp01((1 - aspect) / (1 - 9 / 16.f)) * 0.3f; }
};

// All that is known before the first shot. The recording must outlive it, and its level must be loaded.
struct FilmSet {
    FilmSet(const ReplayRecording&, const Lens&, Vec3 cameraAt = {});

    Footage footage;
    Lens lens;
    Arena arena;
    int focusTruck = 0;  // the truck that the show is about
    bool racing = false;
    float salt = 0;  // makes the choices for this replay differ from those for others
    std::vector<Moment> flights;
    std::vector<Vec3> parked;       // trucks that stand by, where no camera can be
    mutable Television television;  // remembers the shots that it has cut

    // The same cameras, with the times and truck numbers of this round
    FilmSet ForRound(const ReplayRecording& round) const;

    float TvSegment() const { return racing ? 3 : 7; }  // seconds of an ordinary shot
    float ShotMax() const { return racing ? 6 : 12; }

private:
    void FindFlights();
};

// A truck with its wheels, in its own space. Its root is 0.95 m above the ground.
inline constexpr engine::Bounds kTruckBox{{0, 0.75f, -0.1f}, {1.9f, 1.7f, 3}};
constexpr Vec3 BoxCorner(int k) {
    return kTruckBox.centre + kTruckBox.half * Vec3{k & 1 ? 1.f : -1.f, k & 2 ? 1.f : -1.f, k & 4 ? 1.f : -1.f};
}

}  // namespace game::directing
