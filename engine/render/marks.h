#pragma once

namespace engine {

class Renderer;

// Marks all that a renderer draws. What that means is up to its shaders, which ask Marked().
void SetMarked(Renderer&, bool);

}  // namespace engine
