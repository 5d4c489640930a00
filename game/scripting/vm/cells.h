#pragma once

#include <exception>
#include <string_view>

#include "game/scripting/vm/host_type.h"

// Kinds of values that the machine itself uses. Others are declared in the library.
namespace game::scripting {

template <CellKind K> struct CellOf : Cell {
    static constexpr CellKind kKind = K;
    explicit CellOf(const HostType& type) : Cell(K, type) {}
};

struct TextCell final : CellOf<CellKind::Text> {
    explicit TextCell(HeapText text) : CellOf(*Builtin().string), text(std::move(text)) {}

    const HeapText text;
};
StackSlot MakeText(std::u16string_view);  // neither this function nor the next charges the budget
StackSlot MakeText(std::string_view utf8);
std::string Utf8Of(const StackSlot& text);  // "" if the slot holds no text

// A value of the engine. A write to a structure changes its box, so each variable, array and collection has one of
// its own (see `Owned`).
struct HostBox final : CellOf<CellKind::Box> {
    HostBox(const HostType& type, engine::Value value) : CellOf(type), value(std::move(value)) {}

    engine::Value value;
};

struct TypeCell final : CellOf<CellKind::Type> {
    explicit TypeCell(const HostType& value) : CellOf(*Builtin().type), value(&value) {}

    const HostType* const value;
};

// An array, or any collection that is a row of items.
struct ListCell final : CellOf<CellKind::List> {
    using CellOf::CellOf;
    void Trace(Tracer& visit) override {
        for (StackSlot& item : items) visit(item);
    }
    const HostType& Element() const { return *type->arguments[0]; }

    HeapVector<StackSlot> items;
    uint32_t version = 0;  // changes with the collection, so that a foreach notices it
    std::size_t head = 0;  // for a queue: index of the first item that is still there
};
// charges the budget, and fills the array with the default
Held<ListCell> MakeArray(const HostType& element, int64_t length);

// A tuple, or the pair of a dictionary.
struct TupleCell final : CellOf<CellKind::Tuple> {
    using CellOf::CellOf;
    void Trace(Tracer& visit) override {
        for (StackSlot& item : items) visit(item);
    }

    HeapVector<StackSlot> items;
};

struct ExceptionCell final : CellOf<CellKind::Exception> {
    ExceptionCell(const HostType& type, StackSlot message) : CellOf(type), message(std::move(message)) {}
    void Trace(Tracer& visit) override { visit(inner); }

    StackSlot message, inner;
    std::exception_ptr carrier;
    bool isForeign = false;  // true: it began as the C++ exception in `carrier`
    bool isLimit = false;
    uint64_t shownTo = 0;  // the debugger's attachment that has seen it
};

}  // namespace game::scripting
