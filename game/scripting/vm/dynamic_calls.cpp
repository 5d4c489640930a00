#include <algorithm>

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/host_member_cache.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/operators.h"
#include "game/scripting/vm/overloads.h"
#include "game/scripting/vm/vm.h"

namespace VYRGames::Scripting::VirtualMachine {
namespace {

using Entry = InlineCache::Entry;

constexpr uint64_t kTooManyToTell = InlineCache::kAnyArguments - 1;
constexpr std::size_t kSearchCost = 100;  // elements of work

// All that the choice of an overload can depend on, 16 bits an argument.
uint64_t ArgumentTypesOf(Arguments arguments) {
    constexpr uint64_t kFirstLambda = 0xFE00;
    if (arguments.size() > 4) return kTooManyToTell;
    uint64_t key = 0;
    for (const StackSlot& argument : arguments) {
        const auto* const lambda = argument.As<LambdaValue>();
        const uint64_t id = argument.IsNull() ? 0 : TypeOf(argument).Id;
        if (id >= kFirstLambda) return kTooManyToTell;
        key = key << 16 | (lambda ? kFirstLambda + lambda->ArityCount : id);
    }
    return key;
}

// Defaults, and what is passed by reference, take the general way.
void NoteDirect(Entry& entry, bool hasReceiver, std::size_t count) {
    const ScriptMethod& method = *entry.Method;
    if (!method.Body || method.IsStatic == hasReceiver || method.Parameters.size() != count ||
        std::ranges::any_of(method.Parameters, &Binding::ScriptMethodParameter::IsByRef))
        return;
    entry.Direct = &method;
    entry.Widens = std::ranges::any_of(method.Parameters, [](const Binding::ScriptMethodParameter& parameter) {
        return parameter.DeclaredType && parameter.DeclaredType->IsFloating();
    });
}

// `find` fills in the member of an entry, and tells whether there were others to choose from.
template <bool receivers, class F> Entry Cached(InlineCache& cache, uint64_t receiverType, Arguments arguments, F find) {
    for (const Entry* entry : {&cache.Newest, &cache.Older})
        if (entry->ReceiverType == receiverType &&
            (entry->ArgumentTypes == InlineCache::kAnyArguments || entry->ArgumentTypes == ArgumentTypesOf(arguments)))
            return *entry;
    Budget::Work(kSearchCost);
    Entry entry{.ReceiverType = receiverType};
    if (find(entry)) entry.ArgumentTypes = ArgumentTypesOf(arguments);
    else if (entry.Method) NoteDirect(entry, receivers, arguments.size());
    return entry.ArgumentTypes == kTooManyToTell ? entry : cache.Insert(entry);
}

StackSlot CallOnScriptObject(const StackSlot& receiver, std::string_view name, Arguments arguments, InlineCache& cache) {
    const ScriptType& type = *receiver.As<ScriptObject>()->Class;
    const Entry found = Cached<true>(cache, type.Id, arguments, [&](Entry& entry) {
        entry.Method = type.FindMethodRecursiveOverload(name, arguments);
        if (!entry.Method) entry.Field = type.FindFieldRecursive(name);  // it may hold a lambda
        if (!entry.Method && !entry.Field)
            Fail("No method '{}' on script type {} with {} argument(s)", name, type.Name, arguments.size());
        return type.MethodsRecursive(name).size() > 1;
    });
    if (found.Method) return VM::RunScriptMethod(*found.Method, receiver, arguments);
    return InvokeValue(StackSlot(receiver.As<ScriptObject>()->ValueOf(*found.Field)), arguments);
}

bool FindOnHostType(const HostType& type, std::string_view name, const TypeList* types, Arguments arguments, Entry& entry) {
    if (const auto redirected = ResolveRedirectedCall(type, name, types, arguments)) {
        entry.Member = *redirected;
        entry.IsExtension = true;
    } else {
        entry.Member = types ? FindGenericInstanceMethod(type, name, *types, arguments)
                             : FindHostMethod(type, name, arguments, HostMemberCache::PublicInstance);
        entry.IsExtension = !entry.Member;
        if (!entry.Member) entry.Member = FindExtensionMethod(type, name, arguments.size(), types);
    }
    if (!entry.Member && types)
        Fail("No generic method '{}<{} args>' on {} with {} argument(s)", name, types->size(), type.ShortName,
             arguments.size());
    if (!entry.Member) Fail("No method '{}' on {} with {} argument(s)", name, type.ShortName, arguments.size());
    return entry.IsExtension || type.Named(name).size() > 1;
}

}  // namespace

StackSlot CallInstance(const StackSlot& receiver, std::string_view name, Arguments arguments, InlineCache& cache,
                       const TypeList* types) {
    if (receiver.IsNull()) Fail("Null reference calling {}'{}'", types ? "generic " : "", name);
    if (receiver.As<ScriptObject>()) return CallOnScriptObject(receiver, name, arguments, cache);
    const HostType& type = TypeOf(receiver);
    const Entry found = Cached<true>(cache, type.Id, arguments,
                                     [&](Entry& entry) { return FindOnHostType(type, name, types, arguments, entry); });
    return (found.IsExtension ? InvokeExtensionMethod : InvokeHostMethod)(*found.Member, receiver, arguments);
}

StackSlot CallStaticByName(const HostType& type, std::string_view name, Arguments arguments, InlineCache& cache) {
    const Entry found = Cached<false>(cache, type.Id, arguments, [&](Entry& entry) {
        entry.Member = FindHostMethod(type, name, arguments, HostMemberCache::PublicStatic);
        if (!entry.Member) Fail("No static method '{}' on {} with {} argument(s)", name, type.ShortName, arguments.size());
        return true;
    });
    return InvokeHostMethod(*found.Member, {}, arguments);
}

StackSlot CallStaticByName(const ScriptType& type, std::string_view name, Arguments arguments, InlineCache& cache) {
    const Entry found = Cached<false>(cache, type.Id, arguments, [&](Entry& entry) {
        entry.Method = type.FindMethodRecursiveOverload(name, arguments, ScriptType::Among::Static);
        if (!entry.Method) Fail("No static method '{}' on {} with {} argument(s)", name, type.Name, arguments.size());
        return type.MethodsRecursive(name).size() > 1;
    });
    return VM::RunScriptMethod(*found.Method, {}, arguments);
}

StackSlot CallBase(const ScriptType& base, const StackSlot& self, std::string_view name, Arguments arguments) {
    if (!self.As<ScriptObject>()) Fail("base call on non-script object");
    if (name == ".ctor") return VM::RunConstructor(base, self, arguments), StackSlot();
    const ScriptMethod* const method = base.FindMethodRecursiveOverload(name, arguments);
    if (!method) Fail("No method '{}' on base type {} with {} argument(s)", name, base.Name, arguments.size());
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

}  // namespace VYRGames::Scripting::VirtualMachine
