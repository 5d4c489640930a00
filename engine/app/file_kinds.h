#pragma once

namespace engine {

// Tells the assets how to read textures, sounds, fonts and so on: they don't know the areas that these belong to.
void AddFileKinds();

}  // namespace engine
