#include "game/driving/soft_bodies/soft_body_lattice.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/core/threads.h"
#include "engine/types/type.h"
#include "game/driving/soft_bodies/grid.h"

using namespace engine;

namespace game {
namespace {

Vec3 Across(Vec3 e1, Vec3 e2) {
    const Vec3 normal = Cross(e1, e2);
    return Dot(normal, normal) > 1e-30f ? normal / Length(normal) : Vec3::Up();
}

// How much of each of three vectors makes up a fourth.
Vec3 Solve(Vec3 e1, Vec3 e2, Vec3 e3, Vec3 target) {
    const float determinant = Dot(e1, Cross(e2, e3));
    if (std::abs(determinant) < 1e-12f) return {};
    return Vec3{Dot(target, Cross(e2, e3)), Dot(e1, Cross(target, e3)), Dot(e1, Cross(e2, target))} / determinant;
}

}  // namespace

// ---- Building

bool SoftBodyLattice::Build(std::span<const Vec3> cloud, const Tuning& wanted) {
    *this = {};
    tuning_ = wanted;
    if (cloud.size() < 4 || tuning_.nodeSpacing <= 0.001f) return false;
    const float diagonal = PlaceNodes(cloud);
    for (int a = 0; a < NodeCount(); a++)
        for (int b = a + 1; b < NodeCount(); b++) {
            const float length = Distance(nodes_[a].rest, nodes_[b].rest);
            if (length > diagonal * std::max(tuning_.bracing, 1.f) || nodes_[a].invMass + nodes_[b].invMass == 0) continue;
            beams_.push_back({a, b, length, length, length / std::max(diagonal, 0.0001f) * tuning_.compliance});
        }
    budgetPerNode_ = std::max(diagonal * tuning_.maxDeform, 0.001f);
    if (nodes_.size() < 4 || beams_.empty()) *this = {};
    return Built();
}

// Places a node in each cell that holds corners, at their mean.
float SoftBodyLattice::PlaceNodes(std::span<const Vec3> cloud) {
    constexpr int kMostCells = 12;
    const Bounds box = Bounds::Around(cloud);
    const auto cells = [&](float half) {
        return std::clamp(TruncateToInt(std::ceil(2 * half / tuning_.nodeSpacing)), 1, kMostCells);
    };
    const Grid grid{box, cells(box.half.x), cells(box.half.y), cells(box.half.z)};
    const int pinned = std::clamp(tuning_.pinLayers, 0, grid.y - 1);
    const std::vector<std::vector<Vec3>> sorted = grid.Sort(cloud);
    const auto filled = float(std::ranges::count_if(sorted, [](const auto& inside) { return !inside.empty(); }));
    for (int cell = 0; cell < int(sorted.size()); cell++) {
        if (sorted[cell].empty()) continue;
        Vec3 mean;
        for (const Vec3 corner : sorted[cell]) mean += corner / float(sorted[cell].size());
        const bool free = cell / grid.x % grid.y >= pinned;
        nodes_.push_back({mean, mean, mean, mean, mean, {}, free ? filled / std::max(tuning_.totalMass, 1.f) : 0});
    }
    return Length(grid.CellSize());
}

int SoftBodyLattice::PinnedCount() const { return int(std::ranges::count(nodes_, 0.f, &Node::invMass)); }

void SoftBodyLattice::Reset() {
    for (Node& node : nodes_) node = {node.rest, node.rest, node.rest, node.rest, node.rest, {}, node.invMass};
    for (Beam& beam : beams_) beam = {beam.a, beam.b, beam.rest0, beam.rest0, beam.compliance};
    moving_ = Built();
}

// ---- Stepping

void SoftBodyLattice::Step(float seconds, Vec3 gravity) {
    if (seconds <= 0) return;
    const float kept = std::exp(-tuning_.drag * seconds);
    for (Node& node : nodes_) {
        node.pred = node.cur;
        if (node.invMass == 0) continue;
        node.pred += (node.cur - node.prev) * kept + (node.impulse * node.invMass + gravity * seconds) * seconds;
        node.impulse = {};
    }
    if (tuning_.beamDamping > 0) DampBeams();
    SolveBeams(seconds);
    YieldBeams(seconds);
    moving_ = false;
    for (Node& node : nodes_) {
        node.prev = std::exchange(node.cur, node.pred);
        moving_ |= Distance(node.prev, node.cur) > 0.0001f;
    }
}

void SoftBodyLattice::DampBeams() {
    for (const Beam& beam : beams_) {
        if (beam.broken) continue;
        Node &a = nodes_[beam.a], &b = nodes_[beam.b];
        const Vec3 along = Normalise(a.pred - b.pred);
        const float apart = Dot(along, (a.pred - a.cur) - (b.pred - b.cur));
        const Vec3 change = along * (tuning_.beamDamping * apart / (a.invMass + b.invMass));
        a.pred -= change * a.invMass;
        b.pred += change * b.invMass;
    }
}

// Position-based, with compliance: as stiff as tuned, however many passes there are.
void SoftBodyLattice::SolveBeams(float seconds) {
    for (Beam& beam : beams_) beam.lambda = 0;
    for (int pass = 0; pass < std::max(tuning_.iterations, 1); pass++)
        for (Beam& beam : beams_) {
            Node &a = nodes_[beam.a], &b = nodes_[beam.b];
            const float length = Distance(a.pred, b.pred), soft = beam.compliance / (seconds * seconds);
            if (beam.broken || length < 1e-6f) continue;
            const float pull = -(length - beam.rest + soft * beam.lambda) / (a.invMass + b.invMass + soft);
            const Vec3 change = (a.pred - b.pred) * (pull / length);
            beam.lambda += pull;
            a.pred += change * a.invMass;
            b.pred -= change * b.invMass;
        }
}

void SoftBodyLattice::YieldBeams(float seconds) {
    for (Beam& beam : beams_) {
        const float length = Distance(nodes_[beam.a].pred, nodes_[beam.b].pred);
        if (beam.broken || length < 0.0001f || beam.rest < 0.0001f) continue;
        const float strain = (length - beam.rest) / beam.rest, excess = std::abs(strain) - tuning_.yieldStrain;
        beam.broken = std::abs(strain) > tuning_.breakStrain;
        if (beam.broken || excess <= 0) continue;
        beam.rest += beam.rest * std::copysign(excess, strain) * tuning_.yieldRate * seconds;
        beam.rest = std::clamp(beam.rest, beam.rest0 * (1 - tuning_.maxDeform), beam.rest0 * (1 + tuning_.maxDeform));
    }
}

// ---- Places

int SoftBodyLattice::Nearest(Vec3 point, int skipA, int skipB) const {
    int nearest = -1;
    float least = kInfinity;
    for (int i = 0; i < NodeCount(); i++) {
        const Vec3 away = nodes_[i].rest - point;
        if (i != skipA && i != skipB && Dot(away, away) < least) nearest = i, least = Dot(away, away);
    }
    return nearest;
}

// The nearest node that is far enough from the line between a and b, or else any other node.
int SoftBodyLattice::Perpendicular(Vec3 point, int a, int b) const {
    const Vec3 line = Normalise(nodes_[b].rest - nodes_[a].rest);
    int nearest = a && b ? 0 : a != 1 && b != 1 ? 1 : 2;
    float least = kInfinity;
    for (int i = 0; i < NodeCount(); i++) {
        const float away = Distance(nodes_[i].rest, point);
        if (i == a || i == b || away >= least) continue;
        if (std::abs(Dot(line, Normalise(nodes_[i].rest - nodes_[a].rest))) <= 0.70710677f) nearest = i, least = away;
    }
    return nearest;
}

std::array<SoftBodyLattice::Weight, 3> SoftBodyLattice::Weights(Vec3 point) const {
    const int a = Nearest(point), b = Nearest(point, a), c = Nearest(point, a, b);
    if (c < 0) return {{{0, 1}, {0, 0}, {0, 0}}};  // the point's coordinates are NaN
    std::array<Weight, 3> weights{{{a, 0}, {b, 0}, {c, 0}}};
    float sum = 0;
    for (Weight& weight : weights) sum += weight.share = 1 / (Distance(nodes_[weight.node].cur, point) + 0.05f);
    for (Weight& weight : weights) weight.share /= sum;
    return weights;
}

void SoftBodyLattice::AddImpulse(Vec3 point, Vec3 impulse) {
    if (!Built()) return;
    for (const auto [node, share] : Weights(point))
        if (nodes_[node].invMass > 0) nodes_[node].impulse += impulse * share;
}

float SoftBodyLattice::Crush01(Vec3 point) const {
    if (!Built()) return 0;
    float moved = 0;
    for (const auto [node, share] : Weights(point)) moved += Distance(nodes_[node].rest, nodes_[node].cur) * share;
    return moved < budgetPerNode_ ? moved / budgetPerNode_ : 1;
}

// ---- The shape, as other players get it

using Offset = std::array<int16_t, 3>;  // millimetres

Bytes SoftBodyLattice::Shape() const {
    std::vector<Offset> offsets;
    for (const Node& node : nodes_) {
        const auto far = [](float metres) { return int16_t(std::clamp(RoundToInt(metres * 1000), -32767, 32767)); };
        const Vec3 moved = node.cur - node.rest;
        offsets.push_back({far(moved.x), far(moved.y), far(moved.z)});
    }
    const Span bytes = std::as_bytes(std::span(offsets));
    return {bytes.begin(), bytes.end()};
}

bool SoftBodyLattice::TakeShape(Span shape) {
    if (!Built() || shape.size() != nodes_.size() * sizeof(Offset)) return false;
    for (std::size_t i = 0; i < nodes_.size(); i++) {
        Offset moved;
        std::memcpy(&moved, &shape[i * sizeof moved], sizeof moved);
        Node& node = nodes_[i];
        const Vec3 place = node.rest + Vec3{float(moved[0]), float(moved[1]), float(moved[2])} / 1000;
        if (node.invMass > 0) node = {node.rest, place, place, place, place, {}, node.invMass};
    }
    for (Beam& beam : beams_) {
        const float length = Distance(nodes_[beam.a].cur, nodes_[beam.b].cur);
        beam.rest = std::clamp(length, beam.rest0 * (1 - tuning_.maxDeform), beam.rest0 * (1 + tuning_.maxDeform));
    }
    return true;
}

void SoftBodyLattice::MarkColliderPose() {
    for (Node& node : nodes_) node.reference = node.cur;
}

Vec3 SoftBodyLattice::SurfaceOffset(Vec3 point) const {
    Vec3 offset;
    if (Built())
        for (const auto [node, share] : Weights(point)) offset += (nodes_[node].cur - nodes_[node].reference) * share;
    return offset;
}

// ---- Skins

int SoftBodyLattice::AddSkin(std::span<const Vec3> vertices, const Mat4& toLattice, float deformScale) {
    if (!Built() || vertices.empty()) return -1;
    Skin& skin = skins_.emplace_back(std::vector<Bound>(), deformScale);
    for (const Vec3 vertex : vertices) {
        const Vec3 point = toLattice.Point(vertex);
        const int a = Nearest(point), b = Nearest(point, a), c = Perpendicular(point, a, b);
        const Vec3 e1 = nodes_[b].rest - nodes_[a].rest, e2 = nodes_[c].rest - nodes_[a].rest;
        skin.corners.push_back({a, b, c, Solve(e1, e2, Across(e1, e2), point - nodes_[a].rest), vertex});
    }
    return int(skins_.size()) - 1;
}

void SoftBodyLattice::WriteSkin(int handle, std::span<Vec3> into, const Mat4& fromLattice) const {
    if (handle < 0 || handle >= int(skins_.size())) return;
    const Skin& skin = skins_[handle];
    Parallel::For(int(std::min(into.size(), skin.corners.size())), 256, [&](int begin, int end) {
        for (int i = begin; i < end; i++) {
            const Bound& corner = skin.corners[i];
            const Vec3 origin = nodes_[corner.refNode].cur;
            const Vec3 e1 = nodes_[corner.nxNode].cur - origin, e2 = nodes_[corner.nyNode].cur - origin;
            const Vec3 point = origin + e1 * corner.coords.x + e2 * corner.coords.y + Across(e1, e2) * corner.coords.z;
            into[i] = corner.bindLocal + (fromLattice.Point(point) - corner.bindLocal) * skin.deformScale;
        }
    });
}

void Describe(Type<SoftBodyLattice::Tuning>& t) {
    using Tuning = SoftBodyLattice::Tuning;
    t.Name("SoftBodyLattice.Tuning").Storable();
    t.Field("nodeSpacing", &Tuning::nodeSpacing);
    t.Field("compliance", &Tuning::compliance);
    t.Field("beamDamping", &Tuning::beamDamping);
    t.Field("drag", &Tuning::drag);
    t.Field("yieldStrain", &Tuning::yieldStrain);
    t.Field("yieldRate", &Tuning::yieldRate);
    t.Field("maxDeform", &Tuning::maxDeform);
    t.Field("breakStrain", &Tuning::breakStrain);
    t.Field("totalMass", &Tuning::totalMass);
    t.Field("iterations", &Tuning::iterations);
    t.Field("pinLayers", &Tuning::pinLayers);
    t.Field("bracing", &Tuning::bracing);
}

}  // namespace game
