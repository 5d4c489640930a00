#pragma once

#include "game/scripting/embedding/limits.h"
#include "game/scripting/vm/host_type.h"

namespace game {

enum class ScriptObjectAccess : uint8_t {
    None,  // the script gets null in its place
    Read,  // the script may use members that the policy calls pure
    Full,
};

// Lets the embedding program decide about single objects, beyond what the policy says of their types.
class IScriptObjectSandbox {
public:
    virtual ~IScriptObjectSandbox() = default;

    virtual std::span<const engine::TypeRecord* const> GuardedTypes() const = 0;
    virtual int32_t Version() const = 0;  // answers are kept while this stays, at most for one entry into a script
    virtual ScriptObjectAccess AccessOf(const engine::Value& instance) = 0;
    virtual std::string AdviceOn(const engine::Value& instance) const { return {}; }  // why it is only Read, and what to use
};

// Applies the sandbox of the run in progress. Without one, each of these costs one test.
class ObjectSandboxGate {
    using HostMember = scripting::HostMember;
    using StackSlot = scripting::StackSlot;

public:
    static void Configure(const ScriptExecutionLimits*);  // null: off

    // Applies the sandbox of a script that one without a sandbox has caused to run, until that ends.
    class Scope {
    public:
        explicit Scope(const ScriptExecutionLimits& limits) { Configure(&limits); }
        Scope(const Scope&) = delete;
        ~Scope();
    };

    static void CheckCall(const HostMember& method, const StackSlot& receiver, std::span<const StackSlot> arguments) {
        if (sandbox_) CheckUse(method, receiver, arguments, false);
    }
    static void CheckRead(const HostMember& member, const StackSlot& receiver) { CheckCall(member, receiver, {}); }
    static void CheckWrite(const HostMember& member, const StackSlot& receiver, const StackSlot& value) {
        if (sandbox_) CheckUse(member, receiver, {&value, 1}, true);
    }

    static StackSlot FilterResult(StackSlot value) { return sandbox_ && value.IsObject() ? Filter(value, nullptr) : value; }
    static StackSlot FilterMemberResult(StackSlot value, const HostMember& member) {
        return sandbox_ && value.IsObject() ? Filter(value, &member) : value;
    }

private:
    static void CheckUse(const HostMember&, const StackSlot& receiver, std::span<const StackSlot> arguments, bool write);
    static StackSlot Filter(const StackSlot&, const HostMember* from);

    static inline IScriptObjectSandbox* sandbox_ = nullptr;
};

}  // namespace game
