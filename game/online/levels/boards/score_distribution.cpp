#include "game/online/levels/boards/score_distribution.h"

#include <cmath>

namespace game {

int ScoreDistribution::CountAbove(float key) const {
    int above = 0;
    while (above < Count() && KeyAt(above) > key) above++;
    return above;
}

int ScoreDistribution::RankOf(float key, int countAbove) const {
    if (countAbove == 0) return 1;
    const int better = countAbove - 1, worse = countAbove;
    if (worse == Count()) return RankAt(better) + 1;
    const float share = (KeyAt(better) - key) / (KeyAt(better) - KeyAt(worse));
    return RankAt(better) + int(std::floor(share * float(RankAt(worse) - RankAt(better) - 1))) + 1;
}

}  // namespace game
