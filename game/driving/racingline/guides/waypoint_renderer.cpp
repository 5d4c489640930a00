#include "game/driving/racingline/guides/waypoint_renderer.h"

#include "engine/assets/assets.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

constexpr float TRACK_WIDTH = 5, FADE_OFFSET = 2, START_FADE = 4, MAX_TANGENT = 40, UP_OFFSET = 0.2f;
constexpr float MIN_SUB_PATH_INTERPOLATION = 0.3f, MAX_SUB_PATH_INTERPOLATION = 3;
constexpr float kFarOff = 25;  // metres from the line: from here on the guide is at its coarsest

static const Property kAlpha{"_Alpha"}, kLength{"_Length"}, kGuideLength{"_GuideLength"}, kFadeLookAhead{"_FadeLookAhead"};

WaypointRenderer& WaypointRenderer::Create(std::span<const Paths::Point> points, float lineWidth, float interpDistance,
                                           HeightMap heightMap, bool loop) {
    const auto& entity = Assets::Instantiate<WaypointRendererEntity>("Waypoint");
    SceneObject& object = entity.GetObject();
    object.SetName("WaypointEntity");
    auto& ribbon = object.Add<WaypointRenderer>();
    ribbon.lineWidth_ = lineWidth;
    ribbon.heightMap_ = std::move(heightMap);
    ribbon.linePath_.emplace(points, loop, interpDistance);
    ribbon.mesh_ = &Mesh::Create("Waypoints");
    ribbon.material_ = &entity.arrowMaterial->Copy();
    object.Add<MeshFilter>().SetSharedMesh(ribbon.mesh_.Get());
    object.Add<MeshRenderer>().SetSharedMaterial(ribbon.material_.Get());
    ribbon.SetAlpha(1);
    return ribbon;
}

void WaypointRenderer::OnDestroy() {
    Destroy(mesh_.Get());
    Destroy(material_.Get());
}

void WaypointRenderer::SetAlpha(float alpha) { material_->Set(kAlpha, alpha); }

void WaypointRenderer::RegenerateTrack() {
    BeginRibbon();
    AddMeshValues(*linePath_, 0, int(linePath_->InterpPoints().size()) - 1);
    EndRibbon();
}

void WaypointRenderer::RegenerateGuidePath(Vec3 target, float lookAheadDistance, float connectionLookAheadDistance,
                                           float currentProgress, float maxProgress) {
    const Path::PathResult now = linePath_->GetPointOnSpline(currentProgress),
                           best = linePath_->GetPointOnSpline(maxProgress);
    const Path::PathResult& anchor = Distance(target, now.closestPoint) < Distance(target, best.closestPoint) ? now : best;
    const float off = Distance(target, anchor.closestPoint);
    const auto connection =
        linePath_->AddDistanceLooped(anchor, Lerp(FADE_OFFSET, connectionLookAheadDistance, Clamp01(off / TRACK_WIDTH)));
    const int joint = connection.closestInterpolatedNode,
              end = linePath_->AddDistanceLooped(anchor, lookAheadDistance).closestInterpolatedNode;
    connectionPoint_ = connection.closestPoint;

    const Vec3 way = linePath_->InterpPoints()[joint].position - target;
    const float tangent = std::min(Length(way) / 2, MAX_TANGENT);
    const Vec3 leaving = Normalise(way) * tangent,
               arriving = Normalise(linePath_->GetInterpolatedPointDirection(joint)) * tangent;
    const Paths::Point guidePoints[] = {{target, -leaving, leaving}, {connectionPoint_, -arriving, arriving}};
    const Path subPath(guidePoints, false,
                       Lerp(MIN_SUB_PATH_INTERPOLATION, MAX_SUB_PATH_INTERPOLATION, Clamp01(off / kFarOff)));
    material_->Set(kGuideLength,
                   std::max(0.f, std::max(0.f, maxProgress - currentProgress) + subPath.Length() - TRACK_WIDTH));
    material_->Set(kFadeLookAhead, START_FADE);

    BeginRibbon();
    AddMeshValues(subPath, 0, int(subPath.InterpPoints().size()) - 1);
    if (end != joint) AddMeshValues(*linePath_, joint + 1, end);
    EndRibbon();
}

void WaypointRenderer::BeginRibbon() {
    MeshData& data = mesh_->Edit(Channels::All);
    data.points.clear(), data.uv.clear(), data.uv2.clear(), data.indices.clear();
}

void WaypointRenderer::AddMeshValues(const Path& path, int first, int last) {
    const auto points = path.InterpPoints();
    const int count = int(points.size());
    if (count < 2) return;
    MeshData& data = mesh_->Edit(Channels::All);
    for (int i = first; i <= (last >= first ? last : last + count); i++) {
        const auto at = [&](int step) { return points[std::clamp(i % count + step, 0, count - 1)].position; };
        const Vec3 side = Cross(Normalise(Normalise(at(0) - at(-1)) + Normalise(at(1) - at(0))), Vec3::Up()) * lineWidth_;
        const Vec3 centre{at(0).x, heightMap_->GetHeightAt({at(0).x, at(0).z}) + UP_OFFSET, at(0).z};

        const auto k = uint32_t(data.points.size());
        const float along = k == 0 ? 0 : data.uv2.back().x + Distance(centre, (data.points[k - 2] + data.points[k - 1]) / 2);
        data.points.insert(data.points.end(), {centre - side, centre + side});
        data.uv.insert(data.uv.end(), {Vec2{0, along / (2 * lineWidth_)}, Vec2{1, along / (2 * lineWidth_)}});
        data.uv2.insert(data.uv2.end(), 2, Vec2{along, 0});
        if (k > 0) data.indices.insert(data.indices.end(), {k - 2, k - 1, k + 1, k - 2, k + 1, k});
    }
}

void WaypointRenderer::EndRibbon() {
    mesh_->RecalculateNormals();
    mesh_->RecalculateBox();
    material_->Set(kLength, mesh_->Data().uv2.empty() ? 0.f : mesh_->Data().uv2.back().x);
}

void WaypointRendererEntity::Describe(Type<WaypointRendererEntity>& t) {
    t.Name("WaypointRendererEntity").Base<Behaviour>();
    t.Field("arrowMaterial", &WaypointRendererEntity::arrowMaterial);
}

void WaypointRenderer::Describe(Type<WaypointRenderer>& t) { t.Name("WaypointRenderer").Base<Behaviour>(); }

}  // namespace game
