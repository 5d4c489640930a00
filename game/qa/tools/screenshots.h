#pragma once

#include <string>

#include "engine/core/path.h"
#include "engine/core/shapes.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Camera;
}

namespace game {

// A button that takes what the current camera sees, in the three sizes that stores ask for.
class Screenshot final : public engine::Behaviour {
public:
    void Shoot();
    static void TakeShot(engine::Camera&, engine::Size, const engine::Path&);

    void OnAwake() override;
    void OnGui() override;
    static void Describe(engine::Type<Screenshot>&);

private:
    int currentShot_ = 0;
};

// Takes the screen at twice its size whenever `take` is set. The numbers go on from start to start.
class ScreenshotApproval final : public engine::Behaviour {
public:
    bool take = false;

    void OnLateUpdate() override;
    static void Describe(engine::Type<ScreenshotApproval>&);
};

// Takes every frame into a new folder, with the game's clock at a fixed rate.
class Screenshots final : public engine::Behaviour {
public:
    std::string folder = "ScreenshotFolder";
    int frameRate = 30;

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<Screenshots>&);

private:
    std::string realFolder_;
};

}  // namespace game
