#pragma once

#include <vector>

#include "engine/physics/bullet.h"

namespace engine {

// Bullet's list of pairs that may touch, which also knows those of each object. Without that, all pairs of the world are
// walked through whenever one object goes or changes, which makes a level of thousands of props take seconds to open.
// Pairs are cleaned and removed in the order in which Bullet would, so results stay the same.
//
// In a crowd of props, or of zones, most pairs are left out: thousands of props in one place would have millions. A prop
// that is set loose there meets its neighbours only once it has moved.
class PairCache final : public btHashedOverlappingPairCache {
public:
    btBroadphasePair* addOverlappingPair(btBroadphaseProxy*, btBroadphaseProxy*) override;
    void* removeOverlappingPair(btBroadphaseProxy*, btBroadphaseProxy*, btDispatcher*) override;
    void removeOverlappingPairsContainingProxy(btBroadphaseProxy*, btDispatcher*) override;
    void cleanProxyFromPairs(btBroadphaseProxy*, btDispatcher*) override;

    std::size_t LeftOut() const { return leftOut_; }  // pairs, since the world began

private:
    static constexpr int kNone = -1;

    // A pair has two ends, 2n and 2n + 1, each in the list of its object.
    struct End {
        btBroadphaseProxy* proxy;
        int before, next;
    };

    int& FirstOf(const btBroadphaseProxy*);
    bool IsInCrowd(const btBroadphaseProxy*, const btBroadphaseProxy*);
    bool IsInZones(btBroadphaseProxy*, btBroadphaseProxy*);
    void Join(int end, btBroadphaseProxy*);
    void Leave(int end);
    const std::vector<int>& PlacesOf(btBroadphaseProxy*);  // where this object's pairs stand in Bullet's list, sorted

    std::vector<End> ends_;
    std::vector<int> free_;             // even indices of ends that have no pair
    std::vector<int> firsts_, counts_;  // by the number of an object: the first end in its list; how many pairs it has
    std::vector<int> places_;
    std::size_t leftOut_ = 0;
};

}  // namespace engine
