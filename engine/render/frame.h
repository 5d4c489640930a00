#pragma once

namespace engine {

class Camera;
class DrawList;
class Renderer;

// Lists that are emptied at the end of each frame.
void NoteSeen(Renderer&);                         // notes that a camera has seen the renderer
void AddMeshesOfFrame(const Camera&, DrawList&);  // adds the meshes that Graphics::DrawMesh was called with
void EndFrame();                                  // tells renderers whether they are still seen

// The screen is black until a camera draws there. Whoever does so first in a frame calls one of these; see device::Clear for
// `asIs`. On its own, black would cost a driver that draws in software a pass of all its threads, and so it does right before
// a picture is copied there that is still being drawn.
void BlackenScreen(bool asIs);  // right before
void CoverScreen();             // right after all of it was drawn over: only depths are left to clear

// While nobody watches a tour, the screen is painted only now and then, and for a capture. Its cameras cull and give their notices
// as ever. Painting is nearly all that a tour costs on a machine without a graphics card.
namespace Unwatched {
inline bool on = false;         // a tour without a window
inline bool minimised = false;  // the window: then nothing is painted but for a capture
inline int captures = 0;        // screenshots that wait for the end of the frame
bool SkipsScreen();             // whether drawing on the screen can be left out in this frame
bool HasSkipped();              // whether this frame was skipped
}  // namespace Unwatched

}  // namespace engine
