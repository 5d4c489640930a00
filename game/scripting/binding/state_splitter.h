#pragma once

#include "game/scripting/binding/async_normaliser.h"

namespace game::scripting {

// Cuts a normalised body into numbered states, and gives the body of the MoveNext that runs them. Locals become
// assignments to fields; tries become records on the handler stack of ScriptAsyncBuilder.
const BlockStatement* SplitIntoStates(AsyncLoweringContext& context, const Statement* body, const SourceLocation& at);

inline const Expression* BuilderCall(const Builder& make, std::string method, Nodes<Expression> arguments = {}) {
    return make.Call(make.Name("ScriptAsyncBuilder"), std::move(method), std::move(arguments));
}

}  // namespace game::scripting
