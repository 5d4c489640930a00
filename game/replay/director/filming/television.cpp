#include "game/replay/director/filming/television.h"

#include <algorithm>

#include "game/driving/cameras/outlook.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/filming/film_set.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/sight.h"

using namespace engine;

namespace game::directing {
namespace {

constexpr float kLook = 0.25f;   // seconds from one look at the truck to the next
constexpr float kLeastShot = 1;  // seconds
constexpr int kLeast = int(kLeastShot / kLook);

// Cuts one segment of a film in the manner of television: chooses its stations and how long each is on.
class Cutting {
public:
    Cutting(const FilmSet& set, int segment, int truck)
        : set_(set),
          segment_(segment),
          truck_(truck),
          start_(float(segment) * set.TvSegment()),
          looks_(int(set.TvSegment() / kLook)) {}

    std::vector<Television::Shot> Shots() const {
        std::vector<Television::Shot> shots;
        int current = Favourite(segment_ - 1, -1);
        for (int from = 0; from < looks_;) {
            Choice next = BestStation(from, current);
            if (from + next.looks < looks_ && next.looks < 2 * kLeast) {
                const Choice flight = BestFlight(from);
                if (flight.looks > next.looks) next = flight;
            }
            const int to = looks_ - from - next.looks < kLeast ? looks_ : from + std::max(next.looks, kLeast);
            shots.push_back(
                {start_ + float(to) * kLook, next.place, next.station < 0, segment_ * 64 + int32_t(shots.size())});
            current = next.station, from = to;
        }
        return shots;
    }

private:
    struct Choice {
        int looks = 0;  // how many looks in a row it sees the truck
        Vec3 place;
        int station = -1;
    };

    Vec3 Focus(int look) const { return set_.footage.Focus(truck_, start_ + float(look) * kLook); }

    bool Sees(Vec3 eye, int look) const {
        const Vec3 focus = Focus(look);
        const auto truck = set_.footage.TruckPose(start_ + float(look) * kLook, truck_);
        return truck && !RoomFor(focus, eye - focus) && HiddenPoints(*truck, eye) == 0;
    }

    int LooksFrom(int from, auto eye) const {
        const auto passes = [&](int look) {
            return look > from &&
                   Angle(Focus(look) - eye(look), Focus(look - 1) - eye(look - 1)) > Outlook::kQuickest * kLook;
        };
        int look = from;
        while (look < looks_ && !passes(look) && Sees(eye(look), look)) look++;
        return look - from;
    }

    // Rates a station by what it sees at the best moment of the segment.
    float Score(int station, int segment) const {
        constexpr float kTvPass = 0.6f, kTvVariety = 0.6f;
        const float start = float(segment) * set_.TvSegment(), look = start + kTvPass * set_.TvSegment();
        return set_.arena.stations[std::size_t(station)].StationScore(set_.footage.Position(truck_, look),
                                                                      set_.footage.Heading(truck_, look)) +
               (Hash(float(station) + start) - 0.5f) * kTvVariety;
    }

    int Favourite(int segment, int excluded) const {
        int best = 0;
        float most = -kInfinity;
        for (int station = 0; station < std::ssize(set_.arena.stations); station++)
            if (const float score = Score(station, segment); station != excluded && score > most)
                most = score, best = station;
        return best;
    }

    // Chooses the best station. One that sees the truck comes before any that doesn't.
    Choice BestStation(int from, int excluded) const {
        constexpr float kSeen = 3;
        Choice best{0, set_.arena.stations.front().position, 0};
        float most = -kInfinity;
        for (int station = 0; station < std::ssize(set_.arena.stations); station++) {
            if (station == excluded) continue;
            const Vec3 place = set_.arena.stations[std::size_t(station)].position;
            const int looks = LooksFrom(from, [&](int) { return place; });
            const float score = std::max(Score(station, segment_), -kSeen) + kSeen * float(looks) / float(looks_ - from);
            if (score > most) most = score, best = {looks, place, station};
        }
        return best;
    }

    Choice BestFlight(int from) const {
        constexpr float kHeights[] = {7, 12}, kAway = 13;  // metres
        constexpr int kSides = 8;
        Choice best;
        for (const float height : kHeights)
            for (int side = 0; side < kSides && from + best.looks < looks_; side++) {
                const Vec3 offset = Quat::Euler({0, float(side) * 360 / kSides, 0}) * Vec3{0, height, kAway};
                const int looks = LooksFrom(from, [&](int look) { return Focus(look) + offset; });
                if (looks > best.looks) best = {looks, offset, -1};
            }
        return best;
    }

    const FilmSet& set_;
    const int segment_, truck_;
    const float start_;
    const int looks_;
};

}  // namespace

const Television::Shot& Television::At(const FilmSet& set, float t, int truck) {
    constexpr std::size_t kKept = 8;
    const int number = TruncateToInt(std::floor(t / set.TvSegment()));
    auto segment =
        std::ranges::find_if(known_, [&](const Segment& known) { return known.number == number && known.truck == truck; });
    if (segment == known_.end()) {
        if (known_.size() == kKept) known_.erase(known_.begin());
        known_.push_back({number, truck, Cutting(set, number, truck).Shots()});
        segment = known_.end() - 1;
    }
    const auto shot = std::ranges::find_if(segment->shots, [t](const Shot& one) { return t < one.end; });
    return shot == segment->shots.end() ? segment->shots.back() : *shot;
}

}  // namespace game::directing
