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

namespace VYRGames::Scripting::VirtualMachine {
namespace {

using Guard = MethodInvocationGuard;
using Gate = ObjectSandboxGate;

constexpr std::string_view kSizeNames[] = {"capacity", "repeatCount", "totalWidth", "newSize"};

void CheckReceiver(const HostMember& member, const StackSlot& receiver) {
    if (member.IsStatic) return;
    if (receiver.IsNull()) Fail("Null reference calling '{}'", member.Name);
    if (!TypeOf(receiver).Is(*member.Owner) || (member.Source && !receiver.As<HostBox>()))
        Raise("InvalidCastException", fmt::format("A value of type {} has no member '{}.{}'.", TypeNameOf(receiver),
                                                  member.Owner->ShortName, member.Name));
    if (IsAbsent(receiver) && member.Source) throw engine::MissingObject(true);
}

// To the registry, arrays and lists are one. This makes a copy of the one as the other, and leaves all else.
StackSlot AsSequence(StackSlot value, const HostType& wanted) {
    const auto* const given = value.As<ListCell>();
    if (!given || given->Type == &wanted || given->Type->Arguments != wanted.Arguments) return value;
    static const HostType* const list = FindLibraryType("List`1");
    const auto isSequence = [](const HostType& type) { return type.Kind == TypeKind::Array || type.Definition == list; };
    if (!isSequence(*given->Type) || !isSequence(wanted)) return value;
    Budget::Work(given->Items.size());
    const auto copy = Make<ListCell>(wanted);
    copy->Items = given->Items;
    return copy;
}

void Prepare(const HostMember& member, std::string_view name, const HostType& type, StackSlot& value) {
    if (&TypeOf(value) == &type) return;
    if (value.IsNull()) value = DefaultOf(&type);
    ConvertArgument(value, type);
    if (member.Source) value = AsSequence(value, type);
    if (!Fits(value, type))
        Raise("ArgumentException", fmt::format("{}.{}: '{}' is {} where {} is needed.", member.Owner->ShortName, member.Name,
                                               name, TypeNameOf(value), type.DisplayName()));
}

void Prepare(const HostMember& member, Arguments arguments) {
    for (std::size_t i = 0; const HostParameter& parameter : member.Parameters)
        Prepare(member, parameter.Name, *parameter.Type, arguments[i++]);
}

// The library charges for itself; of other code only the names of its parameters tell.
void CheckHostCallAllocation(const HostMember& method, Arguments arguments) {
    for (std::size_t i = 0; i < method.Parameters.size(); i++) {
        const std::string& name = method.Parameters[i].Name;
        if (arguments[i].IsInt() && (std::ranges::count(kSizeNames, name) ||
                                     (method.Kind == MemberKind::Constructor && (name == "count" || name == "length"))))
            Budget::CountAllocation(arguments[i].I64, method.Owner->ShortName + "." + method.Name);
    }
}

engine::Target TargetOf(const HostMember& member, const StackSlot& receiver) {
    return member.IsStatic ? engine::Target() : engine::Target(receiver.As<HostBox>()->Value);
}

// One argument more than it has parameters is the value for an indexer.
StackSlot CallThroughRegistry(const HostMember& member, const StackSlot& receiver, Arguments arguments) {
    const engine::Member& source = *member.Source;
    const std::span<const engine::Parameter> parameters = source.Parameters();
    CheckHostCallAllocation(member, arguments);
    engine::List<engine::Value> values;
    for (std::size_t i = 0; i < arguments.size(); i++)
        values.push_back(ToValue(arguments[i], i < parameters.size() ? *parameters[i].type : source.Type()));
    engine::List<const engine::TypeRecord*> types;
    for (const HostType* type : member.TypeArguments) types.push_back(type->Record);
    if (values.size() < parameters.size() && types.size() == 1) values.push_back(*types[0]);

    engine::Value result;
    {
        const Budget::TrustedCall trusted(member.Owner->Record);
        const ScriptHost::Invoker* const fast = VM::CurrentHost().TryGetFastPath(source);
        result = fast ? (*fast)(ToValue(receiver), values) : source.Call(TargetOf(member, receiver), values, types);
    }
    for (std::size_t i = 0; i < parameters.size(); i++)
        if (parameters[i].byReference) arguments[i] = Gate::FilterMemberResult(FromValue(values[i]), member);
    return AsSequence(FromValue(result), *member.Type);
}

StackSlot CallNative(Native native, const HostMember& member, const StackSlot& receiver, Arguments arguments) {
    LibraryCall call{member, receiver, arguments};
    return native(call);
}

StackSlot InvokeWithOmitted(const HostMember& method, const StackSlot& receiver, Arguments given) {
    if (!method.AcceptsOmittedTail(given.size()))
        Fail("No method '{}' on {} with {} argument(s)", method.Name, method.Owner->ShortName, given.size());
    engine::List<StackSlot> all(given.begin(), given.end());
    for (const HostParameter& omitted : std::span(method.Parameters).subspan(given.size()))
        all.push_back(omitted.Default           ? FromValue(*omitted.Default)
                      : omitted.Type->Element() ? MakeArray(*omitted.Type->Element(), 0)
                                                : StackSlot());
    StackSlot result = InvokeHostMethod(method, receiver, all);
    std::move(all.begin(), all.begin() + given.size(), given.begin());
    return result;
}

}  // namespace

StackSlot InvokeHostMethod(const HostMember& method, const StackSlot& receiver, Arguments arguments) {
    if (arguments.size() != method.Parameters.size()) return InvokeWithOmitted(method, receiver, arguments);
    CheckReceiver(method, receiver);
    Prepare(method, arguments);
    if (method.Kind == MemberKind::Constructor) Guard::CheckConstructor(method, arguments);
    else Guard::Check(method, receiver, arguments);
    return Gate::FilterMemberResult(method.Source ? CallThroughRegistry(method, receiver, arguments)
                                                  : CallNative(method.Run, method, receiver, arguments),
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
    if (!member.Source) return Gate::FilterMemberResult(CallNative(member.Run, member, receiver, {}), member);
    const Budget::TrustedCall trusted(member.Owner->Record);
    return Gate::FilterMemberResult(AsSequence(FromValue(member.Source->Get(TargetOf(member, receiver))), *member.Type),
                                    member);
}

void WriteHostMember(const HostMember& member, const StackSlot& receiver, const StackSlot& given) {
    Guard::CheckMemberWrite(member);
    CheckReceiver(member, receiver);
    Gate::CheckWrite(member, receiver, given);
    if (!member.CanWrite)
        Raise("ArgumentException", fmt::format("{}.{} cannot be written.", member.Owner->ShortName, member.Name));
    StackSlot value = given;
    Prepare(member, "value", *member.Type, value);
    if (!member.Source) return void(CallNative(member.Write, member, receiver, {&value, 1}));
    if (member.Name == "Capacity" && value.IsInt())
        Budget::CountAllocation(value.I64, member.Owner->ShortName + ".Capacity");
    const Budget::TrustedCall trusted(member.Owner->Record);
    member.Source->Set(TargetOf(member, receiver), ToValue(value, member.Source->Type()));
}

void WriteHostIndexer(const HostMember& indexer, const StackSlot& receiver, Arguments arguments) {
    CheckReceiver(indexer, receiver);
    Prepare(indexer, arguments);
    Prepare(indexer, "value", *indexer.Type, arguments.back());
    Guard::CheckMemberWrite(indexer);
    Gate::CheckWrite(indexer, receiver, arguments.back());
    Guard::Check(indexer, receiver, arguments);
    if (indexer.Source) CallThroughRegistry(indexer, receiver, arguments);
    else CallNative(indexer.Write, indexer, receiver, arguments);
}

StackSlot ReadGlobal(std::string_view name) {
    const auto& globals = VM::CurrentHost().Globals;
    const auto found = globals.find(name);
    if (found == globals.end()) Fail("Global '{}' is not bound on the script host", name);
    return FromValue(found->second);
}

}  // namespace VYRGames::Scripting::VirtualMachine
