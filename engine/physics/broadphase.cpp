#include "engine/physics/broadphase.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace engine {

// Bullet puts the object into its trees, and leaves the search to us.
btBroadphaseProxy* Broadphase::createProxy(const btVector3& low, const btVector3& high, int shape, void* object, int group,
                                           int mask, btDispatcher* dispatcher) {
    m_deferedcollide = true;
    auto* const proxy =
        static_cast<btDbvtProxy*>(btDbvtBroadphase::createProxy(low, high, shape, object, group, mask, dispatcher));
    m_deferedcollide = false;
    for (const btDbvt& set : m_sets) Meet(*proxy, set);
    return proxy;
}

void Broadphase::setAabb(btBroadphaseProxy* object, const btVector3& low, const btVector3& high, btDispatcher* dispatcher) {
    const bool neededCleanup = std::exchange(m_needcleanup, false);
    m_deferedcollide = true;
    btDbvtBroadphase::setAabb(object, low, high + MoreOf(*object), dispatcher);
    m_deferedcollide = false;
    const bool hasLeftItsBox = m_needcleanup;
    m_needcleanup |= neededCleanup;
    if (!hasLeftItsBox) return;
    for (const int set : {FIXED_SET, DYNAMIC_SET}) Meet(*static_cast<btDbvtProxy*>(object), m_sets[set]);
}

// If all boxes in a heap were alike, Bullet's tree would become a list, and each new object would have to go through all of
// it. So each box in a heap is enlarged a little, and each by another amount.
btVector3 Broadphase::MoreOf(const btBroadphaseProxy& proxy) const {
    constexpr float kMost = 0.1f;  // metres
    const auto number = std::size_t(proxy.m_uniqueId);
    if (number >= heaped_.size() || !heaped_[number]) return {0, 0, 0};
    const auto share = [&](double step) { return float(std::fmod(double(number) * step, 1)); };
    return btVector3(share(0.8192), share(0.6711), share(0.5498)) * kMost;  // these steps fill space evenly
}

// Whether each box reaches to the middle of the other on every axis. For the ground and a stone on it, that isn't so.
static bool AreHeaped(const btDbvtVolume& a, const btDbvtVolume& b) {
    const btVector3 apart = (a.Center() - b.Center()).absolute(), reachOfA = a.Extents(), reachOfB = b.Extents();
    for (int i = 0; i < 3; i++)
        if (apart[i] > std::min(reachOfA[i], reachOfB[i])) return false;
    return true;
}

void Broadphase::Meet(btDbvtProxy& proxy, const btDbvt& set) {
    constexpr std::size_t kEnough = 500;  // how many pairs may be refused before it stops looking
    std::size_t inVain = 0;
    Walk(set, proxy.leaf->volume, [&](btDbvtProxy& other) {
        if (&other == &proxy) return true;
        const std::size_t leftOut = cache_.LeftOut();
        m_newpairs++;
        if (!cache_.addOverlappingPair(&other, &proxy))
            inVain += cache_.LeftOut() != leftOut || AreHeaped(proxy.leaf->volume, other.leaf->volume);
        return inVain < kEnough;
    });
    if (inVain < kEnough) return;

    const auto number = std::size_t(proxy.m_uniqueId);
    if (number >= heaped_.size()) heaped_.resize(2 * number + 1);
    if (heaped_[number]) return;
    heaped_[number] = true;
    proxy.m_aabbMax += MoreOf(proxy);
    btDbvtVolume box = btDbvtVolume::FromMM(proxy.m_aabbMin, proxy.m_aabbMax);
    m_sets[DYNAMIC_SET].update(proxy.leaf, box);
}

}  // namespace engine
