#pragma once

#include "game/scripting/syntax/node.h"

namespace VYRGames::Scripting::Syntax {

struct PredefinedTypeRef : Node<NodeKind::PredefinedTypeRef, TypeRef> {
    std::string Keyword;
};

// A type that could not be read has the single part "?".
struct NamedTypeRef : Node<NodeKind::NamedTypeRef, TypeRef> {
    std::vector<std::string> Parts;
    Nodes<TypeRef> TypeArguments;
};

struct ArrayTypeRef : Node<NodeKind::ArrayTypeRef, TypeRef> {
    const TypeRef* ElementType;
    int Rank;
};

struct NullableTypeRef : Node<NodeKind::NullableTypeRef, TypeRef> {
    const TypeRef* ElementType;
};

struct TupleTypeRef : Node<NodeKind::TupleTypeRef, TypeRef> {
    Nodes<TypeRef> Elements;
};

}  // namespace VYRGames::Scripting::Syntax
