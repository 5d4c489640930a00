#include "game/levels/objects/breaking/mesh_pieces.h"

#include <map>

using namespace engine;

namespace game {

MeshData Subdivided(const MeshData& coarse) {
    MeshData fine;
    fine.points = coarse.points, fine.normals = coarse.normals, fine.uv = coarse.uv;
    fine.normals.resize(fine.points.size(), Vec3::Up());
    fine.uv.resize(fine.points.size());

    std::map<std::pair<uint32_t, uint32_t>, uint32_t> middles;  // points in the middle of edges, by the edge's ends
    const auto middle = [&](uint32_t a, uint32_t b) {
        const auto [known, isNew] = middles.emplace(std::minmax(a, b), uint32_t(fine.points.size()));
        if (isNew) {
            fine.points.push_back((fine.points[a] + fine.points[b]) / 2);
            fine.normals.push_back(Normalise(fine.normals[a] + fine.normals[b]));
            fine.uv.push_back((fine.uv[a] + fine.uv[b]) / 2);
        }
        return known->second;
    };
    for (std::size_t i = 0; i + 2 < coarse.indices.size(); i += 3) {
        const uint32_t a = coarse.indices[i], b = coarse.indices[i + 1], c = coarse.indices[i + 2];
        const uint32_t ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
        fine.indices.insert(fine.indices.end(), {a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca});
    }
    return fine;
}

MeshData PieceOf(const MeshData& whole, std::span<const uint32_t> indices) {
    MeshData piece;
    std::map<uint32_t, uint32_t> renumbered;
    for (const uint32_t corner : indices) {
        const auto [known, isNew] = renumbered.emplace(corner, uint32_t(piece.points.size()));
        piece.indices.push_back(known->second);
        if (!isNew) continue;
        piece.points.push_back(whole.points[corner]);
        if (!whole.normals.empty()) piece.normals.push_back(whole.normals[corner]);
        if (!whole.uv.empty()) piece.uv.push_back(whole.uv[corner]);
        if (!whole.colours.empty()) piece.colours.push_back(whole.colours[corner]);
    }
    return piece;
}

}  // namespace game
