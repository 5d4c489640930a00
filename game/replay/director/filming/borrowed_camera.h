#pragma once

#include "engine/scene/behaviour.h"
#include "game/replay/director/filming/film_set.h"

namespace engine {
class Camera;
class RenderTexture;
}  // namespace engine

namespace VYRFramework {
class ProjectedShadow;
}

namespace game {

// The game's camera, taken from whatever steers it, and given back as it was. Where the game has none, one of its own.
class BorrowedCamera {
public:
    static constexpr engine::Rect kFullViewport{0, 0, 1, 1};

    BorrowedCamera();
    BorrowedCamera(const BorrowedCamera&) = delete;
    ~BorrowedCamera();

    engine::Camera* Get() const;  // nullptr: it went with its scene
    directing::View Now() const;
    void Show(const directing::View&);
    void SetViewport(const engine::Rect&);  // the rest of the screen is dark grey
    void Shade(engine::Transform& truck);   // gives it the projected shadow

    // One picture now, without that image step. The camera stays as it is.
    void Draw(const directing::View&, engine::RenderTexture& into, engine::Behaviour* without);

private:
    engine::Ref<engine::Camera> _camera, _bars;
    engine::Ref<engine::Behaviour> _controller;  // null: the camera is our own
    bool _controllerWasEnabled = false;
    float _originalFov = 60;
    engine::Ref<engine::Transform> _cameraParent, _shadowWasOn;
    engine::Ref<VYRFramework::ProjectedShadow> _shadow;
};

}  // namespace game
