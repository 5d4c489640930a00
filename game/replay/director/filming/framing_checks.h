#pragma once

#include "game/replay/director/filming/film_set.h"

// Whether a shot makes a good picture, found out by filming it without drawing anything.
namespace game::directing {

struct TruckFraming {
    float inView = 0;     // the share of the truck's box that is in the picture
    float height = 0;     // the truck's height as a share of the picture's
    float pitch = 0;      // degrees that the camera looks down
    Vec2 centre{-1, -1};  // 0 to 1 over the picture
    int occluded = 0;     // how many of five points on the truck are hidden

    bool Framed() const;
};

int HiddenPoints(const Pose& truck, Vec3 camera);  // how many of five points on the truck are hidden
TruckFraming MeasureFraming(const FilmSet&, int truck, float t, const View&);

struct Rehearsal {
    float share = 0;              // the share of the time in which the truck is framed
    std::optional<float> leaves;  // when it is first lost for more than a blink
    std::optional<float> back;    // when it can be seen again
};

Rehearsal FramedShare(const FilmSet&, const ReplayCameraRegion&);

// Higher is better. Minus infinity: it looks down too steeply, loses its truck, or would be a jump cut from the shot before.
float ShotScore(const FilmSet&, const ReplayCameraRegion&, const ReplayCameraRegion* previous);

bool StationShot(ReplayShot);  // whether such a shot may be filmed from a station
bool Anchored(ReplayShot);     // whether such a shot is filmed from the region's anchor
bool Sided(ReplayShot);        // whether the region's side matters for such a shot
bool JudgedOnFraming(ReplayShot);

}  // namespace game::directing
