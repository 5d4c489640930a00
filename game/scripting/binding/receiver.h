#pragma once

#include <functional>
#include <set>

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// A method body that moves into a generated class must reach its object through a field there, the receiver.
// Neither rewriter enters lambdas.

using NameSet = std::set<std::string>;

NameSet CollectMemberNames(const ClassDeclaration& type);  // names of fields, properties and methods

// Replaces `this` with the receiver. `base` stays, but is given the receiver and `owner`: a plain call would reach the
// override again.
const SyntaxNode* ThisRewriter(SyntaxArena& arena, const SyntaxNode* node, const std::string& receiver,
                               const std::string& owner);

// score becomes receiver.score, unless a local or one of `shadowed` hides the member.
const SyntaxNode* ImplicitThisQualifier(SyntaxArena& arena, const SyntaxNode* node, const NameSet& members, NameSet shadowed,
                                        const std::string& receiver);

// Offers each node, outer ones first, with the locals that are in scope there. Null means: go on into its children.
using ScopedRewrite = std::function<const SyntaxNode*(const SyntaxNode*, const NameSet& locals)>;
const SyntaxNode* RewriteInScope(SyntaxArena& arena, const SyntaxNode* node, NameSet locals, const ScopedRewrite& rewrite);

}  // namespace game::scripting
