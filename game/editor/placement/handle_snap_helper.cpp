#include "game/editor/placement/handle_snap_helper.h"

#include "engine/scene/transform.h"
#include "game/editor/transformation/transformation_utils.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;

namespace game {
namespace {

using TransformationUtils::RotateAround;

// how much larger the dots of dragged points are, which is also their reach on the screen
constexpr float kSelectedSize = 1.25f;
constexpr float kMostGrowth = 0.22f;  // how much a dot grows when another one comes near

struct SelectedPointCache {
    Vec3 worldPoint;
    Vec2 screenPoint;
    float worldRadius, screenSize;  // how far it attracts others, in the world and on the screen
};

List<SelectedPointCache> GetSelectedPointsData(const SnapPointProvider& selected, const Camera& camera,
                                               const SnapPointGizmos& gizmo) {
    List<SelectedPointCache> points;
    for (int i = 0; i < selected.Count(); i++) {
        const Vec3 world = selected.GetSnapPositionWorld(i), screen = camera.ToScreen(world);
        points.push_back({world, Flat(screen), Distance(camera.GetTransform().Position(), world) / 20,
                          gizmo.GetScreenSize(screen.z) * kSelectedSize});
    }
    return points;
}

// The distance of two points, where 1 is as far as the dragged one reaches.
struct Gap {
    float world, screen;

    Gap(const SelectedPointCache& from, Vec3 point, Vec2 onScreen)
        : world(Distance(point, from.worldPoint) / from.worldRadius),
          screen(Distance(onScreen, from.screenPoint) / from.screenSize) {}

    float Score() const {
        const float near = world < 1 ? 1 - world : 0, seen = screen < 1 ? 1 - screen : 0;
        return 2 * near + seen * seen;
    }
    float Highlight() const {  // 0: too far to be shown
        if (!(world < 5 || screen < 3)) return 0;
        return 1 + kMostGrowth * std::max(1 - Clamp01((world - 1) / 4), 1 - Clamp01((screen - 1) / 2));
    }
};

struct Candidate {
    const SnapPointCache* cache = nullptr;
    int index = -1, selectedIndex = -1;
    Vec3 screen = {};
    float score = 0, highlight = 0;
};

Candidate Judge(const SnapPointCache& cache, int index, std::span<const SelectedPointCache> dragged, const Camera& camera) {
    const Vec3 point = cache.worldSpacePoints[std::size_t(index)];
    Candidate candidate{.cache = &cache, .index = index, .screen = camera.ToScreen(point)};
    if (candidate.screen.z < 0 || !IsOnScreen(Flat(candidate.screen))) return candidate;
    for (std::size_t i = 0; i < dragged.size(); i++) {
        const Gap gap(dragged[i], point, Flat(candidate.screen));
        candidate.highlight = std::max(candidate.highlight, gap.Highlight());
        if (gap.Score() > candidate.score) candidate.score = gap.Score(), candidate.selectedIndex = int(i);
    }
    return candidate;
}

}  // namespace

void SnappedData::Apply(Transform& transform) const {
    transform.SetPosition(transform.Position() + positionDelta);
    RotateAround(transform, pivot, rotation);
}

void SnappedData::Remove(Transform& transform) const {
    RotateAround(transform, pivot, Inverse(rotation));
    transform.SetPosition(transform.Position() - positionDelta);
}

namespace HandleSnapHelper {

SnappedData SnappingResult::Correction() const {
    return {targetNodePoint - selectedNodePoint, targetNodePoint, targetNodeRotation * Inverse(selectedNodeRotation)};
}

std::vector<SnapPointCache> CaptureProviders(const std::function<bool(const SnapPointProvider&)>& filter) {
    std::vector<SnapPointCache> caches;
    for (const SnapPointProvider* provider : SnapPointProvider::All())
        if (filter(*provider)) caches.push_back(SnapPointCache::CaptureWorldPoints(provider));
    return caches;
}

std::optional<SnappingResult> FindBestSnapPoint(const Camera& camera, std::span<const SnapPointCache> others,
                                                const SnapPointProvider& selected, SnapPointGizmos& gizmo) {
    const List<SelectedPointCache> dragged = GetSelectedPointsData(selected, camera, gizmo);
    gizmo.Clear();
    Candidate best;
    for (const SnapPointCache& cache : others) {
        if (cache.providerID == selected.InstanceId()) continue;
        for (int index = 0; index < std::ssize(cache.worldSpacePoints); index++) {
            Candidate loser = Judge(cache, index, dragged, camera);
            if (loser.score > best.score) std::swap(loser, best);
            if (loser.highlight > 0) gizmo.AddPoint(loser.screen, loser.highlight, SnapPointGizmos::Style::Regular);
        }
    }

    const SnapPointProvider* target = best.cache ? best.cache->Provider() : nullptr;
    if (!target) return {};
    return SnappingResult{.selected = &selected,
                          .target = target,
                          .selectedNodeIndex = best.selectedIndex,
                          .targetNodeIndex = best.index,
                          .selectedNodePoint = selected.GetSnapPositionWorld(best.selectedIndex),
                          .targetNodePoint = best.cache->worldSpacePoints[std::size_t(best.index)],
                          .selectedNodeRotation = selected.GetSnapRotationWorld(best.selectedIndex),
                          .targetNodeRotation = target->GetSnapRotationWorld(best.index) * Quat::AngleAxis(180, Vec3::Up())};
}

void AddVisualPointsForSelected(const Camera& camera, SnapPointGizmos& gizmo, const SnapPointProvider& selected,
                                int activeIndex) {
    using enum SnapPointGizmos::Style;
    for (int i = 0; i < selected.Count(); i++)
        gizmo.AddPoint(camera.ToScreen(selected.GetSnapPositionWorld(i)), kSelectedSize,
                       i == activeIndex ? Active : Selected);
}

std::optional<SnappedData> Snap(const Camera& camera, std::span<const SnapPointCache> others,
                                const SnapPointProvider& selected, SnapPointGizmos& gizmo,
                                std::span<const Ref<SceneObject>> dragged) {
    const std::optional<SnappingResult> match = FindBestSnapPoint(camera, others, selected, gizmo);
    const std::optional<SnappedData> snap = match.transform(&SnappingResult::Correction);
    for (const Ref<SceneObject>& object : dragged)
        if (snap && object) snap->Apply(object->GetTransform());
    AddVisualPointsForSelected(camera, gizmo, selected, match ? match->selectedNodeIndex : -1);
    return snap;
}

}  // namespace HandleSnapHelper
}  // namespace game
