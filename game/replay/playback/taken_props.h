#pragma once

#include <optional>
#include <span>
#include <vector>

#include "game/levels/objects/breaking/glass.h"
#include "game/levels/objects/moving/flipper.h"
#include "game/replay/recording/replay_recording.h"

namespace game {

// Objects of a level whose events were recorded, while a recording plays.
class TakenProps {
public:
    explicit TakenProps(const ReplayRecording& bound);
    void Release();

    void Seek(std::span<const ReplayEvent> soFar);  // takes events of any kind
    void Apply(const ReplayEvent&);                 // call it for each event of a prop, when it happens
    void Pose(float time) const;

private:
    struct Prop {
        engine::Ref<engine::Transform> place;
        engine::Ref<ObstacleFlipperController> flipper;
        engine::Ref<GlassFractureOnCollision> glass;
        bool flipperRan = false, broken = false;
        std::optional<float> clockOffset = {};
    };

    std::vector<Prop> props_;
};

}  // namespace game
