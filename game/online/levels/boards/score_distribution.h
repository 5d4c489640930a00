#pragma once

#include <string>
#include <vector>

namespace game {

// Samples of a leaderboard, best first, from which the rank of a run is guessed while it is driven. A key is a score,
// negated where less is better.
class ScoreDistribution {
public:
    struct Point {
        int rank = 0, score = 0;
        std::string name;
    };

    ScoreDistribution(std::vector<Point> points, bool lowerIsBetter)
        : points_(std::move(points)), sign_(lowerIsBetter ? -1.f : 1.f) {}

    int Count() const { return int(points_.size()); }
    int RankAt(int index) const { return At(index).rank; }
    int ScoreAt(int index) const { return At(index).score; }
    const std::string& NameAt(int index) const { return At(index).name; }

    int CountAbove(float key) const;
    int RankOf(float key, int countAbove) const;

private:
    const Point& At(int index) const { return points_.at(std::size_t(index)); }
    float KeyAt(int index) const { return sign_ * float(ScoreAt(index)); }

    std::vector<Point> points_;
    float sign_;
};

}  // namespace game
