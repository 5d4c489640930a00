#include "game/framework/rendering/distant_model.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/rendering/coarse_mesh.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLook = 0.4;  // seconds from one look for changes to the next

constexpr float kNear = 0.07f, kNearInSoftware = 0.2f;  // of the picture's height: from there on the thing itself is drawn
constexpr float kCoarser = 2.3f;                        // how much coarser the second level is than the first
constexpr std::size_t kWorthADraw = 24;                 // meshes with fewer triangles aren't drawn
constexpr std::size_t kLight = 2000;                    // triangles; a parked car has some 1,000, and a truck 8,000
constexpr float kPrecision = 500;                       // steps a metre in which places of parts are compared

const Mesh* MeshOf(const Ref<MeshRenderer>& renderer) {
    const MeshFilter* filter = renderer && renderer->Enabled() ? renderer->Get<MeshFilter>() : nullptr;
    return filter && renderer->GetObject().ActiveInHierarchy() ? filter->SharedMesh() : nullptr;
}

// Empty for slots to which the mesh has no part, such as the inside of bodywork.
std::span<const uint32_t> IndicesOf(const MeshData& mesh, std::size_t slot) {
    if (mesh.parts.empty() && slot == 0) return mesh.indices;
    if (slot >= mesh.parts.size()) return {};
    const MeshData::Part& part = mesh.parts[slot];
    return std::span(mesh.indices).subspan(std::size_t(part.first), std::size_t(part.count));
}

}  // namespace

void DistantModel::OnStart() {
    for (MeshRenderer* renderer : GetAll<MeshRenderer>(Where::Below))
        if (MeshOf(renderer)) originals_.push_back(renderer);
    if (originals_.empty()) return;
    // The first one tells how large the thing is on the screen.
    const auto size = [](const Ref<MeshRenderer>& renderer) { return Length(renderer->WorldBounds().half); };
    std::iter_swap(originals_.begin(), std::ranges::max_element(originals_, {}, size));
    seen_ = Fingerprint();
    Build();
    Call(&DistantModel::Watch, kLook, kLook);
}

std::size_t DistantModel::Fingerprint() const {
    std::size_t print = 0;
    for (const Ref<MeshRenderer>& renderer : originals_) {
        const Mesh* mesh = MeshOf(renderer);
        print = 31 * print + (mesh ? std::hash<const Mesh*>()(mesh) + mesh->Version() : 0);
    }
    return print;
}

void DistantModel::Watch() {
    if (!GetObject().ActiveInHierarchy()) return;
    if (const std::size_t now = Fingerprint(); std::exchange(seen_, now) != now) Drop();
    else if (!model_) Build();
}

// A mesh for each material, in the order in which a thing's renderers come by them.
struct DistantModel::Level {
    std::vector<Ref<Mesh>> meshes;  // none: the level isn't worth drawing

    std::size_t Triangles() const {
        std::size_t triangles = 0;
        for (const Ref<Mesh>& mesh : meshes) triangles += mesh ? mesh->Data().indices.size() / 3 : 0;
        return triangles;
    }

    Level() = default;
    Level(const Level&) = delete;
    ~Level() {
        for (const Ref<Mesh>& mesh : meshes)
            if (mesh) Destroy(mesh.Get());
    }
};

void DistantModel::Build() {
    const float near = Graphics::Facts().software ? kNearInSoftware : kNear;
    List<Ref<Renderer>> itself;
    for (const Ref<MeshRenderer>& renderer : originals_)
        if (MeshOf(renderer)) itself.push_back(renderer.Get());
    if (itself.empty()) return;
    model_ = &SceneObject::Create("DistantModel", &GetTransform());
    model_->SetLayer(itself.front()->GetObject().Layer());
    // The second level throws the shadow, whichever is shown (see IsOfShadow). The coarsest meshes do for a truck's. A car's would
    // lack the wheels, and the car would seem to hover: its own meshes throw it, which have few triangles.
    const bool throwsItself = LevelOf(grain)->Triangles() < kLight;
    List<Ref<Renderer>> second = AddLevel(grain, throwsItself ? Shadows::On : Shadows::Off);
    if (!throwsItself)
        for (const Ref<Renderer>& shadow : AddLevel(grain * kCoarser, Shadows::OnlyShadows)) second.push_back(shadow);
    model_->Add<LodGroup>().SetLevels(
        {{near, itself}, {near / kCoarser, second}, {0, AddLevel(grain * kCoarser, Shadows::Off)}});
}

std::shared_ptr<DistantModel::Level> DistantModel::LevelOf(float levelGrain) const {
    struct Part {
        const Mesh* mesh;
        std::size_t slot, material;
        Mat4 place;
    };
    std::vector<Part> parts;
    std::vector<const Material*> materials;
    std::size_t key = std::hash<float>()(levelGrain);
    const auto add = [&](std::size_t value) { key = key * 0x9e3779b97f4a7c15u + value + (key >> 29); };
    for (const Ref<MeshRenderer>& renderer : originals_) {
        const Mesh* mesh = MeshOf(renderer);
        if (!mesh) continue;
        const Mat4 place = GetTransform().WorldToLocal() * renderer->GetTransform().LocalToWorld();
        add(std::size_t(mesh->InstanceId())), add(std::size_t(mesh->Version()));
        for (const Vec3 corner : {Vec3(), Vec3::Right(), Vec3::Up(), Vec3::Forward()}) {
            const Vec3 at = place.Point(corner);
            for (const float value : {at.x, at.y, at.z}) add(std::size_t(std::lround(value * kPrecision)));
        }
        for (std::size_t slot = 0; const Material* material : renderer->SharedMaterials()) {
            const auto known = std::ranges::find(materials, material);
            parts.push_back({mesh, slot++, std::size_t(known - materials.begin()), place});
            if (known == materials.end()) materials.push_back(material);
            add(parts.back().material);
        }
    }

    static std::unordered_map<std::size_t, std::weak_ptr<Level>> known;
    if (const auto found = known.find(key); found != known.end())
        if (const auto level = found->second.lock()) return level;
    std::erase_if(known, [](const auto& entry) { return entry.second.expired(); });
    std::vector<MeshData> coarse(materials.size());
    for (const Part& part : parts)
        AddCoarse(part.mesh->Data(), IndicesOf(part.mesh->Data(), part.slot), part.place, levelGrain, coarse[part.material]);
    const auto level = std::make_shared<Level>();
    for (MeshData& data : coarse)
        level->meshes.push_back(data.indices.size() < 3 * kWorthADraw ? nullptr : &Mesh::Create("Distant", std::move(data)));
    known[key] = level;
    return level;
}

List<Ref<Renderer>> DistantModel::AddLevel(float levelGrain, Shadows shadows) {
    const Level& level = *levels_.emplace_back(LevelOf(levelGrain));
    std::vector<Material*> materials;
    for (const Ref<MeshRenderer>& renderer : originals_) {
        if (!MeshOf(renderer)) continue;
        for (Material* material : renderer->SharedMaterials())
            if (std::ranges::find(materials, material) == materials.end()) materials.push_back(material);
    }

    List<Ref<Renderer>> renderers;
    for (std::size_t i = 0; i < materials.size(); i++) {
        if (!materials[i] || !level.meshes[i]) continue;
        SceneObject& piece = SceneObject::Create(materials[i]->Name(), &model_->GetTransform());
        piece.SetLayer(model_->Layer());
        piece.Add<MeshFilter>().SetSharedMesh(level.meshes[i].Get());
        auto& renderer = piece.Add<MeshRenderer>();
        renderer.SetSharedMaterial(materials[i]);
        renderer.SetCastShadows(shadows);
        renderers.push_back(&renderer);
    }
    return renderers;
}

void DistantModel::Drop() {
    if (model_) model_->SetActive(false), Destroy(model_.Get());
    model_ = nullptr;
    OnDestroy();
}

void DistantModel::OnDestroy() { levels_.clear(); }

std::size_t DistantModel::Triangles() const {
    std::size_t triangles = 0;
    for (const auto& level : levels_) triangles += level->Triangles();
    return triangles;
}

void DistantModel::Describe(Type<DistantModel>& t) {
    t.Name("DistantModel").Base<Behaviour>();
    t.Field("grain", &DistantModel::grain);
}

}  // namespace game
