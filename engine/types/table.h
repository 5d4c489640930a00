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
    // A class while its Describe function runs.
    struct Draft {
        std::deque<Member> members;  // keeps its items in their places while more are added
        std::vector<uint32_t> hashes;
        std::vector<detail::Ancestor> bases;
        std::vector<const TypeRecord*> containers;  // lists and the like that can be found by name
    };

    static void Enter(detail::Registration&, const detail::Storage&);  // runs before main
    static void Start();
    static detail::Arena& Memory();
    static Draft& Current();

    static void NamePlainKinds();  // defined in builtin.cpp
    static void Name(TypeRecord&, std::string_view full, std::string_view module);
    static TypeRecord::Described& Add(TypeRecord&);
    static const TypeRecord* FindStorable(std::string_view name);  // nullptr: data must not name it

    // Types without a registration, in generic.cpp.
    static const TypeRecord::Described& Describe(const TypeRecord&);
    static const TypeRecord& FindOrMake(const detail::Storage&);
    static const TypeRecord& CloseDefinition(const TypeRecord&, TypeArguments);
    static const TypeRecord& Substitute(const TypeRecord&, TypeArguments);
    static void Fill(const TypeRecord& closed);
    static std::span<Parameter> ParametersOf(const detail::Signature&);

private:
    static void Run(const detail::Registration&);
    static void Resolve(TypeRecord::Described&, TypeRecord&);
    static void SortAndCheck();
    static void CheckMembers(const TypeRecord&);
    static void HideNested();
    static void EnterAllMentioned();
    static void EnterMentioned(const TypeRecord*);
    static const TypeRecord* FindMade(std::string_view name);
    static void SubstituteIn(Member&, TypeArguments);
    static void AddInvoke(TypeRecord::Described&, const TypeRecord& callback);
    static void MakeRoomForClasses(std::size_t count);  // defined in classes.cpp
    static void EnterClass(const std::type_info&, const TypeRecord&);
};

}  // namespace engine
