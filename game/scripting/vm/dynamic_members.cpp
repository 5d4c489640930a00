#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/host_member_cache.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

// An accessor goes before a field of the same name. The entry is returned by value, since a call may change the cache.
InlineCache::Entry FindScriptMember(const ScriptType& type, std::string_view name, bool write, InlineCache& cache) {
    if (const InlineCache::Entry* hit = cache.TryHit(type.id)) return *hit;
    InlineCache::Entry entry{.receiverType = type.id};
    entry.method = type.FindMethodRecursive((write ? "set_" : "get_") + std::string(name), write);
    if (!entry.method && !(entry.field = type.FindFieldRecursive(name)))
        Fail("No field '{}' on script type {}", name, type.name);
    return cache.Insert(entry);
}

const HostMember& FindHostMember(const HostType& type, std::string_view name, InlineCache& cache) {
    if (const InlineCache::Entry* hit = cache.TryHit(type.id)) return *hit->member;
    const HostMember* member = HostMemberCache::GetEvent(type, name);
    if (!member) member = HostMemberCache::GetMember(type, name, HostMemberCache::AllInstance);
    if (!member) Budget::Work(kCostOfAdvice);
    if (!member)
        Fail("No field or property '{}' on {}{}", name, type.shortName,
             OfferedMembers(MethodInvocationGuard::CurrentPolicy(), type, name, false));
    return *cache.Insert({.receiverType = type.id, .member = member}).member;
}

int ScoreIndexerArguments(const HostMember& indexer, Arguments indices) {
    int score = 0;
    for (std::size_t i = 0; i < indices.size(); i++) {
        const HostType &wanted = *indexer.parameters[i].type, &given = TypeOf(indices[i]);
        score += &wanted == &given                             ? 100
                 : wanted.kind == TypeKind::Object             ? 30
                 : wanted.IsPrimitive() && given.IsPrimitive() ? 20
                                                               : 1;
    }
    return score;
}

const HostMember& FindHostIndexer(const HostType& type, Arguments indices, bool write, InlineCache& cache) {
    if (const InlineCache::Entry* hit = cache.TryHit(type.id)) return *hit->member;
    const MemberList candidates = HostMemberCache::GetIndexers(type, indices.size());
    const HostMember* best = nullptr;
    for (const HostMember* indexer : candidates)
        if ((indexer->canWrite || !write) &&
            (!best || ScoreIndexerArguments(*indexer, indices) > ScoreIndexerArguments(*best, indices)))
            best = indexer;
    if (!best) Fail("No {}indexer on {} taking {} argument(s)", write ? "settable " : "", type.shortName, indices.size());
    if (candidates.size() == 1) cache.Insert({.receiverType = type.id, .member = best});
    return *best;
}

const ScriptMethod& FindScriptIndexer(const ScriptType& type, std::size_t indices, bool write) {
    const ScriptMethod* const method = type.FindMethodRecursive(write ? "set_Item" : "get_Item", indices + write);
    if (!method) Fail("No {}indexer on script type {} taking {} argument(s)", write ? "settable " : "", type.name, indices);
    return *method;
}

ListCell* AsArray(const StackSlot& value) {
    auto* const list = value.As<ListCell>();
    return list && list->type->kind == TypeKind::Array ? list : nullptr;
}

StackSlot& ElementOf(ListCell& array, Arguments indices) {
    if (indices.size() != 1) Raise("ArgumentException", "An array takes one index.");
    const int64_t index = indices[0].IsInt() ? indices[0].i64 : ToIndex(indices[0]);
    if (uint64_t(index) >= array.items.size())
        Raise("IndexOutOfRangeException", "Index was outside the bounds of the array.");
    return array.items[std::size_t(index)];
}

}  // namespace

StackSlot LoadMember(const StackSlot& receiver, std::string_view name, InlineCache& cache) {
    if (receiver.IsNull()) Fail("Null reference reading '{}'", name);
    if (auto* object = receiver.As<ScriptObject>()) {
        const InlineCache::Entry found = FindScriptMember(*object->classOf, name, false, cache);
        return found.method ? VM::RunScriptMethod(*found.method, receiver) : object->ValueOf(*found.field);
    }
    const HostMember& member = FindHostMember(TypeOf(receiver), name, cache);
    if (member.kind != MemberKind::Event) return ReadHostMember(member, receiver);
    MethodInvocationGuard::CheckMember(member);
    ObjectSandboxGate::CheckRead(member, receiver);
    return Make<HostEventRef>(receiver, member);
}

void StoreMember(const StackSlot& receiver, std::string_view name, InlineCache& cache, const StackSlot& value) {
    if (receiver.IsNull()) Fail("Null reference writing '{}'", name);
    if (auto* object = receiver.As<ScriptObject>()) {
        const InlineCache::Entry found = FindScriptMember(*object->classOf, name, true, cache);
        if (found.field) return StoreField(*object, *found.field, value);
        StackSlot argument = value;
        VM::RunScriptMethod(*found.method, receiver, {&argument, 1});
        return;
    }
    const HostMember& member = FindHostMember(TypeOf(receiver), name, cache);
    if (member.kind != MemberKind::Event) return WriteHostMember(member, receiver, value);
    const auto* const applied = value.As<HostEventRef>();
    if (!applied || applied->event != &member || !ItemsEqual(applied->target, receiver))
        Fail("'{}' is an event: use += or -= on it", name);
}

StackSlot GetIndexed(const StackSlot& receiver, Arguments indices, InlineCache& cache) {
    if (receiver.IsNull()) Fail("Indexer on null");
    if (ListCell* array = AsArray(receiver))
        return ObjectSandboxGate::FilterResult(Loaded(ElementOf(*array, indices), array->Element()));
    if (const auto* object = receiver.As<ScriptObject>())
        return VM::RunScriptMethod(FindScriptIndexer(*object->classOf, indices.size(), false), receiver, indices);
    return InvokeHostMethod(FindHostIndexer(TypeOf(receiver), indices, false, cache), receiver, indices);
}

void SetIndexed(const StackSlot& receiver, Arguments arguments, InlineCache& cache) {
    if (receiver.IsNull()) Fail("Indexer assignment on null");
    const Arguments indices = arguments.first(arguments.size() - 1);
    if (ListCell* array = AsArray(receiver)) {
        StackSlot value = Stored(arguments.back(), array->Element());
        ElementOf(*array, indices) = std::move(value);
    } else if (const auto* object = receiver.As<ScriptObject>()) {
        VM::RunScriptMethod(FindScriptIndexer(*object->classOf, indices.size(), true), receiver, arguments);
    } else {
        WriteHostIndexer(FindHostIndexer(TypeOf(receiver), indices, true, cache), receiver, arguments);
    }
}

}  // namespace game::scripting
