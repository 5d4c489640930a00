#include "content/make/body/fittings.h"

#include <algorithm>
#include <optional>

namespace game::make {
namespace {

constexpr float kHighest = 3, kStep = 0.02f;  // metres

// The height of the body's outside, which spans hollows. Nothing: there is no body here.
std::optional<float> TopAt(const Shape& shape, float x, float z) {
    for (float y = kHighest; y > 0;) {
        const float away = shape.Skin({x, y, z});
        if (away < 0.003f) return y;
        y -= std::max(away / 2, 0.003f);
    }
    return {};
}

std::optional<float> TailAt(const Shape& shape, float x) {
    for (float z = -4; z < 0; z += kStep)
        if (TopAt(shape, x, z)) return z;
    return {};
}

}  // namespace

Vec3 FlagPlace(const Shape& shape, float side) {
    for (const float aside : {0.74f, 0.55f, 0.35f}) {
        const float x = side * aside;
        const std::optional<float> tail = TailAt(shape, x);
        if (!tail) continue;
        const float z = std::max(*tail + 0.12f, -2.6f);  // not on the tip of a tail, which some bodies have
        if (const auto top = TopAt(shape, x, z)) return {x, *top, z};
    }
    return {side * 0.35f, 0.3f, -2};
}

Vec3 RoofPlace(const Shape& shape) {
    Vec3 roof;
    // Prefers the middle: another place must be 8 cm higher
    for (const float z : {0.f, 0.3f, -0.3f, 0.6f, -0.6f, 1.f, 1.5f})
        if (const float top = TopAt(shape, 0.4f, z).value_or(0); top > roof.y + 0.08f) roof = {0, top, z};
    return {0, std::max(roof.y, TopAt(shape, 0, roof.z).value_or(0)), roof.z};
}

TarpSheet DrapeTarp(const Shape& shape) {
    constexpr uint32_t kSide = 13;
    constexpr float kFront = -1.06f, kAbove = 0.035f, kDroop = 0.22f;
    const float back = std::clamp(TailAt(shape, 0.4f).value_or(-2) + 0.07f, -2.55f, -1.7f), length = kFront - back;
    const float crown = TopAt(shape, 0, back + length / 2).value_or(0.3f);
    float half = 0.9f;
    while (half > 0.4f && TopAt(shape, half, back + length / 2).value_or(-1) < crown - kDroop) half -= kStep;

    TarpSheet sheet{{0, crown, back + length / 2}, {}};
    engine::MeshData& mesh = sheet.mesh;
    for (uint32_t i = 0; i < kSide * kSide; i++) {
        const Vec2 uv{float(i % kSide) / (kSide - 1), float(i / kSide) / (kSide - 1)};
        const float x = (2 * uv.x - 1) * half, z = back + uv.y * length;
        const float spine = TopAt(shape, 0, z).value_or(crown);
        const float y = std::max(TopAt(shape, x, z).value_or(0), spine - 2 * kDroop) + kAbove;
        mesh.points.push_back(Vec3{x, y, z} - sheet.middle);
        mesh.normals.push_back(shape.Normal({x, y, z}));
        mesh.uv.push_back(uv);
        mesh.uv2.push_back({x / length, uv.y - 0.5f});
        if (i % kSide && i / kSide)
            mesh.indices.insert(mesh.indices.end(), {i, i - kSide, i - 1, i - 1, i - kSide, i - kSide - 1});
    }
    mesh.box = engine::Bounds::Around(mesh.points);
    return sheet;
}

// Panes that look the same way are told apart by the pillars between them.
Vec3 LogoPlace(const engine::MeshData& glass, Vec3 facing) {
    std::vector<engine::Bounds> pieces;
    for (std::size_t i = 0; i + 2 < glass.indices.size(); i += 3) {
        const Vec3 corners[] = {glass.points[glass.indices[i]], glass.points[glass.indices[i + 1]],
                                glass.points[glass.indices[i + 2]]};
        const Vec3 normal = glass.normals[glass.indices[i]];
        if (facing.x != 0 ? Dot(normal, facing) > 0.6f : Dot(normal, facing) > 0.2f && std::abs(normal.x) < 0.6f)
            pieces.push_back(engine::Bounds::Around(corners));
    }
    std::ranges::sort(pieces, {}, [](const engine::Bounds& piece) { return piece.Min().z; });

    engine::Bounds pane, largest;
    const auto width = [&](const engine::Bounds& box) { return facing.x != 0 ? box.half.z : box.half.x; };
    for (const engine::Bounds& piece : pieces) {
        if (&piece == pieces.data() || piece.Min().z > pane.Max().z + 0.01f) pane = piece;
        else pane.Include(piece);
        if (width(pane) * pane.half.y >= width(largest) * largest.half.y) largest = pane;
    }
    constexpr float kWithMargin = 2.3f;  // logos leave a third of their pictures empty
    return {largest.centre.z, largest.centre.y, kWithMargin * std::min(width(largest), largest.half.y)};
}

}  // namespace game::make
