#include "game/screens/designer/references/panel_plan.h"

#include <algorithm>
#include <cmath>

#include "content/make/texels.h"

using namespace engine;

namespace game {
namespace {

constexpr int kSize = 1024;       // texels along each side of the plan
constexpr float kMargin = 0.01f;  // the space around each panel
constexpr int kSlit = 12;         // texels: gaps of this width come from steep edges in what is seen from above

struct Panel {
    int id = 0;
    Vec3 normal{};
    Vec2 low{kInfinity, kInfinity}, high{-kInfinity, -kInfinity};  // metres
    Vec2 at{};                                                     // its place on the plan
    float scale = 1;

    bool LiesFlat() const { return normal.y > std::max(std::fabs(normal.x), std::fabs(normal.z)); }

    // To the right and up, as seen by somebody who faces it. What lies flat is read from in front of the truck.
    Vec2 Seen(Vec3 p) const {
        if (LiesFlat()) return {-p.x, -p.z};
        if (std::fabs(normal.x) > std::fabs(normal.z)) return {normal.x > 0 ? p.z : -p.z, p.y};
        return {normal.z > 0 ? -p.x : p.x, p.y};
    }
    Vec2 PlaceOf(Vec3 p) const { return at + (Seen(p) - low) * scale; }
};

class Planner {
public:
    Planner(const MeshData& body, const PanelMap& onTexture) : body_(body), of_(body.indices.size() / 3, -1) {
        for (std::size_t t = 0; t < of_.size(); t++) Sort(t, onTexture);
        for (std::size_t t = 0; t < of_.size(); t++) Measure(t);
        Arrange();
        Draw();
        for (std::size_t t = 0; t < of_.size(); t++) TakeEdge(t);
    }

    PanelPlan Plan(int size) const {
        PanelPlan plan{PanelMap(kSize, kSize, labels_), std::vector<Vec2>(std::size_t(size) * std::size_t(size), {-1, -1})};
        make::ForTexels(body_, size, [&](int x, int y, std::size_t first, Vec3 weights) {
            if (const int panel = of_[first / 3]; panel >= 0)
                plan.places[std::size_t(y) * std::size_t(size) + std::size_t(x)] = Place(panel, first / 3, 0) * weights.x +
                                                                                   Place(panel, first / 3, 1) * weights.y +
                                                                                   Place(panel, first / 3, 2) * weights.z;
        });
        Widen(plan.places, size);
        return plan;
    }

private:
    uint32_t Corner(std::size_t t, std::size_t i) const { return body_.indices[t * 3 + i]; }
    Vec2 Place(int panel, std::size_t t, std::size_t i) const {
        return panels_[std::size_t(panel)].PlaceOf(body_.points[Corner(t, i)]);
    }
    int LabelAt(Vec2 place) const {
        const int x = int(place.x * kSize), y = int(place.y * kSize);
        return std::min(x, y) < 0 || std::max(x, y) >= kSize ? 0 : labels_[std::size_t(y) * kSize + std::size_t(x)];
    }

    void Sort(std::size_t t, const PanelMap& onTexture) {
        Vec2 middle;
        Vec3 normal;
        for (std::size_t i = 0; i < 3; i++)
            middle += body_.uv[Corner(t, i)] * (1 / 3.f), normal += body_.normals[Corner(t, i)];
        const int label = onTexture.At(middle);
        if (!label) return;
        auto panel = std::ranges::find_if(panels_, [&](const Panel& each) { return PanelMap::IsOn(label, each.id); });
        if (panel == panels_.end()) panel = panels_.insert(panel, Panel{label});
        panel->normal += normal;
        of_[t] = int(panel - panels_.begin());
    }

    void Measure(std::size_t t) {
        if (of_[t] < 0) return;
        Panel& panel = panels_[std::size_t(of_[t])];
        for (std::size_t i = 0; i < 3; i++) {
            const Vec2 at = panel.Seen(body_.points[Corner(t, i)]);
            panel.low = {std::min(panel.low.x, at.x), std::min(panel.low.y, at.y)};
            panel.high = {std::max(panel.high.x, at.x), std::max(panel.high.y, at.y)};
        }
    }

    void Arrange() {
        const int columns = std::max(1, int(std::ceil(std::sqrt(float(panels_.size())))));
        const float cell = 1 / float(columns);
        for (int i = 0; i < int(panels_.size()); i++) {
            Panel& panel = panels_[std::size_t(i)];
            const Vec2 size = panel.high - panel.low;
            panel.scale = (cell - 2 * kMargin) / std::max({size.x, size.y, 0.01f});
            panel.at = Vec2{float(i % columns), float(i / columns)} * cell + Vec2{kMargin, kMargin};
        }
    }

    void Draw() {
        labels_.resize(std::size_t(kSize) * kSize);
        MeshData flat;
        std::vector<int> ids;
        for (std::size_t t = 0; t < of_.size(); t++)
            for (std::size_t i = 0; i < 3 && of_[t] >= 0; i++) {
                flat.indices.push_back(uint32_t(flat.uv.size()));
                flat.uv.push_back(Place(of_[t], t, i));
                if (i == 0) ids.push_back(panels_[std::size_t(of_[t])].id);
            }
        make::ForTexels(flat, kSize, [&](int x, int y, std::size_t first, Vec3) {
            labels_[std::size_t(y) * kSize + std::size_t(x)] = uint8_t(ids[first / 3]);
        });
        for (std::size_t i = 0; i < kSize; i++) Close(i * kSize, 1);
        for (std::size_t i = 0; i < kSize; i++) Close(i, kSize);
    }

    // Filters also read texels just outside a piece, which would show as lines through a picture. So each piece grows by
    // two.
    static void Widen(std::vector<Vec2>& places, int size) {
        for (int round = 0; round < 2; round++) {
            const std::vector<Vec2> before = places;
            for (int i = size + 1; i < size * (size - 1) - 1; i++)
                for (const int beside : {i - 1, i + 1, i - size, i + size})
                    if (before[std::size_t(i)].x < 0 && before[std::size_t(beside)].x >= 0)
                        places[std::size_t(i)] = before[std::size_t(beside)];
        }
    }

    // Fills the slits between two texels of one panel.
    void Close(std::size_t from, std::size_t step) {
        int last = -kSlit - 1;
        for (int i = 0; i < kSize; i++) {
            const uint8_t label = labels_[from + std::size_t(i) * step];
            if (!label) continue;
            if (last >= 0 && i - last <= kSlit && labels_[from + std::size_t(last) * step] == label)
                for (int k = last + 1; k < i; k++) labels_[from + std::size_t(k) * step] = label;
            last = i;
        }
    }

    // The flank of a raised bonnet faces sideways, but a picture on the bonnet must run on over it. So it joins the flat
    // panel.
    void TakeEdge(std::size_t t) {
        if (of_[t] < 0 || panels_[std::size_t(of_[t])].LiesFlat()) return;
        for (std::size_t i = 0; i < 3; i++)
            if (body_.normals[Corner(t, i)].y < 0.1f) return;
        for (int panel = 0; panel < int(panels_.size()); panel++) {
            const Vec2 middle = (Place(panel, t, 0) + Place(panel, t, 1) + Place(panel, t, 2)) * (1 / 3.f);
            const Panel& flat = panels_[std::size_t(panel)];
            if (flat.LiesFlat() && LabelAt(middle) == flat.id) return void(of_[t] = panel);
        }
    }

    const MeshData& body_;
    std::vector<int> of_;  // for each triangle, the place of its panel in panels_; -1: none
    std::vector<Panel> panels_;
    std::vector<uint8_t> labels_;
};

}  // namespace

PanelPlan PanelPlan::Of(const MeshData& body, const PanelMap& onTexture, int size) {
    return Planner(body, onTexture).Plan(size);
}

}  // namespace game
