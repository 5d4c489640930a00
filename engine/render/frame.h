#pragma once

namespace engine {

class Camera;
class DrawList;
class Renderer;

// What belongs to one frame and is forgotten at its end.
void NoteSeen(Renderer&);                         // by a camera
void AddMeshesOfFrame(const Camera&, DrawList&);  // of Graphics::DrawMesh
void EndFrame();                                  // tells renderers whether they are still seen

}  // namespace engine
