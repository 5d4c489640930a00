#pragma once

#include "game/framework/io/json.h"

namespace engine {
class Mesh;
struct MeshData;
}  // namespace engine

namespace game {

// Where the memory is: what the program holds, and its largest pictures, sounds and meshes. Main thread. It takes some
// milliseconds, so a map is used again for 2 s, and much longer when memory is short.
const Json::Map& GetMemoryMap();

// Whether the mesh was drawn in the last minute. The memory of others may have been given back to the system, and reading
// their points would bring it in again.
bool IsInMemory(const engine::Mesh&);
int64_t BytesOf(const engine::MeshData&);

int ResidentMegabytes();  // of the machine's memory that the program uses

// For reports that memory ran out: the memory map from before. It is stored when the scene changes and when memory gets //
// short; empty if that was too long ago.
void ParkPressureSnapshot();
Json::Map GetParkedPressureSnapshot();  // any thread

}  // namespace game
