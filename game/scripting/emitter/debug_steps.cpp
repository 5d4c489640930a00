#include <algorithm>

#include "game/scripting/emitter/body_emitter.h"

// What DebugInstrumenter and the async lowering put into a debug build. See debugger/frame_tracker.h.
namespace game::scripting {

using enum OpCode;

void BodyEmitter::EmitDebugEnter(const DebugEnterStatement& entry) {
    EmitEnter(entry.methodName, entry.typeName, false);
    const uint16_t frame = StoreInNewSlot(), exception = NewSlot();
    debugFrame_ = {frame, exception, BeginTry(exception, nullptr, {})};
}

void BodyEmitter::CloseDebugFrame(std::optional<uint16_t> resultSlot) {
    if (!debugFrame_) return;
    EndTry();
    EmitDebugLeave();
    if (resultSlot) Op(LoadLocal, *resultSlot);
    Op(resultSlot ? Return : ReturnVoid);

    PatchHere(debugFrame_->handler);
    Op(StoreLocal, debugFrame_->exceptionSlot);
    PushDebugFrame();
    Op(LoadLocal, debugFrame_->exceptionSlot);
    Op(Debug, DebugOp::Unwind);
    debugFrame_.reset();
}

void BodyEmitter::EmitDebugLeave() {
    if (debugFrame_) PushDebugFrame(), Op(Debug, DebugOp::Leave);
}

// A fault is shown to the debugger, who may have the statement tried again or skipped.
void BodyEmitter::EmitDebugStep(const DebugStepStatement& step, std::optional<uint16_t> resultSlot) {
    const int32_t start = builder_.Position();
    PushDebugFrame();
    EmitDebugProbe(DebugOp::Step, step.location, step.handledExceptions, AddDebugLocalNames(), false);
    Op(Pop);
    if (!step.isGuarded) return EmitStatement(*step.inner);

    const uint16_t exception = NewSlot();
    const int handler = BeginTry(exception, nullptr, {});
    if (resultSlot) EmitResult(*step.inner->As<ExpressionStatement>()->expression), Op(StoreLocal, *resultSlot);
    else EmitStatement(*step.inner);
    EndTry();
    const int end = JumpForward();

    PatchHere(handler);
    Op(StoreLocal, exception);
    PushDebugFrame();
    Op(LoadLocal, exception);
    EmitDebugProbe(DebugOp::Fault, step.location, step.handledExceptions, AddDebugLocalNames(), false);
    Op(Pop);
    PushDebugFrame();
    Op(LoadLocal, exception);
    Op(Debug, DebugOp::Decide);
    Op(JumpIfTrue, start);
    if (auto* skipped = step.inner->As<LocalVariableDeclaration>())
        for (const VariableDeclarator& local : skipped->declarators) {
            const uint16_t slot = *scope_->TryGetSlot(local.name);
            Op(NewDefault, Const(locals_[slot].declared));
            Op(StoreLocal, slot);
        }
    PatchHere(end);
}

void BodyEmitter::EmitDebugOp(const DebugOpExpression& operation) {
    for (const Expression* argument : operation.arguments) EmitExpression(*argument);
    switch (operation.op) {
        case DebugOp::Enter: return EmitEnter(*operation.methodName, operation.typeName, true);
        case DebugOp::Step:
        case DebugOp::Fault:
            return EmitDebugProbe(operation.op, operation.location, operation.handledExceptions, kNone, true);
        case DebugOp::Decide: Op(Debug, operation.op); break;
        default: Op(Debug, operation.op), Op(PushNull);
    }
}

void BodyEmitter::EmitEnter(const std::string& method, const std::optional<std::string>& type, bool inStateMachine) {
    Op(Debug, DebugOp::Enter, NameOf(method), type ? NameOf(*type) : kNone, uint8_t(inStateMachine));
}

void BodyEmitter::EmitDebugProbe(DebugOp op, const SourceLocation& at, const std::string& filter, uint16_t names,
                                 bool canPause) {
    Op(Debug, op, int32_t(at.line), uint16_t(std::clamp(at.column, 0, UINT16_MAX)), NameOf(filter), names,
       uint8_t(canPause));
}

void BodyEmitter::PushDebugFrame() {
    if (debugFrame_) Op(LoadLocal, debugFrame_->slot);
    else if (FindClassMember("__dbgF", false).kind) EmitExpression(*Builder{unit_.arena, unit_.place}.Name("__dbgF"));
    else Op(PushNull);
}

uint16_t BodyEmitter::AddDebugLocalNames() {
    if (!debugFrame_) return kNone;
    std::map<uint16_t, std::string> bySlot;
    for (const LocalScope* scope = scope_; scope; scope = scope->parent)
        for (const auto& [name, slot] : scope->names)
            if (!name.starts_with("__") && scope_->TryGetSlot(name) == slot) bySlot[slot] = name;
    unit_.Spend(bySlot.size() / 4);
    DebugLocalNames names;
    for (const auto& [slot, name] : bySlot) names.names.push_back(name), names.slots.push_back(slot);
    return Const(std::move(names));
}

}  // namespace game::scripting
