#include "game/scripting/sandbox/guard.h"

#include <algorithm>

#include "engine/types/marks.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/sandbox/policy_matcher.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"

namespace VYRGames::Scripting {

using namespace VirtualMachine;

namespace {

using Guard = MethodInvocationGuard;
using Reason = std::optional<std::string>;

// Nothing is registered in these today. They stay closed if somebody does.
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
    const bool closed = ScriptNamespaceDenylist::IsDenied(type.Namespace, kDeniedNamespaces) &&
                        !ScriptNamespaceDenylist::IsDenied(type.Namespace, kExemptNamespaces);
    if (!closed && !std::ranges::count(kDeniedTypes, type.Name)) return {};
    return fmt::format("type '{}' is not accessible from scripts (sandbox)", type.Name);
}

Reason PolicyDenialReason(const HostMember& member, bool write) {
    if (!Guard::CurrentPolicy() || IsTrusted() || Guard::CurrentPolicy()->AllowsMember(member, write)) return {};
    return fmt::format("'{}.{}'{} is not in the script API policy", member.Owner->Name, member.Name,
                       write ? " (write)" : "");
}

Reason ProtectionDenialReason(const HostMember& member) {
    if (!member.Source) return {};
    for (const engine::Protected* mark :
         {member.Source->Mark<engine::Protected>(), member.Source->Owner().InheritedMark<engine::Protected>()}) {
        if (!mark || mark->level <= int(Guard::CurrentTrustLevel())) continue;
        if (!mark->reason.empty()) return std::string(mark->reason);
        return fmt::format("Access to '{}.{}' requires script trust level >= {} (current: {})", member.Owner->ShortName,
                           member.Name, NameOf(ScriptTrustLevel(mark->level)), NameOf(Guard::CurrentTrustLevel()));
    }
    return {};
}

Reason NonPublicDenialReason(const HostMember& member) {
    if (member.IsPublic || IsTrusted()) return {};
    return fmt::format("non-public member '{}.{}' requires script trust level >= Admin (current: {})",
                       member.Owner->ShortName, member.Name, NameOf(Guard::CurrentTrustLevel()));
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
    const uint64_t stamp = (uint64_t(policy_ ? policy_->Id : 0) + 1) << 32 | uint32_t(trust_);
    if (member.PassedGuard[write] == stamp) return;
    if (member.Kind != MemberKind::Constructor || !member.Owner->Is(*Builtin().Exception))
        Refuse(TypeDenialReason(*member.Owner));
    Refuse(PolicyDenialReason(member, write));
    Refuse(ProtectionDenialReason(member));
    Refuse(NonPublicDenialReason(member));
    member.PassedGuard[write] = stamp;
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
    return TypeDenialReason(*method.Owner) || PolicyDenialReason(method, false);
}

}  // namespace VYRGames::Scripting
