#pragma once

namespace engine {

// Tells the assets how to read what other areas make of files. They don't know each other.
void AddFileKinds();

}  // namespace engine
