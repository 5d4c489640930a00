#include "game/qa/remote/value_json.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

#include "engine/core/curve.h"
#include "engine/core/maths.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/access.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"
#include "game/framework/collections/stable_sort.h"

using namespace engine;

namespace game {
namespace {

constexpr int kDeepest = 4, kMostItems = 100;

Json JsonOf(const Value&, Vectors, int depth);

Json OfList(const Value& value, Vectors vectors, int depth) {
    const ListAccess& list = *value.Type()->AsList();
    Json::List items;
    for (int i = 0; i < std::min(list.Count(value.Data()), kMostItems); i++)
        items.push_back(JsonOf(list.At(value.Data(), i), vectors, depth + 1));
    return items;
}

// ---- Structs with a form of their own

float NumberIn(const Json::Map& map, const char* name, float otherwise = 0) {
    const Json& given = map[name];
    return given.IsNull() ? otherwise : *ValueOf(given, RecordOf<float>()).As<float>();
}

// Four numbers with a length of 1 are a quaternion, as polling gives it. All others are degrees about the axes: z first,
// then x, then y.
Quat TurnFrom(const Json::Map& map) {
    const Quat turn{NumberIn(map, "x"), NumberIn(map, "y"), NumberIn(map, "z"), NumberIn(map, "w")};
    return map.Has("w") && std::abs(Dot(turn, turn) - 1) < 0.01f ? turn : Quat::Euler({turn.x, turn.y, turn.z});
}

Json Finite(float number) { return std::isfinite(number) ? Json(number) : Json(Value(number).Text()); }

Json OfCurve(const Curve& curve) {
    Json::List keys;
    for (const Curve::Key& key : curve.keys)
        keys.push_back(Json::Map{{"t", key.time}, {"v", key.value}, {"in", Finite(key.in)}, {"out", Finite(key.out)}});
    return Json::Map{{"keys", std::move(keys)}};
}

// Calls the function with each item of a list. An item that is no object counts as an empty one.
template <class F> void EachIn(const Json::Map& map, const char* list, const F& call) {
    if (const Json::List* const items = map[list].AsList())
        for (const Json& item : *items) call(item.AsMap() ? *item.AsMap() : Json::Map());
}

Curve CurveFrom(const Json::Map& map) {
    Curve curve;
    EachIn(map, "keys", [&](const Json::Map& key) {
        curve.keys.push_back({NumberIn(key, "t"), NumberIn(key, "v"), NumberIn(key, "in"), NumberIn(key, "out")});
    });
    StableSort(curve.keys, {}, &Curve::Key::time);
    return curve;
}

Json OfGradient(const Gradient& gradient) {
    Json::List colours, alphas;
    for (const auto& [colour, time] : gradient.colours)
        colours.push_back(Json::Map{{"t", time}, {"r", colour.r}, {"g", colour.g}, {"b", colour.b}});
    for (const auto& [alpha, time] : gradient.alphas) alphas.push_back(Json::Map{{"t", time}, {"a", alpha}});
    return Json::Map{
        {"colorKeys", std::move(colours)}, {"alphaKeys", std::move(alphas)}, {"mode", gradient.stepped ? "Fixed" : "Blend"}};
}

Gradient GradientFrom(const Json::Map& map) {
    Gradient gradient;
    EachIn(map, "colorKeys", [&](const Json::Map& key) {
        gradient.colours.push_back(
            {{NumberIn(key, "r", 1), NumberIn(key, "g", 1), NumberIn(key, "b", 1)}, NumberIn(key, "t")});
    });
    EachIn(map, "alphaKeys",
           [&](const Json::Map& key) { gradient.alphas.push_back({NumberIn(key, "a", 1), NumberIn(key, "t")}); });
    if (gradient.colours.empty()) gradient.colours = {{Colour::White(), 0}, {Colour::White(), 1}};
    if (gradient.alphas.empty()) gradient.alphas = {{1, 0}, {1, 1}};
    StableSort(gradient.colours, {}, &Gradient::ColourKey::time);
    StableSort(gradient.alphas, {}, &Gradient::AlphaKey::time);
    gradient.stepped = map.GetString("mode") == "Fixed";
    return gradient;
}

// Writes a vector as "(1.000, 0.500, 2.000)". Nothing if the value is no vector, colour or rotation.
std::optional<std::string> VectorText(const Value& value) {
    const auto text = [](std::initializer_list<float> numbers) { return fmt::format("({:.3f})", fmt::join(numbers, ", ")); };
    if (const Vec2* const at = value.As<Vec2>()) return text({at->x, at->y});
    if (const Vec3* const at = value.As<Vec3>()) return text({at->x, at->y, at->z});
    if (const Colour* const colour = value.As<Colour>()) return text({colour->r, colour->g, colour->b, colour->a});
    if (const Quat* const turn = value.As<Quat>()) return text({turn->x, turn->y, turn->z, turn->w});
    return {};
}

Json OfStruct(const Value& value, Vectors vectors, int depth) {
    if (const Curve* const curve = value.As<Curve>()) return OfCurve(*curve);
    if (const Gradient* const gradient = value.As<Gradient>()) return OfGradient(*gradient);
    if (vectors == Vectors::AsTexts)
        if (std::optional<std::string> text = VectorText(value)) return *std::move(text);
    const auto members = value.Type()->Stored();
    if (members.empty()) return value.Text();
    Json::Map all;
    for (const Member* member : members)
        all.Set(std::string(member->Name()), JsonOf(member->Get(value), vectors, depth + 1));
    return all;
}

Json JsonOf(const Value& value, Vectors vectors, int depth) {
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
        case Kind::List: return OfList(value, vectors, depth);
        case Kind::Struct: return OfStruct(value, vectors, depth);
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

Value StructFrom(const Json::Map& map, const TypeRecord& type, const Value& before) {
    if (&type == &RecordOf<Quat>()) return TurnFrom(map);
    if (&type == &RecordOf<Curve>()) return CurveFrom(map);
    if (&type == &RecordOf<Gradient>()) return GradientFrom(map);
    if (type.GetKind() != Kind::Struct) throw ArgumentError("An object is no " + std::string(type.ShortName()));
    Value whole = before.IsNone() ? type.Default() : before;
    for (const auto& [name, part] : map) {
        const Member* const member = type.Find(name, Look::OfObject | Look::Public | Look::NotPublic);
        if (!member) throw ArgumentError(std::string(type.ShortName()) + " has no " + name);
        member->Set(whole, ValueOf(part, member->Type(), member->Get(whole)));
    }
    return whole;
}

Value ListFrom(const Json::List& items, const TypeRecord& type) {
    if (!type.AsList()) throw ArgumentError("A list is no " + std::string(type.ShortName()));
    Value whole = type.Default();
    for (int i = 0; i < int(items.size()); i++)
        type.AsList()->Insert(whole.Own(), i, ValueOf(items[std::size_t(i)], *type.Element()));
    return whole;
}

Value PlainFrom(const Json& json, const TypeRecord& type) {
    const std::string* const text = json.AsText();
    const bool isVector = text && type.GetKind() == Kind::Struct && text->starts_with('(') && text->ends_with(')');
    const Value plain = isVector        ? Value(text->substr(1, text->size() - 2))
                        : text          ? Value(*text)
                        : json.AsBool() ? Value(*json.AsBool())
                                        : Value(json.AsNumber().value_or(0));
    const std::optional<Value> fitting = Convert(plain, type);
    if (!fitting) throw ArgumentError(json.Serialize() + " is no " + std::string(type.ShortName()));
    return *fitting;
}

}  // namespace

Json JsonOf(const Value& value, Vectors vectors) { return JsonOf(value, vectors, 0); }

Value ValueOf(const Json& json, const TypeRecord& type, const Value& before) {
    if (type.GetKind() == Kind::Class || type.GetKind() == Kind::Interface) return ObjectFor(json, type);
    if (json.IsNull()) throw ArgumentError("The value is missing");
    if (const Json::Map* const map = json.AsMap()) return StructFrom(*map, type, before);
    if (const Json::List* const items = json.AsList()) return ListFrom(*items, type);
    return PlainFrom(json, type);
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

std::string PathOf(const Transform& transform) {
    return (transform.Parent() ? PathOf(*transform.Parent()) + "/" : "") + transform.Name();
}

Object* FindObject(int id) {
    if (id == 0) throw ArgumentError("An id is missing: /watch/search and /hierarchy tell them");
    if (Object* const found = Object::Find(id); found && found->Hidden() != HideFlags::HiddenAndNeverSaved) return found;
    throw ArgumentError("There is no object " + std::to_string(id));
}

}  // namespace game
