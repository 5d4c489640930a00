// What can be chosen for a member, and what there is to name:
//     GET  /inspector/enum?type=WheelPos       /inspector/tags       /inspector/layers       /inspector/sorting-layers
//     GET  /inspector/objects?type=Material      everything of that kind: what is loaded with its id, the rest with its path
//     GET  /types      /namespaces      /members?type=Wheel      /signatures?type=Wheel&method=Reset
//     GET  /inspector/derived-types?type=Behaviour               /gameobject/component-types: those that can be added
//     GET  /resolve?chain=DamageController.wheels&info=true      what lies there    /resolve-element-type: and what is in it
#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/assets/library.h"
#include "engine/core/object.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"
#include "engine/types/type.h"
#include "game/qa/remote/members.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

// ---- Choices

Json GetTagSuggestions(const RemoteRequest&) {
    Json::List tags{Tags::Name(0)};
    for (int i = 1; Tags::Name(i) != Tags::Name(0); i++) tags.push_back(Tags::Name(i));
    return tags;
}

Json GetProjectLayerNames(const RemoteRequest&) {
    Json::List names;
    for (int layer = 0; layer < 32; layer++) names.push_back(Layers::Name(layer));
    return names;
}

Json GetSortingLayerNames(const RemoteRequest&) { return Json::List{"Default"}; }

Json GetEnumOptions(const RemoteRequest& request) {
    const TypeRecord& type = TypeNamed(request.Text("type"));
    if (type.GetKind() != Kind::Enum) throw ArgumentError("Enum type '" + request.Text("type") + "' not found");
    Json::List names, values;
    for (const Member& value : type.Members()) {
        names.push_back(value.Name());
        values.push_back(JsonOf(*Convert(value.Get(), RecordOf<int64_t>())));
    }
    return Json::Map{{"names", std::move(names)}, {"values", std::move(values)}, {"isFlags", type.IsFlags()}};
}

// The scene of an object; nothing for templates and other assets.
std::string SceneOf(const Object& object) {
    if (const auto* const component = dynamic_cast<const Component*>(&object)) return SceneOf(component->GetObject());
    const auto* const scenes = dynamic_cast<const SceneObject*>(&object);
    return scenes ? scenes->InScene().Name() : "";
}

// Adds assets that aren't loaded, by the class that their files become. POST /assets/load gives such an asset an id.
void AddUnloaded(const TypeRecord& type, Json::List& all) {
    std::set<std::string, std::less<>> known;
    for (const Json& each : all) known.insert(each.AsMap()->GetString("name"));
    for (const FileKind& kind : Library::Get().kinds) {
        if (kind.type != &type) continue;
        for (const std::string& file : Library::Get().list.Below("")) {
            if (!file.ends_with(kind.extension)) continue;
            const std::string path = file.substr(0, file.size() - kind.extension.size());
            const std::string name = path.substr(path.rfind('/') + 1);
            if (known.insert(name).second)
                all.push_back(Json::Map{
                    {"instanceId", 0}, {"unloaded", true}, {"path", path}, {"name", name}, {"type", type.ShortName()}});
        }
    }
}

Json GetObjectOptions(const RemoteRequest& request) {
    const TypeRecord& type = TypeNamed(request.Text("type"));
    if (!type.Is(RecordOf<Object>())) throw ArgumentError("Type '" + request.Text("type") + "' is no kind of object");
    Json::List all, assets;  // objects of scenes come first, since they are looked for more often
    for (const Object* const object : Object::All()) {
        if (!RecordOf(*object).Is(type) || object->Hidden() == HideFlags::HiddenAndNeverSaved) continue;
        const std::string scene = SceneOf(*object);
        (scene.empty() ? assets : all)
            .push_back(Json::Map{{"instanceId", object->InstanceId()},
                                 {"name", object->Name().empty() ? "(unnamed)" : object->Name()},
                                 {"type", RecordOf(*object).ShortName()},
                                 {"scene", scene}});
    }
    all.insert(all.end(), assets.begin(), assets.end());
    AddUnloaded(type, all);
    return all;
}

// ---- Types

Json::Map NamesOf(const TypeRecord& type) { return {{"name", type.ShortName()}, {"fullName", type.Name()}}; }

Json GetTypes(const RemoteRequest&) {
    Json::List types;
    for (const TypeRecord* type : Types::All()) types.push_back(NamesOf(*type).Set("namespace", type->Namespace()));
    return types;
}

Json GetNamespaces(const RemoteRequest&) {
    std::set<std::string_view> names;
    for (const TypeRecord* type : Types::All()) names.insert(type->Namespace());
    names.erase("");
    return Json::List(names.begin(), names.end());
}

Json GetDerivedTypes(const RemoteRequest& request) {
    const TypeRecord& base = TypeNamed(request.Text("type"));
    Json::List types;
    for (const TypeRecord* type : Types::All())
        if (type != &base && !type->IsAbstract() && type->Is(base)) types.push_back(NamesOf(*type));
    return types;
}

Json ListAddableComponentTypes(const RemoteRequest&) {
    std::map<std::string_view, Json::Map> types;
    for (const TypeRecord* type : Types::All())
        if (type->Is(RecordOf<Component>()) && !type->IsAbstract() && type != &RecordOf<Behaviour>())
            types[type->Name()] = NamesOf(*type).Set("namespace", type->Namespace());
    Json::List all;
    for (auto& [name, entry] : types) all.push_back(std::move(entry));
    return all;
}

// ---- Members of a type

// Of members that share a name, the first: that of the class itself comes before those of its bases.
Json GetMembers(const RemoteRequest& request) {
    static constexpr std::pair<MemberKind, const char*> kKinds[] = {
        {MemberKind::Property, "property"}, {MemberKind::Field, "field"}, {MemberKind::Method, "method"}};
    const TypeRecord& owner = TypeNamed(request.Text("type"));
    Json::List members;
    for (const auto& [kind, word] : kKinds) {
        std::map<std::string_view, int> others;
        std::vector<const Member*> all;
        EachMember(owner, [&](const Member& member) {
            if (member.Kind() == kind && others[member.Name()]++ == 0) all.push_back(&member);
        });
        for (const Member* const member : all) {
            const std::string_view type = member->Type().ShortName();
            Json::Map entry{{"name", member->Name()}, {"kind", word}, {"type", type}, {"returnType", type}};
            if (const int more = others[member->Name()] - 1; kind == MemberKind::Method)
                entry.Set("parameters", ParametersOf(*member))
                    .Set("detail", more ? fmt::format("(+{} overloads)", more) : "");
            else if (!member->IsPublic()) entry.Set("access", "private");
            members.push_back(std::move(entry));
        }
    }
    return members;
}

Json GetSignatures(const RemoteRequest& request) {
    const TypeRecord& type = TypeNamed(request.Text("type"));
    const std::string name = request.Text("method");
    Json::List all;
    EachMember(type, [&](const Member& member) {
        const bool makes = member.Kind() == MemberKind::Constructor && &member.Owner() == &type;
        if (member.Name() != name || !(makes || member.Kind() == MemberKind::Method)) return;
        Json::List parameters;
        for (const Parameter& each : member.Parameters())
            parameters.push_back(Json::Map{{"name", each.name}, {"type", each.type->ShortName()}});
        const std::string label =
            makes ? std::string(type.ShortName()) : fmt::format("{} {}", member.Type().ShortName(), name);
        all.push_back(
            Json::Map{{"label", fmt::format("{}({})", label, ParametersOf(member))}, {"parameters", std::move(parameters)}});
    });
    return all;
}

// ---- Chains: a type, and then members, in any letter case

bool SameName(std::string_view a, std::string_view b) {
    return std::ranges::equal(
        a, b, {}, [](char c) { return std::tolower(uint8_t(c)); }, [](char c) { return std::tolower(uint8_t(c)); });
}

const TypeRecord* TypeOrNone(std::string_view name) {
    for (const TypeRecord* type : Types::All())
        if (type->Name() == name || type->ShortName() == name) return type;
    return nullptr;
}

const TypeRecord* TypeAfter(const TypeRecord& type, std::string_view segment) {
    const std::string_view name = segment.substr(0, segment.find('<'));
    if (name.size() < segment.size())  // Get<Body> leads to a Body
        return TypeOrNone(segment.substr(name.size() + 1, segment.find('>') - name.size() - 1));
    const TypeRecord* found = nullptr;
    EachMember(type, [&](const Member& member) {
        if (!found && member.IsPublic() && SameName(member.Name(), name)) found = &member.Type();
    });
    return found;
}

// The type to which a chain like "DamageController.wheels" leads; nothing if it leads nowhere. Namespaces at the beginning
// are skipped.
const TypeRecord* ResolveChainToType(std::string_view chain) {
    const TypeRecord* type = nullptr;
    while (!chain.empty()) {
        const std::string_view segment = chain.substr(0, chain.find('.'));
        chain.remove_prefix(std::min(segment.size() + 1, chain.size()));
        if (segment.empty()) continue;
        const bool begins = !type;
        type = begins ? TypeOrNone(segment) : TypeAfter(*type, segment);
        if (!begins && !type) return nullptr;
    }
    return type;
}

Json ResolveChain(const RemoteRequest& request) {
    const TypeRecord* const type = ResolveChainToType(request.Text("chain"));
    if (!type) return "";
    if (!request.Flag("info")) return type->ShortName();
    return Json::Map{{"type", type->ShortName()},
                     {"fullName", type->Name()},
                     {"isEnum", type->GetKind() == Kind::Enum},
                     {"isValueType", type->GetKind() != Kind::Class && type->GetKind() != Kind::Interface}};
}

Json ResolveElementType(const RemoteRequest& request) {
    const TypeRecord* const type = ResolveChainToType(request.Text("chain"));
    return type && type->AsList() ? Json(type->Element()->Name()) : Json("");
}

const RemoteRoute options{"GET /inspector/enum", &GetEnumOptions}, tags{"GET /inspector/tags", &GetTagSuggestions},
    layers{"GET /inspector/layers", &GetProjectLayerNames}, sorting{"GET /inspector/sorting-layers", &GetSortingLayerNames},
    objects{"GET /inspector/objects", &GetObjectOptions}, derived{"GET /inspector/derived-types", &GetDerivedTypes},
    types{"GET /types", &GetTypes}, namespaces{"GET /namespaces", &GetNamespaces}, members{"GET /members", &GetMembers},
    signatures{"GET /signatures", &GetSignatures}, addable{"GET /gameobject/component-types", &ListAddableComponentTypes},
    resolve{"GET /resolve", &ResolveChain}, element{"GET /resolve-element-type", &ResolveElementType};

}  // namespace
}  // namespace game
