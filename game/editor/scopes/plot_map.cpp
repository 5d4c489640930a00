#include "game/editor/scopes/plot_map.h"

#include <algorithm>
#include <cmath>

#include "game/editor/scopes/plot_data.h"

using namespace engine;

namespace game {

static const std::string kNone;

bool PlotArea::Contains(Vec3 point, float slack) const {
    const Vec3 inside = toLocal.Point(point), half = (size + Vec3::One() * slack) * 0.5f;
    return std::abs(inside.x) <= half.x && std::abs(inside.y) <= half.y && std::abs(inside.z) <= half.z;
}

static const PropertyMap* PlotIn(const SavedEntity& entity) {
    static const std::string kGuid(PlotData::kDataGuid);
    const auto found = entity.propertyMaps.find(kGuid);
    return found == entity.propertyMaps.end() ? nullptr : &found->second;
}

bool IsPlot(const SavedEntity& entity) { return PlotIn(entity); }
bool HasPlots(const WorldTree& tree) { return tree.objects && std::ranges::any_of(tree.objects->entities, &IsPlot); }

PlotMap::PlotMap(const std::map<TreeId, WorldTree>& world, const std::set<std::string>& closed) {
    std::map<std::string, PlotArea> plots;
    for (const auto& [id, tree] : world) {
        if (!HasPlots(tree)) continue;
        const std::vector<Mat4> poses = PosesOf(*tree.objects);
        for (std::size_t i = 0; i < poses.size(); i++) {
            const PropertyMap* const saved = PlotIn(tree.objects->entities[i]);
            if (!saved) continue;
            PlotArea plot = PlotData::AreaOf(*saved);
            plot.position = poses[i].Point({});
            plot.toLocal = Inverse(poses[i]);
            if (!plot.id.empty()) plots.try_emplace(plot.id, std::move(plot));
        }
    }
    for (auto& [id, plot] : plots) isClosed_.push_back(closed.contains(id)), plots_.push_back(std::move(plot));
    counts_.resize(plots_.size());
    for (const auto& [id, tree] : world) Update(tree);
}

// A plot's edge belongs to it, unless another plot begins there.
std::vector<std::size_t> PlotMap::Around(Vec3 position) const {
    std::vector<std::size_t> around;
    for (const float slack : {0.f, PlotArea::kEdge})
        for (std::size_t i = 0; i < plots_.size() && (slack == 0 || around.empty()); i++)
            if (plots_[i].Contains(position, slack)) around.push_back(i);
    return around;
}

void PlotMap::Update(const WorldTree& tree) {
    if (const auto was = standing_.extract(tree.id)) {
        counts_[was.mapped().plots.front()] -= was.mapped().objects;
        isFiled_ = false;
    }
    if (!tree.objects || plots_.empty() || HasPlots(tree)) return;
    Standing now{.plots = Around(tree.Position()), .objects = tree.edit ? tree.objects->EntityCount() : 0};
    if (now.plots.empty()) return;
    counts_[now.plots.front()] += now.objects;
    standing_[tree.id] = std::move(now);
    isFiled_ = false;
}

const std::string& PlotMap::PlotOf(TreeId tree) const {
    const auto found = standing_.find(tree);
    return found == standing_.end() ? kNone : plots_[found->second.plots.front()].id;
}

const std::string& PlotMap::PlotAt(Vec3 position) const {
    const std::vector<std::size_t> around = Around(position);
    return around.empty() ? kNone : plots_[around.front()].id;
}

int PlotMap::CountOn(const std::string& plot) const {
    const auto found = std::ranges::find(plots_, plot, &PlotArea::id);
    return found == plots_.end() ? 0 : counts_[std::size_t(found - plots_.begin())];
}

const std::string& PlotMap::FileOf(TreeId tree) const {
    if (!std::exchange(isFiled_, true)) {
        files_.clear();
        std::vector<int> counts(plots_.size());
        for (const auto& [id, standing] : standing_)
            for (const std::size_t plot : standing.plots) {
                if (isClosed_[plot] || counts[plot] + standing.objects > plots_[plot].maxObjects) continue;
                counts[plot] += standing.objects;
                files_[id] = plot;
                break;
            }
    }
    const auto found = files_.find(tree);
    return found == files_.end() ? kNone : plots_[found->second].id;
}

}  // namespace game
