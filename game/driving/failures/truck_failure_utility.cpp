#include "game/driving/failures/truck_failure_utility.h"

#include <algorithm>
#include <cctype>

#include "engine/render/lines.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game::TruckFailureUtility {

static Transform* FindIf(const Transform& root, const auto& fits) {
    const auto all = root.GetAll<Transform>(Where::Below, Inactive::Include);
    const auto found = std::ranges::find_if(all, [&](const Transform* place) { return fits(*place); });
    return found != all.end() ? *found : nullptr;
}

Transform* FindDeep(const Transform& root, std::string_view name) {
    return FindIf(root, [&](const Transform& place) { return place.Name() == name; });
}

Transform* FindNamedLike(const Transform& root, std::span<const std::string_view> fragments) {
    return FindIf(root, [&](const Transform& place) { return NamedLike(place, fragments); });
}

bool NamedLike(const Transform& place, std::span<const std::string_view> fragments) {
    std::string name(place.Name());
    for (char& letter : name) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return std::ranges::any_of(fragments, [&](std::string_view fragment) { return name.contains(fragment); });
}

std::optional<Bounds> SolidBounds(const Transform& root, Drawn drawn) {
    std::optional<Bounds> all;
    for (const Renderer* renderer : root.GetAll<Renderer>(Where::Below, Inactive::Include)) {
        if (dynamic_cast<const ParticleSystem*>(renderer) || dynamic_cast<const TrailRenderer*>(renderer)) continue;
        if (drawn == Drawn::Now && !(renderer->Enabled() && renderer->GetObject().ActiveInHierarchy())) continue;
        if (all) all->Include(renderer->WorldBounds());
        else all = renderer->WorldBounds();
    }
    return all;
}

Vec3 RendererCentre(const Transform& root) {
    const auto bounds = SolidBounds(root);
    return bounds ? bounds->centre : root.Position();
}

std::vector<Renderer*> SuspensionPins(const Transform& truck) {
    std::vector<Renderer*> pins;
    for (Renderer* renderer : truck.GetAll<Renderer>(Where::Below))
        if (renderer->Enabled() && renderer->GetObject().Name() == "SuspensionPin") pins.push_back(renderer);
    return pins;
}

void StraightenLinks(const Transform& part) {
    if (const auto* truck = part.Get<TruckRoot>(Where::Above)) truck->UpdateSuspension();
}

SceneObject& CopyInPlace(const Transform& part, std::string_view suffix) {
    StraightenLinks(part);
    SceneObject& copy = Instantiate(part.GetObject(), part.Parent());
    copy.SetName(std::string(part.Name()) + std::string(suffix));
    if (const auto* renderer = part.Get<Renderer>()) copy.Get<Renderer>()->SetOverrides(renderer->Overrides());
    return copy;
}

std::span<const uint32_t> IndicesOf(const MeshData& mesh, int part) {
    if (mesh.parts.empty() && part == 0) return mesh.indices;
    if (part < 0 || part >= int(mesh.parts.size())) return {};
    return std::span(mesh.indices).subspan(mesh.parts[part].first, mesh.parts[part].count);
}

uint32_t CopyCorner(const MeshData& from, uint32_t corner, MeshData& to) {
    const auto copy = [&](auto list) {
        if (!(from.*list).empty()) (to.*list).push_back((from.*list)[corner]);
    };
    copy(&MeshData::points), copy(&MeshData::normals), copy(&MeshData::tangents);
    copy(&MeshData::colours), copy(&MeshData::uv), copy(&MeshData::uv2);
    return uint32_t(to.points.size() - 1);
}

MeshData Extract(const MeshData& mesh, std::span<const uint32_t> indices) {
    MeshData piece;
    std::vector<std::optional<uint32_t>> copied(mesh.points.size());
    for (const uint32_t corner : indices) {
        if (!copied[corner]) copied[corner] = CopyCorner(mesh, corner, piece);
        piece.indices.push_back(*copied[corner]);
    }
    return piece;
}

}  // namespace game::TruckFailureUtility
