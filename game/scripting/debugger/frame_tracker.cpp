#include "game/scripting/debugger/frame_tracker.h"

#include <algorithm>
#include <ranges>

#include "game/scripting/debugger/debugger.h"
#include "game/scripting/syntax/expressions.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/tasks.h"

namespace game {

struct DebugHookAdapter {
    IScriptDebugHook* hook;  // null once it is detached: async methods may outlast that
    uint64_t id;
};

namespace scripting {
namespace {

struct FrameCell final : CellOf<CellKind::Frame>, ScriptDebugFrame {
    FrameCell() : CellOf(*Builtin().object) {}
    void Trace(Tracer& visit) override { visit(parent), visit(machine), visit(pending), visit(program); }

    const FrameCell* Parent() const override { return parent.As<FrameCell>(); }
    bool IsAsync() const override { return !machine.IsNull(); }
    bool IsActive() const override {
        if (!IsAsync()) return active;
        const StackSlot* const builder = machine.As<ScriptObject>()->Find("__builder");
        return !builder || !builder->As<TaskCell>() || !builder->As<TaskCell>()->IsCompleted();
    }
    engine::Value This() const override {
        const ScriptLock lock;
        for (const auto& [name, value] : Variables())
            if (name == (IsAsync() ? "__this0" : "this")) return ToValue(*value);
        return {};
    }
    std::vector<std::pair<std::string, engine::Value>> GetLocals() const override {
        const ScriptLock lock;
        std::vector<std::pair<std::string, engine::Value>> shown;
        for (const auto& [name, value] : Variables())
            if (name != "this" && !name.starts_with("__")) shown.emplace_back(name, ToValue(*value));
        return shown;
    }

    std::vector<std::pair<std::string_view, const StackSlot*>> Variables() const {
        std::vector<std::pair<std::string_view, const StackSlot*>> all;
        if (auto* object = machine.As<ScriptObject>())
            for (const auto& [name, field] : object->classOf->fields) all.emplace_back(name, &object->ValueOf(field));
        else if (slots && names)
            for (std::size_t i = 0; i < names->names.size(); i++) all.emplace_back(names->names[i], slots + names->slots[i]);
        std::ranges::sort(all, {}, [](const auto& each) { return each.second; });
        return all;
    }
    void End() { slots = nullptr, active = false; }

    std::shared_ptr<DebugHookAdapter> adapter;
    StackSlot parent, machine, program;
    StackSlot pending;  // the debugger's task
    const StackSlot* slots = nullptr;
    const DebugLocalNames* names = nullptr;
    std::string_view catchFilter;
    ScriptFaultAction action = ScriptFaultAction::Defer;
    bool active = true;
};

// Both are empty whenever nothing is attached and nothing runs, so no thread ends with a value of a script.
thread_local StackSlot current;
thread_local std::shared_ptr<DebugHookAdapter> attached;

[[noreturn]] void ThrowAsShown(const FrameCell& frame, const StackSlot& exception) {
    if (auto* cell = exception.As<ExceptionCell>()) cell->shownTo = frame.adapter->id;
    Throw(exception);
}

// Asks the hook a question. Returns its task, or null.
template <class F> StackSlot Ask(const FrameCell& frame, F question) {
    std::exception_ptr failure;
    try {
        const std::optional<ScriptTask> answer = frame.adapter->hook ? question(*frame.adapter->hook) : std::nullopt;
        return answer ? FromValue(answer->AsValue()) : StackSlot();
    } catch (...) {
        failure = std::current_exception();
    }
    ThrowAsShown(frame, ExceptionFrom(failure));
}

void ThrowIfFailed(const FrameCell& frame, const StackSlot& task) {
    if (const auto* cell = task.As<TaskCell>(); cell && cell->state == TaskCell::Status::Faulted)
        ThrowAsShown(frame, cell->outcome);
}

bool Catches(std::string_view filter, const StackSlot& exception) {
    for (const auto part : std::views::split(filter, '|'))
        for (const HostType* type = &TypeOf(exception); type; type = type->Base())
            if (const std::string_view name(part); name == "*" || name == type->shortName || name == type->name) return true;
    return false;
}

bool ShouldReport(const FrameCell& frame, const StackSlot& exception) {
    const auto* const cell = exception.As<ExceptionCell>();
    if (!cell || cell->isLimit || cell->shownTo == frame.adapter->id) return false;
    for (const FrameCell* each = &frame; each && (each == &frame || each->IsActive()); each = each->Parent())
        if (Catches(each->catchFilter, exception)) return false;
    return true;
}

void UnwindTo(const FrameCell& frame) {
    const FrameCell* above = current.As<FrameCell>();
    while (above && above != &frame) above = above->Parent();
    if (!above) return;
    for (FrameCell* each = current.As<FrameCell>(); each != &frame; each = each->parent.As<FrameCell>())
        if (!each->IsAsync()) each->End();
}

StackSlot Enter(const Chunk& chunk, const uint8_t*& code, const StackSlot* locals) {
    const std::string& method = chunk.ReadConstant<std::string>(code);
    const uint16_t type = Read<uint16_t>(code);
    const bool isAsync = Read<uint8_t>(code) && locals[0].As<ScriptObject>();
    FrameCell* parent = current.As<FrameCell>();
    const std::shared_ptr<DebugHookAdapter> adapter = parent ? parent->adapter : attached;
    if (!adapter) return {};
    while (parent && !parent->active && !parent->IsAsync()) parent = parent->parent.As<FrameCell>();

    const auto frame = Make<FrameCell>();
    frame->adapter = adapter;
    frame->program = StackSlot(chunk.owner);
    frame->methodName = method;
    if (type != kNone) frame->typeName = std::get<std::string>(chunk.constants[type]);
    if (parent) frame->parent = StackSlot(parent);
    if (isAsync) frame->machine = locals[0];
    else frame->slots = locals;
    return current = frame;
}

// Reads the operands of Step and Fault.
void ReadPlace(const Chunk& chunk, const uint8_t*& code, FrameCell* frame) {
    const int line = Read<int32_t>(code), column = Read<uint16_t>(code);
    const std::string& filter = chunk.ReadConstant<std::string>(code);
    const uint16_t names = Read<uint16_t>(code);
    const bool canPause = Read<uint8_t>(code);
    if (!frame) return;
    frame->line = line;
    frame->column = column;
    frame->catchFilter = filter;
    frame->canPause = canPause;
    if (names != kNone) frame->names = &std::get<DebugLocalNames>(chunk.constants[names]);
}

StackSlot StopAt(FrameCell& frame) {
    const StackSlot task = Ask(frame, [&](IScriptDebugHook& hook) { return hook.OnStatement(frame); });
    ThrowIfFailed(frame, task);
    if (task.IsNull() || task.As<TaskCell>()->IsCompleted() || !frame.canPause) return {};
    return frame.pending = task;
}

StackSlot Fault(FrameCell& frame, const StackSlot& exception) {
    frame.pending = {};
    frame.action = ScriptFaultAction::Defer;
    if (!ShouldReport(frame, exception)) return {};
    const StackSlot task = Ask(frame, [&](IScriptDebugHook& hook) { return hook.OnFault(frame, CarrierOf(exception)); });
    if (task.IsNull()) frame.action = ScriptFaultAction::Throw;
    else if (task.As<TaskCell>()->IsCompleted()) frame.pending = task;
    else if (frame.canPause) return frame.pending = task;
    return {};
}

bool Decide(FrameCell& frame, const StackSlot& exception) {
    const StackSlot task = std::exchange(frame.pending, {});
    ThrowIfFailed(frame, task);
    const ScriptFaultAction action = task.IsNull() ? frame.action : ScriptFaultAction(ToIndex(task.As<TaskCell>()->outcome));
    if (action == ScriptFaultAction::Retry || action == ScriptFaultAction::Skip) return action == ScriptFaultAction::Retry;
    if (action == ScriptFaultAction::Defer) Throw(exception);
    ThrowAsShown(frame, exception);
}

}  // namespace

DebugResult RunDebugOp(const Chunk& chunk, const uint8_t* code, const StackSlot* locals, StackSlot* top) {
    const DebugOp op = Read<DebugOp>(code);
    if (op == DebugOp::Enter) {
        *top++ = Enter(chunk, code, locals);
        return {code, top};
    }
    const bool failed = op == DebugOp::Fault || op == DebugOp::Decide || op == DebugOp::Unwind;
    const StackSlot exception = failed ? std::move(*--top) : StackSlot(), held = std::move(*--top);
    FrameCell* frame = held.As<FrameCell>();
    if (frame && frame->program.obj != chunk.owner) frame = nullptr;
    if (op == DebugOp::Step || op == DebugOp::Fault) ReadPlace(chunk, code, frame);
    if (frame && op == DebugOp::Fault) UnwindTo(*frame);
    if (frame) current = held;

    switch (op) {
        case DebugOp::Step: *top++ = frame ? StopAt(*frame) : StackSlot(); break;
        case DebugOp::Fault: *top++ = frame ? Fault(*frame, exception) : StackSlot(); break;
        case DebugOp::Decide:
            if (!frame) Throw(exception);
            *top++ = StackSlot::FromBool(Decide(*frame, exception));
            break;
        case DebugOp::EndStep:
            if (frame) ThrowIfFailed(*frame, std::exchange(frame->pending, {}));
            break;
        default:
            if (frame) frame->End(), current = frame->parent;
            if (op == DebugOp::Unwind) Throw(exception);
    }
    return {code, top};
}

DebugFrameTracker::Resumed::Resumed(ScriptObject& machine) : before_(current) {
    if (const StackSlot* frame = machine.Find("__dbgF"); frame && frame->As<FrameCell>()) current = *frame;
}
DebugFrameTracker::Resumed::~Resumed() { current = before_; }

}  // namespace scripting

using namespace scripting;

std::string ScriptDebugFrame::ToString() const {
    return fmt::format("{}{}{} line {}", typeName, typeName.empty() ? "" : ".", methodName, line);
}

DebugAttachment::DebugAttachment(IScriptDebugHook& hook) {
    static uint64_t last = 0;
    const ScriptLock lock;
    frameBefore_ = std::make_shared<ScriptValue>(std::exchange(current, {}));
    before_ = std::exchange(attached, std::make_shared<DebugHookAdapter>(&hook, ++last));
}

DebugAttachment::~DebugAttachment() {
    const ScriptLock lock;
    attached->hook = nullptr;
    attached = before_;
    current = frameBefore_->slot;
}

}  // namespace game
