#include "game/scripting/sandbox/object_gate.h"

#include <algorithm>
#include <array>

#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/errors.h"

namespace game {

using namespace scripting;

namespace {

using Access = ScriptObjectAccess;
using Guard = MethodInvocationGuard;

struct Answer {
    engine::Value object;
    int32_t version = 0;
    const ApiPolicyMatcher* policy = nullptr;
    Access access = Access::None;
};
struct State {
    std::span<const engine::TypeRecord* const> guarded;
    std::array<Answer, 256> answers;
    std::vector<Answer*> given;
};
State& Data() {
    static State* const state = new State;
    return *state;
}

bool IsTrusted() { return Guard::CurrentTrustLevel() > ScriptTrustLevel::Untrusted; }
bool IsOfTrustedType(const HostMember& member) { return Budget::Limits().trustedHostTypes.contains(member.owner->record); }

bool IsGuarded(const engine::TypeRecord* type) {
    return type &&
           std::ranges::any_of(Data().guarded, [&](const engine::TypeRecord* guarded) { return type->Is(*guarded); });
}

// Full access to all that is not guarded, and to what was destroyed: that is null to everybody.
Access AccessOf(IScriptObjectSandbox& sandbox, const StackSlot& value) {
    const auto* const box = value.As<HostBox>();
    if (!box || box->type->IsValueType() || !IsGuarded(box->value.Type()) || box->value.IsNone()) return Access::Full;
    const ApiPolicyMatcher* const policy = Guard::CurrentPolicy();
    const int32_t version = sandbox.Version();
    Answer& kept = Data().answers[box->value.Hash() * 0x9E3779B97F4A7C15 >> 56];
    if (kept.object == box->value && kept.version == version && kept.policy == policy) return kept.access;

    Access access = sandbox.AccessOf(box->value);
    if (policy && !policy->AllowsType(*box->type)) access = Access::None;
    if (!kept.object.Type()) Data().given.push_back(&kept);
    kept = {box->value, version, policy, access};
    return access;
}

std::string DescribeMember(const HostMember& member) {
    if (member.kind == MemberKind::Constructor) return fmt::format("'new {}'", member.owner->shortName);
    return fmt::format("'{}.{}'", member.owner->shortName, member.name);
}
std::string Advice(const IScriptObjectSandbox& sandbox, const StackSlot& value, const char* otherwise) {
    const std::string advice = sandbox.AdviceOn(value.As<HostBox>()->value);
    return advice.empty() ? otherwise : advice;
}
std::string TextOfObject(const StackSlot& value) { return value.As<HostBox>()->value.Text(); }

// An array is handed over item by item, so each item counts as an argument.
void CheckArgument(IScriptObjectSandbox& sandbox, const HostMember& member, const StackSlot& value, bool mayLook) {
    if (const auto* list = value.As<ListCell>(); list && list->type->kind == TypeKind::Array) {
        const Budget::Nested nested;
        Budget::Work(list->items.size() * 4);
        for (const StackSlot& item : list->items) CheckArgument(sandbox, member, item, mayLook);
    }
    const Access access = AccessOf(sandbox, value);
    if (access == Access::Full || mayLook) return;
    Fail("Blocked: {} cannot take {}: {}", DescribeMember(member), TextOfObject(value),
         access == Access::Read ? Advice(sandbox, value, "the script may look at that object but not hand it on")
                                : "that object is not part of the script's sandbox");
}

}  // namespace

void ObjectSandboxGate::Configure(const ScriptExecutionLimits* limits) {
    for (Answer* answer : Data().given) *answer = {};
    Data().given.clear();
    sandbox_ = limits ? limits->objectSandbox : nullptr;
    if (sandbox_) Data().guarded = sandbox_->GuardedTypes();
    if (Data().guarded.empty()) sandbox_ = nullptr;
}

ObjectSandboxGate::Scope::~Scope() { Configure(&Budget::Limits()); }

void ObjectSandboxGate::CheckUse(const HostMember& member, const StackSlot& receiver, std::span<const StackSlot> arguments,
                                 bool write) {
    const auto isPure = [&] { return !write && Guard::CurrentPolicy() && Guard::CurrentPolicy()->IsPure(member); };
    if (const Access access = AccessOf(*sandbox_, receiver); access != Access::Full && !IsTrusted() && !isPure())
        Fail("Blocked: {} on {}: {}", DescribeMember(member), TextOfObject(receiver),
             access == Access::Read ? Advice(*sandbox_, receiver, "the script may look at this object but not change it")
                                    : "this object is not part of the script's sandbox");

    if (member.owner->library && member.owner->module == "System") return;  // such a member only keeps what it is given
    for (const StackSlot& argument : arguments)
        if (argument.IsObject() && !argument.obj->type->IsValueType())
            CheckArgument(*sandbox_, member, argument, IsTrusted() || IsOfTrustedType(member) || isPure());
}

StackSlot ObjectSandboxGate::Filter(const StackSlot& value, const HostMember* from) {
    if (value.obj->type->IsValueType() || IsTrusted() || (from && IsOfTrustedType(*from))) return value;
    const auto isHidden = [](const StackSlot& each) { return AccessOf(*sandbox_, each) == Access::None; };
    const auto* const array = value.As<ListCell>();
    if (!array) return isHidden(value) ? StackSlot() : value;
    if (array->type->kind != TypeKind::Array || !IsGuarded(array->Element().record)) return value;

    Budget::Work(array->items.size() * 16);
    if (std::ranges::none_of(array->items, isHidden)) return value;
    const auto shorter = Make<ListCell>(*array->type);
    std::ranges::remove_copy_if(array->items, std::back_inserter(shorter->items), isHidden);
    return shorter;
}

}  // namespace game
