#pragma once

#include "game/scripting/vm/host_type.h"

namespace game::scripting {

// Help for script authors who use a member that a host type doesn't have: what the type has instead, and which member they
// may have meant.
struct MemberDiagnostics {
    using HostType = scripting::HostType;

    static std::string NoStaticMethod(const HostType&, const std::string& name, std::size_t argumentCount);
    static std::string NoInstanceMethod(const HostType&, const std::string& name, std::size_t argumentCount);
    static std::string NoStaticMember(const HostType&, const std::string& name);
    static std::string NoConstructor(const HostType&, std::size_t argumentCount);
};

// The number of insertions, deletions and substitutions, or `bound` if there are at least so many.
std::size_t BoundedEditDistance(std::string_view a, std::string_view b, std::size_t bound);

}  // namespace game::scripting
