// What is loaded of one kind, the largest first, and who shows it:
//     GET  /memory/assets?type=mesh&limit=50    texture, mesh or material. Of meshes only those that were drawn lately
//     GET  /memory/users?type=mesh&id=12
//     GET  /memory/preview?id=12&max=256        a texture as PNG, in JSON. /textures/thumbnail gives the picture itself
// /memory/references also finds members that hold an object, and works for objects of any kind.
#include <algorithm>
#include <map>

#include "engine/core/threads.h"
#include "engine/net/base64.h"
#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/render/skinned.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/remote/materials.h"
#include "game/qa/remote/pictures.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

// ---- What there is

struct Asset {
    int64_t bytes;
    Json::Map told;
};

Json::Map Named(const Object& object) {
    return {{"id", object.InstanceId()}, {"name", object.Name().empty() ? "(unnamed)" : object.Name()}};
}

std::vector<Asset> Textures() {
    std::vector<Asset> all;
    for (const Texture* const texture : LoadedObjects<Texture>()) {
        const bool isHidden = texture->Hidden() == HideFlags::HiddenAndNeverSaved;
        if (isHidden && !dynamic_cast<const RenderTexture*>(texture)) continue;
        Json::Map told = Named(*texture)
                             .Set("width", texture->Width())
                             .Set("height", texture->Height())
                             .Set("format", FormatName(texture->GetFormat()))
                             .Set("type", RecordOf(*texture).ShortName());
        if (isHidden) told.Set("hidden", true);
        all.push_back({BytesOf(*texture), std::move(told)});
    }
    return all;
}

std::vector<Asset> Meshes() {
    std::vector<Asset> all;
    for (const Mesh* const mesh : LoadedObjects<Mesh>()) {
        if (mesh->Hidden() == HideFlags::HiddenAndNeverSaved || !IsInMemory(*mesh)) continue;
        const MeshData& data = mesh->Data();
        all.push_back({BytesOf(data), Named(*mesh)
                                          .Set("vertexCount", int(data.points.size()))
                                          .Set("subMeshCount", std::max(int(data.parts.size()), 1))
                                          .Set("triangleCount", int(data.indices.size() / 3))});
    }
    return all;
}

std::vector<Asset> Materials() {
    std::vector<Asset> all;
    for (const Material* const material : LoadedObjects<Material>())
        if (material->Hidden() == HideFlags::None)
            all.push_back({int64_t(sizeof(Material)),
                           Named(*material).Set("shader", material->GetShader() ? material->GetShader()->Name() : "")});
    return all;
}

// ---- Who shows it

class Users {
public:
    explicit Users(const Object& wanted) : wanted_(wanted) {}

    Json Find() {
        for (const Renderer* const renderer : Find::All<Renderer>(Inactive::Include)) {
            const List<Material*> materials = renderer->SharedMaterials();
            for (std::size_t slot = 0; slot < materials.size(); slot++)
                AddMaterial(*renderer, materials[slot], "sharedMaterials[" + std::to_string(slot) + "]");
        }
        for (const auto* const filter : Find::All<MeshFilter>(Inactive::Include))
            Add(*filter, filter->SharedMesh(), "sharedMesh");
        for (const auto* const skinned : Find::All<SkinnedMeshRenderer>(Inactive::Include))
            Add(*skinned, skinned->SharedMesh(), "sharedMesh");
        for (auto* const system : Find::All<ParticleSystem>(Inactive::Include))
            Add(*system, system->Settings().mesh.Get(), "mesh");
        for (const auto* const graphic : Find::All<ui::canvas::Graphic>(Inactive::Include)) AddGraphic(*graphic);
        for (const auto* const camera : Find::All<Camera>(Inactive::Include))
            Add(*camera, camera->Target(), "targetTexture");
        if (const Material* const sky = Lighting::SkyMaterial(); sky && (sky == &wanted_ || !TexturesIn(*sky).empty()))
            users_.push_back(Json::Map{{"path", "(the sky)"}, {"component", "Skybox"}, {"via", sky->Name()}});
        return Json::Map{{"id", wanted_.InstanceId()}, {"name", wanted_.Name()}, {"users", std::move(users_)}};
    }

private:
    void Add(const Component& user, const Object* shown, const std::string& via) {
        if (shown == &wanted_)
            users_.push_back(
                Json::Map{{"path", PathOf(user.GetTransform())}, {"component", RecordOf(user).ShortName()}, {"via", via}});
    }
    void AddMaterial(const Component& user, const Material* material, const std::string& via) {
        Add(user, material, via);
        if (!material) return;
        if (const std::string& names = TexturesIn(*material); !names.empty())
            Add(user, &wanted_, material->Name() + " (" + names + ")");
    }
    void AddGraphic(const ui::canvas::Graphic& graphic) {
        AddMaterial(graphic, graphic.material.Get(), "material");
        if (const auto* const raw = dynamic_cast<const ui::canvas::RawImage*>(&graphic))
            Add(graphic, raw->texture.Get(), "texture");
        const auto* const image = dynamic_cast<const ui::canvas::Image*>(&graphic);
        if (image && image->sprite) Add(graphic, image->sprite->GetTexture(), "sprite (" + image->sprite->Name() + ")");
    }

    // The properties of the material that hold the wanted texture.
    const std::string& TexturesIn(const Material& material) {
        const auto [known, isNew] = holding_.try_emplace(&material);
        if (isNew && material.GetShader())
            for (const PropertyInfo& info : PropertiesOf(material))
                if (info.kind == ShaderKind::Texture && material.Get<const Texture*>(info.property) == &wanted_)
                    known->second += (known->second.empty() ? "" : ",") + std::string(info.property.Name());
        return known->second;
    }

    const Object& wanted_;
    std::map<const Material*, std::string> holding_;
    Json::List users_;
};

struct Kind {
    std::string_view name;
    std::vector<Asset> (*all)();
    Json (*users)(int id);
};
template <class T> Json UsersOf(int id) { return Users(ObjectAs<T>(id)).Find(); }
constexpr Kind kKinds[] = {{"texture", &Textures, &UsersOf<Texture>},
                           {"mesh", &Meshes, &UsersOf<Mesh>},
                           {"material", &Materials, &UsersOf<Material>}};

const Kind& KindIn(const RemoteRequest& request) {
    const std::string name = request.Text("type", "texture");
    const auto* const kind = std::ranges::find(kKinds, name, &Kind::name);
    if (kind == std::end(kKinds)) throw ArgumentError("The type is texture, mesh or material");
    return *kind;
}

// ---- Answers

Json ListAssets(const RemoteRequest& request) {
    constexpr int kUsual = 200;
    std::vector<Asset> all = KindIn(request).all();
    std::ranges::sort(all, std::greater(), &Asset::bytes);
    const int limit = request.Int("limit", kUsual);
    all.resize(std::min(all.size(), std::size_t(limit < 1 ? kUsual : limit)));
    Json::List list;
    for (Asset& asset : all) list.push_back(std::move(asset.told.Set("sizeKB", (asset.bytes + 512) / 1024)));
    return list;
}

Json ListUsers(const RemoteRequest& request) { return KindIn(request).users(request.Int("id")); }

Task<RemoteReply> GetPreview(RemoteRequest request) {
    constexpr int kUsual = 256, kSmallest = 16, kLargest = 1024;
    const Texture& texture = ObjectAs<Texture>(request.Int("id"));
    const int width = texture.Width(), height = texture.Height(), most = request.Int("max", kUsual);
    const Image image = co_await PixelsOf(texture, most < 1 ? kUsual : std::clamp(most, kSmallest, kLargest));
    const std::string png = co_await Workers::Run([image] { return ToBase64(WritePng(image)); });
    co_return Json(Json::Map{{"ok", true},
                             {"width", image.width},
                             {"height", image.height},
                             {"srcWidth", width},
                             {"srcHeight", height},
                             {"png", png}});
}

const RemoteRoute assets{"GET /memory/assets", &ListAssets}, users{"GET /memory/users", &ListUsers},
    preview{"GET /memory/preview", &GetPreview};

}  // namespace
}  // namespace game
