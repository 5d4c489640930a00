#pragma once

#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

class Wheel;

// A recorded truck that one sees through and drives through. It is silent, and takes no damage.
class GhostTruck {
public:
    GhostTruck(ReplayRecording::Shared, int truck, engine::Transform& parent);  // throws, if it cannot be built
    GhostTruck(const GhostTruck&) = delete;
    ~GhostTruck();

    TruckRoot* Car() const;
    void Show(bool);
    void Pose(float time) const;

private:
    void MakeGhost();
    void Veil(engine::Renderer&, const engine::Material& ghostly);

    const ReplayRecording::Shared recording_;
    const int truck_;
    engine::Ref<TruckRoot> car_;
    std::array<engine::Ref<Wheel>, ReplayTruck::WheelCount> wheels_;
    std::vector<engine::Ref<engine::Renderer>> renderers_;
    std::vector<engine::Ref<engine::Material>> materials_;
    bool shown_ = true;
};

}  // namespace game
