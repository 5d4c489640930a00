#include "game/multiplayer/worlds/ghosts.h"

#include <cmath>
#include <set>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/transform.h"
#include "game/editor/catalog/spawnable_asset_collection.h"

using namespace engine;

namespace game {

static constexpr double kSilence = 12;  // seconds
static constexpr float kFarthest = 10'000, kLargest = 100;

// Other players' games say what is loaded here, so it must be something that players can place.
static bool IsInCatalogue(const std::string& prop) {
    static const std::set<std::string> known = [] {
        std::set<std::string> paths;
        for (const auto& entry : Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list)
            if (entry) paths.insert(entry->asset.TemplatePath());
        return paths;
    }();
    return !prop.empty() && known.contains(prop);
}

static Material& GhostMaterial() {
    static const Ref<Material> material = [] {
        Material& made = Material::Create(*Assets::Load<Shader>("VYRGamesUnlitTransparentColor"));
        made.Set(Property("_Color"), Colour{0.45f, 0.8f, 1, 0.35f});
        return Ref<Material>(&made);
    }();
    return *material;
}

// Copies only how it looks: nothing of it acts, and nothing runs into it.
static void CopyShape(const Transform& from, Transform& to) {
    const auto* const renderer = from.Get<MeshRenderer>();
    const auto* const filter = from.Get<MeshFilter>();
    if (renderer && renderer->Enabled() && filter && filter->SharedMesh()) {
        to.GetObject().Add<MeshFilter>().SetSharedMesh(filter->SharedMesh());
        auto& copy = to.GetObject().Add<MeshRenderer>();
        const std::vector<Material*> materials(std::max<std::size_t>(renderer->SharedMaterials().size(), 1),
                                               &GhostMaterial());
        copy.SetSharedMaterials(materials);
        copy.SetCastShadows(Shadows::Off);
    }
    for (const Transform* child : from.Children()) {
        if (!child->GetObject().ActiveSelf()) continue;
        Transform& made = SceneObject::Create(child->GetObject().Name(), &to).GetTransform();
        made.SetLocalPose(child->LocalPosition(), child->LocalRotation());
        made.SetLocalScale(child->LocalScale());
        CopyShape(*child, made);
    }
}

void BuildGhostRegistry::Show(PlayerRef player, const std::string& prop, Vec3 position, Quat rotation, Vec3 scale) {
    if (!IsInCatalogue(prop) || !(Length(position) < kFarthest) || !(Length(scale) < kLargest)) return;
    Ghost& ghost = ghosts_[player];
    if (ghost.prop != prop || !ghost.root) {
        const auto* const original = Assets::Load<SceneObject>(prop);
        if (!original) return Clear(player);
        if (ghost.root) Destroy(ghost.root.Get());
        ghost.root = &SceneObject::Create("BuildGhost");
        ghost.prop = prop;
        CopyShape(original->GetTransform(), ghost.root->GetTransform());
    }
    ghost.updatedAt = Time::Unscaled();
    ghost.root->GetTransform().SetPose(position, Normalise(rotation));
    ghost.root->GetTransform().SetLocalScale(scale);
}

void BuildGhostRegistry::Clear(PlayerRef player) {
    const auto ghost = ghosts_.find(player);
    if (ghost == ghosts_.end()) return;
    if (ghost->second.root) Destroy(ghost->second.root.Get());
    ghosts_.erase(ghost);
}

void BuildGhostRegistry::ClearAll() {
    while (!ghosts_.empty()) Clear(ghosts_.begin()->first);
}

void BuildGhostRegistry::Tick() {
    for (auto ghost = ghosts_.begin(); ghost != ghosts_.end();) {
        const auto now = ghost++;
        if (Time::Unscaled() - now->second.updatedAt > kSilence) Clear(now->first);
    }
}

}  // namespace game
