#pragma once

#include "engine/scene/behaviour.h"
#include "game/replay/director/filming/film_set.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

namespace game {
class ProjectedShadow;

// Takes over the game's camera, and gives it back unchanged. If the game has none, it uses a camera of its own.
class BorrowedCamera {
public:
    static constexpr engine::Rect kFullViewport{0, 0, 1, 1};

    BorrowedCamera();
    BorrowedCamera(const BorrowedCamera&) = delete;
    ~BorrowedCamera();

    engine::Camera* Get() const;  // nullptr: it was destroyed with its scene
    directing::View Now() const;
    void Show(const directing::View&);
    void SetViewport(const engine::Rect&);  // the rest of the screen is dark grey
    void Shade(engine::Transform& truck);   // gives the truck the projected shadow

    // Draws one picture now, without this image effect. The camera stays as it is.
    void Draw(const directing::View&, engine::RenderTexture& into, engine::Behaviour* without);

private:
    engine::Ref<engine::Camera> camera_, bars_;
    engine::Ref<engine::Behaviour> controller_;  // null: the camera is our own
    bool controllerWasEnabled_ = false;
    bool wasReduced_ = false;
    float originalFov_ = 60;
    engine::Ref<engine::Transform> cameraParent_, shadowWasOn_;
    engine::Ref<ProjectedShadow> shadow_;
};

}  // namespace game
