#include "game/scripting/ide/language/display.h"

#include <fmt/format.h>

#include <set>

#include "engine/types/value.h"

namespace game::scripting {
namespace {

std::string FormatValue(const engine::Value& value) {
    if (value.IsNone()) return "null";
    if (const std::string* text = value.As<std::string>()) return '"' + *text + '"';
    if (const bool* truth = value.As<bool>()) return *truth ? "true" : "false";
    return value.Text();
}

}  // namespace

std::string FormatTypeName(const HostType* type) {
    if (!type || type->kind == TypeKind::Void) return "void";
    if (type->kind == TypeKind::Array) return FormatTypeName(type->Element()) + "[]";
    if (type->kind == TypeKind::Nullable) return FormatTypeName(type->Element()) + "?";
    return type->DisplayName();
}

std::string FormatParameter(const HostParameter& parameter) {
    std::string text = parameter.isOut ? "out " : parameter.isByRef ? "ref " : "";
    text += FormatTypeName(parameter.type);
    if (!parameter.name.empty()) text += " " + parameter.name;
    if (parameter.byDefault) text += " = " + FormatValue(*parameter.byDefault);
    return text;
}

std::string FormatParameters(const HostMember& method, bool skipFirst) {
    std::string text;
    for (std::size_t i = skipFirst; i < method.parameters.size(); i++)
        text += (text.empty() ? "" : ", ") + FormatParameter(method.parameters[i]);
    return text;
}

std::string FormatSignature(const HostMember& method, bool skipFirst) {
    return fmt::format("{}({}) : {}", method.name, FormatParameters(method, skipFirst), FormatTypeName(method.type));
}

std::string_view TypeKeyword(const HostType& type) {
    switch (type.kind) {
        case TypeKind::Enum: return "enum";
        case TypeKind::Interface: return "interface";
        default: return type.IsValueType() ? "struct" : "class";
    }
}

std::string ShortNameOf(const HostType& type) { return type.shortName.substr(0, type.shortName.find('`')); }

bool IsSpecial(const HostMember& member) {
    return member.kind == MemberKind::Constructor || member.name.starts_with("op_") || member.name.starts_with('.') ||
           (member.kind == MemberKind::Property && !member.parameters.empty());
}

std::vector<const HostMember*> MembersOf(const HostType& type, bool isStatic) {
    std::vector<const HostMember*> all;
    std::set<std::string_view> names;
    const auto add = [&](const HostType& from) {
        for (const HostMember& each : from.Members()) {
            if (!names.insert(each.name).second) continue;
            for (const HostMember* member : type.Named(each.name))
                if (member->isPublic && member->isStatic == isStatic) all.push_back(member);
        }
    };
    add(type);
    for (const HostType* each : type.Ancestors()) add(*each);
    return all;
}

}  // namespace game::scripting
