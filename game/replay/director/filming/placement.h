#pragma once

#include <vector>

#include "game/replay/director/filming/film_set.h"

// Finds the place from which a shot is best filmed.
namespace game::directing {

struct ShotWish {
    ReplayShot shot;
    float start, end;
    int truck;
    Moment moment = {};  // the moment that this shot shall show

    ReplayCameraRegion AsChase() const;  // the shot as a chase, which can always be filmed
};

struct Placement {
    ReplayCameraRegion region;
    float score;
};

// From a station where one serves, else from beside the action. Nothing: no place gives a good picture after `previous`.
std::optional<Placement> BestPlacement(const FilmSet&, const ReplayCameraRegion* previous, const ShotWish&);
std::optional<Placement> StationPlacement(const FilmSet&, const ReplayCameraRegion* previous, const ShotWish&,
                                          std::optional<StationKind> only = {});

// Shows the moment of an instant replay from a new angle. Each instant replay keeps the angle that it got first.
class RepeatAngles {
public:
    // `number`: its place among the edit's repeats.
    const ReplayCameraRegion& RepeatAngle(const FilmSet&, const ReplayEdit&, int number, const ReplayCameraRegion& wanted);
    void Clear() { chosen_.clear(); }

private:
    std::vector<std::pair<int, ReplayCameraRegion>> chosen_;
};

}  // namespace game::directing
