#pragma once

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"

namespace game::scripting {

// Makes a text of a script, and charges each piece before it is added.
struct TextBuilder {
    void Append(std::u16string_view piece) {
        Charge(int64_t(piece.size()));
        text += piece;
    }
    void Append(const StackSlot& value) { Append(TextOf(value).As<TextCell>()->text); }
    void Repeat(char16_t letter, int64_t count) {
        Charge(count);
        if (count > 0) text.append(std::size_t(count), letter);
    }
    void Charge(int64_t added) {
        Budget::Work(0);
        Budget::CountGrowth(int64_t(text.size()) + added, added, "string");
    }

    StackSlot Finish() { return Make<TextCell>(std::move(text)); }
    StackSlot Copy() const {
        Budget::CountAllocation(int64_t(text.size()), "string");
        return Make<TextCell>(text);
    }

    HeapText text;
};

struct BuilderCell final : CellOf<CellKind::Builder> {
    using CellOf::CellOf;

    TextBuilder builder;
};

// The text forms of both, joined.
inline StackSlot ConcatStrings(const StackSlot& a, const StackSlot& b) {
    const StackSlot first = TextOf(a), second = TextOf(b);
    const HeapText &left = first.As<TextCell>()->text, &right = second.As<TextCell>()->text;
    Budget::CountAllocation(int64_t(left.size() + right.size()), "string");
    HeapText both;
    both.reserve(left.size() + right.size());
    both.append(left).append(right);
    return Make<TextCell>(std::move(both));
}

}  // namespace game::scripting
