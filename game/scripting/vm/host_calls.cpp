#include "game/scripting/vm/host_calls.h"

#include <algorithm>

#include "engine/core/error.h"
#include "game/scripting/library/library.h"
#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

using Guard = MethodInvocationGuard;
using Gate = ObjectSandboxGate;

constexpr std::string_view kSizeNames[] = {"capacity", "repeatCount", "totalWidth", "newSize"};

void CheckReceiver(const HostMember& member, const StackSlot& receiver) {
    if (member.isStatic) return;
    if (receiver.IsNull()) Fail("Null reference calling '{}'", member.name);
    if (!TypeOf(receiver).Is(*member.owner) || (member.source && !receiver.As<HostBox>()))
        Raise("InvalidCastException", fmt::format("A value of type {} has no member '{}.{}'.", TypeNameOf(receiver),
                                                  member.owner->shortName, member.name));
    if (IsAbsent(receiver) && member.source) throw engine::MissingObject(true);
}

// The registry doesn't tell arrays from lists. If one is given and the other wanted, this makes a copy of the wanted kind;
// other values stay as they are.
StackSlot AsSequence(StackSlot value, const HostType& wanted) {
    const auto* const given = value.As<ListCell>();
    if (!given || given->type == &wanted || given->type->arguments != wanted.arguments) return value;
    static const HostType* const list = FindLibraryType("List`1");
    const auto isSequence = [](const HostType& type) { return type.kind == TypeKind::Array || type.definition == list; };
    if (!isSequence(*given->type) || !isSequence(wanted)) return value;
    Budget::Work(given->items.size());
    const auto copy = Make<ListCell>(wanted);
    copy->items = given->items;
    return copy;
}

void Prepare(const HostMember& member, std::string_view name, const HostType& type, StackSlot& value) {
    if (&TypeOf(value) == &type) return;
    if (value.IsNull()) value = DefaultOf(&type);
    ConvertArgument(value, type);
    if (member.source) value = AsSequence(value, type);
    if (!Fits(value, type))
        Raise("ArgumentException", fmt::format("{}.{}: {} is {} where {} is needed.", member.owner->shortName, member.name,
                                               name.empty() ? "one value" : fmt::format("'{}'", name),
                                               TypeOf(value).DisplayName(), type.DisplayName()));
}

void Prepare(const HostMember& member, Arguments arguments) {
    for (std::size_t i = 0; const HostParameter& parameter : member.parameters)
        Prepare(member, parameter.name, *parameter.type, arguments[i++]);
}

// Checks calls that may allocate a lot. The library does so itself; for other code, only the names of the parameters tell
// how much.
void CheckHostCallAllocation(const HostMember& method, Arguments arguments) {
    for (std::size_t i = 0; i < method.parameters.size(); i++) {
        const std::string& name = method.parameters[i].name;
        if (arguments[i].IsInt() && (std::ranges::count(kSizeNames, name) ||
                                     (method.kind == MemberKind::Constructor && (name == "count" || name == "length"))))
            Budget::CountAllocation(arguments[i].i64, method.owner->shortName + "." + method.name);
    }
}

engine::Target TargetOf(const HostMember& member, const StackSlot& receiver) {
    return member.isStatic ? engine::Target() : engine::Target(receiver.As<HostBox>()->value);
}

// If there is one argument more than parameters, it is the value for an indexer.
StackSlot CallThroughRegistry(const HostMember& member, const StackSlot& receiver, Arguments arguments) {
    const engine::Member& source = *member.source;
    const std::span<const engine::Parameter> parameters = source.Parameters();
    CheckHostCallAllocation(member, arguments);
    engine::List<engine::Value> values;
    for (std::size_t i = 0; i < arguments.size(); i++)
        values.push_back(ToValue(arguments[i], i < parameters.size() ? *parameters[i].type : source.Type()));
    engine::List<const engine::TypeRecord*> types;
    for (const HostType* type : member.typeArguments) types.push_back(type->record);
    if (values.size() < parameters.size() && types.size() == 1) values.push_back(*types[0]);

    engine::Value result;
    {
        const Budget::TrustedCall trusted(member.owner->record);
        const ScriptHost::Invoker* const fast = VM::CurrentHost().TryGetFastPath(source);
        result = fast ? (*fast)(ToValue(receiver), values) : source.Call(TargetOf(member, receiver), values, types);
    }
    for (std::size_t i = 0; i < parameters.size(); i++)
        if (parameters[i].byReference) arguments[i] = Gate::FilterMemberResult(FromValue(values[i]), member);
    return AsSequence(FromValue(result), *member.type);
}

StackSlot CallNative(Native native, const HostMember& member, const StackSlot& receiver, Arguments arguments) {
    LibraryCall call{member, receiver, arguments};
    return native(call);
}

StackSlot InvokeWithOmitted(const HostMember& method, const StackSlot& receiver, Arguments given) {
    if (!method.AcceptsOmittedTail(given.size()))
        Fail("No method '{}' on {} with {} argument(s)", method.name, method.owner->shortName, given.size());
    engine::List<StackSlot> all(given.begin(), given.end());
    for (const HostParameter& omitted : std::span(method.parameters).subspan(given.size()))
        all.push_back(omitted.byDefault         ? FromValue(*omitted.byDefault)
                      : omitted.type->Element() ? MakeArray(*omitted.type->Element(), 0)
                                                : StackSlot());
    StackSlot result = InvokeHostMethod(method, receiver, all);
    std::move(all.begin(), all.begin() + given.size(), given.begin());
    return result;
}

}  // namespace

StackSlot InvokeHostMethod(const HostMember& method, const StackSlot& receiver, Arguments arguments) {
    if (arguments.size() != method.parameters.size()) return InvokeWithOmitted(method, receiver, arguments);
    CheckReceiver(method, receiver);
    Prepare(method, arguments);
    if (method.kind == MemberKind::Constructor) Guard::CheckConstructor(method, arguments);
    else Guard::Check(method, receiver, arguments);
    return Gate::FilterMemberResult(method.source ? CallThroughRegistry(method, receiver, arguments)
                                                  : CallNative(method.run, method, receiver, arguments),
                                    method);
}

StackSlot InvokeExtensionMethod(const HostMember& method, const StackSlot& receiver, Arguments arguments) {
    engine::List<StackSlot> all{receiver};
    for (const StackSlot& argument : arguments) all.push_back(argument);
    StackSlot result = InvokeHostMethod(method, {}, all);
    std::move(all.begin() + 1, all.end(), arguments.begin());
    return result;
}

StackSlot ReadHostMember(const HostMember& member, const StackSlot& receiver) {
    Guard::CheckMember(member);
    CheckReceiver(member, receiver);
    Gate::CheckRead(member, receiver);
    if (!member.source) return Gate::FilterMemberResult(CallNative(member.run, member, receiver, {}), member);
    const Budget::TrustedCall trusted(member.owner->record);
    return Gate::FilterMemberResult(AsSequence(FromValue(member.source->Get(TargetOf(member, receiver))), *member.type),
                                    member);
}

void WriteHostMember(const HostMember& member, const StackSlot& receiver, const StackSlot& given) {
    Guard::CheckMemberWrite(member);
    CheckReceiver(member, receiver);
    Gate::CheckWrite(member, receiver, given);
    if (!member.canWrite)
        Raise("ArgumentException", fmt::format("{}.{} cannot be written.", member.owner->shortName, member.name));
    StackSlot value = given;
    Prepare(member, "value", *member.type, value);
    if (!member.source) return void(CallNative(member.write, member, receiver, {&value, 1}));
    if (member.name == "Capacity" && value.IsInt())
        Budget::CountAllocation(value.i64, member.owner->shortName + ".Capacity");
    const Budget::TrustedCall trusted(member.owner->record);
    member.source->Set(TargetOf(member, receiver), ToValue(value, member.source->Type()));
}

void WriteHostIndexer(const HostMember& indexer, const StackSlot& receiver, Arguments arguments) {
    CheckReceiver(indexer, receiver);
    Prepare(indexer, arguments);
    Prepare(indexer, "value", *indexer.type, arguments.back());
    Guard::CheckMemberWrite(indexer);
    Gate::CheckWrite(indexer, receiver, arguments.back());
    Guard::Check(indexer, receiver, arguments);
    if (indexer.source) CallThroughRegistry(indexer, receiver, arguments);
    else CallNative(indexer.write, indexer, receiver, arguments);
}

StackSlot ReadGlobal(std::string_view name) {
    const auto& globals = VM::CurrentHost().globals;
    const auto found = globals.find(name);
    if (found == globals.end()) Fail("Global '{}' is not bound on the script host", name);
    return FromValue(found->second);
}

}  // namespace game::scripting
