#pragma once

#include <type_traits>
#include <vector>

#include "engine/physics/pair_cache.h"

namespace engine {

// Bullet's search for objects that are near each other. Where hundreds of props or zones stand in one another, it stops
// looking for pairs: comparing each with each would take four times as long for twice as many objects.
class Broadphase final : public btDbvtBroadphase {
public:
    explicit Broadphase(PairCache& cache) : btDbvtBroadphase(&cache), cache_(cache) {}

    // All objects whose boxes may touch this one, or as many as `f` wants: it may say whether to go on.
    template <class F> void EachIn(const btVector3& low, const btVector3& high, F&& f) const;

    btBroadphaseProxy* createProxy(const btVector3& low, const btVector3& high, int shape, void* object, int group, int mask,
                                   btDispatcher*) override;
    void setAabb(btBroadphaseProxy*, const btVector3& low, const btVector3& high, btDispatcher*) override;

private:
    template <class F> static bool Walk(const btDbvt&, const btDbvtVolume&, F&& goesOn);
    void Meet(btDbvtProxy&, const btDbvt&);
    btVector3 MoreOf(const btBroadphaseProxy&) const;

    PairCache& cache_;
    std::vector<bool> heaped_;  // whether each object is in a heap, by its number
};

// In Bullet's order, on which the results of a step depend.
template <class F> bool Broadphase::Walk(const btDbvt& tree, const btDbvtVolume& box, F&& goesOn) {
    if (!tree.m_root) return true;
    const btDbvtNode* room[btDbvt::SIMPLE_STACKSIZE];
    btAlignedObjectArray<const btDbvtNode*> open;
    open.initializeFromBuffer(room, 0, btDbvt::SIMPLE_STACKSIZE);
    open.push_back(tree.m_root);
    while (open.size()) {
        const btDbvtNode* const node = open[open.size() - 1];
        open.pop_back();
        if (!Intersect(node->volume, box)) continue;
        if (node->isinternal()) {
            open.push_back(node->childs[0]);
            open.push_back(node->childs[1]);
        } else if (!goesOn(*static_cast<btDbvtProxy*>(node->data))) {
            return false;
        }
    }
    return true;
}

template <class F> void Broadphase::EachIn(const btVector3& low, const btVector3& high, F&& f) const {
    const auto goesOn = [&](btDbvtProxy& proxy) {
        auto& object = *static_cast<btCollisionObject*>(proxy.m_clientObject);
        if constexpr (std::is_void_v<std::invoke_result_t<F&, btCollisionObject&>>) return f(object), true;
        else return f(object);
    };
    const btDbvtVolume box = btDbvtVolume::FromMM(low, high);
    if (Walk(m_sets[0], box, goesOn)) Walk(m_sets[1], box, goesOn);
}

}  // namespace engine
