#pragma once

#include <functional>

#include "game/scripting/syntax/statements.h"

namespace game::scripting {

// Must give an expression for an expression, a block for the block of a try or a checked, and so on. Never gets null.
template <class T> using Rewrite = std::function<const T*(const T*)>;

// A statement, expression or pattern with its direct children rewritten in source order; the node itself if none changed.
// Lambdas and nameof count as having no children.
const SyntaxNode* RewriteChildren(SyntaxArena& arena, const SyntaxNode* node, const Rewrite<SyntaxNode>& rewrite);

// Like RewriteChildren, but only for children that are statements.
const Statement* RewriteStatements(SyntaxArena& arena, const Statement* statement, const Rewrite<Statement>& rewrite);

// Calls `test` for `root` and the statements within it, outer ones first, until it returns true.
bool AnyStatement(const Statement* root, const std::function<bool(const Statement*)>& test);

}  // namespace game::scripting
