#pragma once

#include "game/scripting/vm/program.h"

namespace game::scripting {

struct LambdaValue final : CellOf<CellKind::Lambda> {
    LambdaValue(const Chunk& body, Arguments captures, std::size_t arity)
        : CellOf(*Builtin().lambda),
          body(body),
          captures(captures.begin(), captures.end()),
          arityCount(arity),
          program_(body.owner) {}
    void Trace(Tracer& visit) override {
        for (StackSlot& capture : captures) visit(capture);
        visit(program_);
    }

    const Chunk& body;
    HeapVector<StackSlot> captures;  // copies, taken when it was made
    const std::size_t arityCount;

private:
    StackSlot program_;
};

// A lambda as a value of a delegate type, whose parameters and result it is converted to.
struct DelegateCell final : CellOf<CellKind::Delegate> {
    DelegateCell(const HostType& type, StackSlot target) : CellOf(type), target(std::move(target)) {}
    void Trace(Tracer& visit) override { visit(target); }

    StackSlot target;                     // a lambda, or the box of a callback that the host made
    IScriptCallbackHost* host = nullptr;  // runs it when no script is running
    std::shared_ptr<void> context;
};

// An event of a host object, read as a value on the way to += or -=.
struct HostEventRef final : CellOf<CellKind::Event> {
    // The limit for all scripts together, since the host calls each with a budget of its own
    static constexpr std::size_t MaxSubscriptions = 4096;

    HostEventRef(StackSlot target, const HostMember& event)
        : CellOf(*Builtin().object), target(std::move(target)), event(&event) {}
    void Trace(Tracer& visit) override { visit(target); }

    void Apply(StackSlot handler, bool subscribe) const;
    // Ends the lambdas that were made while the callback host's Capture returned this context. Call it when a script ends.
    // It takes the lock itself.
    static void EndSubscriptions(const void* context);

    StackSlot target;
    const HostMember* const event;
};

void CoerceLambdaToDelegate(StackSlot&, const HostType& delegateType);  // does nothing if the value is no lambda
int ScoreLambdaForType(const LambdaValue&, const HostType& parameter);
StackSlot InvokeValue(const StackSlot& callee, Arguments);
StackSlot InvokeDelegate(const DelegateCell&, Arguments);  // the arguments must fit its parameters
// Whether both were made from the same lambda value, or from the same method of the same object.
bool SameLambda(const StackSlot&, const StackSlot&);

engine::Value CallbackFrom(const StackSlot& delegate, const engine::TypeRecord& callbackType);
StackSlot DelegateFrom(const engine::Value& callback);

}  // namespace game::scripting
