#include "game/qa/remote/value_json.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/access.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"
#include "engine/types/path.h"

using namespace engine;

namespace game {
namespace {

constexpr int kDeepest = 4, kMostItems = 100;

Json JsonOf(const Value&, int depth);

Json OfList(const Value& value, int depth) {
    const ListAccess& list = *value.Type()->AsList();
    Json::List items;
    for (int i = 0; i < std::min(list.Count(value.Data()), kMostItems); i++)
        items.push_back(JsonOf(list.At(value.Data(), i), depth + 1));
    return items;
}

// People think of turns in degrees: about z, then x, then y.
Json OfTurn(const Quat& turn) {
    const Vec3 degrees = turn.Angles();
    return Json::Map{{"x", degrees.x}, {"y", degrees.y}, {"z", degrees.z}};
}
Quat TurnFrom(const Json::Map& degrees) {
    const auto angle = [&](const char* axis) { return float(degrees[axis].AsNumber().value_or(0)); };
    return Quat::Euler({angle("x"), angle("y"), angle("z")});
}

Json OfStruct(const Value& value, int depth) {
    if (const Quat* const turn = value.As<Quat>()) return OfTurn(*turn);
    const auto members = value.Type()->Stored();
    if (members.empty()) return value.Text();
    Json::Map all;
    for (const Member* member : members) all.Set(std::string(member->Name()), JsonOf(member->Get(value), depth + 1));
    return all;
}

Json JsonOf(const Value& value, int depth) {
    if (value.IsNone()) return {};
    if (depth == kDeepest) return "…";
    if (const Object* const object = value.To<Object>())
        return object->Name() + " (" + std::string(RecordOf(*object).ShortName()) + ")";
    switch (value.Type()->GetKind()) {
        case Kind::Bool: return *value.As<bool>();
        case Kind::Int8:
        case Kind::Int16:
        case Kind::Int32:
        case Kind::Int64:
        case Kind::UInt8:
        case Kind::UInt16:
        case Kind::UInt32: return *Convert(value, RecordOf<int64_t>())->As<int64_t>();
        case Kind::Float: return std::isfinite(*value.As<float>()) ? Json(*value.As<float>()) : Json();
        case Kind::Double: return std::isfinite(*value.As<double>()) ? Json(*value.As<double>()) : Json();
        case Kind::List: return OfList(value, depth);
        case Kind::Struct: return OfStruct(value, depth);
        default: return value.Text();
    }
}

Value ObjectFor(const Json& json, const TypeRecord& type) {
    const Json::Map* const map = json.AsMap();
    const Json& given = map ? (*map)["refId"] : json;
    const double id = given.AsText() ? std::atof(given.AsText()->c_str()) : given.AsNumber().value_or(0);
    if (id == 0 && !given.IsNull()) throw ArgumentError("Objects are named by their id");
    if (id == 0) return {};
    Object* found = FindObject(int(id));
    if (const auto* const object = dynamic_cast<SceneObject*>(found); object && !RecordOf(*found).Is(type))
        found = object->Get(type, Where::Here, Inactive::Include);
    if (!found || !RecordOf(*found).Is(type)) throw ArgumentError("That object is no " + std::string(type.ShortName()));
    return found;
}

}  // namespace

Json JsonOf(const Value& value) { return JsonOf(value, 0); }

Value ValueOf(const Json& json, const TypeRecord& type, const Value& before) {
    if (type.GetKind() == Kind::Class || type.GetKind() == Kind::Interface) return ObjectFor(json, type);
    if (json.IsNull()) throw ArgumentError("The value is missing");
    if (const Json::Map* const map = json.AsMap()) {
        if (&type == &RecordOf<Quat>()) return TurnFrom(*map);
        Value whole = before.IsNone() ? type.Default() : before;
        for (const auto& [name, part] : *map) {
            const Member* const member = type.Find(name, Look::OfObject | Look::Public | Look::NotPublic);
            if (!member) throw ArgumentError(std::string(type.ShortName()) + " has no " + name);
            member->Set(whole, ValueOf(part, member->Type(), member->Get(whole)));
        }
        return whole;
    }
    if (const Json::List* const items = json.AsList(); items && type.AsList()) {
        Value whole = type.Default();
        for (int i = 0; i < int(items->size()); i++)
            type.AsList()->Insert(whole.Own(), i, ValueOf((*items)[std::size_t(i)], *type.Element()));
        return whole;
    }
    if (json.AsList()) throw ArgumentError("A list is no " + std::string(type.ShortName()));
    const Value plain = json.AsText()   ? Value(*json.AsText())
                        : json.AsBool() ? Value(*json.AsBool())
                                        : Value(json.AsNumber().value_or(0));
    const std::optional<Value> fitting = Convert(plain, type);
    if (!fitting) throw ArgumentError(json.Serialize() + " is no " + std::string(type.ShortName()));
    return *fitting;
}

bool ContainsText(std::string_view text, std::string_view part) {
    const auto same = [](char a, char b) { return std::tolower(uint8_t(a)) == std::tolower(uint8_t(b)); };
    return part.empty() || !std::ranges::search(text, part, same).empty();
}

const TypeRecord& TypeNamed(std::string_view name) {
    for (const bool isShort : {false, true})
        for (const TypeRecord* type : Types::All())
            if ((isShort ? type->ShortName() : type->Name()) == name) return *type;
    throw ArgumentError("Type '" + std::string(name) + "' not found");
}

Json StaticValue(std::string_view path) {
    const std::size_t dot = std::min(path.find('.'), path.size());
    const TypeRecord& type = TypeNamed(path.substr(0, dot));
    const std::optional<MemberPath> way = MemberPath::Of(type, path.substr(std::min(dot + 1, path.size())));
    if (!way) throw ArgumentError(std::string(type.ShortName()) + " has no such member");
    return JsonOf(way->Get({}));
}

std::string PathOf(const Transform& transform) {
    return (transform.Parent() ? PathOf(*transform.Parent()) + "/" : "") + transform.Name();
}

Object* FindObject(int id) {
    if (id == 0) throw ArgumentError("An id is missing: /watch/search and /hierarchy tell them");
    if (Object* const found = Object::Find(id); found && found->Hidden() != HideFlags::HiddenAndNeverSaved) return found;
    throw ArgumentError("There is no object " + std::to_string(id));
}

}  // namespace game
