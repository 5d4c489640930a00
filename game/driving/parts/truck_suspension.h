#pragma once

#include <array>

#include "engine/scene/behaviour.h"

namespace engine {
class Transform;
}

namespace game {

// The shocks that one sees, for whoever looks for them. The car controller aims and stretches them (see suspension_links.h).
class TruckSuspension final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<engine::Transform> flSuspension, frSuspension, rlSuspension, rrSuspension;  // a shock of each corner

    std::array<engine::Transform*, 4> Corners() const;  // in that order; nullptr where one is missing

    static void Describe(engine::Type<TruckSuspension>&);
};

}  // namespace game
