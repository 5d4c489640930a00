#include "content/make/body/contour.h"

#include <array>

// Dual contouring: each cell that the surface passes through gets one point, where the planes meet that touch the surface
// on the cell's edges. Each edge that passes through the surface joins the points of its four cells.
namespace game::make {
namespace {

constexpr int kBlock = 4;  // cells on each side of a block that is skipped at once if the surface is far

// A crossing of the surface with a cell's edge.
struct Crossing {
    Vec3 point, normal;
    uint8_t kind = 0;
    bool there = false;
};

class Tracer {
public:
    explicit Tracer(const Contour& c) : c_(c), h_(c.cell) {
        // The first cells are centred on the middle plane, so that their points lie on it.
        low_ = {-h_ / 2, c.box.Min().y, c.box.Min().z};
        const Vec3 size = c.box.Max() - low_;
        for (int axis = 0; axis < 3; axis++) count_[axis] = int(std::ceil((&size.x)[axis] / h_)) / kBlock * kBlock + kBlock;
        values_.assign(std::size_t(count_[0] + 1) * (count_[1] + 1) * (count_[2] + 1), 1.f);
        points_.assign(values_.size(), -1);
    }

    Surface Trace() {
        Sample();
        FindCrossings();
        PlacePoints();
        JoinPoints();
        AddOtherSide();
        return std::move(out_);
    }

private:
    using Cell = std::array<int, 3>;

    std::size_t At(Cell c) const { return (std::size_t(c[2]) * (count_[1] + 1) + c[1]) * (count_[0] + 1) + c[0]; }
    Vec3 Place(Cell c) const { return low_ + Vec3{c[0] * h_, c[1] * h_, c[2] * h_}; }

    template <class Visit> void ForCells(Visit visit) const {
        for (int z = 0; z < count_[2]; z++)
            for (int y = 0; y < count_[1]; y++)
                for (int x = 0; x < count_[0]; x++) visit(Cell{x, y, z});
    }

    // Far from the surface only the sign counts. Blended and stretched solids tell distances a little wrong: hence 1.3.
    void Sample() {
        const float far = kBlock * h_ * 0.87f * 1.3f;
        for (int z = 0; z <= count_[2]; z += kBlock)
            for (int y = 0; y <= count_[1]; y += kBlock)
                for (int x = 0; x <= count_[0]; x += kBlock) {
                    const Vec3 middle = Place({x, y, z}) + Vec3::One() * (h_ * (kBlock - 1) / 2);
                    const float rough = c_.distance(middle);
                    for (int k = z; k < std::min(z + kBlock, count_[2] + 1); k++)
                        for (int j = y; j < std::min(y + kBlock, count_[1] + 1); j++)
                            for (int i = x; i < std::min(x + kBlock, count_[0] + 1); i++) {
                                const Cell c{i, j, k};
                                values_[At(c)] = std::fabs(rough) > far ? rough : c_.distance(Place(c));
                            }
                }
    }

    void FindCrossings() {
        for (auto& list : crossings_) list.resize(values_.size());
        for (int axis = 0; axis < 3; axis++)
            for (int z = 0; z <= count_[2]; z++)
                for (int y = 0; y <= count_[1]; y++)
                    for (int x = 0; x <= count_[0]; x++) {
                        const Cell from{x, y, z};
                        Cell to = from;
                        if (++to[axis] > count_[axis]) continue;
                        if ((values_[At(from)] < 0) != (values_[At(to)] < 0)) crossings_[axis][At(from)] = Find(from, to);
                    }
    }

    Crossing Find(Cell from, Cell to) const {
        Vec3 a = Place(from), b = Place(to);
        float fa = values_[At(from)], fb = values_[At(to)];
        for (int i = 0; i < 5; i++) {  // distances may not be even near an edge, so each step stays inside the interval
            const float t = std::clamp(fa / (fa - fb), 0.1f, 0.9f);
            const Vec3 p = a + (b - a) * t;
            const float f = c_.distance(p);
            if ((f < 0) == (fa < 0)) a = p, fa = f;
            else b = p, fb = f;
        }
        const Vec3 p = a + (b - a) * (fa / (fa - fb + (fa == fb)));
        return {p, Normal(p), c_.kindAt(p), true};
    }

    Vec3 Normal(Vec3 p) const {
        constexpr float e = 0.003f;
        return Normalise(Vec3{c_.distance(p + Vec3{e, 0, 0}) - c_.distance(p - Vec3{e, 0, 0}),
                              c_.distance(p + Vec3{0, e, 0}) - c_.distance(p - Vec3{0, e, 0}),
                              c_.distance(p + Vec3{0, 0, e}) - c_.distance(p - Vec3{0, 0, e})});
    }

    void PlacePoints() {
        ForCells([&](Cell c) {
            std::array<Crossing, 12> found;
            int count = 0;
            for (int axis = 0; axis < 3; axis++)
                for (int edge = 0; edge < 4; edge++) {
                    Cell from = c;
                    from[(axis + 1) % 3] += edge & 1;
                    from[(axis + 2) % 3] += edge >> 1;
                    const Crossing& crossing = crossings_[axis][At(from)];
                    if (crossing.there) found[count++] = crossing;
                }
            if (count == 0) return;
            points_[At(c)] = int(out_.points.size());
            Vec3 p = Meet(std::span(found).first(count), Place(c));
            if (c[0] == 0) p.x = 0;
            out_.points.push_back(p);
        });
    }

    // The point nearest to all planes, in the least squares; a little pull to the middle keeps it in place on flat ground.
    Vec3 Meet(std::span<const Crossing> found, Vec3 corner) const {
        Vec3 middle;
        for (const Crossing& f : found) middle += f.point * (1.f / float(found.size()));
        constexpr double kPull = 0.02;
        double m[3][4] = {{kPull, 0, 0, 0}, {0, kPull, 0, 0}, {0, 0, kPull, 0}};
        for (const Crossing& f : found) {
            const double n[3] = {f.normal.x, f.normal.y, f.normal.z}, off = Dot(f.normal, f.point - middle);
            for (int r = 0; r < 3; r++) {
                for (int c = 0; c < 3; c++) m[r][c] += n[r] * n[c];
                m[r][3] += n[r] * off;
            }
        }
        for (int c = 0; c < 3; c++)  // the matrix is positive: no search for a pivot
            for (int r = 0; r < 3; r++) {
                if (r == c) continue;
                const double share = m[r][c] / m[c][c];
                for (int k = c; k < 4; k++) m[r][k] -= share * m[c][k];
            }
        const Vec3 p = middle + Vec3{float(m[0][3] / m[0][0]), float(m[1][3] / m[1][1]), float(m[2][3] / m[2][2])};
        const float out = h_ * 0.1f;  // metres by which a point may leave its cell
        return {std::clamp(p.x, corner.x - out, corner.x + h_ + out), std::clamp(p.y, corner.y - out, corner.y + h_ + out),
                std::clamp(p.z, corner.z - out, corner.z + h_ + out)};
    }

    void JoinPoints() {
        for (int axis = 0; axis < 3; axis++) {
            const int u = (axis + 1) % 3, v = (axis + 2) % 3;
            ForCells([&](Cell c) {
                if (c[u] == 0 || c[v] == 0) return;
                const Crossing& crossing = crossings_[axis][At(c)];
                if (!crossing.there || crossing.kind == Contour::kDropped) return;
                Cell around[4] = {c, c, c, c};
                around[1][u]--, around[2][u]--, around[2][v]--, around[3][v]--;
                std::array<uint32_t, 4> quad;
                for (int i = 0; i < 4; i++) quad[i] = uint32_t(points_[At(around[i])]);
                if (values_[At(c)] >= 0) std::swap(quad[1], quad[3]);  // so that it looks outwards
                AddQuad(quad, crossing.kind);
            });
        }
    }

    void AddQuad(const std::array<uint32_t, 4>& q, uint8_t kind) {
        const auto& p = out_.points;
        // Cuts the quad along its shorter diagonal
        const bool cut = Distance(p[q[0]], p[q[2]]) < Distance(p[q[1]], p[q[3]]);
        const std::array<uint32_t, 6> two = cut ? std::array<uint32_t, 6>{q[0], q[1], q[2], q[0], q[2], q[3]}
                                                : std::array<uint32_t, 6>{q[1], q[2], q[3], q[1], q[3], q[0]};
        out_.triangles.insert(out_.triangles.end(), two.begin(), two.end());
        out_.kinds.insert(out_.kinds.end(), 2, kind);
    }

    void AddOtherSide() {
        std::vector<uint32_t> other(out_.points.size());
        const std::size_t points = out_.points.size(), triangles = out_.triangles.size();
        for (std::size_t i = 0; i < points; i++) {
            const Vec3 p = out_.points[i];
            other[i] = p.x == 0 ? uint32_t(i) : uint32_t(out_.points.size());
            if (p.x != 0) out_.points.push_back({-p.x, p.y, p.z});
        }
        for (std::size_t i = 0; i < triangles; i += 3)
            for (const std::size_t corner : {0, 2, 1}) out_.triangles.push_back(other[out_.triangles[i + corner]]);
        const std::vector<uint8_t> kinds = out_.kinds;
        out_.kinds.insert(out_.kinds.end(), kinds.begin(), kinds.end());
    }

    const Contour& c_;
    float h_;
    Vec3 low_;
    Cell count_;
    std::vector<float> values_;                       // at the corners of cells
    std::vector<int> points_;                         // for each cell, the number of its point; -1: none
    std::array<std::vector<Crossing>, 3> crossings_;  // on the edge from a corner along x, y and z
    Surface out_;
};

}  // namespace

Surface Contour::Trace() const { return Tracer(*this).Trace(); }

}  // namespace game::make
