#pragma once

#include <vector>

namespace engine {

class Camera;
class Renderer;

// Leaves out what belongs to another level than its group shows the camera.
void KeepShownLevels(std::vector<Renderer*>& seen, const Camera&);
// Whether a renderer belongs to the level that casts its group's shadow: a coarse one, since nobody sees the difference.
bool IsOfShadow(const Renderer&);

}  // namespace engine
