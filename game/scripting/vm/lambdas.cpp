#include "game/scripting/vm/lambdas.h"

#include <algorithm>

#include "engine/types/callback.h"
#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

using engine::Value;

const HostMember& InvokeOf(const HostType& delegateType) { return delegateType.Members().front(); }

// Lets C++ call a script's delegate, on any thread.
class LambdaShim final : public engine::CallbackTarget {
public:
    LambdaShim(const StackSlot& delegate, const engine::TypeRecord& result) : delegate_(delegate), result_(result) {}

    Value Call(std::span<Value> arguments) override {
        // Shared with the callback host, which may keep the call for later.
        const auto result = std::make_shared<Value>();
        std::function<void()> run = [self = std::static_pointer_cast<LambdaShim>(shared_from_this()), result,
                                     values = std::vector(arguments.begin(), arguments.end())] {
            *result = self->Run(values);
        };
        const DelegateCell& delegate = *delegate_.slot.As<DelegateCell>();
        if (!delegate.host || (ScriptLock(), VM::IsRunning())) run();
        else delegate.host->Invoke(std::shared_ptr(delegate.context), std::move(run));
        return *result;
    }
    const void* Key() const override { return delegate_.slot.As<DelegateCell>()->target.obj; }
    const StackSlot& Delegate() const { return delegate_.slot; }

private:
    Value Run(std::span<const Value> values) const {
        const ScriptLock lock;
        engine::List<StackSlot> arguments;
        for (const Value& value : values) arguments.push_back(FromValue(value));
        return ToValue(InvokeDelegate(*Delegate().As<DelegateCell>(), arguments), result_);
    }

    ScriptValue delegate_;
    const engine::TypeRecord& result_;
};

struct Subscribed {
    Value target;
    const HostMember* event;
    StackSlot handler;
    engine::Subscription subscription;
};
std::vector<Subscribed>& Subscriptions() {
    static auto* const all = new std::vector<Subscribed>;
    return *all;
}

const StackSlot& LambdaOf(const StackSlot& value) {
    const auto* const delegate = value.As<DelegateCell>();
    return delegate ? delegate->target : value;
}

}  // namespace

void CoerceLambdaToDelegate(StackSlot& value, const HostType& type) {
    if (!LambdaOf(value).As<LambdaValue>() || value.obj->type == &type) return;
    const auto delegate = Make<DelegateCell>(type, LambdaOf(value));
    if ((delegate->host = Budget::Limits().callbacks)) delegate->context = delegate->host->Capture();
    value = delegate;
}

int ScoreLambdaForType(const LambdaValue& lambda, const HostType& parameter) {
    if (parameter.kind != TypeKind::Delegate) return -1000;
    return InvokeOf(parameter).parameters.size() == lambda.arityCount ? 100 : 10;
}

StackSlot InvokeValue(const StackSlot& callee, Arguments arguments) {
    if (callee.IsNull()) Fail("Cannot invoke null");
    if (callee.As<LambdaValue>()) return VM::ExecuteLambda(callee, arguments);
    const auto* const delegate = callee.As<DelegateCell>();
    if (!delegate) Fail("Value of type {} is not callable", TypeNameOf(callee));

    const HostMember& invoke = InvokeOf(*delegate->type);
    if (!delegate->target.As<LambdaValue>() || arguments.size() != invoke.parameters.size())
        return InvokeHostMethod(invoke, callee, arguments);
    for (std::size_t i = 0; i < arguments.size(); i++) ConvertArgument(arguments[i], *invoke.parameters[i].type);
    return InvokeDelegate(*delegate, arguments);
}

StackSlot InvokeDelegate(const DelegateCell& delegate, Arguments arguments) {
    if (const auto* callback = delegate.target.As<HostBox>()) {
        const engine::Member& invoke = *callback->value.Type()->Find("Invoke");
        engine::List<Value> values;
        for (const engine::Parameter& parameter : invoke.Parameters())
            values.push_back(ToValue(arguments[values.size()], *parameter.type));
        return FromValue(invoke.Call(callback->value, values));
    }
    StackSlot result = VM::ExecuteLambda(delegate.target, arguments);
    const HostType& wanted = *InvokeOf(*delegate.type).type;
    if (wanted.kind == TypeKind::Void) return {};
    ConvertArgument(result, wanted);
    return !result.IsNull() && Fits(result, wanted) ? result : DefaultOf(&wanted);
}

bool SameLambda(const StackSlot& a, const StackSlot& b) {
    const auto *first = LambdaOf(a).As<LambdaValue>(), *second = LambdaOf(b).As<LambdaValue>();
    if (!first || !second) return ItemsEqual(LambdaOf(a), LambdaOf(b));
    return first == second || (first->body.standsFor && first->body.standsFor == second->body.standsFor &&
                               std::ranges::equal(first->captures, second->captures, {}, &StackSlot::i64, &StackSlot::i64));
}

Value CallbackFrom(const StackSlot& delegate, const engine::TypeRecord& type) {
    if (const auto* callback = LambdaOf(delegate).As<HostBox>()) return callback->value;
    return engine::ValueOf(type, std::make_shared<LambdaShim>(delegate, type.Find("Invoke")->Type()));
}

StackSlot DelegateFrom(const Value& callback) {
    const auto* const target = static_cast<const engine::CallbackTarget*>(callback.Data());
    if (const auto* shim = dynamic_cast<const LambdaShim*>(target)) return shim->Delegate();
    const HostType& type = HostTypeOf(*callback.Type());
    if (type.kind != TypeKind::Delegate) return Make<HostBox>(type, callback);
    return Make<DelegateCell>(type, Make<HostBox>(*Builtin().object, callback));
}

void HostEventRef::Apply(StackSlot handler, bool subscribe) const {
    if (handler.IsNull()) return;
    if (event->type->kind != TypeKind::Delegate) Fail("Lambdas of arity {} not supported (max 8)", event->parameters.size());
    handler = Stored(handler, *event->type);
    MethodInvocationGuard::CheckMemberWrite(*event);
    ObjectSandboxGate::CheckCall(*event, target, {&handler, 1});

    std::vector<Subscribed>& all = Subscriptions();
    Budget::Work(all.size());
    const Value& target = this->target.As<HostBox>()->value;
    if (!subscribe) {
        const auto newest = std::find_if(all.rbegin(), all.rend(), [&](const Subscribed& each) {
            return each.event == event && each.target == target && SameLambda(each.handler, handler);
        });
        if (newest != all.rend()) all.erase(newest.base() - 1);
        return;
    }
    std::erase_if(all, [](const Subscribed& each) { return each.target.IsNone(); });
    if (all.size() >= MaxSubscriptions) FailLimit("script event subscription limit exceeded ({})", MaxSubscriptions);
    const auto shim = std::make_shared<LambdaShim>(handler, engine::RecordOf<void>());
    all.push_back({target, event, handler, engine::Subscribe(*event->source, target, shim)});
}

void HostEventRef::EndSubscriptions(const void* context) {
    const ScriptLock lock;
    std::erase_if(Subscriptions(), [&](const Subscribed& each) {
        const auto* delegate = each.handler.As<DelegateCell>();
        return delegate->host != nullptr && delegate->context.get() == context;
    });
}

}  // namespace game::scripting
