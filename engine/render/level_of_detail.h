#pragma once

namespace engine {

class Camera;
class Renderer;

// Whether a renderer belongs to the level that its group shows the camera; always true without a group.
bool IsOfLevel(const Renderer&, const Camera&);
// Or to the one that casts the group's shadow: nobody tells it from that of the finest.
bool IsOfShadow(const Renderer&);

}  // namespace engine
