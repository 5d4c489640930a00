#pragma once

#include "game/scripting/syntax/statements.h"

namespace VYRGames::Scripting::Binding {

// Turns the loops of one iterator into labels and gotos, and melts nested blocks into their parents, so that a jump can
// resume anywhere. Loops within a switch or a try stay loops.
class LoopFlattener {
public:
    explicit LoopFlattener(Syntax::SyntaxArena& arena) : arena(arena) {}

    const Syntax::Statement* Flatten(const Syntax::Statement* statement);

private:
    struct Loop {
        std::string next;  // where continue goes
        std::string exit;
        bool continued = false;
    };

    void Append(Syntax::Nodes<Syntax::Statement>& list, const Syntax::Statement* statement);
    void AppendLoop(Syntax::Nodes<Syntax::Statement>& list, const SourceLocation& at, const Syntax::Expression* condition,
                    const Syntax::Statement* body, const Syntax::Nodes<Syntax::Statement>& tail = {});
    const Syntax::Statement* Retarget(const Syntax::Statement* statement, bool inSwitch);
    std::string NewName(std::string prefix) { return prefix + std::to_string(counter++); }

    Syntax::SyntaxArena& arena;
    std::vector<Loop> loops;
    int counter = 0;
};

}  // namespace VYRGames::Scripting::Binding
