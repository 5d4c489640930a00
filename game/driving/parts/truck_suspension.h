#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/scene/behaviour.h"

namespace engine {
class MeshRenderer;
}  // namespace engine

namespace game {

class TruckBack;
class TruckFront;

// The shocks that one sees. The car controller aims and stretches them each frame (see suspension_links.h); this is what
// the garage changes them by.
class TruckSuspension final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    Ref<engine::Transform> flSuspension, frSuspension, rlSuspension, rrSuspension;  // a shock of each corner
    Ref<TruckFront> front;
    Ref<TruckBack> back;
    bool onSuspensionChanged = false;

    // front left, front right, rear left, rear right; nullptr where one is missing
    std::array<engine::MeshRenderer*, 4> GetSuspensionMeshes() const;

    void SetTarget(std::span<const Ref<engine::Transform>>);  // what the links aim at; the first eight count
    void UpdateSuspensionTargets() const;                     // moves the targets to their reference points
    static void LookTowards(const engine::Transform* part, const engine::Transform* target);  // turns the part's parent
    void ResetSuspensions();

    static void Describe(engine::Type<TruckSuspension>&);

private:
    std::array<engine::Transform*, 4> Corners() const;

    std::vector<Ref<engine::Transform>> targetRef_, targets_;
};

}  // namespace game
