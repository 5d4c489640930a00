#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/token_bucket.h"

namespace game {

// Where a camera of a level stands. Saved with the level.
struct CameraProperties {
    std::string label;
    engine::Vec3 position;
    engine::Quat rotation;
    float fov = 0;

    bool operator==(const CameraProperties&) const = default;
    static void Describe(engine::Type<CameraProperties>&);
};

// A camera over all others that glides from each point of a path to the next, cuts to the next path, and is destroyed at the
// end.
class CameraFlight final : public engine::Behaviour {
public:
    using Path = std::vector<CameraProperties>;
    struct Timing {
        // seconds: from one point to the next, before it leaves the first, and after it has reached the last
        float segment = 3, before = 0, after = 0;
        bool realTime = false;
    };

    static CameraFlight& Start(std::span<const Path>, const Timing&, std::function<void()> onCompleted);
    void Complete();  // ends the flight at once and calls its handler, which a flight that is destroyed doesn't

    void OnUpdate() override;

    static void Describe(engine::Type<CameraFlight>&);

private:
    void Show(const CameraProperties& from, const CameraProperties& to, float share) const;

    std::vector<std::pair<CameraProperties, CameraProperties>> segments_;
    Timing timing_;
    float flown_ = 0;
    std::function<void()> onCompleted_;
    TokenBucket::Token cameraEditMode_;
};

// Takes the next tap anywhere, or the select key, while a preview runs.
class SkipPreviewListener final : public engine::Behaviour {
public:
    std::function<void()> tapped;

    void OnUpdate() override;

    static void Describe(engine::Type<SkipPreviewListener>&);
};

}  // namespace game
