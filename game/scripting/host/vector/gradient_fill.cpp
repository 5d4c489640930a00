#include "game/scripting/host/vector/gradient_fill.h"

#include <array>
#include <unordered_map>
#include <utility>

#include "game/scripting/host/vector/stroke.h"

namespace game::GradientFill {
namespace {

constexpr int kMostOutlinePoints = 4000;  // the most points in the outline of a fill, however large it is shown
constexpr double kMostBands = 1024;       // the most bands of a triangle: a small gradient that repeats has billions
constexpr double kSplitCost = 4;          // what a split costs, in vertices

struct Sample {
    Vec2d at;
    double t;
};
using Corners = std::array<int, 3>;

struct SampledMesh {
    std::vector<Sample> samples;
    std::vector<Corners> triangles;
};

// The parameter of a radial gradient is not linear over a triangle, so those are halved until it nearly is. Both triangles
// of an edge are split together, so no crack opens.
class Subdivision {
public:
    Subdivision(SampledMesh& mesh, const GradientSampler& sampler) : mesh_(mesh), sampler_(sampler) {
        for (int i = 0; i < int(mesh.triangles.size()); i++) Link(i);
    }

    void Run(double shortestEdge, Effort& effort) {
        const double kept = effort.left * 0.75;  // the rest of the effort is for the bands
        for (std::size_t i = 0; i < mesh_.triangles.size(); i++) {
            if (mesh_.samples.size() >= MaxRadialVertices || effort.left <= kept) break;
            const Corners corners = mesh_.triangles[i];
            if (corners == kRemoved) continue;
            const auto length = [&](int edge) { return (At(corners[edge]) - At(corners[(edge + 1) % 3])).Length(); };
            const int longest = std::ranges::max({0, 1, 2}, {}, length);
            if (length(longest) <= shortestEdge || !IsTooCoarse(corners)) continue;
            Split(corners[longest], corners[(longest + 1) % 3], int(i));
            effort.Spend(kSplitCost);
        }
        std::erase(mesh_.triangles, kRemoved);
    }

private:
    static constexpr Corners kRemoved{-1, -1, -1};
    static uint64_t Key(int u, int v) { return uint64_t(std::min(u, v)) << 32 | uint64_t(std::max(u, v)); }
    Vec2d At(int vertex) const { return mesh_.samples[vertex].at; }

    bool IsTooCoarse(const Corners& corners) const {
        double low = HUGE_VAL, high = -HUGE_VAL;
        const auto color = [&](double t) {
            low = std::min(low, t), high = std::max(high, t);
            return sampler_.ColorOf(t);
        };
        Rgba colors[3];
        for (int i = 0; i < 3; i++) colors[i] = color(mesh_.samples[corners[i]].t);
        bool focusLeft = false, focusRight = false;
        for (int i = 0; i < 3; i++) {
            const Vec2d a = At(corners[i]), b = At(corners[(i + 1) % 3]);
            const double side = (b - a).Cross(sampler_.Focus() - a);
            focusLeft |= side > 0, focusRight |= side < 0;
            if (color(sampler_.ParameterAt((a + b) / 2)).Distance(Rgba::Lerp(colors[i], colors[(i + 1) % 3], 0.5)) >
                ColorError)
                return true;
        }
        const Rgba middle = color(sampler_.ParameterAt((At(corners[0]) + At(corners[1]) + At(corners[2])) / 3));
        const Rgba mean = Rgba::Lerp(Rgba::Lerp(colors[0], colors[1], 0.5), colors[2], 1. / 3);
        return !(focusLeft && focusRight) || middle.Distance(mean) > ColorError ||
               sampler_.NextCrossing(low).value_or(high) < high;
    }

    void Link(int triangle) {
        const Corners& corners = mesh_.triangles[triangle];
        for (int i = 0; i < 3; i++) {
            auto& sides = sides_.try_emplace(Key(corners[i], corners[(i + 1) % 3]), std::array{-1, -1}).first->second;
            sides[sides[0] >= 0 && mesh_.triangles[sides[0]] != kRemoved ? 1 : 0] = triangle;
        }
    }

    void Split(int u, int v, int triangle) {
        const Vec2d middle = (At(u) + At(v)) / 2;
        mesh_.samples.push_back({middle, sampler_.ParameterAt(middle)});
        const auto sides = sides_[Key(u, v)];
        sides_.erase(Key(u, v));
        for (const int side : {triangle, sides[0], sides[1]}) {  // in a stroke more than two may share an edge
            if (side < 0 || mesh_.triangles[side] == kRemoved) continue;
            const Corners whole = std::exchange(mesh_.triangles[side], kRemoved);
            for (const int replaced : {u, v}) {
                std::ranges::replace(mesh_.triangles.emplace_back(whole), replaced, int(mesh_.samples.size()) - 1);
                Link(int(mesh_.triangles.size()) - 1);
            }
        }
    }

    SampledMesh& mesh_;
    const GradientSampler& sampler_;
    std::unordered_map<uint64_t, std::array<int, 2>> sides_;  // the triangles of each edge
};

// Cuts triangles at the stops of the gradient, where its colours have a kink.
class Bands {
public:
    Bands(const SampledMesh& source, const GradientSampler& sampler, GradientMesh& mesh)
        : source_(source), sampler_(sampler), mesh_(mesh), shared_(source.samples.size(), -1) {}

    void Run(double spacing, Effort& effort) {
        for (const Corners& corners : source_.triangles) {
            const auto [low, high] = std::minmax({T(corners[0]), T(corners[1]), T(corners[2])});
            const std::size_t before = mesh_.vertices.size();
            crossings_.clear();
            if (effort.Remains()) FindCrossings(low, high, std::max(spacing, (high - low) / kMostBands));
            if (crossings_.empty()) AddWhole(corners, (low + high) / 2);
            else AddCut(corners, low, high);
            effort.Spend(double(mesh_.vertices.size() - before));
        }
    }

private:
    double T(int vertex) const { return source_.samples[vertex].t; }

    void FindCrossings(double low, double high, double spacing) {
        for (auto next = sampler_.NextCrossing(low); next && *next < high; next = sampler_.NextCrossing(*next + spacing))
            crossings_.push_back(*next);
    }

    void AddWhole(const Corners& corners, double reference) {
        for (const int corner : corners) {
            const Rgba color = sampler_.ColorOf(T(corner), reference);
            int& shared = shared_[corner];
            if (shared < 0 || mesh_.colors[shared].Distance(color) != 0)
                shared = mesh_.Add(source_.samples[corner].at, color);
            mesh_.indices.push_back(shared);
        }
    }

    void AddCut(const Corners& corners, double low, double high) {
        crossings_.push_back(high);
        for (const double next : crossings_) {
            const int first = int(mesh_.vertices.size());
            for (int i = 0; i < 3; i++) AddEdgeInBand(corners[i], corners[(i + 1) % 3], low, next);
            for (int k = first + 1; k + 1 < int(mesh_.vertices.size()); k++)
                mesh_.indices.insert(mesh_.indices.end(), {first, k, k + 1});
            low = next;
        }
    }

    void AddEdgeInBand(int from, int to, double low, double high) {
        const auto add = [&](Vec2d at, double t) { mesh_.Add(at, sampler_.ColorOf(t, (low + high) / 2)); };
        if (T(from) >= low && T(from) <= high) add(source_.samples[from].at, T(from));
        // The points are worked out from the same end, so that both triangles of an edge get the very same points.
        const Sample &a = source_.samples[std::min(from, to)], &b = source_.samples[std::max(from, to)];
        for (const double t : T(from) < T(to) ? std::array{low, high} : std::array{high, low})
            if (t > std::min(a.t, b.t) && t < std::max(a.t, b.t)) add(a.at + (b.at - a.at) * ((t - a.t) / (b.t - a.t)), t);
    }

    const SampledMesh& source_;
    const GradientSampler& sampler_;
    GradientMesh& mesh_;
    std::vector<int> shared_;  // for each sample, a vertex that was made of it
    std::vector<double> crossings_;
};

GradientMesh Colored(const VectorMesh& plain, const GradientSampler& sampler, double pixels, Effort& effort) {
    SampledMesh sampled;
    for (const Vec2d vertex : plain.vertices) sampled.samples.push_back({vertex, sampler.ParameterAt(vertex)});
    for (std::size_t i = 0; i < plain.indices.size(); i += 3)
        sampled.triangles.push_back({plain.indices[i], plain.indices[i + 1], plain.indices[i + 2]});
    if (sampler.IsRadial()) Subdivision(sampled, sampler).Run(MaxEdgePixels / pixels, effort);
    GradientMesh mesh;
    const double spacing = sampler.Slope() / pixels;
    Bands(sampled, sampler, mesh).Run(std::isfinite(spacing) ? spacing : 0, effort);
    return mesh;
}

// A positive width lies outside a ring that runs clockwise.
void AddFringe(GradientMesh& mesh, std::span<const Vec2d> ring, double width, const GradientSampler& sampler,
               Effort& effort) {
    const int first = int(mesh.vertices.size()), count = int(ring.size());
    if (!effort.Spend(2 * count)) return;
    const auto normal = [&](int from) {
        const Vec2d edge = ring[(from + 1) % count] - ring[from % count];
        return edge.Length() < 1e-12 ? Vec2d() : edge.Normal() / -edge.Length();
    };
    for (int k = 0; k < count; k++) {
        Vec2d offset = normal(k);
        if (const Vec2d sum = normal(k + count - 1) + offset; sum.Length() > 1e-9)
            offset = sum / sum.Length() / std::max(0.5, offset.Dot(sum) / sum.Length());
        for (const Vec2d point : {ring[k], ring[k] + offset * width})
            mesh.Add(point, sampler.ColorOf(sampler.ParameterAt(point)));
        mesh.colors.back().a = 0;
        const int here = first + 2 * k, next = first + 2 * ((k + 1) % count);
        mesh.indices.insert(mesh.indices.end(), {here, next, next + 1, here, next + 1, here + 1});
    }
}

double LargestStretch(const Affine& m) {
    const double sum = m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d, determinant = m.Determinant();
    return std::sqrt((sum + std::sqrt(std::max(0., sum * sum - 4 * determinant * determinant))) / 2);
}

}  // namespace

std::optional<Rgba> ColorAt(const SvgPaint& paint, double x, double y) {
    const auto sampler = GradientSampler::Of(paint);
    return sampler ? std::optional(sampler->ColorOf(sampler->ParameterAt({x, y}))) : std::nullopt;
}

std::optional<GradientMesh> Build(const SvgShape& shape, const Affine& view, double pixels, Effort& effort) {
    const auto sampler = GradientSampler::Of(shape.fill, view);
    if (!sampler || !(pixels > 0)) return {};
    const std::vector<Polyline> contours = VectorTessellation::FlattenWithin(
        Transformed(shape.commands, view), CurveTolerancePixels / pixels, kMostOutlinePoints);
    GradientMesh mesh =
        Colored(VectorTessellation::Triangulate(contours, INT_MAX, effort).value(), *sampler, pixels, effort);
    for (const VectorTessellation::Ring& ring : VectorTessellation::Rings(contours))
        AddFringe(mesh, ring.points, (ring.RunsBackwards() ? -FringePixels : FringePixels) / pixels, *sampler, effort);
    return mesh;
}

// The stroke is built in the shape's own frame, where its pen is round.
std::optional<GradientMesh> BuildStroke(const SvgShape& shape, const Affine& view, double pixels,
                                        std::optional<double> width, Effort& effort) {
    const auto sampler = GradientSampler::Of(shape.stroke, view);
    if (!sampler || !(pixels > 0) || !IsInvertible(shape.transform)) return {};
    const Outline own = Transformed(shape.commands, shape.transform.Inverse());
    if (!IsWithin(own, 1e100)) return {};
    const Affine toView = view.Times(shape.transform);
    StrokeMesh stroke = VectorStroke::Build(
        own, width.value_or(shape.strokeWidth) / std::sqrt(std::abs(shape.transform.Determinant())), shape.lineCap,
        shape.lineJoin, shape.miterLimit, CurveTolerancePixels / (LargestStretch(toView) * pixels), effort);
    for (Vec2d& vertex : stroke.vertices) vertex = toView.Point(vertex);
    GradientMesh mesh = Colored(stroke, *sampler, pixels, effort);
    for (std::vector<Vec2d>& outline : stroke.outlines) {
        for (Vec2d& point : outline) point = toView.Point(point);
        AddFringe(mesh, outline, (toView.Determinant() > 0 ? -FringePixels : FringePixels) / pixels, *sampler, effort);
    }
    return mesh;
}

}  // namespace game::GradientFill
