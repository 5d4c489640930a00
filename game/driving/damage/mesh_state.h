#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/maths.h"

namespace game {

// The damage of one mesh: only the corners and triangles that differ from the undamaged mesh. Indices are those of corners.
struct MeshBlock {
    struct Moved {
        int32_t index;
        uint8_t x, y, z;  // shares of the range: 0 is minus all of it, 255 all
    };
    struct Damaged {
        int32_t index;
        uint8_t value;  // 255: about to break
    };
    struct Worn {
        int32_t index;
        uint8_t g, a;
    };
    struct Panel {  // a panel that still hangs on, in the coordinates of the mesh
        std::vector<engine::Vec3> points, normals;
        std::vector<engine::Vec2> uv, uv2;
        std::vector<int32_t> triangles;
        engine::Vec3 seam, axis, bulk;
        int32_t vertA = -1, vertB = -1;  // the corners at both ends of the seam by which it hangs; -1: not known
        engine::Vec3 seamOffset;
    };

    int32_t childId = 0, vertCount = 0;
    uint32_t fingerprint = 0;  // identifies the undamaged mesh
    int32_t panelTears = 0;
    float tearRate = 0, offsetRange = 0;
    std::vector<Moved> moved;
    std::vector<Damaged> damaged;
    std::vector<int32_t> destroyed;
    std::vector<Worn> worn;
    std::vector<int32_t> torn;  // where triangles that are gone begin in the list of indices
    std::vector<Panel> panels;
};

// Writes the blocks as bytes that pack well beside others like them. Reading data from other players gives nothing unless
// all of it is sound.
engine::Bytes WriteMeshState(std::vector<MeshBlock>&);
std::optional<std::vector<MeshBlock>> ReadMeshState(engine::Span);

// Packs the state for saving and for other players.
engine::Bytes PackMeshState(std::vector<MeshBlock>&);
std::optional<engine::Bytes> InflateMeshState(engine::Span packed);
std::optional<std::vector<MeshBlock>> UnpackMeshState(engine::Span);

}  // namespace game
