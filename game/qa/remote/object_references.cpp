// Who holds a texture, when it is unclear why it is in memory:
//     GET  /textures/references?id=12      renderers and pictures of the interface that show it, members of components that
//                                          hold it, also in materials, sprites, lists and maps. Stops a frame
//     GET  /memory/references?id=12        the same for any other object: who points to it, not who keeps it alive
#include <algorithm>

#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/member.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/qa/remote/materials.h"
#include "game/qa/remote/members.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kMostInList = 250;
constexpr int kMostItems = 512;  // of one list or map that are searched

// Searches for an object's users, and keeps them in three lists of limited length.
class References {
public:
    explicit References(const Object& wanted) : wanted_(wanted), texture_(dynamic_cast<const Texture*>(&wanted)) {}

    Json Find() {
        for (const Renderer* const renderer : Find::All<Renderer>(Inactive::Include)) {
            renderers_++;
            for (const Material* const material : renderer->SharedMaterials()) AddShown(*renderer, WayThrough(material));
        }
        for (const auto* const graphic : Find::All<ui::canvas::Graphic>(Inactive::Include)) {
            graphics_++;
            AddShown(*graphic, WayIn(*graphic));
        }
        for (const Component* const component : LoadedObjects<Component>()) {
            if (component->Hidden() == HideFlags::HiddenAndNeverSaved) continue;
            behaviours_ += dynamic_cast<const Behaviour*>(component) != nullptr;
            AddHolders(*component);
        }
        for (const TypeRecord* const type : Types::All()) AddStatics(*type);
        return Json::Map{
            {"id", wanted_.InstanceId()},
            {"name", wanted_.Name()},
            {"scene", std::move(scene_)},
            {"components", std::move(components_)},
            {"statics", std::move(statics_)},
            {"scanned",
             Json::Map{{"renderers", renderers_}, {"graphics", graphics_}, {"behaviours", behaviours_}, {"types", types_}}},
            {"truncated", truncated_}};
    }

private:
    void Add(Json::List& list, Json::Map entry) {
        if (list.size() < kMostInList) list.push_back(std::move(entry));
        else truncated_ = true;
    }

    void AddShown(const Component& shows, const std::string& via) {
        if (!via.empty())
            Add(scene_, {{"path", PathOf(shows.GetTransform())}, {"component", RecordOf(shows).ShortName()}, {"via", via}});
    }

    // How the material holds the texture; empty: it doesn't.
    std::string WayThrough(const Material* material) const {
        if (!texture_ || !material || !material->GetShader()) return {};
        for (const PropertyInfo& info : PropertiesOf(*material))
            if (info.kind == ShaderKind::Texture && material->Get<const Texture*>(info.property) == texture_)
                return std::string(info.property.Name()) + " on material '" + material->Name() + "'";
        return {};
    }
    std::string WayThrough(const Value& value, bool alsoItems = true) const {
        if (value.To<Object>() == &wanted_) return "itself";
        if (const Sprite* const sprite = value.To<Sprite>())
            return texture_ && sprite->GetTexture() == texture_ ? "in Sprite" : "";
        if (const Material* const material = value.To<Material>()) return WayThrough(material);
        const TypeRecord* const type = alsoItems ? value.Type() : nullptr;
        if (!type || !(type->AsList() || type->AsMap()) || !type->Element()->Is(RecordOf<Object>())) return {};
        std::string way;
        int left = kMostItems;
        const auto look = [&](const Value& item) {
            if (way.empty() && left-- > 0) way = WayThrough(item, false);
        };
        if (const MapAccess* const map = type->AsMap())
            map->Each(value.Data(), [&](auto&, const Value& item) { look(item); });
        else
            for (int i = 0; i < std::min(type->AsList()->Count(value.Data()), kMostItems); i++)
                look(type->AsList()->At(value.Data(), i));
        return way.empty() ? "" : (type->AsMap() ? "in Dictionary " : "in Collection ") + way;
    }
    // Reads only fields that can hold the texture, since getters may do work.
    std::string WayOf(const Member& member, const Target& of) const {
        if (member.Kind() != MemberKind::Field || !member.Parameters().empty()) return {};
        const bool hasItems = member.Type().AsList() || member.Type().AsMap();
        const TypeRecord& type = hasItems ? *member.Type().Element() : member.Type();
        return type.Is(RecordOf<Object>()) ? WayThrough(member.Get(of)) : "";
    }
    std::string WayIn(const Object& object) const {
        std::string way;
        EachMember(RecordOf(object), [&](const Member& member) {
            if (!way.empty() || member.IsStatic()) return;
            if (const std::string through = WayOf(member, &object); !through.empty())
                way = std::string(member.Name()) + ": " + through;
        });
        return way;
    }

    void AddHolders(const Component& component) {
        if (dynamic_cast<const ui::canvas::Graphic*>(&component)) return;
        if (const std::string way = WayIn(component); !way.empty())
            Add(components_,
                {{"path", PathOf(component.GetTransform())}, {"type", RecordOf(component).ShortName()}, {"via", way}});
    }
    void AddStatics(const TypeRecord& type) {
        if (type.GetKind() != Kind::Class && type.GetKind() != Kind::Struct) return;
        types_++;
        for (const Member& member : type.Members())
            if (member.IsStatic())
                if (const std::string way = WayOf(member, Target()); !way.empty())
                    Add(statics_, {{"type", type.Name()}, {"field", member.Name()}, {"via", way}});
    }

    const Object& wanted_;
    const Texture* texture_;  // nullptr if the wanted object is no texture
    Json::List scene_, components_, statics_;
    int renderers_ = 0, graphics_ = 0, behaviours_ = 0, types_ = 0;
    bool truncated_ = false;
};

Json GetTextureReferences(const RemoteRequest& request) { return References(ObjectAs<Texture>(request.Int("id"))).Find(); }

Json GetReferences(const RemoteRequest& request) { return References(ObjectAs<Object>(request.Int("id"))).Find(); }

const RemoteRoute ofTextures{"GET /textures/references", &GetTextureReferences},
    ofAll{"GET /memory/references", &GetReferences};

}  // namespace
}  // namespace game
