#include "engine/scene/mesh_uv.h"

#include <cmath>

namespace engine {

float UvAMetre(const MeshData& mesh) {
    if (mesh.uv.size() != mesh.points.size()) return 1;
    double onTexture = 0, onModel = 0;  // both are twice the real area, which doesn't matter for their ratio
    for (std::size_t t = 0; t + 2 < mesh.indices.size(); t += 3) {
        const uint32_t a = mesh.indices[t], b = mesh.indices[t + 1], c = mesh.indices[t + 2];
        const Vec2 u = mesh.uv[b] - mesh.uv[a], v = mesh.uv[c] - mesh.uv[a];
        onTexture += double(std::fabs(u.x * v.y - u.y * v.x));
        onModel += double(Length(Cross(mesh.points[b] - mesh.points[a], mesh.points[c] - mesh.points[a])));
    }
    return onModel > 0 && onTexture > 0 ? float(std::sqrt(onTexture / onModel)) : 1;
}

}  // namespace engine
