#pragma once

#include "game/scripting/library/library.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/dynamic.h"

// Functions that texts, lists and tables share.
namespace game::scripting {

// The place of one foreach in any collection of the library.
struct EnumeratorCell final : CellOf<CellKind::Enumerator> {
    using Advance = bool (*)(EnumeratorCell&);  // sets `current`, or tells that there is no more

    EnumeratorCell(StackSlot source, Advance, uint32_t version = 0);
    void Trace(Tracer& visit) override { visit(source), visit(current); }
    void Expect(uint32_t version) const;  // raises if the collection has changed

    StackSlot source, current;
    const Advance step;
    const uint32_t version;
    std::size_t next = 0;
};

// Copies all items of an argument, so that a collection can be added to itself.
HeapVector<StackSlot> ItemsOf(Call, std::size_t argument);
void Append(ListCell&, StackSlot item);  // converts the item, and charges for it

}  // namespace game::scripting
