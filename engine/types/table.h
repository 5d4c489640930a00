#pragma once

#include <deque>
#include <string_view>
#include <vector>

#include "engine/types/details.h"
#include "engine/types/slot.h"

namespace engine {

namespace detail {
struct Registration;
}

// All records, and how they come to know their types. For the source files of this folder.
class TypeTable {
public:
    // What a Describe function has said so far.
    struct Draft {
        std::deque<Member> members;  // keeps its items in their places while more are added
        std::vector<uint32_t> hashes;
        std::vector<detail::Ancestor> bases;
    };

    static void Enter(detail::Registration&, const detail::Storage&);  // before main
    static void Start();
    static detail::Arena& Memory();
    static Draft& Current();

    static const TypeRecord::Described& Describe(const TypeRecord&);  // one that has no registration
    static void NamePlainKinds();                                     // in builtin.cpp
    static void Name(TypeRecord&, std::string_view full, std::string_view module);
    static TypeRecord::Described& Add(TypeRecord&);

private:
    static void Run(const detail::Registration&);
    static void Resolve(TypeRecord::Described&, TypeRecord&);
    static void SortAndCheck();
    static void CheckMembers(const TypeRecord&);
    static void HideNested();
};

}  // namespace engine
