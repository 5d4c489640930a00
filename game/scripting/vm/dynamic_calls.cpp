#include <algorithm>

#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/host_member_cache.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/operators.h"
#include "game/scripting/vm/overloads.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

using Entry = InlineCache::Entry;

constexpr uint64_t kTooManyToTell = InlineCache::kAnyArguments - 1;
constexpr std::size_t kSearchCost = 100;  // elements of work that a search costs

// A number for the types of the arguments, on which the choice of an overload depends: 16 bits for each.
uint64_t ArgumentTypesOf(Arguments arguments) {
    constexpr uint64_t kFirstLambda = 0xFE00;
    if (arguments.size() > 4) return kTooManyToTell;
    uint64_t key = 0;
    for (const StackSlot& argument : arguments) {
        const auto* const lambda = argument.As<LambdaValue>();
        const uint64_t id = argument.IsNull() ? 0 : TypeOf(argument).id;
        if (id >= kFirstLambda) return kTooManyToTell;
        key = key << 16 | (lambda ? kFirstLambda + lambda->arityCount : id);
    }
    return key;
}

// Notes that a method can be called directly. Default values, and arguments by reference, take the general way.
void NoteDirect(Entry& entry, bool hasReceiver, std::size_t count) {
    const ScriptMethod& method = *entry.method;
    if (!method.body || method.isStatic == hasReceiver || method.parameters.size() != count ||
        std::ranges::any_of(method.parameters, &ScriptMethodParameter::IsByRef))
        return;
    entry.direct = &method;
    entry.widens = std::ranges::any_of(method.parameters, [](const ScriptMethodParameter& parameter) {
        return parameter.declaredType && parameter.declaredType->IsFloating();
    });
}

// `find` fills in the member of an entry, and tells whether there were others to choose from.
template <bool receivers, class F> Entry Cached(InlineCache& cache, uint64_t receiverType, Arguments arguments, F find) {
    for (const Entry* entry : {&cache.newest, &cache.older})
        if (entry->receiverType == receiverType &&
            (entry->argumentTypes == InlineCache::kAnyArguments || entry->argumentTypes == ArgumentTypesOf(arguments)))
            return *entry;
    Budget::Work(kSearchCost);
    Entry entry{.receiverType = receiverType};
    if (find(entry)) entry.argumentTypes = ArgumentTypesOf(arguments);
    else if (entry.method) NoteDirect(entry, receivers, arguments.size());
    return entry.argumentTypes == kTooManyToTell ? entry : cache.Insert(entry);
}

StackSlot CallOnScriptObject(const StackSlot& receiver, std::string_view name, Arguments arguments, InlineCache& cache) {
    const ScriptType& type = *receiver.As<ScriptObject>()->classOf;
    const Entry found = Cached<true>(cache, type.id, arguments, [&](Entry& entry) {
        entry.method = type.FindMethodRecursiveOverload(name, arguments);
        if (!entry.method) entry.field = type.FindFieldRecursive(name);  // a field may hold a lambda
        if (!entry.method && !entry.field)
            Fail("No method '{}' on script type {} with {} argument(s)", name, type.name, arguments.size());
        return type.MethodsRecursive(name).size() > 1;
    });
    if (found.method) return VM::RunScriptMethod(*found.method, receiver, arguments);
    return InvokeValue(StackSlot(receiver.As<ScriptObject>()->ValueOf(*found.field)), arguments);
}

bool FindOnHostType(const HostType& type, std::string_view name, const TypeList* types, Arguments arguments, Entry& entry) {
    if (const auto redirected = ResolveRedirectedCall(type, name, types, arguments)) {
        entry.member = *redirected;
        entry.isExtension = true;
    } else {
        entry.member = types ? FindGenericInstanceMethod(type, name, *types, arguments)
                             : FindHostMethod(type, name, arguments, HostMemberCache::PublicInstance);
        entry.isExtension = !entry.member;
        if (!entry.member) entry.member = FindExtensionMethod(type, name, arguments.size(), types);
    }
    if (!entry.member && types)
        Fail("No generic method '{}<{} args>' on {} with {} argument(s)", name, types->size(), type.shortName,
             arguments.size());
    if (!entry.member) Budget::Work(kCostOfAdvice);
    if (!entry.member)
        Fail("No method '{}' on {} with {} argument(s){}", name, type.shortName, arguments.size(),
             OfferedMembers(MethodInvocationGuard::CurrentPolicy(), type, name, false));
    return entry.isExtension || type.Named(name).size() > 1;
}

}  // namespace

StackSlot CallInstance(const StackSlot& receiver, std::string_view name, Arguments arguments, InlineCache& cache,
                       const TypeList* types) {
    if (receiver.IsNull()) Fail("Null reference calling {}'{}'", types ? "generic " : "", name);
    if (receiver.As<ScriptObject>()) return CallOnScriptObject(receiver, name, arguments, cache);
    const HostType& type = TypeOf(receiver);
    const Entry found = Cached<true>(cache, type.id, arguments,
                                     [&](Entry& entry) { return FindOnHostType(type, name, types, arguments, entry); });
    return (found.isExtension ? InvokeExtensionMethod : InvokeHostMethod)(*found.member, receiver, arguments);
}

StackSlot CallStaticByName(const HostType& type, std::string_view name, Arguments arguments, InlineCache& cache) {
    const Entry found = Cached<false>(cache, type.id, arguments, [&](Entry& entry) {
        entry.member = FindHostMethod(type, name, arguments, HostMemberCache::PublicStatic);
        if (!entry.member) Fail("No static method '{}' on {} with {} argument(s)", name, type.shortName, arguments.size());
        return true;
    });
    return InvokeHostMethod(*found.member, {}, arguments);
}

StackSlot CallStaticByName(const ScriptType& type, std::string_view name, Arguments arguments, InlineCache& cache) {
    const Entry found = Cached<false>(cache, type.id, arguments, [&](Entry& entry) {
        entry.method = type.FindMethodRecursiveOverload(name, arguments, ScriptType::Among::Static);
        if (!entry.method) Fail("No static method '{}' on {} with {} argument(s)", name, type.name, arguments.size());
        return type.MethodsRecursive(name).size() > 1;
    });
    return VM::RunScriptMethod(*found.method, {}, arguments);
}

StackSlot CallBase(const ScriptType& base, const StackSlot& self, std::string_view name, Arguments arguments) {
    if (!self.As<ScriptObject>()) Fail("base call on non-script object");
    if (name == ".ctor") return VM::RunConstructor(base, self, arguments), StackSlot();
    const ScriptMethod* const method = base.FindMethodRecursiveOverload(name, arguments);
    if (!method) Fail("No method '{}' on base type {} with {} argument(s)", name, base.name, arguments.size());
    return VM::RunScriptMethod(*method, self, arguments);
}

Enumeration::Enumeration(const StackSlot& source) {
    InlineCache once;
    enumerator_ = CallInstance(source, "GetEnumerator", {}, once);
}

bool Enumeration::MoveNext() {
    Budget::Work(16);
    return ExpectBool(CallInstance(enumerator_, "MoveNext", {}, moveNext_));
}

}  // namespace game::scripting
