#include "game/scripting/sandbox/guard.h"

#include <algorithm>

#include "engine/types/marks.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"

namespace game {

using namespace scripting;

namespace {

using Guard = MethodInvocationGuard;
using Reason = std::optional<std::string>;

// No types are registered in these namespaces today. If somebody adds some, they stay closed to scripts.
const NameList kDeniedNamespaces{"System.Reflection",
                                 "System.IO",
                                 "System.Diagnostics",
                                 "System.Net",
                                 "System.Runtime.Interop",
                                 "System.Runtime.Loader",
                                 "System.Threading",
                                 "System.Security",
                                 "System.Configuration",
                                 "System.Resources",
                                 "Platform"};
const NameList kExemptNamespaces{"System.Threading.Tasks"};
constexpr std::string_view kDeniedTypes[] = {
    "System.Type", "System.Activator", "System.AppDomain",         "System.AppContext",      "System.Environment",
    "System.GC",   "System.Delegate",  "System.MulticastDelegate", "System.OperatingSystem", "System.WeakReference"};

std::map<int, Guard::Predicate>& Predicates() {
    static auto* const all = new std::map<int, Guard::Predicate>;
    return *all;
}

std::string NameOf(ScriptTrustLevel level) {
    constexpr const char* kNames[] = {"Untrusted", "Admin", "System"};
    return unsigned(level) < std::size(kNames) ? kNames[int(level)] : std::to_string(int(level));
}
bool IsTrusted() { return Guard::CurrentTrustLevel() >= ScriptTrustLevel::Admin; }

Reason TypeDenialReason(const HostType& type) {
    const bool closed = ScriptNamespaceDenylist::IsDenied(type.nameSpace, kDeniedNamespaces) &&
                        !ScriptNamespaceDenylist::IsDenied(type.nameSpace, kExemptNamespaces);
    if (!closed && !std::ranges::count(kDeniedTypes, type.name)) return {};
    return fmt::format("type '{}' is not accessible from scripts (sandbox)", type.name);
}

Reason PolicyDenialReason(const HostMember& member, bool write) {
    if (!Guard::CurrentPolicy() || IsTrusted() || Guard::CurrentPolicy()->AllowsMember(member, write)) return {};
    return fmt::format("'{}.{}'{} is not in the script API policy", member.owner->name, member.name,
                       write ? " (write)" : "");
}

Reason ProtectionDenialReason(const HostMember& member) {
    if (!member.source) return {};
    for (const engine::Protected* mark :
         {member.source->Mark<engine::Protected>(), member.source->Owner().InheritedMark<engine::Protected>()}) {
        if (!mark || mark->level <= int(Guard::CurrentTrustLevel())) continue;
        if (!mark->reason.empty()) return std::string(mark->reason);
        return fmt::format("Access to '{}.{}' requires script trust level >= {} (current: {})", member.owner->shortName,
                           member.name, NameOf(ScriptTrustLevel(mark->level)), NameOf(Guard::CurrentTrustLevel()));
    }
    return {};
}

Reason NonPublicDenialReason(const HostMember& member) {
    if (member.isPublic || IsTrusted()) return {};
    return fmt::format("non-public member '{}.{}' requires script trust level >= Admin (current: {})",
                       member.owner->shortName, member.name, NameOf(Guard::CurrentTrustLevel()));
}

void Refuse(const Reason& reason) {
    if (reason) Fail("Blocked: {}", *reason);
}

void AskPredicates(const HostMember& method, const StackSlot& instance, Arguments arguments) {
    std::vector<engine::Value> values;
    for (const StackSlot& argument : arguments) values.push_back(ToValue(argument));
    for (const auto& [number, refuses] : std::map(Predicates())) Refuse(refuses(method, ToValue(instance), values));
}

}  // namespace

Guard::PolicyScope Guard::EnterPolicy(const ScriptApiPolicy* policy) { return PolicyScope(ApiPolicyMatcher::For(policy)); }

int Guard::Register(Predicate predicate) {
    static int last = 0;
    const ScriptLock lock;
    if (predicate) Predicates()[++last] = std::move(predicate);
    return last;
}

void Guard::Unregister(int registration) {
    const ScriptLock lock;
    Predicates().erase(registration);
}

// The answer depends on nothing but the member, the policy and the level, so the member keeps it.
void Guard::CheckMemberAccess(const HostMember& member, bool write) {
    const uint64_t stamp = (uint64_t(policy_ ? policy_->id : 0) + 1) << 32 | uint32_t(trust_);
    if (member.passedGuard[write] == stamp) return;
    if (member.kind != MemberKind::Constructor || !member.owner->Is(*Builtin().exception))
        Refuse(TypeDenialReason(*member.owner));
    Refuse(PolicyDenialReason(member, write));
    Refuse(ProtectionDenialReason(member));
    Refuse(NonPublicDenialReason(member));
    member.passedGuard[write] = stamp;
}

void Guard::Check(const HostMember& method, const StackSlot& instance, Arguments arguments) {
    CheckMemberAccess(method, false);
    ObjectSandboxGate::CheckCall(method, instance, arguments);
    if (!Predicates().empty()) AskPredicates(method, instance, arguments);
}

void Guard::CheckConstructor(const HostMember& constructor, Arguments arguments) {
    CheckMemberAccess(constructor, false);
    ObjectSandboxGate::CheckCall(constructor, {}, arguments);
}

bool Guard::IsBlocked(const HostMember& method) {
    return TypeDenialReason(*method.owner) || PolicyDenialReason(method, false);
}

}  // namespace game
