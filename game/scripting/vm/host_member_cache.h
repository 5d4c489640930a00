#pragma once

#include <functional>

#include "game/scripting/vm/host_type.h"

namespace game::scripting {

// Searches by name. Each type keeps its members by name, so no answer is stored here: nothing that one policy was told
// can reach another. Nothing found is an empty answer, never an error.
struct HostMemberCache {
    static constexpr Look PublicInstance = Look::OfObject | Look::Public | Look::InheritedStatic;
    static constexpr Look AllInstance = PublicInstance | Look::NotPublic;
    static constexpr Look DeclaredStatic = Look::Static | Look::Public;
    static constexpr Look PublicStatic = DeclaredStatic | Look::InheritedStatic;
    static constexpr Look AllStatic = PublicStatic | Look::NotPublic;
    using Reject = std::function<bool(const HostType&)>;

    static const HostType* FindType(std::string_view fullName, const Reject&);
    // Their order breaks ties between overloads. Constructors are the static methods ".ctor".
    static MemberList GetMethods(const HostType&, std::string_view name, Look);
    static const HostMember* GetMember(const HostType&, std::string_view name, Look);  // prefers a field to a property
    static const HostMember* GetEvent(const HostType&, std::string_view name);
    static MemberList GetIndexers(const HostType&, std::size_t indexCount);

    // Scores a conversion between numbers: 40 among integers and among floats, 30 from integer to float, 5 back; -1: not
    // both are numbers.
    static int NumericConversionScore(const HostType& from, const HostType& to);
    // Added to the score of an overload that would cut the fraction off an argument. Without it Math.Clamp(0.5, 0, 1) is
    // 0: two whole arguments outvote the third.
    static int TruncationPenalty(const HostType& from, const HostType& to) {
        return from.IsFloating() && to.IsIntegral() ? -1000 : 0;
    }

    static int WarmUp(const Reject&);  // prepares the types that most scripts use; tells how many of them there are
};

}  // namespace game::scripting
