#pragma once

#include "game/scripting/vm/cells.h"

// The language's own types: texts, numbers, collections, exceptions. A type is a table of signatures, written as a script
// would write them, each with its code:
//     {"bool Contains(T item)", [](Call c) { return IndexOf(c.This<ListCell>(), c[0]) >= 0; }},
//     {"T this[int index]", get, set},    {"int Count", get},    {"static int Parse(string s)", ...},    {"new()", ...}
// The arguments arrive converted to their parameters, but any of a type that takes null may be null. Code here must charge
// the Budget for what it walks and what it makes, and expect a lambda that it calls to change anything.
namespace game::scripting {

struct LibraryCall {
    const HostMember& member;
    const StackSlot& self;
    Arguments values;  // for a setter the value comes last

    StackSlot& operator[](std::size_t i) const { return values[i]; }
    std::size_t Count() const { return values.size(); }
    int Int(std::size_t i) const { return int(values[i].i64); }
    char16_t Char(std::size_t i) const { return char16_t(values[i].i64); }
    double Number(std::size_t i) const { return values[i].AsDoubleUnchecked(); }
    std::u16string_view Text(std::size_t i) const { return Argument<TextCell>(i).text; }

    template <class T> T& Argument(std::size_t i) const {
        if (T* cell = values[i].As<T>()) return *cell;
        RefuseArgument(i);
    }
    template <class T> T& This() const {
        if (T* cell = self.As<T>()) return *cell;
        RefuseReceiver();
    }
    const HostType& TypeArgument(std::size_t i) const { return *member.owner->arguments[i]; }

    // an argument as an index, which must lie from 0 to before `end`
    std::size_t Index(std::size_t i, std::size_t end) const;
    [[noreturn]] void RefuseRange(std::size_t i) const;
    [[noreturn]] void RefuseArgument(std::size_t i) const;
    [[noreturn]] void RefuseReceiver() const;
};
using Call = LibraryCall&;

inline StackSlot SlotOf(StackSlot value) { return value; }
inline StackSlot SlotOf(bool value) { return StackSlot::FromBool(value); }
inline StackSlot SlotOf(char16_t value) { return StackSlot::FromChar(value); }
inline StackSlot SlotOf(int value) { return StackSlot::FromI32(value); }
inline StackSlot SlotOf(std::size_t count) { return StackSlot::FromI32(int(count)); }  // npos becomes -1
inline StackSlot SlotOf(int64_t value) { return StackSlot::FromI64(value); }
inline StackSlot SlotOf(float value) { return StackSlot::FromF32(value); }
inline StackSlot SlotOf(double value) { return StackSlot::FromF64(value); }
StackSlot SlotOf(std::u16string_view);  // charges the budget for the text

struct LibraryMember {
    template <class F> LibraryMember(std::string signature, F) : signature(std::move(signature)), run(&Adapted<F>) {}
    template <class G, class S> LibraryMember(std::string signature, G, S)
        : signature(std::move(signature)), run(&Adapted<G>), write(&Adapted<S>) {}

    std::string signature;
    Native run, write = nullptr;

private:
    template <class F> static StackSlot Adapted(Call call) {
        if constexpr (std::is_void_v<decltype(F()(call))>) return F()(call), StackSlot();
        else return SlotOf(F()(call));
    }
};
using LibraryMembers = std::vector<LibraryMember>;

struct LibraryType {
    std::string declaration;  // "System.Collections.Generic.List<T>"
    TypeKind kind;
    std::string bases{};  // "IList<T>, IReadOnlyList<T>"; a class first, if any
    LibraryMembers members{};

    std::string FullName() const;  // "System.Collections.Generic.List`1"
    std::string_view Module() const;
    std::vector<std::string_view> TypeParameters() const;
    TypeList Ancestors(const HostType& form) const;
    void Fill(const HostType& form, std::deque<HostMember>&) const;
};
using LibraryTypes = std::vector<LibraryType>;

const LibraryTypes& Library();

// These add the parts of the library. Each has a file of its own.
void AddCore(LibraryTypes&);
void AddNumbers(LibraryTypes&);
void AddTexts(LibraryTypes&);
void AddLists(LibraryTypes&);
void AddTables(LibraryTypes&);
void AddStateMachines(LibraryTypes&);

inline LibraryMembers operator+(LibraryMembers first, const LibraryMembers& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

}  // namespace game::scripting
