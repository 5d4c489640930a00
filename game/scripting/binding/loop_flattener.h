#pragma once

#include "game/scripting/syntax/statements.h"

namespace game::scripting {

// Turns the loops of one iterator into labels and gotos, and melts nested blocks into their parents, so that a jump can
// resume anywhere. Loops within a switch or a try stay loops.
class LoopFlattener {
public:
    explicit LoopFlattener(SyntaxArena& arena) : arena_(arena) {}

    const Statement* Flatten(const Statement* statement);

private:
    struct Loop {
        std::string next;  // the label that `continue` jumps to
        std::string exit;
        bool continued = false;
    };

    void Append(Nodes<Statement>& list, const Statement* statement);
    void AppendLoop(Nodes<Statement>& list, const SourceLocation& at, const Expression* condition, const Statement* body,
                    const Nodes<Statement>& tail = {});
    const Statement* Retarget(const Statement* statement, bool inSwitch);
    std::string NewName(std::string prefix) { return prefix + std::to_string(counter_++); }

    SyntaxArena& arena_;
    std::vector<Loop> loops_;
    int counter_ = 0;
};

}  // namespace game::scripting
