#include "engine/physics/pair_cache.h"

#include <algorithm>

namespace engine {

static const btCollisionObject& ObjectOf(const btBroadphaseProxy* proxy) {
    return *static_cast<const btCollisionObject*>(proxy->m_clientObject);
}

// Whether a body is a prop that stands still, as a kinematic body, until a truck comes. New bodies without parts count, too:
// they get their pairs when they have parts.
static bool Waits(const btCollisionObject& object) {
    const btCollisionShape& shape = *object.getCollisionShape();
    const bool isNew = shape.isCompound() && static_cast<const btCompoundShape&>(shape).getNumChildShapes() == 0;
    return isNew || (object.isKinematicObject() && object.hasContactResponse());
}

int& PairCache::FirstOf(const btBroadphaseProxy* proxy) {
    const auto number = std::size_t(proxy->m_uniqueId);
    if (number >= firsts_.size()) firsts_.resize(2 * number + 1, kNone), counts_.resize(firsts_.size());
    return firsts_[number];
}

bool PairCache::IsInCrowd(const btBroadphaseProxy* a, const btBroadphaseProxy* b) {
    constexpr int kCrowd = 200;  // pairs of each object; in a real heap, an object has a few dozen
    const auto pairsOf = [&](const btBroadphaseProxy* proxy) {
        return FirstOf(proxy) == kNone ? 0 : counts_[std::size_t(proxy->m_uniqueId)];
    };
    return std::min(pairsOf(a), pairsOf(b)) >= kCrowd && Waits(ObjectOf(a)) && Waits(ObjectOf(b));
}

// True for a waiting prop and a zone, if the prop is in many zones already. It needs no contact with another one.
bool PairCache::IsInZones(btBroadphaseProxy* a, btBroadphaseProxy* b) {
    constexpr int kMost = 16;
    const auto isZone = [](const btBroadphaseProxy* proxy) { return !ObjectOf(proxy).hasContactResponse(); };
    if (isZone(a) == isZone(b)) return false;
    btBroadphaseProxy* const prop = isZone(a) ? b : a;
    int zones = 0;
    if (Waits(ObjectOf(prop)))
        for (int end = FirstOf(prop); end != kNone && zones < kMost; end = ends_[std::size_t(end)].next)
            zones += isZone(ends_[std::size_t(end ^ 1)].proxy);
    return zones >= kMost;
}

void PairCache::Join(int end, btBroadphaseProxy* proxy) {
    int& first = FirstOf(proxy);
    counts_[std::size_t(proxy->m_uniqueId)]++;
    ends_[std::size_t(end)] = {proxy, kNone, first};
    if (first != kNone) ends_[std::size_t(first)].before = end;
    first = end;
}

void PairCache::Leave(int end) {
    const auto [proxy, before, next] = ends_[std::size_t(end)];
    counts_[std::size_t(proxy->m_uniqueId)]--;
    (before == kNone ? FirstOf(proxy) : ends_[std::size_t(before)].next) = next;
    if (next != kNone) ends_[std::size_t(next)].before = before;
}

btBroadphasePair* PairCache::addOverlappingPair(btBroadphaseProxy* a, btBroadphaseProxy* b) {
    if (IsInCrowd(a, b) || IsInZones(a, b)) return leftOut_++, nullptr;
    const int count = getNumOverlappingPairs();
    btBroadphasePair* const pair = btHashedOverlappingPairCache::addOverlappingPair(a, b);
    if (!pair || getNumOverlappingPairs() == count) return pair;  // the pair existed already
    if (free_.empty()) {
        free_.push_back(int(ends_.size()));
        ends_.resize(ends_.size() + 2);
    }
    const int end = free_.back();
    free_.pop_back();
    Join(end, a), Join(end + 1, b);
    pair->m_internalTmpValue = end;
    return pair;
}

void* PairCache::removeOverlappingPair(btBroadphaseProxy* a, btBroadphaseProxy* b, btDispatcher* dispatcher) {
    if (const btBroadphasePair* pair = findPair(a, b)) {
        const int end = pair->m_internalTmpValue;
        Leave(end), Leave(end + 1);
        free_.push_back(end);
    }
    return btHashedOverlappingPairCache::removeOverlappingPair(a, b, dispatcher);
}

const std::vector<int>& PairCache::PlacesOf(btBroadphaseProxy* proxy) {
    places_.clear();
    for (int end = FirstOf(proxy); end != kNone; end = ends_[std::size_t(end)].next)
        places_.push_back(int(findPair(proxy, ends_[std::size_t(end ^ 1)].proxy) - &getOverlappingPairArray()[0]));
    std::ranges::sort(places_);
    return places_;
}

void PairCache::cleanProxyFromPairs(btBroadphaseProxy* proxy, btDispatcher* dispatcher) {
    for (const int place : PlacesOf(proxy)) cleanOverlappingPair(getOverlappingPairArray()[place], dispatcher);
}

// The last pair moves into the place of a pair that is removed. It may be a pair of the same object, so look there again.
void PairCache::removeOverlappingPairsContainingProxy(btBroadphaseProxy* proxy, btDispatcher* dispatcher) {
    const std::vector<int>& places = PlacesOf(proxy);
    for (std::size_t first = 0, last = places.size(); first < last;) {
        const bool ownMoves = last - first > 1 && places[last - 1] == getNumOverlappingPairs() - 1;
        const btBroadphasePair pair = getOverlappingPairArray()[places[first]];
        removeOverlappingPair(pair.m_pProxy0, pair.m_pProxy1, dispatcher);
        ownMoves ? last-- : first++;
    }
}

}  // namespace engine
