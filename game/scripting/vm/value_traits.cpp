#include <cmath>

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/program.h"
#include "game/scripting/vm/text_builder.h"

// The text, equality, hash and order of any value. Tuples can hold themselves, so their depth and work are counted.
namespace VYRGames::Scripting::VirtualMachine {
namespace {

StackSlot TextOfTuple(const TupleCell& tuple) {
    const Budget::Nested nested;
    const bool isPair = tuple.Type->ShortName.starts_with("KeyValuePair");
    TextBuilder text;
    text.Append(isPair ? u"[" : u"(");
    for (const StackSlot& item : tuple.Items) {
        if (&item != tuple.Items.data()) text.Append(u", ");
        text.Append(item);
    }
    text.Append(isPair ? u"]" : u")");
    return text.Finish();
}

template <class T> int Order(T a, T b) { return (a > b) - (a < b); }

int OrderNumbers(double a, double b) {
    return std::isnan(a) || std::isnan(b) ? Order(!std::isnan(a), !std::isnan(b)) : Order(a, b);
}

}  // namespace

StackSlot TextOf(const StackSlot& value) {
    if (value.Tag == ValueTag::Char) return MakeText(std::u16string(1, char16_t(value.I64)));
    if (!value.IsObject()) return MakeText(ToValue(value).Text());
    switch (value.Obj->Kind) {
        case CellKind::Text: return value;
        case CellKind::Box: return MakeText(value.As<HostBox>()->Value.Text());
        case CellKind::Type: return MakeText(value.As<TypeCell>()->Value->Name);
        case CellKind::Object: return MakeText(value.As<ScriptObject>()->Class->Name);
        case CellKind::Event: return MakeText(value.As<HostEventRef>()->Event->Name);
        case CellKind::Tuple: return TextOfTuple(*value.As<TupleCell>());
        case CellKind::Builder: return value.As<BuilderCell>()->Builder.Copy();
        case CellKind::Exception:
            return ConcatStrings(MakeText(value.Obj->Type->Name + ": "), value.As<ExceptionCell>()->Message);
        default: return MakeText(value.Obj->Type->Name);
    }
}

bool IsAbsent(const StackSlot& value) {
    const auto* const box = value.As<HostBox>();
    return box ? box->Value.IsNone() : value.IsNull();
}

bool ItemsEqual(const StackSlot& a, const StackSlot& b) {
    if (a.IsInt() && b.IsInt()) return a.I64 == b.I64;
    if (a.IsFloat() && b.IsFloat()) return OrderNumbers(a.F64, b.F64) == 0;
    if (a.Tag != b.Tag) return false;
    if (a.IsNull() || a.I64 == b.I64) return true;
    if (!a.IsObject() || a.Obj->Kind != b.Obj->Kind) return false;
    switch (a.Obj->Kind) {
        case CellKind::Text: {
            const HeapText &first = a.As<TextCell>()->Text, &second = b.As<TextCell>()->Text;
            if (first.size() == second.size()) Budget::Work(first.size() / 4);
            return first == second;
        }
        case CellKind::Box: return a.As<HostBox>()->Value == b.As<HostBox>()->Value;
        case CellKind::Type: return a.As<TypeCell>()->Value == b.As<TypeCell>()->Value;
        case CellKind::Lambda:
        case CellKind::Delegate: return SameLambda(a, b);
        case CellKind::Tuple: {
            const Budget::Nested nested;
            Budget::Work(16);
            return std::ranges::equal(a.As<TupleCell>()->Items, b.As<TupleCell>()->Items, ItemsEqual);
        }
        default: return false;
    }
}

std::size_t HashOf(const StackSlot& value) {
    if (value.IsNull()) return 0;
    if (value.IsFloat()) return std::isnan(value.F64) ? 1 : std::hash<double>()(value.F64);
    if (!value.IsObject()) return std::size_t(value.I64);
    switch (value.Obj->Kind) {
        case CellKind::Text:
            Budget::Work(value.As<TextCell>()->Text.size());
            return std::hash<std::u16string_view>()(value.As<TextCell>()->Text);
        case CellKind::Box: return value.As<HostBox>()->Value.Hash();
        case CellKind::Type: return value.As<TypeCell>()->Value->Id;
        case CellKind::Lambda:
        case CellKind::Delegate: return 2;
        case CellKind::Tuple: {
            const Budget::Nested nested;
            Budget::Work(16);
            std::size_t hash = 0;
            for (const StackSlot& item : value.As<TupleCell>()->Items) hash = hash * 1'000'003 + HashOf(item);
            return hash;
        }
        default: return std::hash<std::string_view>()({reinterpret_cast<const char*>(&value.Obj), sizeof value.I64});
    }
}

int CompareValues(const StackSlot& a, const StackSlot& b) {
    if (a.IsInt() && b.IsInt()) return Order(a.I64, b.I64);
    if (a.IsNumeric() && b.IsNumeric()) return OrderNumbers(a.AsDoubleUnchecked(), b.AsDoubleUnchecked());
    if (a.Tag == b.Tag && (a.Tag == ValueTag::Bool || a.Tag == ValueTag::Char)) return Order(a.I64, b.I64);
    if (auto *first = a.As<TextCell>(), *second = b.As<TextCell>(); first && (second || b.IsNull())) {
        Budget::Work(first->Text.size());
        return second ? Order(first->Text.compare(second->Text), 0) : 1;
    }
    if (auto *first = a.As<HostBox>(), *second = b.As<HostBox>(); first && second)
        if (const std::partial_ordering order = first->Value <=> second->Value; order != std::partial_ordering::unordered)
            return (order > 0) - (order < 0);
    if (auto *first = a.As<TupleCell>(), *second = b.As<TupleCell>();
        first && second && first->Items.size() == second->Items.size()) {
        const Budget::Nested nested;
        Budget::Work(16);
        for (std::size_t i = 0; i < first->Items.size(); i++)
            if (const int order = CompareValues(first->Items[i], second->Items[i])) return order;
        return 0;
    }
    Fail("Cannot compare {} and {}", TypeNameOf(a), TypeNameOf(b));
}

}  // namespace VYRGames::Scripting::VirtualMachine
