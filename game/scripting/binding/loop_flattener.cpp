#include "game/scripting/binding/loop_flattener.h"

#include "game/scripting/binding/builder.h"

namespace game::scripting {

const Statement* LoopFlattener::Flatten(const Statement* statement) {
    const Builder make{arena_, statement->location};
    Nodes<Statement> flat;
    if (auto* block = statement->As<BlockStatement>()) {
        for (const Statement* inner : block->statements) Append(flat, inner);
    } else if (auto* group = statement->As<StatementGroup>()) {
        for (const Statement* inner : group->statements) Append(flat, inner);
    } else if (auto* loop = statement->As<WhileStatement>()) {
        AppendLoop(flat, make.at, loop->condition, loop->body);
    } else if (auto* loop = statement->As<DoWhileStatement>()) {
        const Expression* done = make.Make<UnaryExpression>(UnaryOperator::LogicalNot, loop->condition);
        AppendLoop(flat, make.at, make.Boolean(true), loop->body,
                   {make.Make<IfStatement>(done, make.Make<BreakStatement>())});
    } else if (auto* loop = statement->As<ForStatement>()) {
        if (loop->initializer) Append(flat, loop->initializer);
        Nodes<Statement> updates;
        for (const Expression* update : loop->updates) updates.push_back(make.Do(update));
        AppendLoop(flat, make.at, loop->condition ? loop->condition : make.Boolean(true), loop->body, updates);
    } else if (auto* loop = statement->As<ForeachStatement>()) {
        const std::string enumerator = NewName("__e");
        flat.push_back(make.Declare(nullptr, enumerator, make.Call(loop->source, "GetEnumerator")));
        const Statement* element =
            make.Declare(loop->elementType, loop->variableName, make.Member(make.Name(enumerator), "Current"));
        AppendLoop(flat, make.at, make.Call(make.Name(enumerator), "MoveNext"), make.Block({element, loop->body}));
    } else if (statement->As<IfStatement>() || statement->As<LabeledStatement>() || statement->As<CheckedStatement>()) {
        return RewriteStatements(arena_, statement, [&](const Statement* child) { return Flatten(child); });
    } else {
        return Retarget(statement, false);
    }
    return make.Block(std::move(flat));
}

void LoopFlattener::Append(Nodes<Statement>& list, const Statement* statement) {
    const Statement* flat = Flatten(statement);
    if (auto* block = flat->As<BlockStatement>())
        list.insert(list.end(), block->statements.begin(), block->statements.end());
    else list.push_back(flat);
}

// The tail is what a continue must not skip: the updates of a for, the test of a do.
void LoopFlattener::AppendLoop(Nodes<Statement>& list, const SourceLocation& at, const Expression* condition,
                               const Statement* body, const Nodes<Statement>& tail) {
    const Builder make{arena_, at};
    const std::string top = NewName("__while_cond_");
    const std::string exit = NewName("__while_exit_");
    loops_.push_back({tail.empty() ? top : top + "_next", exit});

    const Expression* done = make.Make<UnaryExpression>(UnaryOperator::LogicalNot, condition);
    list.push_back(make.Make<LabeledStatement>(top, make.Make<IfStatement>(done, make.Goto(exit))));
    Append(list, body);
    if (loops_.back().continued && !tail.empty()) list.push_back(make.Label(loops_.back().next));
    for (const Statement* statement : tail) Append(list, statement);
    list.insert(list.end(), {make.Goto(top), make.Label(exit)});
    loops_.pop_back();
}

// The breaks and continues that belong to a flattened loop become gotos.
const Statement* LoopFlattener::Retarget(const Statement* statement, bool inSwitch) {
    if (loops_.empty() || statement->As<WhileStatement>() || statement->As<DoWhileStatement>() ||
        statement->As<ForStatement>() || statement->As<ForeachStatement>())
        return statement;
    const Builder make{arena_, statement->location};
    if (statement->As<BreakStatement>() && !inSwitch) return make.Goto(loops_.back().exit);
    if (statement->As<ContinueStatement>()) {
        loops_.back().continued = true;
        return make.Goto(loops_.back().next);
    }
    return RewriteStatements(arena_, statement, [&](const Statement* child) {
        return Retarget(child, inSwitch || statement->As<SwitchStatement>());
    });
}

}  // namespace game::scripting
