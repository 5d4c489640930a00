#pragma once

#include <string_view>

#include "game/replay/director/filming/film_set.h"

// For each kind of shot: where the camera would like to be at a time, and what it would like to see.
namespace game::directing {

// The hands that hold a camera. Lags are seconds; the shake is degrees, at a rate a second.
struct CameraOperator {
    float rigLag = 0, aimLag = 0, zoomLag = 0, shake = 0, shakeRate = 0;
};

struct Framing {
    int32_t shot = 0;  // the number changes with each cut
    Vec3 rig;
    Vec3 track = {};  // the rig runs along this; zero: anywhere
    Vec3 aim;
    std::optional<Vec3> subject = {};  // to be held in frame in place of the truck
    bool free = false;                 // the aim is not led, and nothing is held
    float fov = 60;
    CameraOperator op;
};

ReplayCameraRegion NewShot(ReplayShot, float start, float end, int truck);

Framing Directed(const FilmSet&, float t, const ReplayCameraRegion&);
Framing Chase(const FilmSet&, float t, int truck);
Framing Tv(const FilmSet&, float t, int truck);  // filmed from one stand after another

// `view`, for a picture in the picture: "onboard", "chase", "tv" or "top".
std::optional<View> InsetPose(const FilmSet&, float t, int truck, std::string_view view);

inline constexpr float kTightFrame = 6.5f;  // metres from the top of the picture to its bottom

}  // namespace game::directing
