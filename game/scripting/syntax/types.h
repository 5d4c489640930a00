#pragma once

#include "game/scripting/syntax/node.h"

namespace game::scripting {

struct PredefinedTypeRef : Node<NodeKind::PredefinedTypeRef, TypeRef> {
    std::string keyword;
};

// A type that could not be read has the single part "?".
struct NamedTypeRef : Node<NodeKind::NamedTypeRef, TypeRef> {
    std::vector<std::string> parts;
    Nodes<TypeRef> typeArguments;
};

struct ArrayTypeRef : Node<NodeKind::ArrayTypeRef, TypeRef> {
    const TypeRef* elementType;
    int rank;
};

struct NullableTypeRef : Node<NodeKind::NullableTypeRef, TypeRef> {
    const TypeRef* elementType;
};

struct TupleTypeRef : Node<NodeKind::TupleTypeRef, TypeRef> {
    Nodes<TypeRef> elements;
};

}  // namespace game::scripting
