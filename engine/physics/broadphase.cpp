#include "engine/physics/broadphase.h"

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
    btDbvtBroadphase::setAabb(object, low, high, dispatcher);
    m_deferedcollide = false;
    const bool hasLeftItsBox = m_needcleanup;
    m_needcleanup |= neededCleanup;
    if (!hasLeftItsBox) return;
    for (const int set : {FIXED_SET, DYNAMIC_SET}) Meet(*static_cast<btDbvtProxy*>(object), m_sets[set]);
}

void Broadphase::Meet(btDbvtProxy& proxy, const btDbvt& set) {
    constexpr std::size_t kEnough = 500;  // pairs that were left out
    const std::size_t before = cache_.LeftOut();
    Walk(set, proxy.leaf->volume, [&](btDbvtProxy& other) {
        if (&other == &proxy) return true;
        cache_.addOverlappingPair(&other, &proxy);
        m_newpairs++;
        return cache_.LeftOut() - before < kEnough;
    });
}

}  // namespace engine
