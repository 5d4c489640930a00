#pragma once

namespace engine {

class Camera;
class Renderer;

// Whether a renderer belongs to the level that its group shows the camera; always true without a group.
bool IsOfLevel(const Renderer&, const Camera&);

}  // namespace engine
