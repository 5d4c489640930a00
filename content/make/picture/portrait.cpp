// Parts as they look, for icons and lists: drawn by a small painter of our own, so that icons need no graphics card.

#include <algorithm>
#include <array>

#include "content/make/noise.h"
#include "content/make/parts/palette.h"
#include "content/make/picture/canvas.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

constexpr int kFine = 3;  // samples along each side of a pixel

// A light from the upper left, the sky above, and a shine on what is glossy.
Colour Light(Colour c, Vec3 normal) {
    static const Vec3 sun = Normalise(Vec3{-0.45f, 0.75f, -0.6f}), between = Normalise(sun + Vec3{0, 0, -1});
    const float direct = std::max(0.f, Dot(normal, sun)), above = 0.5f + 0.5f * normal.y;
    const float rim = std::pow(1 - std::min(1.f, std::fabs(normal.z)), 3.f);
    const float shine = c.a * (0.75f * std::pow(std::max(0.f, Dot(normal, between)), 8 + 50 * c.a) + 0.35f * rim * above);
    const float light = 0.34f + 0.26f * above + 0.62f * direct;
    return {std::min(1.f, c.r * light + shine), std::min(1.f, c.g * light + shine), std::min(1.f, c.b * light + shine), 1};
}

class Painter {
public:
    Painter(Canvas& canvas, const engine::MeshData& mesh)
        : canvas_(canvas),
          mesh_(mesh),
          width_(canvas.width * kFine),
          height_(canvas.height * kFine),
          depths_(std::size_t(width_) * height_, engine::kInfinity),
          colours_(depths_.size()) {}

    // Fills the canvas, but for a margin.
    void Paint(float margin) {
        const engine::Bounds box = engine::Bounds::Around(mesh_.points);
        const float scale = std::min(float(width_) / box.half.x, float(height_) / box.half.y) / 2 * (1 - margin);
        const Vec3 middle{float(width_) / 2, float(height_) / 2, 0};
        for (std::size_t i = 0; i < mesh_.indices.size(); i += 3) {
            std::array<Vec3, 3> corners;
            for (int k = 0; k < 3; k++) corners[k] = middle + (mesh_.points[mesh_.indices[i + k]] - box.centre) * scale;
            Fill(corners, &mesh_.indices[i]);
        }
        Finish();
    }

private:
    void Fill(const std::array<Vec3, 3>& p, const uint32_t* corners) {
        const float area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[1].y - p[0].y) * (p[2].x - p[0].x);
        if (area >= 0) return;  // the triangle faces away
        const auto [left, right] = std::minmax({p[0].x, p[1].x, p[2].x});
        const auto [low, high] = std::minmax({p[0].y, p[1].y, p[2].y});
        for (int y = std::max(0, int(low)); y <= std::min(height_ - 1, int(high)); y++)
            for (int x = std::max(0, int(left)); x <= std::min(width_ - 1, int(right)); x++) {
                const float dx = float(x) + 0.5f - p[0].x, dy = float(y) + 0.5f - p[0].y;
                const float u = (dx * (p[2].y - p[0].y) - dy * (p[2].x - p[0].x)) / area;
                const float v = ((p[1].x - p[0].x) * dy - (p[1].y - p[0].y) * dx) / area;
                if (u < 0 || v < 0 || u + v > 1) continue;
                const float depth = p[0].z * (1 - u - v) + p[1].z * u + p[2].z * v;
                const std::size_t at = std::size_t(y) * width_ + x;
                if (depth >= depths_[at]) continue;
                depths_[at] = depth;
                const Vec3 normal =
                    mesh_.normals[corners[0]] * (1 - u - v) + mesh_.normals[corners[1]] * u + mesh_.normals[corners[2]] * v;
                colours_[at] = Light(mesh_.colours[corners[0]], Normalise(normal));
            }
    }

    void Finish() {
        for (int y = 0; y < canvas_.height; y++)
            for (int x = 0; x < canvas_.width; x++) {
                Colour sum;
                for (int j = 0; j < kFine; j++)
                    for (int i = 0; i < kFine; i++) {
                        const Colour c = colours_[std::size_t(y * kFine + j) * width_ + x * kFine + i];
                        sum = {sum.r + c.r, sum.g + c.g, sum.b + c.b, sum.a + c.a};
                    }
                if (sum.a == 0) continue;
                const float cover = sum.a / (kFine * kFine);
                const Colour own = Colour{sum.r / sum.a, sum.g / sum.a, sum.b / sum.a};
                Colour& c = canvas_.At(x, y);
                const float opacity = cover + c.a * (1 - cover);
                c = Lerp(c, own, cover / opacity).WithAlpha(opacity);
            }
    }

    Canvas& canvas_;
    const engine::MeshData& mesh_;
    int width_, height_;
    std::vector<float> depths_;
    std::vector<Colour> colours_;
};

}  // namespace

engine::Mat4 SeenFrom(Vec2 from) {
    return engine::Mat4::Pose({},
                              engine::Quat::AngleAxis(-from.y, Vec3::Right()) * engine::Quat::AngleAxis(from.x, Vec3::Up()));
}

void PaintPortrait(const engine::MeshData& mesh, float margin, Canvas& canvas) { Painter(canvas, mesh).Paint(margin); }

// portrait Upgrades/engine_3 from=145,20 margin=0.06
bool LayPortrait(const Node& line, Canvas& canvas) {
    if (line.word != "portrait") return false;
    Builder builder;
    builder.place = SeenFrom(line.Get("from", Vec2{145, 22}));
    BuildParts(ReadRecipe(line.At<std::string>(0) + ".part").children, builder, StandardPalette());
    PaintPortrait(std::move(builder).Finish().mesh, line.Get("margin", 0.06f), canvas);
    return true;
}

}  // namespace game::make
