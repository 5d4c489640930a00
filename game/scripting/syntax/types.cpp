#include "game/scripting/syntax/types.h"

namespace VYRGames::Scripting::Syntax {
namespace {

std::string Joined(const Nodes<TypeRef>& types) {
    std::string text;
    for (const TypeRef* type : types) text += (text.empty() ? "" : ", ") + type->ToString();
    return text;
}

}  // namespace

std::string TypeRef::ToString() const {
    if (auto* type = As<PredefinedTypeRef>()) return type->Keyword;
    if (auto* type = As<ArrayTypeRef>()) return type->ElementType->ToString() + "[" + std::string(type->Rank - 1, ',') + "]";
    if (auto* type = As<NullableTypeRef>()) return type->ElementType->ToString() + "?";
    if (auto* type = As<TupleTypeRef>()) return "(" + Joined(type->Elements) + ")";

    const NamedTypeRef& named = *As<NamedTypeRef>();
    std::string text;
    for (const std::string& part : named.Parts) text += (text.empty() ? "" : ".") + part;
    return named.TypeArguments.empty() ? text : text + "<" + Joined(named.TypeArguments) + ">";
}

}  // namespace VYRGames::Scripting::Syntax
