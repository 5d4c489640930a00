#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "engine/core/shapes.h"
#include "engine/scene/mesh.h"
#include "game/driving/failures/undo.h"

namespace engine {
class Transform;
}

// Finding the parts of a truck that a failure shows itself on, and copying them.
namespace game::TruckFailureUtility {

// Both functions look at the root first, then depth first, and also at what is inactive.
engine::Transform* FindDeep(const engine::Transform& root, std::string_view name);
engine::Transform* FindNamedLike(const engine::Transform& root, std::span<const std::string_view> fragments);
// Whether the name contains one of these fragments, which must be in lower case
bool NamedLike(const engine::Transform&, std::span<const std::string_view> fragments);

enum class Drawn { OrNot, Now };
std::optional<engine::Bounds> SolidBounds(const engine::Transform& root, Drawn = Drawn::OrNot);  // without particles
// The middle of all that is drawn; if nothing is, the position of `root`
engine::Vec3 RendererCentre(const engine::Transform& root);

std::vector<engine::Renderer*> SuspensionPins(const engine::Transform& truck);  // pins that are still in place

// Suspension links aren't moved while nobody sees them. This brings those of the part's truck to their places, before a
// piece is made there.
void StraightenLinks(const engine::Transform& part);
engine::SceneObject& CopyInPlace(const engine::Transform& part, std::string_view suffix);  // a copy that looks the same

std::span<const uint32_t> IndicesOf(const engine::MeshData&, int part);  // empty: there is no such part
// Copies these triangles with their corners into a new mesh
engine::MeshData Extract(const engine::MeshData&, std::span<const uint32_t> indices);
uint32_t CopyCorner(const engine::MeshData& from, uint32_t corner, engine::MeshData& to);

}  // namespace game::TruckFailureUtility
