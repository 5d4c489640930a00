// Triangles break out along straight lines. Holes in the paint mask make both sides of a tear ragged. They eat into the body,
// and what hung on by nothing else must fall.
#include <algorithm>
#include <cmath>

#include "engine/scene/transform.h"
#include "game/driving/damage/scrapes/scraped_paint.h"
#include "game/driving/damage/tearing/damage_piece.h"
#include "game/driving/damage/tearing/tears.h"

using namespace engine;

namespace game {
namespace {

constexpr int kMostBorderBlobs = 96, kInnerBlobs = 20;
constexpr float kBorderBlob = 0.09f, kBorderAmount = 0.95f;  // metres; strength
constexpr float kSeamKept = 0.18f, kEaten = 0.16f;           // metres: into a hanging piece; beside a tear

// Spares the place where a panel hangs on: nothing is eaten away there.
class Spared {
public:
    Spared(const std::optional<SeamLine>& seam, Vec3 middleOfPiece) {
        if (!seam) return;
        const Vec3 into = middleOfPiece - seam->Centre(), along = seam->Direction();
        centre_ = seam->Centre();
        inwards_ = Normalise(into - along * Dot(into, along));
    }
    bool Holds(Vec3 point, float depth) const { return inwards_ != Vec3() && Dot(point - centre_, inwards_) < depth; }

private:
    Vec3 centre_, inwards_;
};

struct Blob {
    Vec3 point, normal;
};
std::vector<Blob> AlongTheTear(const TornPiece& piece, const Spared& spared) {
    std::vector<Blob> blobs;
    for (const TornPiece::Edge& edge : piece.border) {
        const int steps =
            edge.onBody ? std::clamp(TruncateToInt(std::ceil(Distance(edge.a, edge.b) / kBorderBlob)), 1, 4) : 0;
        for (int i = 0; i < steps && blobs.size() < kMostBorderBlobs; i++) {
            const Vec3 point = Lerp(edge.a, edge.b, float(i) / float(steps));
            if (!spared.Holds(point, 0.12f)) blobs.push_back({point, edge.normal});
        }
    }
    return blobs;
}

}  // namespace

// Doesn't look at the paint mask: that is painted later, or never where nobody sees it, and all peers must lose the same
// metal.
std::vector<uint32_t> Tears::Fray(const PendingTear& tear) {
    const float reach = kEaten * mesh_.toLocal;
    std::vector<uint8_t> eaten(mesh_.destroyed.size());
    const Spared spared(tear.seam, tear.piece.mesh.box.centre);
    for (const TornPiece::Edge& edge : tear.piece.border) {
        if (tear.shape == TornPiece::Shape::Shard || !edge.onBody || spared.Holds(edge.a, kSeamKept)) continue;
        const Vec3 at = mesh_.oldVertices[edge.from];
        mesh_.EachNear(at, reach, [&](std::size_t i) {
            if (Distance(mesh_.oldVertices[i], at) <= reach && !spared.Holds(mesh_.vertices[i], kSeamKept)) eaten[i] = true;
        });
    }
    return mesh_.torn.Fray(eaten, mesh_.destroyed);
}

void Tears::FrayHole(const TornPiece& piece, const std::optional<SeamLine>& seam) {
    if (!paint_.Mask() || piece.mesh.normals.empty()) return;
    const Transform& place = mesh_.Place();
    const auto eat = [&](Vec3 point, Vec3 normal, float radius, float amount) {
        paint_.Mask()->EnqueueHoleBlob(place.PointToWorld(point), -place.DirectionToWorld(normal), radius, amount, nullptr);
    };
    const MeshData& shape = piece.mesh;
    const Spared spared(seam, shape.box.centre);
    for (std::size_t i = 0; i < shape.points.size(); i += std::max<std::size_t>(shape.points.size() / kInnerBlobs, 1))
        if (!spared.Holds(shape.points[i], kSeamKept))
            eat(shape.points[i], shape.normals[i], shape.uv2[i].x < 0.25f ? 0.22f : 0.26f, 1.3f);
    const std::vector<Blob> blobs = AlongTheTear(piece, spared);
    for (std::size_t i = 0; i < blobs.size(); i += 2) eat(blobs[i].point, blobs[i].normal, kBorderBlob, kBorderAmount);
}

void Tears::FrayPiece(DamagePiece& made, const TornPiece& piece, const std::optional<SeamLine>& seam) {
    if (!paint_.Mask()) return;
    paint_.Mask()->SnapshotForPiece();
    made.scrapeMask = &paint_.Mask()->PieceMask();
    const Transform& place = mesh_.Place();
    for (const auto [point, normal] : AlongTheTear(piece, Spared(seam, made.mesh->Data().box.centre)))
        paint_.Mask()->EnqueueHoleBlob(place.PointToWorld(point), -place.DirectionToWorld(normal), kBorderBlob,
                                       kBorderAmount, made.mesh.Get());
}

}  // namespace game
