#include "game/framework/rendering/resource_checker.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/render/render_texture.h"
#include "engine/render/shader.h"
#include "engine/render/skinned.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace ResourceChecker {
namespace {

constexpr const char* kFormatNames[] = {"Colour", "Data", "R8", "RG8", "RGB565", "Half", "Float"};

// The entry of an object, which is added if there is none.
template <class Details, class T> Details& EntryOf(std::vector<Details>& list, T* Details::* key, const Details& fresh) {
    const auto found = std::ranges::find(list, fresh.*key, key);
    return found == list.end() ? list.emplace_back(fresh) : *found;
}

std::vector<Texture*> CollectMaterialDependencies(const Material& material) {
    std::vector<Texture*> textures;
    if (!material.GetShader()) return textures;
    for (const PropertyInfo& declared : material.GetShader()->Properties()) {
        Texture* texture = material.Get<Texture*>(declared.property);
        if (texture && std::ranges::count(textures, texture) == 0) textures.push_back(texture);
    }
    return textures;
}

std::string TextureReport(const std::vector<TextureDetails>& textures) {
    std::string report = "Name,Format,Resolution,Size\n";
    float total = 0;
    for (const auto& [texture, kilobytes, materials] : textures) {
        const float megabytes = float(kilobytes) / 1024;
        total += megabytes;
        report += fmt::format("{0},{1},{2},{3}\n", texture->Name(), kFormatNames[int(texture->GetFormat())],
                              texture->Height(), megabytes);
    }
    return report + fmt::format("Totals,NA,NA,{}\n", total);
}

float Megabytes(const MeshData& mesh) {
    const std::size_t bytes = (mesh.points.size() + mesh.colours.size() + mesh.normals.size()) * 12 +
                              mesh.indices.size() * 4 + mesh.tangents.size() * 16 + (mesh.uv.size() + mesh.uv2.size()) * 8;
    return float(bytes) / (1 << 20);
}

// Meshes lie in memory twice: for code to read, and on the graphics card.
std::string MeshReport(const std::vector<MeshDetails>& meshes) {
    std::string report = "Name,Readable,Verts,(Est) size,(Est) total usage\n";
    std::size_t corners = 0;
    float total = 0;
    for (const auto& [mesh, filters] : meshes) {
        const std::string name = (filters.empty() ? "" : filters[0]->Name() + "/") + mesh->Name();
        const float size = Megabytes(mesh->Data());
        corners += mesh->Data().points.size();
        total += size;
        report += fmt::format("{0},true,{1} verts,{2} mb,{3} mb\n", name, mesh->Data().points.size(), size, 2 * size);
    }
    return report + fmt::format("{0},false,{1} verts,{2} mb,{3} mb\n", "TOTALS", corners, total, 2 * total);
}

}  // namespace

int64_t CalculateTextureSizeBytes(const Texture& texture) {
    if (dynamic_cast<const RenderTexture*>(&texture)) return 0;
    int64_t pixels = 0;
    for (int level = 0; level < texture.Levels(); level++)
        pixels += int64_t(texture.Width() >> level) * (texture.Height() >> level);
    return pixels * BytesIn(texture.GetFormat());
}

Resources CheckResources() {
    Resources found;
    for (Renderer* renderer : Find::All<Renderer>(Inactive::Include))
        for (Material* material : renderer->SharedMaterials())
            if (material)
                EntryOf(found.materials, &MaterialDetails::material, {material}).foundInRenderers.push_back(renderer);
    for (const MaterialDetails& user : found.materials)
        for (Texture* texture : CollectMaterialDependencies(*user.material))
            EntryOf(found.textures, &TextureDetails::texture, {texture, CalculateTextureSizeBytes(*texture) / 1024})
                .foundInMaterials.push_back(user.material);
    for (MeshFilter* filter : Find::All<MeshFilter>())
        if (Mesh* mesh = filter->SharedMesh())
            EntryOf(found.meshes, &MeshDetails::mesh, {mesh}).foundInMeshFilters.push_back(filter);
    for (const SkinnedMeshRenderer* skinned : Find::All<SkinnedMeshRenderer>())
        if (Mesh* mesh = skinned->SharedMesh()) EntryOf(found.meshes, &MeshDetails::mesh, {mesh});

    std::ranges::sort(found.textures, std::greater(), &TextureDetails::memSizeKB);
    std::ranges::sort(found.meshes, std::greater(), [](const MeshDetails& d) { return d.mesh->Data().points.size(); });
    return found;
}

Reports Report() {
    const Resources resources = CheckResources();
    return {TextureReport(resources.textures), MeshReport(resources.meshes)};
}

}  // namespace ResourceChecker

// ---- ResourceCheckerReporter

ResourceCheckerReporter& ResourceCheckerReporter::Create() {
    return SceneObject::Create("ResourceChecker").Add<ResourceCheckerReporter>();
}

void ResourceCheckerReporter::OnAwake() { GetObject().KeepAcrossLoads(); }

void ResourceCheckerReporter::OnUpdate() {
    if (!Input::Pressed(Key::Escape) && Input::Touches().size() != 3) return;
    Log::Info("begining resource scan");
    const auto [textures, meshes] = ResourceChecker::Report();
    const Path& folder = Application::Info().persistent;
    Files::Replace(Files::In(folder, fmt::format("{0}_texture_report.csv", Scenes::Active().Name())), AsBytes(textures));
    Files::Replace(Files::In(folder, fmt::format("{0}_mesh_report.csv", Scenes::Active().Name())), AsBytes(meshes));
}

void ResourceCheckerReporter::Describe(Type<ResourceCheckerReporter>& t) {
    t.Name("VYRFramework.ResourceCheckerReporter").Base<Behaviour>();
}

// ---- DebugShaderIssues

void DebugShaderIssues::LogDiagnostics() const {
    const Renderer* renderer = Get<Renderer>();
    if (!renderer) return;
    const List<Material*> materials = renderer->SharedMaterials();
    std::string text =
        fmt::format("{} component on object {} has {} materials.\n", RecordOf(*renderer).Name(), Name(), materials.size());
    for (int slot = 0; const Material* material : materials) {
        text += fmt::format("[Material {}] {{ ", slot++);
        Shader* shader = material ? material->GetShader() : nullptr;
        text += !shader ? "null }\n"
                        : fmt::format("material.name={} | shader.name={} | shader.isSupported={} | shader.passCount={} }}\n",
                                      material->Name(), shader->Name(), shader->Warm() ? "True" : "False", shader->Passes());
    }
    Log::Info(text);
}

void DebugShaderIssues::Describe(Type<DebugShaderIssues>& t) { t.Name("VYRFramework.DebugShaderIssues").Base<Behaviour>(); }

}  // namespace game
