#pragma once

namespace engine {

class Camera;
class DrawList;
class Renderer;

// Lists that are emptied at the end of each frame.
void NoteSeen(Renderer&);                         // notes that a camera has seen the renderer
void AddMeshesOfFrame(const Camera&, DrawList&);  // adds the meshes that Graphics::DrawMesh was called with
void EndFrame();                                  // tells renderers whether they are still seen

// The screen must be black wherever no camera draws. Whoever draws there first in a frame calls one of these; see
// device::Clear for `asIs`. If drawing follows at once, a driver that draws in software clears on the way. Otherwise, as when
// the screen gets a copy of a picture that is still being drawn, clearing costs it a pass of all its threads.
void BlackenScreen(bool asIs);  // right before drawing
void CoverScreen();             // right after something was drawn over all of it: only depths are left to clear

// While nobody watches a tour, the screen is painted only now and then, and for a capture. Its cameras cull and give their notices
// as ever. Painting is nearly all that a tour costs on a machine without a graphics card.
namespace Unwatched {
inline bool on = false;         // true during a tour without a window
inline bool minimised = false;  // true while the window is minimised: then nothing is painted but for a capture
inline int captures = 0;        // screenshots that wait for the end of the frame
bool SkipsScreen();             // whether drawing on the screen can be left out in this frame
bool HasSkipped();              // whether this frame was skipped
}  // namespace Unwatched

}  // namespace engine
