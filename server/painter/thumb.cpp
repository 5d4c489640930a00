#include "server/painter/thumb.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "server/painter/livery.h"
#include "server/painter/region.h"

using engine::Image, engine::Vec2, engine::Vec3;

namespace game::painter {
namespace {

constexpr std::byte kInside[] = {std::byte(22), std::byte(20), std::byte(20)};
// The picture's size, and how much larger it is drawn before it is shrunk, for smooth edges.
constexpr int kWide = 320, kHigh = 200, kFine = 2;

// Draws a truck, seen from the front, the right and above. A depth buffer decides what is visible.
class Portrait {
public:
    explicit Portrait(const engine::Bounds& box) : middle_(box.centre) {
        Vec2 reach;
        for (int corner = 0; corner < 8; corner++) {
            const Vec3 p{corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f};
            const Vec3 at = Turned(p * box.half);
            reach = {std::max(reach.x, std::fabs(at.x)), std::max(reach.y, std::fabs(at.y))};
        }
        scale_ = 0.47f * std::min(float(picture_.width) / reach.x, float(picture_.height) / reach.y);
        for (std::size_t i = 0; i < depth_.size(); i++) {  // the background is a dark wall that is lighter at the bottom
            const float light = 1 - float(i / std::size_t(picture_.width)) / float(picture_.height);
            const auto shade = [&](float dark, float more) { return std::byte(int(dark + more * light)); };
            std::byte* const to = &picture_.bytes[i * 4];
            to[0] = shade(24, 34), to[1] = shade(19, 27), to[2] = shade(17, 23), to[3] = std::byte(255);
        }
    }

    // `colour` returns the bytes of the texture at a position.
    template <class F> void Draw(const std::array<Vec3, 3>& points, const std::array<Vec3, 3>& normals, F colour) {
        const Vec3 a = Seen(points[0]), b = Seen(points[1]), c = Seen(points[2]);
        const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
        if (std::fabs(area) < 1e-4f) return;
        const auto low = [](float x, float y, float z) { return std::max(0, int(std::floor(std::min({x, y, z})))); };
        const auto high = [](float x, float y, float z, int end) {
            return std::min(end, int(std::ceil(std::max({x, y, z}))) + 1);
        };
        for (int y = low(a.y, b.y, c.y); y < high(a.y, b.y, c.y, picture_.height); y++)
            for (int x = low(a.x, b.x, c.x); x < high(a.x, b.x, c.x, picture_.width); x++) {
                const Vec2 p{float(x) + 0.5f, float(y) + 0.5f};
                const float v = ((p.x - a.x) * (c.y - a.y) - (c.x - a.x) * (p.y - a.y)) / area;
                const float w = ((b.x - a.x) * (p.y - a.y) - (p.x - a.x) * (b.y - a.y)) / area, u = 1 - v - w;
                if (std::min({u, v, w}) < 0) continue;
                const std::size_t at = std::size_t(y) * std::size_t(picture_.width) + std::size_t(x);
                const float depth = u * a.z + v * b.z + w * c.z;
                if (depth <= depth_[at]) continue;
                depth_[at] = depth;
                const Vec3 normal = Normalise(normals[0] * u + normals[1] * v + normals[2] * w);
                const float light = 0.5f + 0.6f * std::max(0.f, Dot(normal, Normalise(Vec3{0.5f, 0.8f, 0.45f})));
                const bool isInside = Turned(normal).z < 0;
                const std::byte* const from = isInside ? kInside : colour(u, v, w);
                for (std::size_t i = 0; i < 3; i++)
                    picture_.bytes[at * 4 + i] = std::byte(std::min(255, int(float(int(from[i])) * light)));
            }
    }

    Image Take() && { return Scaled(picture_, kWide, kHigh); }

private:
    static Vec3 Turned(Vec3 p) {
        static const Vec3 kTo = Normalise(Vec3{0.85f, 0.24f, 0.5f}), kRight = Normalise(Cross(Vec3::Up(), -kTo));
        return {Dot(p, kRight), Dot(p, Cross(-kTo, kRight)), Dot(p, kTo)};
    }
    Vec3 Seen(Vec3 p) const {
        const Vec3 at = Turned(p - middle_) * scale_;
        return {at.x + float(picture_.width) / 2, at.y + float(picture_.height) / 2, at.z};
    }

    Vec3 middle_;
    float scale_ = 1;
    Image picture_{kWide * kFine, kHigh* kFine, engine::Format::Colour, engine::Bytes(kWide* kHigh* kFine* kFine * 4)};
    std::vector<float> depth_ = std::vector<float>(kWide * kHigh * kFine * kFine, -1e9f);
};

// Liveries have no tyres, but a truck needs some in its picture.
void AddTyres(Portrait& portrait, const engine::Bounds& body, float radius) {
    static constexpr std::byte kRubber[] = {std::byte(34), std::byte(31), std::byte(30)},
                               kRim[] = {std::byte(190), std::byte(190), std::byte(195)};
    constexpr int kSides = 28;
    for (const float z : {-0.6f, 0.62f})
        for (const float side : {-1.f, 1.f}) {
            const Vec3 hub{side * body.half.x * 1.25f, body.Min().y - 0.55f * radius, body.centre.z + z * body.half.z};
            const Vec3 out{side, 0, 0}, half = out * (0.4f * radius);
            for (int i = 0; i < kSides; i++) {
                const auto rim = [&](int at, float share) {
                    const float angle = 2 * std::numbers::pi_v<float> * float(at) / kSides;
                    return Vec3{0, std::cos(angle), std::sin(angle)} * (radius * share);
                };
                const auto draw = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 normal, const std::byte* colour) {
                    portrait.Draw({hub + a, hub + b, hub + c}, {normal, normal, normal},
                                  [&](float, float, float) { return colour; });
                };
                const Vec3 a = rim(i, 1), b = rim(i + 1, 1), outwards = Normalise(a + b);
                draw(half, a + half, b + half, out, kRubber);
                draw(half * 1.02f, rim(i, 0.45f) + half * 1.02f, rim(i + 1, 0.45f) + half * 1.02f, out, kRim);
                draw(a - half, a + half, b + half, outwards, kRubber);
                draw(a - half, b + half, b - half, outwards, kRubber);
            }
        }
}

Image OnTruck(const Job& job, const Image& paint) {
    const engine::MeshData shell = ShellOf(job.body);
    const engine::Bounds body = engine::Bounds::Around(shell.points);
    const float radius = 0.34f * body.half.z;
    engine::Bounds all = body;
    all.Include(Vec3{body.centre.x - body.half.x * 1.25f, body.Min().y - 1.55f * radius, body.centre.z});
    all.Include(Vec3{body.centre.x + body.half.x * 1.25f, body.centre.y, body.centre.z});
    Portrait portrait(all);
    AddTyres(portrait, body, radius);
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        const uint32_t* const i = &shell.indices[t];
        portrait.Draw({shell.points[i[0]], shell.points[i[1]], shell.points[i[2]]},
                      {shell.normals[i[0]], shell.normals[i[1]], shell.normals[i[2]]}, [&](float u, float v, float w) {
                          const Vec2 at = shell.uv[i[0]] * u + shell.uv[i[1]] * v + shell.uv[i[2]] * w;
                          const int x = std::clamp(int(at.x * float(paint.width)), 0, paint.width - 1);
                          const int y = std::clamp(int(at.y * float(paint.height)), 0, paint.height - 1);
                          return &paint.bytes[(std::size_t(y) * std::size_t(paint.width) + std::size_t(x)) * 4];
                      });
    }
    return std::move(portrait).Take();
}

}  // namespace

Image ThumbOf(const Job& job, const Image& picture) {
    constexpr int kWidth = 256;
    if (job.kind == "livery") return OnTruck(job, picture);
    if (job.kind == "flag") {
        // The upper half of the picture, which shows the front.
        const auto begin = picture.bytes.end() - std::ptrdiff_t(picture.height / 2) * picture.width * 4;
        Image front{picture.width, picture.height / 2, picture.format, {begin, picture.bytes.end()}};
        // JPEG files have no transparency, so transparent pixels get one colour.
        for (std::size_t i = 0; i < front.bytes.size(); i++)
            if (front.bytes[i | 3] == std::byte()) front.bytes[i] = std::byte(i % 4 == 3 ? 0 : 24);
        return Scaled(front, kWidth, kWidth * 2 / 3);
    }
    if (job.kind == "tyres") {  // shows the side of the tyre that faces outwards
        Image outer{picture.width / 2, picture.height, picture.format, {}};
        for (int y = 0; y < picture.height; y++) {
            const auto row = picture.bytes.begin() + std::ptrdiff_t(y) * picture.width * 4;
            outer.bytes.insert(outer.bytes.end(), row + std::ptrdiff_t(outer.width) * 4,
                               row + std::ptrdiff_t(outer.width) * 8);
        }
        return Scaled(outer, kWidth, kWidth);
    }
    return Scaled(picture, kWidth, std::max(1, kWidth * picture.height / picture.width));
}

}  // namespace game::painter
