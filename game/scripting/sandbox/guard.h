#pragma once

#include <functional>
#include <optional>

#include "game/scripting/vm/host_type.h"

namespace game {

class ApiPolicyMatcher;
struct ScriptApiPolicy;

// Above Untrusted neither the policy nor the object sandbox refuses, and members that are not public can be reached.
// The mark engine::Protected asks for a level. Reflection, files, threads and the like stay closed at any.
enum class ScriptTrustLevel : int32_t { Untrusted, Admin, System };

// Stands before every use of a host member. A refusal is a ScriptRuntimeException that begins with "Blocked: ".
// Trust level and policy belong to the calling thread.
class MethodInvocationGuard {
    using HostMember = scripting::HostMember;
    using StackSlot = scripting::StackSlot;
    using Arguments = scripting::Arguments;

public:
    // Each of these scopes restores the former state when it is destroyed.
    class [[nodiscard]] TrustLevelScope {
    public:
        explicit TrustLevelScope(ScriptTrustLevel level) : before_(std::exchange(trust_, level)) {}
        TrustLevelScope(const TrustLevelScope&) = delete;
        ~TrustLevelScope() { trust_ = before_; }

    private:
        ScriptTrustLevel before_;
    };
    class [[nodiscard]] PolicyScope {
    public:
        explicit PolicyScope(const ApiPolicyMatcher* policy) : before_(std::exchange(policy_, policy)) {}
        PolicyScope(const PolicyScope&) = delete;
        ~PolicyScope() { policy_ = before_; }

    private:
        const ApiPolicyMatcher* before_;
    };
    static TrustLevelScope EnterTrustLevel(ScriptTrustLevel level) { return TrustLevelScope(level); }
    static PolicyScope EnterPolicy(const ScriptApiPolicy*);  // counts instead of the policy that a script was compiled with
    static ScriptTrustLevel CurrentTrustLevel() { return trust_; }
    static const ApiPolicyMatcher* CurrentPolicy() { return policy_; }

    // A further check of calls, for all threads: if it returns a text, the call is refused. Checks are asked in the order in
    // which they were added.
    using Predicate = std::function<std::optional<std::string>(const HostMember& method, const engine::Value& instance,
                                                               std::span<const engine::Value> arguments)>;
    static int Register(Predicate);
    static void Unregister(int registration);

    // The machine calls these.
    static void Check(const HostMember& method, const StackSlot& instance, Arguments);
    static void CheckConstructor(const HostMember&, Arguments);
    static void CheckMember(const HostMember& member) { CheckMemberAccess(member, false); }
    static void CheckMemberWrite(const HostMember& member) { CheckMemberAccess(member, true); }
    static bool IsBlocked(const HostMember& method);  // by its type or by the policy

private:
    static void CheckMemberAccess(const HostMember&, bool write);

    static constinit inline thread_local ScriptTrustLevel trust_ = ScriptTrustLevel::Untrusted;
    static constinit inline thread_local const ApiPolicyMatcher* policy_ = nullptr;
};

}  // namespace game
