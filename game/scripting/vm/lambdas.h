#pragma once

#include "game/scripting/vm/program.h"

namespace VYRGames::Scripting::VirtualMachine {

struct LambdaValue final : CellOf<CellKind::Lambda> {
    LambdaValue(const Chunk& body, Arguments captures, std::size_t arity)
        : CellOf(*Builtin().Lambda),
          Body(body),
          Captures(captures.begin(), captures.end()),
          ArityCount(arity),
          program_(body.Owner) {}
    void Trace(Tracer& visit) override {
        for (StackSlot& capture : Captures) visit(capture);
        visit(program_);
    }

    const Chunk& Body;
    HeapVector<StackSlot> Captures;  // copies, taken when it was made
    const std::size_t ArityCount;

private:
    StackSlot program_;
};

// A lambda as a value of a delegate type, whose parameters and result it is converted to.
struct DelegateCell final : CellOf<CellKind::Delegate> {
    DelegateCell(const HostType& type, StackSlot target) : CellOf(type), Target(std::move(target)) {}
    void Trace(Tracer& visit) override { visit(Target); }

    StackSlot Target;                     // a lambda, or the box of a callback that the host made
    IScriptCallbackHost* Host = nullptr;  // runs it when no script is running
    std::shared_ptr<void> Context;
};

// An event of a host object, read as a value on the way to += or -=.
struct HostEventRef final : CellOf<CellKind::Event> {
    static constexpr std::size_t MaxSubscriptions = 4096;  // of all scripts: the host calls each under budgets of its own

    HostEventRef(StackSlot target, const HostMember& event)
        : CellOf(*Builtin().Object), Target(std::move(target)), Event(&event) {}
    void Trace(Tracer& visit) override { visit(Target); }

    void Apply(StackSlot handler, bool subscribe) const;
    // Those made while the callback host's Capture gave this context. Call it when a script ends; takes the lock itself.
    static void EndSubscriptions(const void* context);

    StackSlot Target;
    const HostMember* const Event;
};

void CoerceLambdaToDelegate(StackSlot&, const HostType& delegateType);  // what is no lambda stays
int ScoreLambdaForType(const LambdaValue&, const HostType& parameter);
StackSlot InvokeValue(const StackSlot& callee, Arguments);
StackSlot InvokeDelegate(const DelegateCell&, Arguments);  // which fit its parameters
// Made from one lambda value, or from one method of one object.
bool SameLambda(const StackSlot&, const StackSlot&);

engine::Value CallbackFrom(const StackSlot& delegate, const engine::TypeRecord& callbackType);
StackSlot DelegateFrom(const engine::Value& callback);

}  // namespace VYRGames::Scripting::VirtualMachine
