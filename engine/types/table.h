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
        std::vector<const TypeRecord*> containers;  // lists and the like that others may ask for by name
    };

    static void Enter(detail::Registration&, const detail::Storage&);  // before main
    static void Start();
    static detail::Arena& Memory();
    static Draft& Current();

    static const TypeRecord::Described& Describe(const TypeRecord&);  // one that has no registration
    static std::span<Parameter> ParametersOf(const detail::Signature&);
    static const TypeRecord& ContainerOf(Kind, const TypeRecord& element);
    static const TypeRecord* FindStorable(std::string_view name);  // nullptr: data must not name it
    static void NamePlainKinds();                                  // in builtin.cpp
    static void Name(TypeRecord&, std::string_view full, std::string_view module);
    static TypeRecord::Described& Add(TypeRecord&);

private:
    static void Run(const detail::Registration&);
    static void Resolve(TypeRecord::Described&, TypeRecord&);
    static void SortAndCheck();
    static void CheckMembers(const TypeRecord&);
    static void HideNested();
    static void EnterContainers();
    static void AddInvoke(TypeRecord::Described&, const TypeRecord& callback);
};

}  // namespace engine
