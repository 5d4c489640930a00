#pragma once

#include "game/scripting/syntax/expressions.h"

namespace game::scripting {

// A type, or a named constant such as Color.Red: the parser can't tell them apart.
struct TypePattern : Node<NodeKind::TypePattern, Pattern> {
    const TypeRef* targetType;
    std::optional<std::string> name;
};

struct ConstantPattern : Node<NodeKind::ConstantPattern, Pattern> {
    const Expression* constant;
};

struct VarPattern : Node<NodeKind::VarPattern, Pattern> {
    std::string name;
};

struct DiscardPattern : Node<NodeKind::DiscardPattern, Pattern> {};

struct NotPattern : Node<NodeKind::NotPattern, Pattern> {
    const Pattern* inner;
};

struct BinaryPattern : Node<NodeKind::BinaryPattern, Pattern> {
    bool isAnd;
    const Pattern* left;
    const Pattern* right;
};

struct RelationalPattern : Node<NodeKind::RelationalPattern, Pattern> {
    BinaryOperator op;
    const Expression* constant;
};

}  // namespace game::scripting
