#pragma once

#include "game/scripting/syntax/expressions.h"

namespace VYRGames::Scripting::Syntax {

// Color.Red is one too: the parser cannot tell a named constant from a type.
struct TypePattern : Node<NodeKind::TypePattern, Pattern> {
    const TypeRef* TargetType;
    std::optional<std::string> Name;
};

struct ConstantPattern : Node<NodeKind::ConstantPattern, Pattern> {
    const Expression* Constant;
};

struct VarPattern : Node<NodeKind::VarPattern, Pattern> {
    std::string Name;
};

struct DiscardPattern : Node<NodeKind::DiscardPattern, Pattern> {};

struct NotPattern : Node<NodeKind::NotPattern, Pattern> {
    const Pattern* Inner;
};

struct BinaryPattern : Node<NodeKind::BinaryPattern, Pattern> {
    bool IsAnd;
    const Pattern* Left;
    const Pattern* Right;
};

struct RelationalPattern : Node<NodeKind::RelationalPattern, Pattern> {
    BinaryOperator Operator;
    const Expression* Constant;
};

}  // namespace VYRGames::Scripting::Syntax
