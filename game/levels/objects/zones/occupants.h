#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/physics/collider.h"

namespace game {

class TruckRoot;

// The truck whose chassis or axle this collider belongs to. nullptr: it is a prop, a sensor, or a part that has come off.
TruckRoot* TruckOf(const engine::Collider&);

// The bodies or trucks inside a trigger. One is inside from the first of its colliders that enters to the last that leaves.
template <class T> class Occupants {
public:
    struct Occupant {
        engine::Ref<T> who;  // may be destroyed
        std::vector<engine::Ref<engine::Collider>> colliders = {};
        std::shared_ptr<void> hold = {};  // the zone's effect on the occupant, see holds.h. It ends when the occupant leaves
    };

    // nullptr: it was inside already.
    Occupant* Enter(T& who, engine::Collider& by) {
        const auto known = std::ranges::find(all_, engine::Ref<T>(&who), &Occupant::who);
        if (known == all_.end()) return &all_.emplace_back(Occupant{&who, {&by}});
        if (std::ranges::count(known->colliders, engine::Ref(&by)) == 0) known->colliders.emplace_back(&by);
        return nullptr;
    }

    // Tells whether somebody has left altogether. The collider may be destroyed, or belong to another by now.
    bool Leave(engine::Collider& by) {
        for (Occupant& occupant : all_)
            std::erase_if(occupant.colliders, [&](const auto& inside) { return !inside || inside.Get() == &by; });
        return std::erase_if(all_, [](const Occupant& occupant) { return occupant.colliders.empty(); }) > 0;
    }

    void Remove(const T& who) {
        std::erase_if(all_, [&](const Occupant& occupant) { return occupant.who.Get() == &who; });
    }
    void Clear() { all_.clear(); }

    bool Empty() const { return all_.empty(); }
    bool Contains(const T& who) const {
        return std::ranges::any_of(all_, [&](const Occupant& occupant) { return occupant.who.Get() == &who; });
    }
    template <class F> void ForEach(F visit) const {  // skips objects that were destroyed
        for (const Occupant& occupant : all_)
            if (T* who = occupant.who.Get()) visit(*who);
    }

private:
    std::vector<Occupant> all_;
};

}  // namespace game
