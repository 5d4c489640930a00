#pragma once

#include <string_view>

#include "game/replay/director/filming/film_set.h"

// For each kind of shot: where the camera would like to be at a time, and what it would like to see.
namespace game::directing {

// The hands that hold a camera. Lags are seconds; the shake is degrees, at a rate a second.
struct CameraOperator {
    float RigLag = 0, AimLag = 0, ZoomLag = 0, Shake = 0, ShakeRate = 0;
};

struct Framing {
    int32_t Shot = 0;  // another number is a cut
    Vec3 Rig;
    Vec3 Track = {};  // the rig runs along this; zero: anywhere
    Vec3 Aim;
    std::optional<Vec3> Subject = {};  // to be held in frame in place of the truck
    bool Free = false;                 // the aim is not led, and nothing is held
    float Fov = 60;
    CameraOperator Operator;
};

ReplayCameraRegion NewShot(ReplayShot, float start, float end, int truck);

Framing Directed(const FilmSet&, float t, const ReplayCameraRegion&);
Framing Chase(const FilmSet&, float t, int truck);
Framing Tv(const FilmSet&, float t, int truck);  // from one stand after the other

// For pictures in the picture: "onboard", "chase", "tv" or "top".
std::optional<View> InsetPose(const FilmSet&, float t, int truck, std::string_view view);

inline constexpr float kTightFrame = 6.5f;  // metres from the top of the picture to its bottom

}  // namespace game::directing
