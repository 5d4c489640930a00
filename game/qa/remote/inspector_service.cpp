// The members of a component, by the registry of types:
//     GET  /inspect?instanceid=12          its components     /fields?componentid=13       /methods?componentid=13
//                                          with debug=true also members that are private, or follow from others
//     POST /apply?componentid=13 {"mass":5000}                /invoke?componentid=13&method=RaiseFailure&args=Wheel,2
//     POST /invoke?componentid=13&method=MoveToGround [{"x":0,"y":1,"z":5},{"y":90}]        arguments that hold commas
//     GET  /component?componentid=13       what files keep of it. What can be chosen: inspector_options.cpp
#include <cmath>
#include <ranges>

#include "engine/core/curve.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/scene_object.h"
#include "engine/types/convert.h"
#include "engine/types/marks.h"
#include "engine/types/member.h"
#include "engine/types/type.h"
#include "game/qa/remote/members.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

Json InspectSceneObject(const RemoteRequest& request) {
    Json::List all;
    for (const Component* component :
         ObjectAs<SceneObject>(request.Int("instanceId")).GetAll<Component>(Where::Here, Inactive::Include))
        all.push_back(Json::Map{{"name", RecordOf(*component).ShortName()},
                                {"fullName", RecordOf(*component).Name()},
                                {"id", component->InstanceId()}});
    return all;
}

bool HoldsValue(const Member& member) {
    return (member.Kind() == MemberKind::Field || member.Kind() == MemberKind::Property) && member.Parameters().empty();
}

// Adds what the class says about the member, for people who edit it.
void AddMarks(Json::Map& field, const Member& member) {
    if (const Range* const range = member.Mark<Range>()) {
        if (std::isfinite(range->least)) field.Set("rangeMin", range->least);
        if (std::isfinite(range->most)) field.Set("rangeMax", range->most);
    }
    if (member.Mark<Space>()) field.Set("space", true);
    if (const Header* const header = member.Mark<Header>()) field.Set("header", header->text);
    if (const Tooltip* const tooltip = member.Mark<Tooltip>()) field.Set("tooltip", tooltip->text);
    if (member.Mark<TextArea>()) field.Set("isTextArea", true);
    if (const DisplayName* const shown = member.Mark<DisplayName>()) field.Set("inspectorName", shown->text);
}

Json::Map Describe(const Member& member, const Value& value) {
    Json::Map field{
        {"name", member.Name()}, {"type", member.Type().ShortName()}, {"value", JsonOf(value, Vectors::AsTexts)}};
    if (const Object* const object = value.To<Object>()) field.Set("refId", object->InstanceId());
    AddMeta(field, member.Type(), member.Name());
    AddMarks(field, member);
    return field.Set("isPublic", member.IsPublic())
        .Set("isStatic", member.IsStatic())
        .Set("isProperty", member.Kind() == MemberKind::Property)
        .Set("canWrite", member.Kind() == MemberKind::Field || member.CanWrite());
}

// Shows what is stored, public fields, and properties that can be set. Read-only ones are shown for the game's own classes
// only: in the engine's, they just follow from the rest.
bool ShouldShow(const Member& member) {
    if (!HoldsValue(member) || member.IsStatic()) return false;
    const TypeRecord& owner = member.Owner();
    if (&owner == &RecordOf<Object>() || &owner == &RecordOf<Component>() || &owner == &RecordOf<Behaviour>())
        return member.Name() == "enabled";
    const bool isSet = member.Kind() == MemberKind::Field || member.CanWrite();
    return member.IsStored() || (member.IsPublic() && (isSet || !owner.Name().starts_with("Engine.")));
}

Json GetFields(const RemoteRequest& request) {
    const Object* const object = FindObject(request.Int("componentId", request.Int("instanceId")));
    const bool all = request.Flag("debug");
    Json::List fields;
    EachMember(RecordOf(*object), [&](const Member& member) {
        if (all ? !HoldsValue(member) : !ShouldShow(member)) return;
        try {
            fields.push_back(Describe(member, member.Get(member.IsStatic() ? Target() : Target(object))));
        } catch (const std::exception&) {  // left out: a getter that can't answer now
        }
    });
    return fields;
}

// Returns only the members that are saved in files.
Json GetComponentJson(const RemoteRequest& request) {
    const Object* const object = FindObject(request.Int("componentId", request.Int("instanceId")));
    Json::Map all;
    for (const Member* const member : RecordOf(*object).Stored())
        all.Set(std::string(member->Name()), JsonOf(member->Get(object)));
    return all;
}

// Writes all values that fit, even if others don't.
Json ApplyComponent(const RemoteRequest& request) {
    const Object* const object = FindObject(request.Int("componentId", request.Int("instanceId")));
    const Json::Map wanted = Json::ParseObject(request.body);
    if (wanted.IsEmpty()) throw ArgumentError("The body says what to set, and to what");
    std::string errors;
    for (const auto& [name, value] : wanted) try {
            const Member* const member = RecordOf(*object).Find(name, Look::OfObject | Look::Public | Look::NotPublic);
            if (!member || !HoldsValue(*member)) throw ArgumentError("no writable field/property found");
            member->Set(object, ValueOf(value, member->Type(), member->Get(object)));
        } catch (const std::exception& failure) {
            errors += name + ": " + failure.what() + "; ";
        }
    return errors.empty() ? Json::Map{{"ok", true}} : Json::Map{{"ok", false}, {"error", errors}};
}

// ---- Methods

Json::Map Describe(const Member& method) {
    return {{"name", method.Name()},
            {"returnType", method.Type().ShortName()},
            {"parameters", ParametersOf(method)},
            {"isStatic", method.IsStatic()}};
}

Json GetMethods(const RemoteRequest& request) {
    Json::List methods;
    EachMember(RecordOf(*FindObject(request.Int("componentId"))), [&](const Member& member) {
        if (member.Kind() == MemberKind::Method && (member.IsPublic() || request.Flag("debug")))
            methods.push_back(Describe(member));
    });
    return methods;
}

std::vector<Value> ArgumentsFrom(const Json::List& given, const Member& method) {
    if (given.size() > method.Parameters().size()) throw ArgumentError("It takes fewer arguments");
    std::vector<Value> arguments;
    for (std::size_t i = 0; i < given.size(); i++) arguments.push_back(ValueOf(given[i], *method.Parameters()[i].type));
    return arguments;
}

std::vector<Value> ArgumentsFrom(std::string_view text, const Member& method) {
    std::vector<Value> arguments;
    for (const Parameter& parameter : method.Parameters()) {
        const std::string_view piece = text.substr(0, text.find(','));
        if (text.empty()) break;
        text.remove_prefix(std::min(piece.size() + 1, text.size()));
        arguments.push_back(ValueOf(Json(piece), *parameter.type));
    }
    if (!text.empty()) throw ArgumentError("It takes fewer arguments: " + std::string(text) + " is left");
    return arguments;
}

Json InvokeMethod(const RemoteRequest& request) {
    const Object* const object = FindObject(request.Int("componentId"));
    const std::string name = request.Text("method");
    const auto methods = RecordOf(*object).Methods(name, Look::All);
    if (methods.empty()) throw ArgumentError("Method '" + name + "' not found");
    if (methods.size() > 1) throw ArgumentError("There are several methods '" + name + "'");
    const Json body = request.body.starts_with('[') ? Json::Parse(request.body) : Json();
    std::vector<Value> arguments =
        body.AsList() ? ArgumentsFrom(*body.AsList(), *methods[0]) : ArgumentsFrom(request.Text("args"), *methods[0]);
    for (const Parameter& left : methods[0]->Parameters() | std::views::drop(arguments.size()))
        if (left.byDefault) arguments.push_back(*left.byDefault);
    const Value result = methods[0]->Call(methods[0]->IsStatic() ? Target() : Target(object), arguments);
    return Json::Map{{"ok", true}, {"result", JsonOf(result, Vectors::AsTexts)}};
}

const RemoteRoute inspect{"GET /inspect", &InspectSceneObject}, component{"GET /component", &GetComponentJson},
    fields{"GET /fields", &GetFields}, apply{"POST /apply", &ApplyComponent}, methods{"GET /methods", &GetMethods},
    invoke{"POST /invoke", &InvokeMethod};

}  // namespace

void AddMeta(Json::Map& field, const TypeRecord& type, std::string_view name) {
    if (type.GetKind() == Kind::Enum) {
        field.Set("isEnum", true).Set("enumType", type.Name());
        if (type.IsFlags()) field.Set("isFlags", true);
    } else if (name == "cullingMask" || name == "renderingLayerMask") field.Set("isLayerMask", true);
    else if (name == "tag" && &type == &RecordOf<std::string>()) field.Set("isTag", true);
    else if (name == "sortingLayerName") field.Set("isSortingLayer", true);
    else if (type.Is(RecordOf<Object>())) field.Set("isObjectRef", true).Set("refType", type.Name());
    else if (&type == &RecordOf<Curve>()) field.Set("isAnimationCurve", true);
    else if (&type == &RecordOf<Gradient>()) field.Set("isGradient", true);
    else if (type.AsList()) field.Set("isList", true).Set("elementType", type.Element()->Name());
}

std::string ParametersOf(const Member& method) {
    std::string text;
    for (const Parameter& parameter : method.Parameters())
        text += (text.empty() ? "" : ", ") + std::string(parameter.type->ShortName()) + " " + std::string(parameter.name);
    return text;
}

}  // namespace game
