#include "content/make/body/skin.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "content/make/noise.h"
#include "engine/core/threads.h"

namespace game::make {
namespace {

constexpr float kCrease = 0.74f;  // cosine: edges sharper than 42° stay edges

// Gives surfaces smooth normals, except at creases: each corner gets the normal that the shape has there, on the triangle's
// own side.
class Dresser {
public:
    Dresser(const Surface& surface, const Shape& shape, int texture) : s_(surface), shape_(shape), texture_(texture) {}

    Skin Run() {
        FindFaces();
        const Unwrapped flat = texture_ ? Unwrap(s_, texture_) : Unwrapped{};
        skin_.texelsAMetre = flat.texelsAMetre;
        for (std::size_t i = 0; i < s_.triangles.size(); i++) {
            const int t = int(i / 3);
            const Vec3 normal = CornerNormal(t, s_.triangles[i]);
            AddCorner(s_.triangles[i], texture_ ? flat.charts[t] : 0, normal, texture_ ? flat.uv[i] : Vec2{});
        }
        for (const uint8_t kind : s_.kinds) skin_.parts.push_back(Solid::Use(kind));
        skin_.mesh.box = engine::Bounds::Around(skin_.mesh.points);
        return std::move(skin_);
    }

private:
    void FindFaces() {
        const int count = int(s_.triangles.size() / 3);
        around_.resize(s_.points.size());
        faces_.resize(count);
        const auto work = [&](int begin, int end) {
            for (int t = begin; t < end; t++) {
                const Vec3 a = Corner(t, 0), b = Corner(t, 1), c = Corner(t, 2);
                faces_[t] = Normalise(Cross(b - a, c - a));
                if (Solid::Use(s_.kinds[t]) == Solid::Use::Hollow) continue;
                const Vec3 smooth = shape_.Normal((a + b + c) / 3);
                if (Dot(smooth, faces_[t]) > 0.3f) faces_[t] = smooth;
            }
        };
        engine::Parallel::For(count, 256, work);
        for (int t = 0; t < count; t++)
            for (int i = 0; i < 3; i++) around_[s_.triangles[t * 3 + i]].push_back(t);
    }

    Vec3 Corner(int t, int i) const { return s_.points[s_.triangles[t * 3 + i]]; }

    Vec3 CornerNormal(int t, uint32_t point) const {
        Vec3 sum;
        for (const int other : around_[point]) {
            if (Dot(faces_[other], faces_[t]) < kCrease) continue;
            const Vec3 a = Corner(other, 0), b = Corner(other, 1), c = Corner(other, 2);
            sum += faces_[other] * Length(Cross(b - a, c - a));
        }
        return Normalise(sum);
    }

    void AddCorner(uint32_t point, int chart, Vec3 normal, Vec2 uv) {
        const auto rough = [](float v) { return int(std::lround(v * 60)); };
        const auto key = std::tuple(point, chart, rough(normal.x), rough(normal.y), rough(normal.z));
        const auto [found, fresh] = corners_.try_emplace(key, uint32_t(skin_.mesh.points.size()));
        skin_.mesh.indices.push_back(found->second);
        if (!fresh) return;
        skin_.mesh.points.push_back(s_.points[point]);
        skin_.mesh.normals.push_back(normal);
        if (texture_) skin_.mesh.uv.push_back(uv);
        if (texture_) skin_.openness.push_back(shape_.Openness(s_.points[point], normal));
    }

    const Surface& s_;
    const Shape& shape_;
    int texture_;
    std::vector<Vec3> faces_;               // normals of the triangles
    std::vector<std::vector<int>> around_;  // for each point, the triangles that touch it
    std::map<std::tuple<uint32_t, int, int, int, int>, uint32_t> corners_;
    Skin skin_;
};

class Baker {
public:
    Baker(const Skin& skin, const Shape& shape, std::span<const Paint> paints, int size)
        : skin_(skin),
          shape_(shape),
          paints_(paints),
          size_(size),
          owners_(std::size_t(size) * size, -1),
          pixels_(owners_.size()) {}

    engine::Image Run() {
        for (int t = 0; t < int(skin_.parts.size()); t++) Claim(t);
        engine::Parallel::For(size_, 8, [&](int begin, int end) {
            for (int y = begin; y < end; y++)
                for (int x = 0; x < size_; x++)
                    if (const int t = owners_[Index(x, y)]; t >= 0)
                        pixels_[Index(x, y)] = engine::Colour32(PaintAt(t, x, y));
        });
        Spread(6);
        return Finish();
    }

private:
    struct Shares {
        float a, b, c;
    };
    std::size_t Index(int x, int y) const { return std::size_t(y) * size_ + x; }
    Vec2 Texel(int t, int i) const { return skin_.mesh.uv[skin_.mesh.indices[t * 3 + i]] * float(size_); }

    Shares SharesAt(int t, Vec2 p) const {
        const Vec2 a = Texel(t, 0), b = Texel(t, 1) - a, c = Texel(t, 2) - a, q = p - a;
        const float area = b.x * c.y - c.x * b.y;
        if (std::fabs(area) < 1e-6f) return {1, -1, 0};
        const float u = (q.x * c.y - c.x * q.y) / area, v = (b.x * q.y - q.x * b.y) / area;
        return {1 - u - v, u, v};
    }

    // Finds the texels of a triangle. One that is only touched at its edge belongs to the first triangle that comes.
    void Claim(int t) {
        const Vec2 a = Texel(t, 0), b = Texel(t, 1), c = Texel(t, 2);
        const int x0 = std::max(0, int(std::min({a.x, b.x, c.x}) - 1)),
                  x1 = std::min(size_ - 1, int(std::max({a.x, b.x, c.x}) + 1));
        const int y0 = std::max(0, int(std::min({a.y, b.y, c.y}) - 1)),
                  y1 = std::min(size_ - 1, int(std::max({a.y, b.y, c.y}) + 1));
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++) {
                const Shares s = SharesAt(t, {float(x) + 0.5f, float(y) + 0.5f});
                if (int& owner = owners_[Index(x, y)]; owner < 0 && std::min({s.a, s.b, s.c}) >= -1e-4f) owner = t;
            }
    }

    Colour PaintAt(int t, int x, int y) const {
        const Shares s = SharesAt(t, {float(x) + 0.5f, float(y) + 0.5f});
        const auto mix = [&](const auto& list) {
            const uint32_t* corner = &skin_.mesh.indices[t * 3];
            return list[corner[0]] * s.a + list[corner[1]] * s.b + list[corner[2]] * s.c;
        };
        const Spot spot{.point = mix(skin_.mesh.points),
                        .normal = Normalise(mix(skin_.mesh.normals)),
                        .openness = mix(skin_.openness),
                        .fine = 1 / skin_.texelsAMetre,
                        .part = skin_.parts[t],
                        .shape = shape_,
                        .texel = Vec2{float(x) + 0.5f, float(y) + 0.5f} / float(size_)};
        Colour c{0.5f, 0.5f, 0.5f, 0.5f};
        for (const Paint& paint : paints_) paint(spot, c);
        return Shaded(c, 0.5f + 0.5f * spot.openness);
    }

    // Each round fills the texels next to those that are filled already.
    void Spread(int rounds) {
        std::vector<std::pair<int, int>> rim, next;
        for (int y = 0; y < size_; y++)
            for (int x = 0; x < size_; x++)
                if (owners_[Index(x, y)] < 0 && HasPaintBeside(x, y)) rim.push_back({x, y});
        for (int round = 0; round < rounds; round++, rim.swap(next)) {
            for (const auto [x, y] : rim) pixels_[Index(x, y)] = PaintBeside(x, y);
            for (const auto [x, y] : rim) owners_[Index(x, y)] = 0;
            next.clear();
            for (const auto [x, y] : rim)
                ForNeighbours(x, y, [&](int i, int j) {
                    int& owner = owners_[Index(i, j)];
                    if (owner == -1) owner = kWaiting, next.push_back({i, j});
                });
        }
    }

    template <class Visit> void ForNeighbours(int x, int y, Visit visit) const {
        for (int j = std::max(0, y - 1); j <= std::min(size_ - 1, y + 1); j++)
            for (int i = std::max(0, x - 1); i <= std::min(size_ - 1, x + 1); i++) visit(i, j);
    }
    bool HasPaintBeside(int x, int y) const {
        bool has = false;
        ForNeighbours(x, y, [&](int i, int j) { has |= owners_[Index(i, j)] >= 0; });
        return has;
    }
    engine::Colour32 PaintBeside(int x, int y) const {  // the average of the painted texels around this one
        int r = 0, g = 0, b = 0, a = 0, count = 0;
        ForNeighbours(x, y, [&](int i, int j) {
            if (owners_[Index(i, j)] < 0) return;
            const engine::Colour32 c = pixels_[Index(i, j)];
            r += c.r, g += c.g, b += c.b, a += c.a, count++;
        });
        return {uint8_t(r / count), uint8_t(g / count), uint8_t(b / count), uint8_t(a / count)};
    }

    engine::Image Finish() const {
        const engine::Span bytes = std::as_bytes(std::span(pixels_));
        return {size_, size_, engine::Format::Colour, {bytes.begin(), bytes.end()}};
    }

    static constexpr int kWaiting = -2;  // will be handled in the next round

    const Skin& skin_;
    const Shape& shape_;
    std::span<const Paint> paints_;
    int size_;
    std::vector<int> owners_;  // for each texel, its triangle; -1: none
    std::vector<engine::Colour32> pixels_;
};

}  // namespace

Skin MakeSkin(const Surface& surface, const Shape& shape, int texture) { return Dresser(surface, shape, texture).Run(); }

engine::Image Bake(const Skin& skin, const Shape& shape, std::span<const Paint> paints, int texture) {
    return Baker(skin, shape, paints, texture).Run();
}

}  // namespace game::make
