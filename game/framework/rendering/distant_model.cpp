#include "game/framework/rendering/distant_model.h"

#include <algorithm>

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
constexpr float kCoarser = 2.3f;                        // the second level than the first
constexpr std::size_t kWorthADraw = 24;                 // triangles

const Mesh* MeshOf(const Ref<MeshRenderer>& renderer) {
    const MeshFilter* filter = renderer && renderer->Enabled() ? renderer->Get<MeshFilter>() : nullptr;
    return filter && renderer->GetObject().ActiveInHierarchy() ? filter->SharedMesh() : nullptr;
}

// Nothing for slots beyond the parts, such as the inside of bodywork.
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

void DistantModel::Build() {
    const float near = Graphics::Facts().software ? kNearInSoftware : kNear;
    List<Ref<Renderer>> itself;
    for (const Ref<MeshRenderer>& renderer : originals_)
        if (MeshOf(renderer)) itself.push_back(renderer.Get());
    if (itself.empty()) return;
    model_ = &SceneObject::Create("DistantModel", &GetTransform());
    model_->SetLayer(itself.front()->GetObject().Layer());
    model_->Add<LodGroup>().SetLevels({{near, itself}, {near / kCoarser, AddLevel(grain)}, {0, AddLevel(grain * kCoarser)}});
}

List<Ref<Renderer>> DistantModel::AddLevel(float levelGrain) {
    std::vector<std::pair<Material*, MeshData>> byMaterial;
    for (const Ref<MeshRenderer>& renderer : originals_) {
        const Mesh* mesh = MeshOf(renderer);
        if (!mesh) continue;
        const Mat4 place = GetTransform().WorldToLocal() * renderer->GetTransform().LocalToWorld();
        for (std::size_t slot = 0; Material * material : renderer->SharedMaterials()) {
            auto known = std::ranges::find(byMaterial, material, &std::pair<Material*, MeshData>::first);
            if (known == byMaterial.end()) known = byMaterial.insert(known, {material, {}});
            AddCoarse(mesh->Data(), IndicesOf(mesh->Data(), slot++), place, levelGrain, known->second);
        }
    }

    List<Ref<Renderer>> renderers;
    for (auto& [material, data] : byMaterial) {
        if (!material || data.indices.size() < 3 * kWorthADraw) continue;
        SceneObject& piece = SceneObject::Create(material->Name(), &model_->GetTransform());
        piece.SetLayer(model_->Layer());
        meshes_.push_back(&Mesh::Create("Distant", std::move(data)));
        piece.Add<MeshFilter>().SetSharedMesh(meshes_.back().Get());
        auto& renderer = piece.Add<MeshRenderer>();
        renderer.SetSharedMaterial(material);
        renderer.SetCastShadows(Shadows::Off);  // the sun sees the thing itself
        renderers.push_back(&renderer);
    }
    return renderers;
}

void DistantModel::Drop() {
    if (model_) model_->SetActive(false), Destroy(model_.Get());
    model_ = nullptr;
    OnDestroy();
}

void DistantModel::OnDestroy() {
    for (const Ref<Mesh>& mesh : std::exchange(meshes_, {})) Destroy(mesh.Get());
}

std::size_t DistantModel::Triangles() const {
    std::size_t triangles = 0;
    for (const Ref<Mesh>& mesh : meshes_) triangles += mesh->Data().indices.size() / 3;
    return triangles;
}

void DistantModel::Describe(Type<DistantModel>& t) {
    t.Name("DistantModel").Base<Behaviour>();
    t.Field("grain", &DistantModel::grain);
}

}  // namespace game
