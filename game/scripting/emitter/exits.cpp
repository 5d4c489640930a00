#include <algorithm>

#include "game/scripting/emitter/body_emitter.h"

// Tries, and the ways out of them. Each way out closes the tries that it leaves, and has its own copy of their finally blocks.
namespace game::scripting {

using enum OpCode;

namespace {

// Puts the items from `count` on aside while it lives.
template <class T> class Hidden {
public:
    Hidden(std::vector<T>& all, std::size_t count)
        : all_(all),
          aside_(std::make_move_iterator(all.begin() + std::ptrdiff_t(count)), std::make_move_iterator(all.end())) {
        all.erase(all.begin() + std::ptrdiff_t(count), all.end());
    }
    Hidden(const Hidden&) = delete;
    ~Hidden() { std::ranges::move(aside_, std::back_inserter(all_)); }

private:
    std::vector<T>& all_;
    std::vector<T> aside_;
};

}  // namespace

void BodyEmitter::EmitReturn(const ReturnStatement& exit) {
    if (exit.value) EmitExpression(*exit.value);
    const bool keeps = exit.value && !tries_.empty();
    const uint16_t kept = keeps ? StoreInNewSlot() : 0;
    ExitTryContexts(0);
    EmitDebugLeave();
    if (keeps) Op(LoadLocal, kept);
    Op(exit.value ? Return : ReturnVoid);
}

void BodyEmitter::EmitBreakOrContinue(const Statement& exit) {
    const bool isBreak = exit.As<BreakStatement>();
    std::size_t outer = loops_.size();
    while (outer && !isBreak && loops_[outer - 1].isSwitch) outer--;
    if (!outer) return ReportError(exit.location, isBreak ? "'break' outside of a loop" : "'continue' outside of a loop");
    ExitTryContexts(loops_[outer - 1].tryDepth);
    (isBreak ? loops_[outer - 1].breaks : loops_[outer - 1].continues).push_back(JumpForward());
}

void BodyEmitter::EmitThrow(const ThrowStatement& exit) {
    if (exit.value) EmitExpression(*exit.value);
    else if (catchSlots_.empty()) FailValue(exit.location, "'throw;' is only valid inside a catch block");
    else Op(LoadLocal, catchSlots_.back());
    Op(Throw);
}

void BodyEmitter::EmitTry(const TryStatement& attempt) {
    if (!attempt.finally) return EmitTryCatch(attempt);
    Nodes<Statement> region{attempt.body};
    for (const CatchClause& clause : attempt.catches) region.push_back(clause.body);
    const uint16_t exception = NewSlot();
    const int handler = BeginTry(exception, attempt.finally, std::move(region));
    EmitTryCatch(attempt);
    EndTry();
    EmitStatement(*attempt.finally);
    const int end = JumpForward();

    PatchHere(handler);
    Op(StoreLocal, exception);
    EmitStatement(*attempt.finally);
    Op(LoadLocal, exception);
    Op(Throw);
    PatchHere(end);
}

// The first clause is opened last, so it is tried first.
void BodyEmitter::EmitTryCatch(const TryStatement& attempt) {
    const std::size_t count = attempt.catches.size();
    if (!count) return EmitStatement(*attempt.body);
    unit_.Spend(count * count);
    const uint16_t exception = NewSlot();
    Jumps handlers(count);
    for (std::size_t i = count; i--;)
        handlers[i] =
            BeginTry(exception, nullptr, {attempt.body}, resolver_.ResolveTypeRef(attempt.catches[i].exceptionType));
    EmitStatement(*attempt.body);
    for (std::size_t i = 0; i < count; i++) EndTry();
    Jumps ends{JumpForward()};

    for (std::size_t i = 0; const CatchClause& clause : attempt.catches) {
        PatchHere(handlers[i]);
        Op(StoreLocal, exception);
        for (std::size_t later = ++i; later < count; later++) Op(OpCode::EndTry);
        const Scope scope(*this);
        if (clause.variableName) scope_->names[*clause.variableName] = exception;
        catchSlots_.push_back(exception);
        EmitStatement(*clause.body);
        catchSlots_.pop_back();
        ends.push_back(JumpForward());
    }
    PatchHere(ends);
}

int BodyEmitter::BeginTry(uint16_t exceptionSlot, const BlockStatement* finally, Nodes<Statement> region,
                          const HostType* type) {
    tries_.push_back({++lastTryId_, finally, std::move(region), scope_, loops_.size(), catchSlots_.size()});
    return Op(OpCode::BeginTry, int32_t(0), type ? Const(type) : kNone, exceptionSlot);
}

void BodyEmitter::EndTry() {
    tries_.pop_back();
    Op(OpCode::EndTry);
}

// A finally block sees what stands around its try, not what stands around the way out.
void BodyEmitter::ExitTryContexts(std::size_t depth) {
    unit_.Spend(tries_.size() - depth);
    for (std::size_t i = tries_.size(); i-- > depth;) {
        Op(OpCode::EndTry);
        const BlockStatement* const finally = tries_[i].finally;
        if (!finally) continue;
        unit_.Spend(tries_.size() - i);
        LocalScope* const inner = std::exchange(scope_, tries_[i].scope);
        const Hidden loops(loops_, tries_[i].loops);
        const Hidden catches(catchSlots_, tries_[i].catches);
        const Hidden tries(tries_, i);
        EmitStatement(*finally);
        scope_ = inner;
    }
}

void BodyEmitter::DefineLabel(const LabeledStatement& labeled) {
    Label& label = labels_[labeled.label];
    if (label.position >= 0) return ReportError(labeled.location, "Duplicate label '" + labeled.label + "'");
    label.position = builder_.Position();
    label.tryId = TryId(tries_.size());
    for (const Goto& jump : std::exchange(label.pending, {})) JoinLabel(jump, label);
}

void BodyEmitter::EmitGoto(const GotoStatement& jump) {
    const auto holdsLabel = [&](TryContext& attempt) {
        if (!attempt.labels) {
            attempt.labels = std::make_shared<std::set<std::string>>();
            for (const Statement* part : attempt.region)
                AnyStatement(part, [&](const Statement* each) {
                    if (auto* labeled = each->As<LabeledStatement>()) attempt.labels->insert(labeled->label);
                    return unit_.Spend(1), false;
                });
        }
        return attempt.region.empty() || attempt.labels->contains(jump.label);
    };
    std::size_t depth = tries_.size();
    while (depth && !holdsLabel(tries_[depth - 1])) depth--;
    ExitTryContexts(depth);

    const Goto emitted{JumpForward(), TryId(depth), jump.location};
    Label& label = labels_[jump.label];
    if (label.position >= 0) JoinLabel(emitted, label);
    else label.pending.push_back(emitted);
}

void BodyEmitter::JoinLabel(const Goto& jump, const Label& label) {
    if (jump.tryId != label.tryId) ReportError(jump.at, "A goto cannot jump into a try statement");
    builder_.PatchI32(jump.operand, label.position);
}

}  // namespace game::scripting
