#pragma once

#include <exception>
#include <string_view>

#include "game/scripting/vm/host_type.h"

// The values that the machine itself must know. Those that only the library knows are declared there.
namespace VYRGames::Scripting::VirtualMachine {

template <CellKind kind> struct CellOf : Cell {
    static constexpr CellKind kKind = kind;
    explicit CellOf(const HostType& type) : Cell(kind, type) {}
};

struct TextCell final : CellOf<CellKind::Text> {
    explicit TextCell(HeapText text) : CellOf(*Builtin().String), Text(std::move(text)) {}

    const HeapText Text;
};
StackSlot MakeText(std::u16string_view);  // neither charges the budget
StackSlot MakeText(std::string_view utf8);
std::string Utf8Of(const StackSlot& text);  // "" for what is no text

// A value of the engine. All who hold the box of a structure see a write to it; arrays and collections keep copies.
struct HostBox final : CellOf<CellKind::Box> {
    HostBox(const HostType& type, engine::Value value) : CellOf(type), Value(std::move(value)) {}

    engine::Value Value;
};

struct TypeCell final : CellOf<CellKind::Type> {
    explicit TypeCell(const HostType& value) : CellOf(*Builtin().Type), Value(&value) {}

    const HostType* const Value;
};

// An array, or any collection that is a row of items.
struct ListCell final : CellOf<CellKind::List> {
    using CellOf::CellOf;
    void Trace(Tracer& visit) override {
        for (StackSlot& item : Items) visit(item);
    }
    const HostType& Element() const { return *Type->Arguments[0]; }

    HeapVector<StackSlot> Items;
    uint32_t Version = 0;  // so that a foreach notices changes
    std::size_t Head = 0;  // of a queue: items before it are gone
};
Held<ListCell> MakeArray(const HostType& element, int64_t length);  // charged, and filled with the default

// A tuple, or the pair of a dictionary.
struct TupleCell final : CellOf<CellKind::Tuple> {
    using CellOf::CellOf;
    void Trace(Tracer& visit) override {
        for (StackSlot& item : Items) visit(item);
    }

    HeapVector<StackSlot> Items;
};

struct ExceptionCell final : CellOf<CellKind::Exception> {
    ExceptionCell(const HostType& type, StackSlot message) : CellOf(type), Message(std::move(message)) {}
    void Trace(Tracer& visit) override { visit(Inner); }

    StackSlot Message, Inner;
    std::exception_ptr Carrier;
    bool IsForeign = false;  // it began as that carrier
    bool IsLimit = false;
    uint64_t ShownTo = 0;  // the debugger's attachment that has seen it
};

}  // namespace VYRGames::Scripting::VirtualMachine
