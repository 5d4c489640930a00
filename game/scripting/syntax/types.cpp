#include "game/scripting/syntax/types.h"

namespace game::scripting {
namespace {

std::string Joined(const Nodes<TypeRef>& types) {
    std::string text;
    for (const TypeRef* type : types) text += (text.empty() ? "" : ", ") + type->ToString();
    return text;
}

}  // namespace

std::string TypeRef::ToString() const {
    if (auto* type = As<PredefinedTypeRef>()) return type->keyword;
    if (auto* type = As<ArrayTypeRef>()) return type->elementType->ToString() + "[" + std::string(type->rank - 1, ',') + "]";
    if (auto* type = As<NullableTypeRef>()) return type->elementType->ToString() + "?";
    if (auto* type = As<TupleTypeRef>()) return "(" + Joined(type->elements) + ")";

    const NamedTypeRef& named = *As<NamedTypeRef>();
    std::string text;
    for (const std::string& part : named.parts) text += (text.empty() ? "" : ".") + part;
    return named.typeArguments.empty() ? text : text + "<" + Joined(named.typeArguments) + ">";
}

}  // namespace game::scripting
